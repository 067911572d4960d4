import type { DisplayFilters } from '../../../shared/signals'
import { sci, type Translate } from '../../shell'

export const FILTROS_DESLIGADOS: DisplayFilters = { passaAlta: null, passaBaixa: null, notch: null }

export function algumFiltroAtivo({ passaAlta, passaBaixa, notch }: DisplayFilters): boolean {
  return passaAlta !== null || passaBaixa !== null || notch !== null
}

export function descreverFiltros(t: Translate, { passaAlta, passaBaixa, notch }: DisplayFilters): string {
  const parts = [
    passaAlta !== null && t('sinal.filtros.pa', { valor: sci(passaAlta, 3) }),
    passaBaixa !== null && t('sinal.filtros.pb', { valor: sci(passaBaixa, 3) }),
    notch !== null && t('sinal.filtros.notch', { valor: notch }),
  ]
  return parts.filter(Boolean).join(' · ') || t('sinal.filtros.nenhum')
}
