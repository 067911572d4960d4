import { detectExt } from '../../shared/files'
import type { TextKey } from '../../shared/i18n'
import { api, unwrap } from './api'
import { baseName } from './format'
import { t } from './language'
import { type ToastRequest, tellFailure, useStore } from './store'

type Content = () => string | Uint8Array | Promise<string | Uint8Array>

interface Telling {
  /**
   * The title that tells of the file; or what is done once it is written, such as writing what belongs beside it, and
   * answers what to say, if anything.
   */
  saved: TextKey | ((path: string) => Told | Promise<Told>)
  /** The title that tells of a failure. */
  failed: TextKey
  /** What the dialog calls such files, when it isn't their ending. */
  kind?: string
}
type Told = Omit<ToastRequest, 'kind'> | undefined

/** Asks the person where to save a file, writes it there and says so. Answers whether it was written. */
export async function saveFile(
  name: string,
  content: Content,
  { saved, failed, kind }: Telling,
): Promise<boolean> {
  try {
    const path = await writeWhereChosen(name, content, kind)
    if (!path) return false
    const told =
      typeof saved === 'string' ? { title: t(saved, { arquivo: baseName(path) }) } : await saved(path)
    if (told) useStore.getState().toast({ kind: 'success', ...told })
    return true
  } catch (error) {
    tellFailure(failed, error)
    return false
  }
}

/**
 * The same for screens that tell of it in a way of their own. The content is made once a place is chosen. Answers the
 * path, or null when the person changed their mind.
 */
export async function writeWhereChosen(
  name: string,
  content: Content,
  kind?: string,
): Promise<string | null> {
  const extension = detectExt(name)
  const path = await api.fs.saveDialog(name, [
    { name: kind ?? extension.toUpperCase(), extensions: [extension] },
  ])
  if (path) unwrap(await api.fs.writeFile(path, await content()))
  return path
}
