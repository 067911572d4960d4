import type { JobRequest } from '../../shared/jobs'
import type { ModelCatalogEntry, ModelTask } from '../../shared/models'
import type { LocalValidationRecord } from '../../shared/rigor'
import { metricName } from '../models'
import { dateShort, number, type Translate, type TranslatePlural } from '../shell'
import { COLUNAS_DA_TABELA, type ValidationPair } from './pairs'
import type { ReferenceOrigin } from './provenance'

const CARACTERES_DO_HASH = 12

/** The analysis that measures models of one kind, and how it is given predictions and references. */
export interface ValidationHarness {
  cardId: string
  tipo: LocalValidationRecord['tipo']
  entrada: 'pares-de-arquivo' | 'uma-tabela' | 'duas-tabelas'
  /** The names of the card's parameters. */
  params: { modelo: string; origem: string; criterio: string }
  colunas?: { exame?: string; referencia: string; predicao: string }
}

const OWN = { modelo: 'modelo', origem: 'origem_referencia', criterio: 'criterio_estudo' }

const ARNES_POR_TAREFA: Partial<Record<ModelTask, ValidationHarness>> = {
  segmentacao: {
    cardId: 'validar-modelo-segmentacao',
    tipo: 'segmentacao',
    entrada: 'pares-de-arquivo',
    params: { ...OWN, modelo: 'modelo_id' },
    colunas: { exame: 'col_id', referencia: 'col_referencia', predicao: 'col_predicao' },
  },
  classificacao: {
    cardId: 'validar-modelo-escore',
    tipo: 'escore',
    entrada: 'uma-tabela',
    params: OWN,
    colunas: { referencia: 'coluna_referencia', predicao: 'coluna_predicao' },
  },
  'anotacao-sinal': {
    cardId: 'validar-modelo-eventos',
    tipo: 'eventos',
    entrada: 'duas-tabelas',
    params: OWN,
  },
}

/** null: what the model gives can't be right or wrong. */
export function arnesDoModelo({ tarefa }: Pick<ModelCatalogEntry, 'tarefa'>): ValidationHarness | null {
  return ARNES_POR_TAREFA[tarefa] ?? null
}

/** @param tabela The table of pairs that was written, or the one that the person chose. */
export function entradasDoArnes(
  { entrada }: ValidationHarness,
  pares: ValidationPair[],
  tabela?: string,
): string[] {
  if (entrada !== 'duas-tabelas') return tabela ? [tabela] : []
  return pares.slice(0, 1).flatMap(({ referencia, predicao }) => [referencia, predicao])
}

export interface ValidationOrder {
  modelId: string
  inputFiles: string[]
  /** Of the table that the person chose. */
  colunas: { referencia: string; predicao: string }
  origem: ReferenceOrigin
  criterio: string
  label: string
}

export function montarPedido(harness: ValidationHarness, order: ValidationOrder): JobRequest {
  const { params, colunas, entrada } = harness
  const [exame, referencia, predicao] = COLUNAS_DA_TABELA
  const chosen = entrada === 'uma-tabela' ? order.colunas : { referencia, predicao }
  return {
    scriptId: harness.cardId,
    inputFiles: order.inputFiles,
    label: order.label,
    params: {
      [params.modelo]: order.modelId,
      [params.origem]: order.origem,
      [params.criterio]: order.criterio,
      ...(colunas && { [colunas.referencia]: chosen.referencia, [colunas.predicao]: chosen.predicao }),
      ...(colunas?.exame && { [colunas.exame]: exame }),
    },
  }
}

export function hashCurto(hash = ''): string {
  return hash.trim().slice(0, CARACTERES_DO_HASH)
}

/** What a validation comes to in one line: its first metric, the cases, the weights and the date. */
export function linhaDeEvidenciaLocal(
  record: Pick<LocalValidationRecord, 'metricas' | 'n' | 'pelaOrdem' | 'pesoSha256' | 'quando'>,
  { t, tn }: { t: Translate; tn: TranslatePlural },
): string | null {
  const hash = hashCurto(record.pesoSha256)
  for (const [name, { mediana, media }] of Object.entries(record.metricas)) {
    const value = mediana ?? media
    if (value === undefined) continue
    const line = t('validar.evidencia.linha', {
      metrica: metricName(name, t),
      valor: number(value, 3),
      n: number(record.n),
      peso: hash ? t('validar.resultado.peso', { hash }) : t('validar.resultado.sem_peso'),
      data: dateShort(record.quando),
    })
    return record.pelaOrdem ? `${line} · ${tn('galeria.evidencia.pela_ordem', record.pelaOrdem)}` : line
  }
  return null
}
