/*
 * Holds a model's demands on channels, sampling rate and recording length against the files given
 * to it, and words each answer as one check. The measured demands hand `judge` their own way of
 * reading, testing and phrasing a value; it looks at signal recordings only and settles the
 * verdict. A demand that is left to a person comes out as undetermined at once.
 */
import type { ModelCatalogEntry, ModelCompatibilityCheck, ModelCompatibilityInput } from '../models'
import { isVolume } from './roles'
import { isWithin } from './tolerance'
import { nomeDe, num, type Translate } from './wording'

const SINAIS = ['eeg', 'meg', 'fnirs']
const TOLERANCIA_TAXA_HZ = 0.001
const TOLERANCIA_JANELA_S = 0.001

/** A model of volumes counts files, one of signals the channels of each recording. */
export function checkChannels(
  { modalidades }: Pick<ModelCatalogEntry, 'modalidades'>,
  canais: number,
  entradas: ModelCompatibilityInput[],
  t: Translate,
): ModelCompatibilityCheck {
  // One signal modality is enough to be judged by recordings, even if the model lists volumes too.
  if (!modalidades.some((kind) => SINAIS.includes(kind))) {
    // Without volumes the count is 0, which fails a demand for one or more instead of leaving it
    // open.
    const count = entradas.filter(isVolume).length
    return {
      chave: 'canais',
      exigido: t('compat.exige.canais_volume', { valor: canais }),
      detectado: t('compat.detectado.canais_volume', { valor: count }),
      estado: count === canais ? 'ok' : 'falha',
    }
  }
  return {
    chave: 'canais',
    exigido: t('compat.exige.canais_sinal', { valor: canais }),
    ...judge(entradas, t, {
      measure: (entrada) => entrada.canais,
      fits: (count) => count === canais,
      tell: (arquivo, valor) => t('compat.detectado.canais_sinal', { arquivo, valor }),
      whyNot: (arquivo, detectado) => t('compat.motivo.canais', { arquivo, exigido: canais, detectado }),
    }),
  }
}

export function checkRate(
  taxaHz: number,
  entradas: ModelCompatibilityInput[],
  t: Translate,
): ModelCompatibilityCheck {
  return {
    chave: 'taxa_hz',
    exigido: t('compat.exige.taxa_hz', { valor: num(taxaHz, 3) }),
    ...judge(entradas, t, {
      measure: (entrada) => entrada.taxaHz,
      // Off by as much in either direction: for 250 Hz, 250.0005 fits and 250.01 doesn't.
      fits: (rate) => isWithin(Math.abs(rate - taxaHz), TOLERANCIA_TAXA_HZ),
      tell: (arquivo, rate) => t('compat.detectado.taxa_hz', { arquivo, valor: num(rate, 3) }),
    }),
  }
}

/** A longer recording holds the window. */
export function checkWindow(
  janelaS: number,
  entradas: ModelCompatibilityInput[],
  t: Translate,
): ModelCompatibilityCheck {
  return {
    chave: 'janela_s',
    exigido: t('compat.exige.janela_s', { valor: num(janelaS, 3) }),
    ...judge(entradas, t, {
      measure: (entrada) => entrada.duracaoS,
      // Not an absolute difference, so only a shortfall counts: for a window of 30 s, a recording
      // of 45 s gives −15 and fits, one of 29.9 s gives 0.1 and fails.
      fits: (duration) => isWithin(janelaS - duration, TOLERANCIA_JANELA_S),
      tell: (arquivo, duration) => t('compat.detectado.duracao_s', { arquivo, valor: num(duration, 2) }),
    }),
  }
}

/** No file says how its electrodes were placed or what was taken out of it: a person must. */
export function checkPending(chave: 'montagem' | 'ica', t: Translate): ModelCompatibilityCheck {
  return {
    chave,
    exigido: t(`compat.exige.${chave}`),
    detectado: null,
    estado: 'indeterminado',
    motivo: t(`compat.motivo.${chave}`),
  }
}

interface Measure {
  measure: (entrada: ModelCompatibilityInput) => number | undefined
  fits: (value: number) => boolean
  tell: (arquivo: string, value: number) => string
  /**
   * Without it, a failure carries no `motivo`.
   */
  whyNot?: (arquivo: string, value: number) => string
}

/** Tells of the first recording that doesn't fit, else of the first one measured. */
function judge(
  entradas: ModelCompatibilityInput[],
  t: Translate,
  { measure, fits, tell, whyNot }: Measure,
): Pick<ModelCompatibilityCheck, 'detectado' | 'estado' | 'motivo'> {
  // Files of other kinds neither fail the demand nor leave it open.
  const signals = entradas.filter(({ kind }) => SINAIS.includes(kind))
  const measured = signals.flatMap((entrada) => {
    const value = measure(entrada)
    // NaN is of type number too: it stays in as measured and then fails `fits`.
    return typeof value === 'number' ? [{ arquivo: nomeDe(entrada), value }] : []
  })
  const motivo = t('compat.motivo.sem_medida')
  // Also the answer when there is no signal recording at all.
  if (!measured[0]) return { detectado: null, estado: 'indeterminado', motivo }
  const broken = measured.find(({ value }) => !fits(value))
  const { arquivo, value } = broken ?? measured[0]
  const detectado = tell(arquivo, value)
  if (broken) return { detectado, estado: 'falha', ...(whyNot && { motivo: whyNot(arquivo, value) }) }
  // What was measured fits, but a recording without a measure keeps this from being 'ok'.
  return measured.length < signals.length
    ? { detectado, estado: 'indeterminado', motivo }
    : { detectado, estado: 'ok' }
}
