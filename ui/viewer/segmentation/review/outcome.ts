import { baseName, emailPlausivel } from '../../../shell'
import type { VolumeView } from '../../planes/view'
import type { SegmentationState } from '../algorithms/labels'
import { type Editing, isBusy } from '../state'
import { isLocked } from './actions'
import {
  compararSegmentos,
  type Decisions,
  decisoesConferidas,
  type EditCounts,
  type Nesting,
  type SegmentEdit,
} from './measures'
import { withInner } from './proposal'
import type { Review } from './review'
import { type MeasurementSpace, tabelaDeVolumes, type VolumeRow } from './volume-table'

const LIMITE_SEGMENTOS_AO_VIVO = 8

/** What a review comes to: on the screen, and in the files. */
export interface Outcome {
  espaco: MeasurementSpace
  contem: Nesting
  edicoes: SegmentEdit[]
  decisoes: Decisions
  linhas: VolumeRow[]
  recusados: number[]
}

export function outcomeOf(
  view: VolumeView,
  { dims, pixDims, segmentos }: SegmentationState,
  { proposta, verdict }: Pick<Review, 'proposta' | 'verdict'>,
  contagem: EditCounts,
): Outcome {
  const espaco = { dims, pixDims, rotulo: declaredSpace(view), origem: view.original }
  // Whoever deletes what was proposed refuses it, and the record must say so.
  const deleted = proposta.segmentos.filter(({ id }) => !segmentos.some((segment) => segment.id === id))
  const chosen = new Map(verdict.decisoes)
  for (const { id } of deleted) chosen.set(id, 'recusado')
  const all = [...segmentos, ...deleted]
  const recusados = all.map(({ id }) => id).filter((id) => chosen.get(id) === 'recusado')
  const contem = new Map(all.map(({ id }) => [id, withInner(all, proposta.segmentos, id).slice(1)]))
  const edicoes = compararSegmentos(contagem, all, contem, new Set(recusados))
  const decisoes = decisoesConferidas(edicoes, chosen)
  const linhas = tabelaDeVolumes(edicoes, decisoes, espaco)
  return { espaco, contem, edicoes, decisoes, linhas, recusados }
}

/** The space that a volume's name declares, as BIDS has it. */
export function declaredSpace({ volume: { filePath } }: VolumeView): string | undefined {
  return /(?:^|_)space-([a-z0-9]+)/i.exec(baseName(filePath))?.[1]
}

/** Many segments at once are more than people follow while they draw: they ask for them. */
export function isLive({ segmentos }: SegmentationState): boolean {
  return segmentos.length <= LIMITE_SEGMENTOS_AO_VIVO
}

/** Whether the segments' measures are to be shown. */
export function isMeasured({ estado, revisao, version }: Editing): boolean {
  return !!estado && !!revisao?.contagem && (isLive(estado) || revisao.requestedMeasure === version)
}

export function podeGravar(state: Editing): boolean {
  const { estado, revisao } = state
  if (!estado || !revisao?.modelo || revisao.isForbidden || isLocked(estado)) return false
  if (isBusy(state) || !isMeasured(state)) return false
  return revisao.revisor.nome.trim() !== '' && emailPlausivel(revisao.revisor.email)
}
