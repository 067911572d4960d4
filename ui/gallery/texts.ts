import type { Chave } from '../../shared/i18n'
import type { Traduzir } from '../shell'

/** What people call a family, or with ".dica" what it is for; one that nobody knows keeps its name. */
export function familyLabel(familia: string, t: Traduzir, ending: '' | '.dica' = ''): string {
  const key = `galeria.familia.${familia}${ending}` as Chave
  const text = t(key)
  return text === key ? (ending ? '' : familia) : text
}
