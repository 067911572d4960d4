/** Who is behind the data, and what must not tell it: pseudonyms, and the check of what leaves this machine. */
export { confirmacoes, consumirConfirmacao, digestoDoEnvio } from './confirmations'
export {
  descreverAchados,
  literaisProibidos,
  type PrivacyFinding,
  varrerEnvioDoAssistente,
  varrerSaida,
  varrerTexto,
} from './outgoing'
export { comparavel, isPlaceholder } from './placeholders'
export { type PseudonymLink, pseudonimoDe, readMap, studySeed } from './pseudonyms'
