import { idiomaAtual } from '../app'
import { isSameState, stateOf } from './files'
import type { SignalSource } from './source'

const MAX_HEADER_CACHE = 8

const headerCache = new Map<string, { source: SignalSource; language: string }>()

/** The source of a header file, parsed anew after a change of any of its files or of the language. */
export async function loadSource(
  path: string,
  parse: (path: string) => Promise<SignalSource>,
): Promise<SignalSource> {
  const language = idiomaAtual()
  const cached = headerCache.get(path)
  if (cached?.language === language && (await isCurrent(cached.source))) return cached.source
  headerCache.delete(path)
  const source = await parse(path)
  headerCache.set(path, { source, language })
  if (headerCache.size > MAX_HEADER_CACHE) headerCache.delete(headerCache.keys().next().value!)
  return source
}

async function isCurrent({ files }: SignalSource): Promise<boolean> {
  const now = await Promise.all(files.map((file) => stateOf(file.path)))
  return now.every((state, i) => isSameState(state, files[i]!))
}
