import { messageOf } from '../../../shared/result'
import type { RScriptMeta } from '../../../shared/scripts'
import { log } from '../../app'
import { listScripts } from '../../scripts'

/** The cards that use a package. */
export interface Usage {
  /** Their titles. */
  scripts: string[]
  /** Each of them can go without it. */
  onlyOptional: boolean
}

export interface UsageIndex {
  /** By the package's exact name: R tells capitals apart. */
  r: Map<string, Usage>
  /** By `plainName`. */
  python: Map<string, Usage>
  /** Titles of the cards that may use any Python package. */
  viaReticulate: string[]
}

export async function buildUsageIndex(): Promise<UsageIndex> {
  const index: UsageIndex = { r: new Map(), python: new Map(), viaReticulate: [] }
  for (const card of await loadScriptCatalog()) {
    const title = (card.title || card.id).trim()
    const { packages, optionalPackages = [], pythonPackages = [], optionalPythonPackages = [] } = card
    for (const name of packages.filter(isValidPackageName)) note(index.r, name, title, false)
    for (const name of optionalPackages.filter(isValidPackageName)) note(index.r, name, title, true)
    for (const name of pythonPackages) note(index.python, plainName(name), title, false)
    for (const name of optionalPythonPackages) note(index.python, plainName(name), title, true)
  }
  index.viaReticulate = index.r.get('reticulate')?.scripts ?? []
  return index
}

export function isValidPackageName(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z][A-Za-z0-9.]{0,63}$/.test(value)
}

/** Python's packages are the same however their names' dashes and letters are written. */
export function plainName(name: string): string {
  return name.toLowerCase().replace(/[-_.]+/g, '-')
}

async function loadScriptCatalog(): Promise<RScriptMeta[]> {
  try {
    return await listScripts()
  } catch (error) {
    log.warn('[R] Catálogo de scripts indisponível ao verificar pacotes:', messageOf(error))
    return []
  }
}

function note(packages: Map<string, Usage>, name: string, title: string, optional: boolean): void {
  const usage = packages.get(name) ?? { scripts: [], onlyOptional: true }
  if (!usage.scripts.includes(title)) usage.scripts.push(title)
  usage.onlyOptional &&= optional
  packages.set(name, usage)
}
