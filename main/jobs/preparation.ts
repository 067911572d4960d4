import { constants, type Stats } from 'node:fs'
import { access, stat } from 'node:fs/promises'
import type { JobRequest } from '../../shared/jobs'
import type { RScriptMeta } from '../../shared/scripts'
import { isRecord } from '../../shared/values'
import { isExecutableFile, log, Refusal, requireAnswers, safeResolve, t } from '../app'
import { detectR, execREmbarcadoMac, rInstallUrl } from '../r'
import { readScript } from '../scripts'

/** What is checked and made ready before a job gets a folder. */

export const LIMITE_CODIGO = 4_000_000
/** More than the page may name: other capabilities run cards on whole cohorts. */
const MAX_ARQUIVOS_ENTRADA = 2000
const MAX_PARAMETROS = 400
const LONGEST_LABEL = 160
const UNSAFE_NAMES = new Set(['__proto__', 'constructor', 'prototype'])

/** The executable to run. */
export async function verificarRuntime(): Promise<string> {
  const { available, rscriptPath } = await detectR()
  if (available && rscriptPath && isExecutableFile(rscriptPath)) return rscriptPath
  const bundled = execREmbarcadoMac()
  if (!bundled) {
    throw new Refusal('R_NAO_ENCONTRADO', t('erro.execucao_r.r_nao_encontrado', { url: rInstallUrl() }))
  }
  log.info('[R] Sem R do sistema; usando o R que veio no pacote:', bundled)
  return bundled
}

export interface ResolvedCode {
  code: string
  /** It isn't what the card holds. */
  isEdited?: boolean
  /** What the library knows of the card; it may be gone, while its code is still on a person's desk. */
  card?: RScriptMeta
}

/** The code as a person edited it, else the card's. */
export async function resolverCodigo(id: string, edited: JobRequest['code']): Promise<ResolvedCode> {
  if (edited && edited.length > LIMITE_CODIGO) {
    throw new Refusal('CODIGO_GRANDE', t('erro.execucao_r.codigo_grande'))
  }
  const found = await readScript(id)
  const card = found.ok ? found.data.meta : undefined
  if (edited?.trim()) return { code: edited, isEdited: !found.ok || found.data.code !== edited, card }
  if (found.ok && found.data.code.trim()) return { code: found.data.code, card }
  const values = { script: id, detalhe: found.ok ? '' : found.error }
  const key = found.ok ? 'erro.execucao_r.script_nao_encontrado' : 'erro.execucao_r.script_ilegivel'
  throw new Refusal('SCRIPT_ILEGIVEL', t(key, values))
}

/** The absolute paths of files and folders that can be read. */
export async function validarEntradas(inputs: unknown): Promise<string[]> {
  if (!Array.isArray(inputs)) throw new Refusal('ENTRADAS_INVALIDAS', t('erro.execucao_r.entradas_invalidas'))
  if (inputs.length > MAX_ARQUIVOS_ENTRADA) {
    throw new Refusal(
      'ENTRADAS_DEMAIS',
      t('erro.execucao_r.entradas_demais', { maximo: MAX_ARQUIVOS_ENTRADA }),
    )
  }
  // A run that is repeated names files that its request doesn't.
  await requireAnswers(inputs)
  const paths: string[] = []
  for (const input of inputs) {
    if (typeof input !== 'string') {
      throw new Refusal('ENTRADA_INVALIDA', t('erro.execucao_r.entrada_item_invalido'))
    }
    const caminho = safeResolve(input)
    if (!caminho) {
      throw new Refusal('CAMINHO_INVALIDO', t('erro.execucao_r.entrada_caminho_invalido', { caminho: input }))
    }
    const found = await readable(caminho).catch(() => {
      throw new Refusal('ENTRADA_ILEGIVEL', t('erro.execucao_r.entrada_ilegivel', { caminho }))
    })
    if (!found.isFile() && !found.isDirectory()) {
      throw new Refusal('ENTRADA_INVALIDA', t('erro.execucao_r.entrada_nao_e_arquivo', { caminho }))
    }
    paths.push(caminho)
  }
  return paths
}

async function readable(path: string): Promise<Stats> {
  await access(path, constants.R_OK)
  return stat(path)
}

export function normalizarParametros(params: unknown): Record<string, unknown> {
  if (!isRecord(params)) return {}
  const accepted = Object.entries(params).filter(
    ([name, value]) =>
      name &&
      !name.includes('\0') &&
      !UNSAFE_NAMES.has(name) &&
      !['function', 'symbol'].includes(typeof value),
  )
  return Object.fromEntries(accepted.slice(0, MAX_PARAMETROS))
}

/** One line that fits a list; null for a label that says nothing. */
export function limparRotulo(label: unknown): string | null {
  if (typeof label !== 'string') return null
  const text = label.replace(/[\0-\x1f\x7f\s]+/g, ' ').trim()
  return text.length > LONGEST_LABEL ? `${text.slice(0, LONGEST_LABEL - 3)}…` : text || null
}
