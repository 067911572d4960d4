import { basename } from 'node:path'
import { ENDINGS } from '../../shared/files'
import type { FileEntry } from '../../shared/workspace'
import { log } from '../app'
import { parseBidsEntities } from '../workspace'

const EXT_AQUISICAO = new Set(ENDINGS.cohort)
const EXT_ACOMPANHANTE = new Set(ENDINGS.cohortCompanion)
const SUFIXOS_METADADOS = new Set(['sessions', 'scans'])

interface FileRole {
  /** "bold", "dwi.bval", "T1w_ce-gd": a scan with contrast is another kind than the plain one. */
  base: string
  /** "bold_task-rest_run-1" */
  qualified: string
}

/** What each file of a session is for, and its path. Those for which an earlier file leaves no role go to `leftOut`. */
export function papeisDaSessao(
  files: Pick<FileEntry, 'path'>[],
  leftOut: string[] = [],
): Record<string, string> {
  const found = files.flatMap(({ path }) => {
    const papel = papelDeArquivo(path)
    return papel ? [{ ...papel, path }] : []
  })
  const count = new Map<string, number>()
  for (const { base } of found) count.set(base, (count.get(base) ?? 0) + 1)

  const paths = new Map<string, string>()
  for (const { base, qualified, path } of found) {
    const papel = count.get(base)! > 1 ? qualified : base
    const first = paths.get(papel)
    if (first) {
      log.warn('[coorte] dois arquivos disputam o papel', papel, first, path)
      leftOut.push(path)
    } else paths.set(papel, path)
  }
  return Object.fromEntries(paths)
}

/** Null for a file that only describes others. */
export function papelDeArquivo(path: string): FileRole | null {
  const { suffix, task, acq, ce, run } = parseBidsEntities(path) ?? {}
  if (!suffix || SUFIXOS_METADADOS.has(suffix.toLowerCase())) return null
  const name = basename(path)
  const extension = name.slice(name.indexOf('.') + 1).toLowerCase()
  const isCompanion = EXT_ACOMPANHANTE.has(extension)
  if (!isCompanion && !EXT_AQUISICAO.has(extension)) return null
  const kind = isCompanion ? `${suffix}.${extension}` : suffix
  return { base: roleOf(kind, { ce }), qualified: roleOf(kind, { task, acq, ce, run }) }
}

function roleOf(kind: string, entities: Record<string, string | undefined>): string {
  const told = Object.entries(entities).flatMap(([key, value]) => (value ? `${key}-${value}` : []))
  return [kind, ...told].join('_')
}
