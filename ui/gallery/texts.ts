import type { TextKey } from '../../shared/i18n'
import type { Translate } from '../shell'

/** What people call a family, or with ".dica" what it is for; one that nobody knows keeps its name. */
export function familyLabel(familia: string, t: Translate, ending: '' | '.dica' = ''): string {
  const key = `galeria.familia.${familia}${ending}` as TextKey
  const text = t(key)
  return text === key ? (ending ? '' : familia) : text
}
