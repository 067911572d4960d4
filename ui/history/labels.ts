import { MODALITIES } from '../../shared/constants'
import { t } from '../shell'

export function modalityLabel(modality: string): string {
  if (!modality) return t('historico.modalidade.todas')
  const known = MODALITIES.find(({ value }) => value === modality)?.value
  return known ? t(`historico.modalidade.${known}`) : modality.toUpperCase()
}
