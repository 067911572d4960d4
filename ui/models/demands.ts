import type { ImageKind } from '../../shared/files'
import type { ModelCatalogEntry } from '../../shared/models'
import { kindLabel, number, type Translate, type TranslatePlural } from '../shell'

const SINAIS: readonly ImageKind[] = ['eeg', 'meg', 'fnirs']

/** What the person must bring; where the catalogue doesn't say it, what the network receives. */
export function linhasDeExigencia(entry: ModelCatalogEntry, t: Translate, tn: TranslatePlural): string[] {
  const wants = entry.requisitos ?? {}
  const roles = wants.combinacoes?.map((combination) => combination.join(' + '))
  const channels = readsSignals(entry) ? 'compat.exige.canais_sinal' : 'compat.exige.canais_volume'
  const lines = [
    wants.modalidades?.length && t('compat.exige.modalidades', { lista: kinds(wants.modalidades) }),
    wants.sequencias?.length && t('compat.exige.sequencias', { lista: wants.sequencias.join(' · ') }),
    roles?.length && t('compat.exige.combinacoes', { lista: roles.join(' · ') }),
    wants.mesmoEspaco && t('compat.exige.mesmo_espaco'),
    wants.semCranio && t('compat.exige.sem_cranio'),
    isNumber(wants.resolucaoMm) && t('compat.exige.resolucao_mm', { valor: medida(wants.resolucaoMm) }),
    wants.matriz && t('compat.exige.matriz', { valor: wants.matriz }),
    wants.espaco && t('compat.exige.espaco', { valor: wants.espaco }),
    isNumber(wants.canais) && t(channels, { valor: medida(wants.canais) }),
    isNumber(wants.taxaHz) && t('compat.exige.taxa_hz', { valor: medida(wants.taxaHz) }),
    isNumber(wants.janelaS) && t('compat.exige.janela_s', { valor: medida(wants.janelaS) }),
    wants.montagem && t('compat.exige.montagem'),
    wants.ica && t('compat.exige.ica'),
  ].filter((line) => typeof line === 'string' && line !== '') as string[]
  return lines.length > 0 ? lines : exigencias(entry, t, tn)
}

/** What the network itself receives, a line for each item. */
export function exigencias(entry: ModelCatalogEntry, t: Translate, tn: TranslatePlural): string[] {
  return Object.entries(entry.exige ?? {}).map(([campo, valor]) => {
    const value = typeof valor === 'string' && !valor.trim() ? Number.NaN : Number(valor)
    if (Number.isFinite(value)) {
      if (campo === 'canais')
        return tn(readsSignals(entry) ? 'modelos.exige.canais' : 'modelos.exige.volumes', value)
      if (campo === 'taxa_hz' || campo === 'janela_s' || campo === 'resolucao_mm')
        return t(`modelos.exige.${campo}`, { valor: medida(value) })
    }
    return campo === 'matriz'
      ? t('modelos.exige.matriz', { valor })
      : t('modelos.exige.generico', { campo, valor })
  })
}

/** The kinds of file that a model reads. */
export function modalidades(entry: ModelCatalogEntry, t: Translate): string {
  return entry.modalidades.length > 0 ? kinds(entry.modalidades) : t('modelos.compat.qualquer_tipo')
}

export interface ModelFitVerdict {
  estado: 'sem-dado' | 'converter' | 'incompativel' | 'depende' | 'compativel'
  /** A sentence that says why. */
  motivo: string
}

/** What the kind of the open document says about a model; the document itself is not read. */
export function compatibilidade(
  entry: ModelCatalogEntry,
  document: { name: string; kind: ImageKind } | null,
  t: Translate,
  tn: TranslatePlural,
): ModelFitVerdict {
  const lines = exigencias(entry, t, tn).join(' · ')
  if (!document) {
    const motivo = lines
      ? t('modelos.compat.sem_dado_exige', { exigencias: lines })
      : t('modelos.compat.sem_dado')
    return { estado: 'sem-dado', motivo }
  }

  const { name: arquivo, kind } = document
  if (entry.modalidades.length > 0 && !entry.modalidades.includes(kind)) {
    if (kind === 'dicom' && entry.modalidades.includes('nifti'))
      return { estado: 'converter', motivo: t('modelos.compat.converter', { arquivo }) }
    const values = { precisa: modalidades(entry, t), aberto: kindLabel(kind) }
    return { estado: 'incompativel', motivo: t('modelos.compat.modalidade', values) }
  }
  return lines
    ? { estado: 'depende', motivo: t('modelos.compat.depende', { exigencias: lines }) }
    : { estado: 'compativel', motivo: t('modelos.compat.compativel', { arquivo }) }
}

function readsSignals(entry: ModelCatalogEntry): boolean {
  return entry.modalidades.some((kind) => SINAIS.includes(kind))
}

function kinds(list: ImageKind[]): string {
  return list.map(kindLabel).join(' · ')
}

function isNumber(value: unknown): value is number {
  return typeof value === 'number'
}

function medida(value: number): string {
  return number(value, Number.isInteger(value) ? 0 : 2)
}
