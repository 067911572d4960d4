import { detectExt, type ImageKind } from '../../shared/files'
import type { BidsEntities } from '../../shared/workspace'
import { baseName, kindIcon, kindLabel, MODALITY_LABEL, type Modality, t } from '../shell'

/** A check of where a recording's electrodes lie on the head, which an analysis writes. */
export function ehConferenciaDeEletrodos(path: string): boolean {
  return /(^|[\\/])cabeca-eletrodos[\\/]malha\.json$/i.test(path)
}

/** A map of where in the brain a signal arose, which an analysis writes. */
export function ehResultadoDeFonte(path: string): boolean {
  const [name = '', folder] = piecesOf(path)
  return folder === 'superficie-fonte' || /^(serie-fonte|mapa-de-fonte)(?!\w)/.test(name)
}

/** A table of the contacts of electrodes that lie in the brain: ours, or one of a BIDS dataset. */
export function ehTabelaDeContatos(path: string): boolean {
  const [name = '', folder] = piecesOf(path)
  return name === 'contatos-electrodes.tsv' || (folder === 'ieeg' && /(^|_)electrodes\.tsv$/.test(name))
}

/** The name and its folders, from the inside out. */
function piecesOf(path: string): string[] {
  return path
    .toLowerCase()
    .split(/[\\/]+/)
    .filter(Boolean)
    .reverse()
}

/** What kind of document it is. With its path, also those that are known by their name. */
export function rotuloDoTipo(kind: ImageKind, path = ''): string {
  return ehConferenciaDeEletrodos(path) ? t('visualizador.tipo.conferencia_eletrodos') : kindLabel(kind)
}

export function iconeDoTipo(kind: ImageKind, path = ''): string {
  return ehConferenciaDeEletrodos(path) ? '🎧' : kindIcon(kind)
}

/** The nearest folder that bears a modality's name tells it; failing that, what the file's name says. */
export function detectarModalidade(path: string, bids: BidsEntities | null): Modality | null {
  const folders = path.split(/[\\/]/).slice(0, -1).reverse()
  const names = [...folders, bids?.modality ?? ''].map((name) => name.toLowerCase())
  return names.find(isModality) ?? null
}

/** An identifier for an element of the document: the same path always gives the same one. */
export function domId(prefix: 'doc-tab' | 'doc-panel', path: string): string {
  let hash = 0
  for (let i = 0; i < path.length; i++) hash = (Math.imul(hash, 31) + path.charCodeAt(i)) | 0
  return `${prefix}-${Math.abs(hash).toString(36)}`
}

/** As the back end tells it of a file: "nii.gz". */
export function extensaoDe(path: string): string {
  return detectExt(baseName(path))
}

function isModality(name: string): name is Modality {
  return Object.hasOwn(MODALITY_LABEL, name)
}
