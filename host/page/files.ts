import './global'

/** Where files lie that were dropped on the page or picked in it; those without a path are left out. */
export async function pathsOf(files: Iterable<File>): Promise<string[]> {
  return (await globalThis.lumacrestWindow?.pathsOf([...files])) ?? []
}
