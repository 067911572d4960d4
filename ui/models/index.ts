export * from './AcoesDoPeso'
export * from './CardModel'
export * from './choice'
export * from './decision'
export * from './demands'
export * from './FichaModelo'
export * from './ModalLicenca'
export {
  EstadoDoModelo,
  produzidoLocalmente,
  SeloDaAmostra,
  SeloDeCompatibilidade,
  SeloDeEvidencia,
  SeloDeLicenca,
} from './marks'
export * from './metrics'
export * from './progress'
export { RemoveWeights } from './RemoveWeights'
export * from './sequence'
export * from './suggestions'
export * from './terms'
export * from './useModelos'
export * from './useValidations'
export * from './useWeights'
