/*
 * Builds a complete environment snapshot from a value of any shape. Each field is read by itself,
 * so a wrong or missing one costs no other, and the helpers for interpreters and packages take
 * whatever isn't a record as an empty one.
 */
import { ENVIRONMENT_PARTS, type EnvironmentSnapshot } from '../../../shared/environment'
import { isRecord, lista, textoDe } from '../../../shared/values'

/** A complete record of whatever was read; what it lacks is empty. */
export function normalizarAmbiente(value: unknown): EnvironmentSnapshot {
  const fields = isRecord(value) ? value : {}
  // Used to filter the known parts, so that foreign names and duplicates fall out and the order is
  // that of ENVIRONMENT_PARTS.
  const unknown = lista(fields.naoConsultado)
  return {
    capturadoEm: textoDe(fields.capturadoEm),
    app: textoDe(fields.app),
    node: textoDe(fields.node),
    electron: textoDe(fields.electron),
    plataforma: textoDe(fields.plataforma),
    r: interpreterOf(fields.r),
    pacotesR: packagesOf(fields.pacotesR),
    python: interpreterOf(fields.python),
    pacotesPy: packagesOf(fields.pacotesPy),
    naoConsultado: ENVIRONMENT_PARTS.filter((part) => unknown.includes(part)),
    loaded: lista(fields.loaded).map(textoDe).filter(Boolean),
    ...(Array.isArray(fields.inUse) && { inUse: fields.inUse.map(textoDe).filter(Boolean) }),
  }
}

function interpreterOf(value: unknown): { versao: string; caminho: string } {
  const fields = isRecord(value) ? value : {}
  return { versao: textoDe(fields.versao), caminho: textoDe(fields.caminho) }
}

function packagesOf(value: unknown): Record<string, string> {
  const entries = Object.entries(isRecord(value) ? value : {}).map(([name, version]) => [
    name,
    textoDe(version),
  ])
  // An entry without a version is dropped, as a package that wasn't found.
  return Object.fromEntries(entries.filter(([name, version]) => name && version))
}
