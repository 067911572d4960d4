import { failure, type IpcResult, messageOf, success } from '../../shared/result'

/** Answers whether the text lies in the system's clipboard now and, if not, why. */
export async function copyText(text: string): Promise<IpcResult> {
  try {
    await navigator.clipboard.writeText(text)
    return success(null)
  } catch (error) {
    return failure('clipboard', messageOf(error))
  }
}
