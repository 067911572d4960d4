import type { JobRecord } from '../../shared/jobs'
import type { ModelCatalogEntry } from '../../shared/models'
import { api, baseName, t, unwrap } from '../shell'
import { entradasDoArnes, montarPedido, type ValidationHarness } from './harness'
import { caminhoDaTabelaDePares, tabelaDePares, type ValidationPair } from './pairs'
import type { ReferenceOrigin } from './provenance'
import {
  ARQUIVO_VALIDACAO,
  lerResumoDaValidacao,
  metricasDeArtefatos,
  type ValidationSummary,
} from './summary'

const MAX_SUMMARY_BYTES = 2_000_000

/** What was true when the validation began; nothing that is changed later reaches its result. */
export interface ValidationRunSettings {
  origem: ReferenceOrigin
  /** How many cases were given; absent when only the analysis can tell. */
  n?: number
  /** So many of them were paired by the order of the files alone. */
  pelaOrdem: number
  criterio: string
}

export interface CasesToMeasure {
  pares: ValidationPair[]
  /** Files without a partner. */
  alone: Partial<ValidationPair>[]
  tabela?: string
  colunas: { referencia: string; predicao: string }
}

/** Answers the run's id. */
export async function startValidation(
  { id: modelId, titulo: modelo }: ModelCatalogEntry,
  harness: ValidationHarness,
  { pares, alone, tabela, colunas }: CasesToMeasure,
  { origem, criterio }: ValidationRunSettings,
): Promise<string> {
  const written = harness.entrada === 'pares-de-arquivo' ? await writePairs(pares, alone, modelId) : tabela
  const inputFiles = entradasDoArnes(harness, pares, written)
  const label = t('validar.job.rotulo', { modelo })
  const order = { modelId, inputFiles, colunas, origem, criterio, label }
  return unwrap(await api.jobs.run(montarPedido(harness, order))).id
}

async function writePairs(
  pares: ValidationPair[],
  alone: Partial<ValidationPair>[],
  modelId: string,
): Promise<string> {
  const answer = await api.fs.writeFile(caminhoDaTabelaDePares(pares, modelId), tabelaDePares(pares, alone))
  if (!answer.ok) throw new Error(t('validar.erro.tabela', { erro: answer.error }))
  return answer.data.path
}

/** What a finished validation measured; null when it left nothing of it. */
export async function lerResultado({ artifacts }: JobRecord): Promise<ValidationSummary | null> {
  const path = artifacts.find((artifact) => baseName(artifact.path) === ARQUIVO_VALIDACAO)?.path
  const text = path ? await api.fs.readText(path, MAX_SUMMARY_BYTES) : null
  const summary = text?.ok ? lerResumoDaValidacao(parsed(text.data)) : null
  if (summary) return summary
  const metricas = metricasDeArtefatos(artifacts)
  return Object.keys(metricas).length > 0 ? { metricas } : null
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return null
  }
}
