/*
 * Works out how many independent components a recording can yield, judging by its header.
 * lerAntecedentes picks the known fields out of untyped data, postoDisponivel makes a rank of
 * them, and avisoDePosto compares that rank with a number of components. What is missing or
 * malformed becomes null or an empty list, so a header of the wrong shape reads as one that tells
 * nothing.
 */
import { isRecord, lista, numberIn, numeroOuNulo, trimmed } from '../../shared/values'

/** What was done to a recording before it was taken apart, as its header tells. */
export interface IcaSignalHistory {
  nCanais: number | null
  preprocessamento: { canaisRepostos: string[]; postoMedido: number | null; referencia: string | null }
  correcaoOcular: { rodou: boolean; piscadasDetectadas: number | null; reducaoMedianaPct: number | null }
}

/** How many independent signals the channels hold. */
export interface IcaRank {
  posto: number | null
  origem: 'medido' | 'contado' | 'desconhecido'
  descontoReferencia: number
  descontoInterpolacao: number
}

export interface IcaRankWarning {
  excedente: number
  posto: number
  origem: IcaRank['origem']
}

export function lerAntecedentes(header: unknown): IcaSignalHistory {
  // objectOf gives an empty object for what is not one, so the fields can be read below without a
  // check at each level.
  const { nChannels, channels, preprocessamento, correcaoOcular } = objectOf(header)
  const before = objectOf(preprocessamento)
  const eyes = objectOf(correcaoOcular)
  // Only EEG is taken apart, not the eyes and the heart recorded beside it.
  const eeg = lista(channels).filter((channel) => objectOf(channel).type === 'EEG').length
  // A count of 0 EEG channels, also when there is no list, falls back on nChannels.
  return {
    nCanais: eeg || numberOf(nChannels),
    preprocessamento: {
      canaisRepostos: lista(before.canaisRepostos).filter((name): name is string => trimmed(name) !== ''),
      postoMedido: numberOf(before.postoNumericoDepois),
      referencia: trimmed(objectOf(before.referencia).tipo) || null,
    },
    correcaoOcular: {
      rodou: isRecord(correcaoOcular),
      piscadasDetectadas: numberOf(eyes.piscadasDetectadas),
      reducaoMedianaPct: numberOf(eyes.reducaoMedianaPct),
    },
  }
}

export function postoDisponivel({ nCanais, preprocessamento }: IcaSignalHistory): IcaRank {
  const { postoMedido, referencia, canaisRepostos } = preprocessamento
  const descontoReferencia = referencia === 'media' ? 1 : 0
  const descontoInterpolacao = canaisRepostos.length
  const discounts = { descontoReferencia, descontoInterpolacao }
  // A measured rank above 0 is taken as it is; the discounts go along for information and are not
  // subtracted from it.
  if (postoMedido !== null && postoMedido > 0) return { posto: postoMedido, origem: 'medido', ...discounts }
  if (nCanais === null || nCanais <= 0) return { posto: null, origem: 'desconhecido', ...discounts }
  // 64 channels less 1 for the reference and 2 for replaced channels leave 61. The floor of 0
  // keeps a long list of replaced channels from giving a negative rank.
  const posto = Math.max(0, nCanais - descontoReferencia - descontoInterpolacao)
  return { posto, origem: 'contado', ...discounts }
}

/** More components than the rank are sums of the others. */
export function avisoDePosto({ posto, origem }: IcaRank, components: number): IcaRankWarning | null {
  // As many components as the rank is no excess: 30 against 30 gives null, 40 against 30 gives 10.
  if (posto === null || !Number.isFinite(components) || components <= 0 || components <= posto) return null
  return { excedente: components - posto, posto, origem }
}

function objectOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

/**
 * Takes a number or a text that holds one, so '64' counts as 64.
 */
function numberOf(value: unknown): number | null {
  return numeroOuNulo(value) ?? numberIn(trimmed(value))
}
