import { join } from 'node:path'
import { type IpcResult, messageOf } from '../../shared/result'
import type { InputsCheckResult, InputsRecord, RecordedInput } from '../../shared/rigor'
import { isRecord, lista, textoDe } from '../../shared/values'
import { diskReason, envelope, log, Refusal, readJson, t } from '../app'
import { getJob } from '../jobs'
import { gravarJsonAtomico, sha256DoConteudo, tamanhoDe } from './content'
import { caminhoDe, inteiroNaoNegativo } from './values'

export const ARQUIVO_ENTRADAS = 'entradas.json'

/** Writes down what a run read. A record that is there already stays, unless it is to be made anew. */
export function gravarEntradas(id: unknown, { regravar = false } = {}): Promise<IpcResult<InputsRecord>> {
  return envelope(async () => {
    const job = exigirExecucao(id)
    const pasta = caminhoDe(job.jobDir)
    if (!pasta) throw new Refusal('pasta-ausente', t('erro.rigor.execucao_sem_pasta', { id: job.id }))
    const existente = regravar ? null : await lerEntradas(job.id)
    if (existente) return existente
    const registro: InputsRecord = {
      jobId: job.id,
      gravadoEm: new Date().toISOString(),
      ...(await resumirEntradas(job.inputFiles)),
      tardio: textoDe(job.finishedAt) !== '',
    }
    try {
      gravarJsonAtomico(join(pasta, ARQUIVO_ENTRADAS), registro)
    } catch (error) {
      throw new Refusal('gravacao-falhou', t('erro.rigor.gravacao_falhou', { detalhe: diskReason(error) }))
    }
    return registro
  })
}

export function exigirExecucao(id: unknown) {
  const job = getJob(textoDe(id))
  if (job) return job
  throw new Refusal('desconhecido', t('erro.rigor.execucao_desconhecida', { id: textoDe(id) }))
}

async function resumirEntradas(inputFiles: string[]): Promise<Pick<InputsRecord, 'arquivos' | 'ausentes'>> {
  const arquivos: RecordedInput[] = []
  const ausentes: string[] = []
  for (const arquivo of inputFiles.map(caminhoDe).filter(Boolean)) {
    const bytes = await tamanhoDe(arquivo)
    const sha256 = bytes < 0 ? null : await resumoOuNulo(arquivo, 'resumir')
    if (sha256) arquivos.push({ arquivo, sha256, bytes })
    else ausentes.push(arquivo)
  }
  return { arquivos, ausentes }
}

async function resumoOuNulo(path: string, purpose: 'resumir' | 'conferir'): Promise<string | null> {
  try {
    return await sha256DoConteudo(path)
  } catch (error) {
    log.warn(`[rigor] entrada ilegível ao ${purpose}:`, path, messageOf(error))
    return null
  }
}

/** null when the run has none that can be read. */
export async function lerEntradas(id: unknown): Promise<InputsRecord | null> {
  const pasta = caminhoDe(getJob(textoDe(id))?.jobDir)
  if (!pasta) return null
  try {
    return normalizarEntradas(await readJson(join(pasta, ARQUIVO_ENTRADAS)))
  } catch {
    return null
  }
}

function normalizarEntradas(valor: unknown): InputsRecord | null {
  if (typeof valor !== 'object' || valor === null) return null
  const registro = valor as Partial<Record<keyof InputsRecord, unknown>>
  return {
    jobId: textoDe(registro.jobId),
    gravadoEm: textoDe(registro.gravadoEm),
    arquivos: lista(registro.arquivos)
      .filter(isRecord)
      .map(({ arquivo, sha256, bytes }) => ({
        arquivo: textoDe(arquivo),
        sha256: textoDe(sha256),
        bytes: inteiroNaoNegativo(bytes),
      }))
      .filter(({ arquivo, sha256 }) => arquivo && sha256),
    ausentes: lista(registro.ausentes).map(textoDe).filter(Boolean),
    tardio: registro.tardio === true,
  }
}

/** Whether the files that a run read still hold what they held. */
export function conferirEntradas(id: unknown): Promise<IpcResult<InputsCheckResult>> {
  return envelope(async () => {
    const registro = await lerEntradas(exigirExecucao(id).id)
    if (!registro) {
      const frases = [t('rigor.entradas.sem_registro')]
      return { confere: false, temRegistro: false, gravadoEm: '', divergencias: [], frases }
    }
    const divergencias: InputsCheckResult['divergencias'] = []
    for (const { arquivo, sha256: antes } of registro.arquivos) {
      const depois = (await tamanhoDe(arquivo)) < 0 ? '' : ((await resumoOuNulo(arquivo, 'conferir')) ?? '')
      if (depois !== antes)
        divergencias.push({ arquivo, antes, depois, frase: divergencia(arquivo, antes, depois) })
    }
    return {
      confere: divergencias.length === 0,
      temRegistro: true,
      gravadoEm: registro.gravadoEm,
      divergencias,
      frases: divergencias.map(({ frase }) => frase),
    }
  })
}

/** What is different about an input; a digest is empty where there is no such file. */
export function divergencia(arquivo: string, antes: string, depois: string): string {
  if (!antes) return t('rigor.entradas.nova', { arquivo })
  if (!depois) return t('rigor.entradas.ausente', { arquivo })
  return t('rigor.entradas.divergente', { arquivo, antes: abreviado(antes), depois: abreviado(depois) })
}

/** As much of a digest as people compare. */
export function abreviado(sha256: string): string {
  return sha256.slice(0, 12)
}
