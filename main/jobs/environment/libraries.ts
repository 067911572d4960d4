import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getRInfo } from '../../r'

/** The version of an R package that is installed; empty when there is none. */
export type VersionOf = (name: string) => Promise<string>

/** Looks each package up once, where R would find it, without starting R. */
export function installedVersions(): VersionOf {
  const known = new Map<string, Promise<string>>()
  return (name) => {
    if (!known.has(name)) known.set(name, readVersion(name))
    return known.get(name)!
  }
}

async function readVersion(name: string): Promise<string> {
  for (const library of getRInfo().libPaths) {
    const description = await readFile(join(library, name, 'DESCRIPTION'), 'utf8').catch(() => null)
    if (description !== null) return /^Version:\s*(\S+)/m.exec(description)?.[1] ?? ''
  }
  return ''
}
