import { statSync } from 'node:fs'
import { join } from 'node:path'
import { messageOf } from '../../shared/result'
import type { RScriptMeta } from '../../shared/scripts'
import { isRecord } from '../../shared/values'
import { log, modelsDir, t } from '../app'
import { findMeta } from '../scripts'
import { neighbours } from './neighbours'

const MAX_MODELOS_POR_EXECUCAO = 8
/** A folder with one of these holds a model that somebody put there by hand. */
const ARQUIVOS_PROCEDENCIA = ['procedencia.json', 'provenance.json']
const MODEL_CALL = /\btv_modelo(?:_arquivo|_procedencia)?\s*\(\s*(["'])([a-z0-9][a-z0-9._-]{0,63})\1/g

export interface ModelResolution {
  /** Folder of the weights, by model. */
  paths: Record<string, string>
  errors: Record<string, string>
  faltando: string[]
}

/** Makes the models ready that a job needs. */
export async function resolverModelos(
  code: string,
  params: unknown,
  card?: CardOfModels,
): Promise<ModelResolution> {
  const resolution: ModelResolution = { paths: {}, errors: {}, faltando: [] }
  for (const id of modelosDoCartao(code, params, card)) {
    const answer = await garantir(id)
    if ('path' in answer) resolution.paths[id] = answer.path
    else {
      resolution.errors[id] = answer.error || t('erro.modelos.falha_generica')
      resolution.faltando.push(id)
    }
  }
  const ready = Object.keys(resolution.paths)
  if (ready.length > 0) log.info('[R] Modelos prontos para a execução:', ready.join(', '))
  if (resolution.faltando.length > 0) {
    log.warn('[R] Modelos ausentes nesta máquina:', resolution.faltando.join(', '))
  }
  return resolution
}

type CardOfModels = Pick<RScriptMeta, 'builtin' | 'tags' | 'derivedFrom'>

/**
 * The models that a job's code or parameters name. A built-in card, and so its copy, declares the models that it runs:
 * another one among its parameters is only spoken of, as where a model's results are measured.
 */
export function modelosDoCartao(code: string, params: unknown, card?: CardOfModels): string[] {
  const chosen = extrairModelosDosParametros(params)
  const needed = card && isOurs(card) ? chosen.filter((id) => card.tags.includes(id)) : chosen
  return [...new Set([...extrairModelosDoCodigo(code), ...needed])].slice(0, MAX_MODELOS_POR_EXECUCAO)
}

/** Whether a card is built in, or a copy of one that is, or a copy of such a copy. */
function isOurs(card: CardOfModels): boolean {
  const seen = new Set<string>()
  let original: CardOfModels | undefined = card
  while (original && !original.builtin && original.derivedFrom && !seen.has(original.derivedFrom)) {
    seen.add(original.derivedFrom)
    original = findMeta(original.derivedFrom)
  }
  return original?.builtin ?? false
}

/** The models that the library's model functions are called with, as literal texts. */
export function extrairModelosDoCodigo(code: string): string[] {
  const ids = Array.from(semComentariosR(code).matchAll(MODEL_CALL), ([, , id]) => id!)
  return [...new Set(ids)].slice(0, MAX_MODELOS_POR_EXECUCAO)
}

export function extrairModelosDosParametros(params: unknown): string[] {
  if (!isRecord(params)) return []
  const known = new Set(knownIds())
  const named = Object.values(params).flatMap((value) => (typeof value === 'string' ? value.trim() : []))
  return [...new Set(named)].filter((id) => known.has(id)).slice(0, MAX_MODELOS_POR_EXECUCAO)
}

/** Quoted texts, which may hold a "#", are kept as they are. */
export function semComentariosR(code: string): string {
  const kept: string[] = []
  const special = /["'`#]/g
  let from = 0
  for (let found = special.exec(code); found; found = special.exec(code)) {
    const comment = found[0] === '#'
    const end = comment ? code.indexOf('\n', found.index) : endOfQuoted(code, found.index)
    kept.push(code.slice(from, comment ? found.index : end), comment ? '\n' : '')
    from = comment ? end + 1 : end
    if (end < 0) return kept.join('')
    special.lastIndex = from
  }
  return kept.join('') + code.slice(from)
}

/** The place after the closing quote. */
function endOfQuoted(code: string, start: number): number {
  for (let i = start + 1; i < code.length; i++) {
    if (code[i] === '\\') i++
    else if (code[i] === code[start]) return i + 1
  }
  return code.length
}

async function garantir(id: string): Promise<{ path: string } | { error: string }> {
  const folder = join(modelsDir(), id)
  let error = ''
  try {
    const answer = await neighbours.ensureModel(id)
    if (answer.ok && answer.data.state === 'pronto') return { path: answer.data.path || folder }
    if (!answer.ok) error = answer.error
  } catch (thrown) {
    error = messageOf(thrown)
  }
  // Of a model of the catalogue it is known when its weights are whole.
  return !knownIds().includes(id) && pastaDeModeloPronta(folder) ? { path: folder } : { error }
}

function pastaDeModeloPronta(folder: string): boolean {
  return ARQUIVOS_PROCEDENCIA.some((name) =>
    statSync(join(folder, name), { throwIfNoEntry: false })?.isFile(),
  )
}

function knownIds(): string[] {
  try {
    return neighbours.modelIds()
  } catch {
    return []
  }
}
