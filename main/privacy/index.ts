/** Who is behind the data, and what must not tell it: pseudonyms, and the check of what leaves this machine. */
export { HELD_BACK, holdsCheckedNumber, namesPeople, tellerOf } from './cells'
export { confirmacoes, consumirConfirmacao, digestoDoEnvio } from './confirmations'
export { holdsDay, isDay, isYear } from './days'
export { asksName, asksWho, saysWhose } from './headings'
export { plain, spellingsOf, UNSPACED, writingsOf } from './names'
export {
  descreverAchados,
  literaisProibidos,
  type PrivacyFinding,
  varrerEnvioDoAssistente,
  varrerSaida,
  varrerTexto,
} from './outgoing'
export { isOwnWord } from './own-words'
export { disguise, haveOtherNames, isSamePerson, oneOf, type Person, personOf, tellApart } from './people'
export { comparavel, isPlaceholder } from './placeholders'
export { PERFIL } from './profile'
export { numberedId, pseudonimoDe, readMap, studySeed } from './pseudonyms'
export { isOurs, mayNamePeople } from './rare-names'
export { hasUsualName, isMadeOfNames, mayBeName } from './usual-names'
