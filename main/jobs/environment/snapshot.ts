import { ENVIRONMENT_PARTS, type EnvironmentSnapshot } from '../../../shared/environment'
import { isRecord } from '../../../shared/is-record'

/** A complete record of whatever was read; what it lacks is empty. */
export function normalizarAmbiente(value: unknown): EnvironmentSnapshot {
  const fields = isRecord(value) ? value : {}
  const unknown = Array.isArray(fields.naoConsultado) ? fields.naoConsultado : []
  return {
    capturadoEm: textOf(fields.capturadoEm),
    app: textOf(fields.app),
    node: textOf(fields.node),
    electron: textOf(fields.electron),
    plataforma: textOf(fields.plataforma),
    r: interpreterOf(fields.r),
    pacotesR: packagesOf(fields.pacotesR),
    python: interpreterOf(fields.python),
    pacotesPy: packagesOf(fields.pacotesPy),
    naoConsultado: ENVIRONMENT_PARTS.filter((part) => unknown.includes(part)),
  }
}

export function textOf(value: unknown): string {
  return typeof value === 'string' && !value.includes('\0') ? value.trim() : ''
}

function interpreterOf(value: unknown): { versao: string; caminho: string } {
  const fields = isRecord(value) ? value : {}
  return { versao: textOf(fields.versao), caminho: textOf(fields.caminho) }
}

function packagesOf(value: unknown): Record<string, string> {
  const entries = Object.entries(isRecord(value) ? value : {}).map(([name, version]) => [
    name,
    textOf(version),
  ])
  return Object.fromEntries(entries.filter(([name, version]) => name && version))
}
