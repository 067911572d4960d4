import type { TextKey } from '../../../shared/i18n'
import { number, useI18n } from '../../shell'
import { isFiltered } from './regions'
import type { Motor } from './resources'
import { useTractState } from './state'

export const MOTOR_LABEL = {
  'fita-halo': 'tratos.motor.fita_halo',
  fita: 'tratos.motor.fita',
  linha: 'tratos.motor.linha',
  indefinido: 'tratos.motor.nenhum',
  'sem-webgl': 'tratos.motor.nenhum',
} as const satisfies Record<Motor, TextKey>

/** How many streamlines are shown, of how many. */
export function useSampling(): string {
  const { t } = useI18n()
  const sampling = useTractState((state) => state.buffers?.selecao)
  if (!sampling) return ''
  const { decimado, feixesMostrados, totalFeixes, passo } = sampling
  const total = number(totalFeixes)
  return decimado
    ? t('tratos.decimacao.aviso', { mostrados: number(feixesMostrados), total, passo: number(passo) })
    : t('tratos.decimacao.completo', { total })
}

/** What the regions leave; null without any. */
export function useChosen(): string | null {
  const { t } = useI18n()
  const filtered = useTractState(isFiltered)
  const selecionados = useTractState((state) => state.selecao?.quantos ?? 0)
  const total = useTractState((state) => state.selecao?.total ?? 0)
  if (!filtered) return null
  return t('tratos.regioes.contagem', { selecionados: number(selecionados), total: number(total) })
}

export function useFormat(): string {
  return useTractState((state) => state.tracto?.formato) === 'trk' ? 'TrackVis .trk' : 'MRtrix .tck'
}
