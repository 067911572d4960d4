import { type SignalChannel, type SignalWindow, samplesWithin } from '../../../shared/signals'
import type { Translate } from '../../shell'
import { type DisplayFilters, filterChannels, filtrarParaExibicao } from './filters'
import {
  type ChannelKind,
  channelQuantity,
  corDoTipo,
  type Quantity,
  TIPOS,
  unidadeDoCanal,
  unitScale,
} from './kinds'
import { extremos, mediana } from './scale'

/** What each trace is measured against: what the recorder chose, the mean of all, or the next channel. */
export type Montage = (typeof MONTAGES)[number]
export const MONTAGES = ['original', 'media-comum', 'bipolar'] as const

export const MONTAGEM_LABEL = {
  original: 'sinal.montagem.original',
  'media-comum': 'sinal.montagem.media_comum',
  bipolar: 'sinal.montagem.bipolar',
} as const satisfies Record<Montage, string>

export const MONTAGEM_AJUDA = {
  original: 'sinal.montagem.ajuda_original',
  'media-comum': 'sinal.montagem.ajuda_media_comum',
  bipolar: 'sinal.montagem.ajuda_bipolar',
} as const satisfies Record<Montage, string>

export function rotuloMontagem(t: Translate, montage: Montage): string {
  return t(MONTAGEM_LABEL[montage])
}

/** One line of the plot. */
export interface DisplayTrace {
  /** "c3" is channel 3, "b0-1" the difference of channels 0 and 1. */
  chave: string
  rotulo: string
  tipo: ChannelKind
  /** With what it shares a scale. */
  medida: Quantity
  unidade: string
  /** What one of these units is in those of the kind. */
  escala: number
  cor: string
  dados: Float32Array
  /** Of the finite values. */
  min: number
  max: number
  /** What its lane is drawn around: a recorder's offset says nothing, and an artefact moves only the extremes. */
  centro: number
  /** When the first value was taken, in seconds: of a slow channel, up to a sample before the window. */
  inicio: number
  /** Values per second. */
  taxa: number
  /** The channels it is made of. */
  origem: number[]
}

export interface Traces {
  tracos: DisplayTrace[]
  /** Channels that a bipolar montage leaves without a trace of their own. */
  omitidos: number
}

/** The traces of a window: set against what the montage says, then filtered for display. */
export function construirTracos(
  window: SignalWindow,
  channels: SignalChannel[],
  /** Indices in drawing order. */
  drawn: readonly number[],
  kinds: ReadonlyMap<number, ChannelKind>,
  montage: Montage,
  filters: DisplayFilters,
  durationSeconds: number,
  t: Translate,
  /** Channels that enter the common average, drawn or not. */
  averaged: readonly number[] = drawn,
): Traces {
  const values = new Map(window.channels.map(({ index, data }) => [index, data]))
  const sourcesOf = (indices: readonly number[]) =>
    indices
      .filter((index) => values.has(index))
      .map((index): Source => {
        const label =
          channels[index]?.label.trim() || window.channels.find((one) => one.index === index)?.label
        return {
          index,
          rotulo: label || t('sinal.canal.generico', { n: index + 1 }),
          tipo: kinds.get(index) ?? 'MISC',
          escala: unitScale(channels[index] ?? {}, kinds.get(index) ?? 'MISC'),
          dados: values.get(index)!,
        }
      })
  const { lines, omitidos } = arrange(sourcesOf(drawn), sourcesOf(averaged), montage, t)
  // Last, because it takes longest, and a common average may need many more channels than are drawn.
  const filtered = filterChannels(
    lines.map(({ dados }) => dados),
    (data) => (durationSeconds > 0 ? data.length / durationSeconds : 0),
    filters,
  )

  const countByKind = new Map<ChannelKind, number>()
  const tracos = lines.map((line, i): DisplayTrace => {
    const dados = filtered[i]!
    const position = countByKind.get(line.tipo) ?? 0
    countByKind.set(line.tipo, position + 1)
    const channel = channels[line.origem[0]!]
    return {
      ...line,
      dados,
      medida: channelQuantity(channel ?? {}, line.tipo),
      unidade: unidadeDoCanal(channel ?? {}, line.tipo),
      cor: corDoTipo(line.tipo, position),
      ...extremos(dados),
      centro: mediana(dados),
      ...placeInTime(dados, channel, window),
    }
  })
  return { tracos, omitidos }
}

/** The values share the time of the samples that the window has of the channel, also where they are fewer. */
function placeInTime(data: Float32Array, channel: SignalChannel | undefined, window: SignalWindow) {
  const { startSeconds, durationSeconds } = window
  const samplingRate = channel?.samplingRate || data.length / durationSeconds
  const { first, end } = samplesWithin(samplingRate, startSeconds, durationSeconds)
  return { inicio: first / samplingRate, taxa: (data.length * samplingRate) / Math.max(1, end - first) }
}

interface Source extends Pick<DisplayTrace, 'rotulo' | 'tipo' | 'escala' | 'dados'> {
  index: number
}

type Line = Pick<DisplayTrace, 'chave' | 'rotulo' | 'tipo' | 'escala' | 'dados' | 'origem'>

