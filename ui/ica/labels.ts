import { number, type Translate } from '../shell'
import { CLASSES_CONHECIDAS } from './table'

/** Other classes than those that we know are shown as the table has them. */
export function className(t: Translate, name: string): string {
  const known = CLASSES_CONHECIDAS.find((one) => one === name)
  return known ? t(`ica.classe.${known}`) : name
}

export function labelName(t: Translate, label: string): string {
  return label ? className(t, label) : t('ica.rotulo.ausente')
}

/** With three decimals, or a dash. */
export function score(value: number): string {
  return number(Number.isFinite(value) ? value : null, 3)
}
