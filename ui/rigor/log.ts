import { isRecord, lista } from '../../shared/values'

const KEY = 'lumacrest.congelamento.registro'
const MAX_EVENTOS = 200

/** What was frozen or unfrozen from this window. */
export interface FreezeLogEvent {
  quando: string
  projectId: string
  modelId: string
  acao: 'congelou' | 'descongelou'
  arquivos: { arquivo: string; sha256: string }[]
}

/** Of all projects, the newest first. */
export function lerRegistro(): FreezeLogEvent[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) || '[]')
    return lista(stored).flatMap(eventOf)
  } catch {
    return []
  }
}

function eventOf(value: unknown): FreezeLogEvent[] {
  if (!isRecord(value)) return []
  const { acao } = value
  const [quando, projectId, modelId] = [value.quando, value.projectId, value.modelId].map(textOf)
  if (!quando || !projectId || !modelId || (acao !== 'congelou' && acao !== 'descongelou')) return []
  const files = lista(value.arquivos).filter(isRecord)
  const arquivos = files
    .map((file) => ({ arquivo: textOf(file.arquivo), sha256: textOf(file.sha256) }))
    .filter(({ arquivo }) => arquivo)
  return [{ quando, projectId, modelId, acao, arquivos }]
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** Answers the whole log. */
export function gravarRegistro(event: FreezeLogEvent): FreezeLogEvent[] {
  const events = [event, ...lerRegistro()].slice(0, MAX_EVENTOS)
  try {
    localStorage.setItem(KEY, JSON.stringify(events))
  } catch {
    // The log helps people's memory; the project's own record is the back end's.
  }
  return events
}
