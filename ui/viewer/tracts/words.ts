/*
 * Turns the state of a tractogram into the words shown about it. The hooks each subscribe to small
 * pieces of the state, so a component renders again only when one of those changes.
 */
import type { TextKey } from '../../../shared/i18n'
import { number, useI18n } from '../../shell'
import { missingText } from '../streamlines'
import { isFiltered } from './regions'
import type { Motor } from './resources'
import { type TractState, useTractState } from './state'

export const MOTOR_LABEL = {
  'fita-halo': 'tratos.motor.fita_halo',
  fita: 'tratos.motor.fita',
  linha: 'tratos.motor.linha',
  indefinido: 'tratos.motor.nenhum',
  'sem-webgl': 'tratos.motor.nenhum',
} as const satisfies Record<Motor, TextKey>

/** Less is shown than there should be. */
export function isPartial({ buffers, info }: TractState): boolean {
  // Two separate causes: only a sample was loaded, or the file itself is incomplete.
  return Boolean(buffers?.selecao.decimado || info?.incompleto)
}

/** How many streamlines are shown, of how many. */
export function useSampling(): string {
  const { t } = useI18n()
  const sampling = useTractState((state) => state.buffers?.selecao)
  const missing = useTractState(({ info }) => info && missingText(info))
  // Returns only after all hooks have run, since React needs the same hooks in every render.
  if (!sampling) return ''
  const { decimado, feixesMostrados, totalFeixes, passo } = sampling
  const total = number(totalFeixes)
  // What is missing from the file replaces the message that all is shown. In a sample both are
  // said, joined by a dot.
  if (!decimado) return missing ?? t('tratos.decimacao.completo', { total })
  const sample = { mostrados: number(feixesMostrados), total, passo: number(passo) }
  return [t('tratos.decimacao.aviso', sample), missing].filter(Boolean).join(' · ')
}

/** What the regions leave; null without any. */
export function useChosen(): string | null {
  const { t } = useI18n()
  const filtered = useTractState(isFiltered)
  const selecionados = useTractState((state) => state.selecao?.quantos ?? 0)
  const total = useTractState((state) => state.selecao?.total ?? 0)
  // With a filter that leaves nothing the text still appears, with a count of 0; only the lack of
  // regions gives null.
  if (!filtered) return null
  return t('tratos.regioes.contagem', { selecionados: number(selecionados), total: number(total) })
}

export function useFormat(): string {
  // Every format but 'trk' gets the second name, also while nothing is loaded.
  return useTractState((state) => state.tracto?.formato) === 'trk' ? 'TrackVis .trk' : 'MRtrix .tck'
}
