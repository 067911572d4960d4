/** Who is behind the data, and what must not tell it: pseudonyms, and the check of what leaves this machine. */
export { cellsThatStay, HELD_BACK } from './cells'
export { namePeople } from './columns'
export { confirmacoes, consumirConfirmacao, digestoDoEnvio } from './confirmations'
export { explainedAmong, isNameAlone, mayNameTest } from './explained'
export { describesVariables, identifiesPeople, isHeadingOfPeople, speaksOfPeople } from './headings'
export { spellingsOf, UNSPACED, writingsOf } from './names'
export {
  descreverAchados,
  literaisProibidos,
  type PrivacyFinding,
  varrerEnvioDoAssistente,
  varrerSaida,
  varrerTexto,
} from './outgoing'
export { disguise, haveOtherNames, isSamePerson, oneOf, type Person, personOf, tellApart } from './people'
export { comparavel, isPlaceholder } from './placeholders'
export {
  canBeName,
  canBeNamesake,
  hasUsualName,
  isOrdinary,
  isUnknown,
  lettersOf,
  mayNameSomebody,
} from './possible-names'
export { PERFIL } from './profile'
export { numberedId, type PseudonymLink, pseudonimoDe, readMap, studySeed } from './pseudonyms'
export { isCapitalized, readsLikeName } from './single-words'
