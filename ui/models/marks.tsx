import type { ReactNode } from 'react'
import type { ImageKind } from '../../shared/files'
import type { ModelCatalogEntry, ModelStatus } from '../../shared/models'
import type { Traduzir, TraduzirPlural } from '../shell'

// Each draws something about one entry of the catalogue. While the catalogue is empty, nobody has an entry
// to give them.

export interface ModelFitVerdict {
  estado: 'sem-dado' | 'converter' | 'incompativel' | 'depende' | 'compativel'
  /** A sentence that says why. */
  motivo: string
}

/** What the kind of the open document says about a model; the document itself is not read. */
export function compatibilidade(
  _entry: ModelCatalogEntry,
  _document: { name: string; kind: ImageKind } | null,
  t: Traduzir,
  _tn: TraduzirPlural,
): ModelFitVerdict {
  return { estado: 'sem-dado', motivo: t('estado.indisponivel') }
}

export function SeloDeCompatibilidade(_: { compat: ModelFitVerdict }) {
  return null
}

export function SeloDeLicenca(_: { entry: ModelCatalogEntry }) {
  return null
}

export function EstadoDoModelo(_: { entry: ModelCatalogEntry; status: ModelStatus }) {
  return null
}

export interface FichaModeloProps {
  entry: ModelCatalogEntry
  status?: ModelStatus
  nivel?: 'resumo' | 'completa'
  cabecalho?: boolean
  acoes?: ReactNode
}

export function FichaModelo(_: FichaModeloProps) {
  return null
}

export interface AcoesDoPesoProps {
  entry: ModelCatalogEntry
  status: ModelStatus
  /** An action on this model is under way. */
  ocupado: boolean
  cancelando: boolean
  onBaixar: () => void
  onCancelar: () => void
  onLerLicenca: () => void
  onRemover?: () => void
  onInstalarLocal?: () => void
}

export function AcoesDoPeso(_: AcoesDoPesoProps) {
  return null
}

export interface ModalLicencaProps {
  /** null: the dialog is closed. */
  entry: ModelCatalogEntry | null
  ocupado: boolean
  onFechar: () => void
  onAceitar: () => void
  /** Opens the full terms in the system's browser. */
  onAbrirTexto: (address: string) => void
}

export function ModalLicenca(_: ModalLicencaProps) {
  return null
}
