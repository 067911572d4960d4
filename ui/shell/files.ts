import { EXT_KIND, type FileFilter, type ImageKind } from '../../shared/files'
import { kindLabel } from './format'

/**
 * The address of a picture on disk. A page can't show `file:` addresses, so the host's own server hands
 * them out, and only from the folders that the application works in.
 */
export function urlDeArquivo(path: string): string {
  return `/arquivo?caminho=${encodeURIComponent(path)}`
}

/** What a file dialog offers: files of all these kinds, those of each kind alone, and everything. */
export function fileFilters(kinds: readonly ImageKind[], accepted: string, everything: string): FileFilter[] {
  const perKind = kinds.map((kind) => ({ name: kindLabel(kind), extensions: extensionsOf(kind) }))
  return [
    { name: accepted, extensions: kinds.flatMap(extensionsOf) },
    ...perKind,
    { name: everything, extensions: ['*'] },
  ].filter(({ extensions }) => extensions.length > 0)
}

/** File dialogs know only one-part extensions: "gz" stands for "nii.gz". */
function extensionsOf(kind: ImageKind): string[] {
  return Array.from(EXT_KIND)
    .filter(([extension, its]) => its === kind && !extension.includes('.'))
    .map(([extension]) => extension)
}
