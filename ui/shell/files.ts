/**
 * The address of a picture on disk. A page can't show `file:` addresses, so the host's own server hands
 * them out, and only from the folders that the application works in.
 */
export function urlDeArquivo(path: string): string {
  return `/arquivo?caminho=${encodeURIComponent(path)}`
}