function arrange(
  present: Source[],
  averaged: Source[],
  montage: Montage,
  t: Translate,
): { lines: Line[]; omitidos: number } {
  if (montage === 'bipolar') return chain(present)
  const reference =
    montage === 'media-comum'
      ? referenciaMediaComum(
          averaged.filter(isReferenceable).map(({ dados, escala }) => times(dados, escala)),
        )
      : null
  const lines = present.map((source) =>
    reference && isReferenceable(source)
      ? {
          ...alone(source),
          rotulo: t('sinal.montagem.sufixo_media', { canal: source.rotulo }),
          dados: diferencaEntreCanais(source.dados, times(reference, 1 / source.escala), source.dados.length),
        }
      : alone(source),
  )
  return { lines, omitidos: 0 }
}

/** Each channel less its neighbour, within runs of one kind: n channels give n - 1 traces. */
function chain(present: Source[]): { lines: Line[]; omitidos: number } {
  let omitidos = 0
  const lines = present.flatMap((source, i): Line[] => {
    if (!isReferenceable(source)) return [alone(source)]
    const next = present[i + 1]
    if (next?.tipo !== source.tipo) {
      omitidos++
      return []
    }
    return [
      {
        chave: `b${source.index}-${next.index}`,
        rotulo: pairLabel(source.rotulo, next.rotulo),
        tipo: source.tipo,
        escala: source.escala,
        dados: diferencaEntreCanais(source.dados, times(next.dados, next.escala / source.escala)),
        origem: [source.index, next.index],
      },
    ]
  })
  return { lines, omitidos }
}

/** "Fp1–F3" says as much as "EEG Fp1-REF–EEG F3-REF", which doesn't fit beside its trace. */
function pairLabel(first: string, second: string): string {
  // Words, and between them what separates them.
  const [a, b] = [first, second].map((label) => label.split(/([\s:_/-]+)/)) as [string[], string[]]
  const most = Math.min(a.length, b.length) - 1
  let before = 0
  while (before < most && a[before] === b[before]) before += 2
  let after = 0
  while (before + after < most && a.at(-1 - after) === b.at(-1 - after)) after += 2
  return [a, b].map((words) => words.slice(before, words.length - after).join('')).join('–')
}

function alone({ index, ...source }: Source): Line {
  return { ...source, chave: `c${index}`, origem: [index] }
}

function isReferenceable({ tipo }: { tipo: ChannelKind }): boolean {
  return TIPOS[tipo].referenciavel
}

/** What the spectrum panel analyses. */
export interface FocusSeries {
  dados: Float32Array
  /** Values per second. */
  taxa: number
}

/** The trace in focus, from a window that holds its channels with more samples than are drawn. */
export function serieDoFoco(
  window: SignalWindow,
  { origem, tipo }: Pick<DisplayTrace, 'origem' | 'tipo'>,
  montage: Montage,
  filters: DisplayFilters,
  /** The channels that enter the common average. */
  referenceable: readonly number[],
  durationSeconds: number,
  /** As in `DisplayTrace`, by channel. */
  scaleOf: (index: number) => number,
): FocusSeries | null {
  // In the unit of the trace.
  const dataOf = (index: number) => {
    const data = window.channels.find((channel) => channel.index === index)?.data ?? new Float32Array(0)
    return times(data, scaleOf(index) / scaleOf(origem[0]!))
  }
  const first = dataOf(origem[0]!)
  if (first.length === 0 || durationSeconds <= 0) return null
  let dados = first
  if (montage === 'bipolar' && origem.length === 2) {
    const second = dataOf(origem[1]!)
    if (second.length === 0) return null
    dados = diferencaEntreCanais(first, second)
  } else if (montage === 'media-comum' && TIPOS[tipo].referenciavel) {
    const reference = referenciaMediaComum(referenceable.map(dataOf))
    if (reference) dados = diferencaEntreCanais(first, reference, first.length)
  }
  const taxa = dados.length / durationSeconds
  return { dados: filtrarParaExibicao(dados, taxa, filters), taxa }
}

/** Channels in millivolts and in microvolts meet in one unit. */
function times(data: Float32Array, factor: number): Float32Array {
  return factor === 1 ? data : data.map((value) => value * factor)
}

/** Null for fewer than two channels: less itself, one would be flat. */
function referenciaMediaComum(channels: Float32Array[]): Float32Array | null {
  const present = channels.filter(({ length }) => length > 0)
  if (present.length < 2) return null
  const sum = new Float64Array(Math.max(...present.map(({ length }) => length)))
  for (const data of present) addStretched(data, sum)
  return Float32Array.from(sum, (value) => value / present.length)
}

function addStretched(data: Float32Array, sum: Float64Array) {
  const step = data.length / sum.length
  if (step === 1) for (let i = 0; i < sum.length; i++) sum[i]! += data[i]!
  else for (let i = 0; i < sum.length; i++) sum[i]! += data[Math.floor(i * step)]!
}

/** Of the longer one's length, unless told otherwise. */
function diferencaEntreCanais(
  a: Float32Array,
  b: Float32Array,
  length = Math.max(a.length, b.length),
): Float32Array {
  const out = new Float32Array(length)
  if (a.length === length && b.length === length) {
    for (let i = 0; i < length; i++) out[i] = a[i]! - b[i]!
    return out
  }
  for (let i = 0; i < length; i++) out[i] = amostraEm(a, i, length) - amostraEm(b, i, length)
  return out
}

/** How far a trace goes from the middle of its lane. */
export function reach({ min, max, centro }: Pick<DisplayTrace, 'min' | 'max' | 'centro'>): number {
  return Math.max(max - centro, centro - min)
}

/** The value at a place of a series stretched to another length: the nearest earlier one. */
function amostraEm(values: Float32Array, position: number, length: number): number {
  return values[Math.min(values.length - 1, Math.floor((position * values.length) / length))] ?? 0
}
