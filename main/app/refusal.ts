import { failure, type IpcResult, success } from '../../shared/result'

/** Ends a piece of work with the sentence that the user reads, and a code for the program. */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    sentence: string,
  ) {
    super(sentence)
  }
}

/**
 * What a public function of a capability answers: the work's result, or the refusal that ended it.
 * `unexpected` makes a refusal of anything else that was thrown, and logs it; without it, that is thrown on.
 */
export async function envelope<T>(
  work: () => T | Promise<T>,
  unexpected: (error: unknown) => Refusal = throwOn,
): Promise<IpcResult<T>> {
  try {
    return success(await work())
  } catch (error) {
    const { code, message } = error instanceof Refusal ? error : unexpected(error)
    return failure(code, message)
  }
}

function throwOn(error: unknown): never {
  throw error
}

/** What an envelope holds, for work that needs it; a failure in it refuses that work too. */
export function dataOf<T>(answer: IpcResult<T>): T {
  if (!answer.ok) throw new Refusal(answer.code ?? 'failed', answer.error)
  return answer.data
}

/** The short code that an error carries, those of the file system and the network included. */
export function codeOf(error: unknown): string | undefined {
  const code = typeof error === 'object' && error !== null && 'code' in error ? error.code : undefined
  return typeof code === 'string' && code.length >= 1 && code.length <= 64 ? code : undefined
}
