import { areElectrodePairs } from '../../../shared/electrode-pairs'
import {
  type DisplayFilters,
  type MontageLine,
  type SignalChannel,
  type SignalMontage,
  type SignalWindow,
  samplesWithin,
} from '../../../shared/signals'
import type { Translate } from '../../shell'
import { algumFiltroAtivo } from './filters'
import {
  type ChannelKind,
  channelQuantity,
  corDoTipo,
  isForFilters,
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

/** Which channels are set against what. */
export interface Arrangement {
  montagem: Montage
  /** Indices in drawing order. */
  drawn: readonly number[]
  /** Channels that enter the common average, drawn or not. */
  averaged: readonly number[]
}

/** A trace before its samples are there. */
type Line = Pick<DisplayTrace, 'chave' | 'rotulo' | 'tipo' | 'escala' | 'origem'> & Pick<MontageLine, 'less'>

export interface Lines {
  lines: Line[]
  /** Channels that a bipolar montage leaves without a trace of their own. */
  omitidos: number
}

type Kinds = ReadonlyMap<number, ChannelKind>

export function arrange(
  channels: readonly SignalChannel[],
  kinds: Kinds,
  { montagem, drawn, averaged }: Arrangement,
  t: Translate,
): Lines {
  const pairs = recordedPairs(channels, kinds)
  const present = drawn.map((index): Line => {
    const channel = channels[index]!
    const tipo = kinds.get(index)!
    return {
      chave: `c${index}`,
      rotulo: channel.label.trim() || t('sinal.canal.generico', { n: index + 1 }),
      tipo,
      escala: unitScale(channel, tipo),
      origem: [index],
      less: null,
    }
  })
  const isReferenceable = ({ tipo, origem }: Line) => TIPOS[tipo].referenciavel && !pairs.has(origem[0]!)
  if (montagem === 'bipolar') return chain(present, isReferenceable)
  // Less itself, a single channel would be flat.
  if (montagem === 'original' || averaged.length < 2) return { lines: present, omitidos: 0 }
  const lines = present.map((line) =>
    isReferenceable(line)
      ? {
          ...line,
          rotulo: t('sinal.montagem.sufixo_media', { canal: line.rotulo }),
          less: { index: 'average' as const, times: 1 / line.escala },
        }
      : line,
  )
  return { lines, omitidos: 0 }
}

/** Each channel less its neighbour, within runs of one kind: n channels give n - 1 traces. */
function chain(present: Line[], isReferenceable: (line: Line) => boolean): Lines {
  let omitidos = 0
  const lines = present.flatMap((line, i): Line[] => {
    if (!isReferenceable(line)) return [line]
    const next = present[i + 1]
    if (next?.tipo !== line.tipo || !isReferenceable(next)) {
      omitidos++
      return []
    }
    const [first, second] = [line.origem[0]!, next.origem[0]!]
    return [
      {
        ...line,
        chave: `b${first}-${second}`,
        rotulo: pairLabel(line.rotulo, next.rotulo),
        origem: [first, second],
        less: { index: second, times: next.escala / line.escala },
      },
    ]
  })
  return { lines, omitidos }
}

const NO_ELECTRODE = /^([si]?eeg|ecog|pol)[\s:_/-]+(?=\S)/i
/** What all were recorded against; a number alone belongs to the name of a contact. */
const REFERENCE = /(?<=\S)[\s:_/-]+[^\s:_/-]*[a-z][^\s:_/-]*$/i

/** "Fp1–F3" says as much as "EEG Fp1-REF–EEG F3-REF", which doesn't fit beside its trace. */
function pairLabel(first: string, second: string): string {
  const before = NO_ELECTRODE.exec(first)?.[0] ?? ''
  const isShared = second.startsWith(before) && second.length > before.length
  const [a, b] = isShared ? [first.slice(before.length), second.slice(before.length)] : [first, second]
  const after = REFERENCE.exec(a)?.[0] ?? ''
  return b.endsWith(after) && b.length > after.length
    ? `${a.slice(0, a.length - after.length)}–${b.slice(0, b.length - after.length)}`
    : `${a}–${b}`
}

/** Channels that are differences between two electrodes already: they stay what they are in every montage. */
export function recordedPairs(channels: readonly SignalChannel[], kinds: Kinds): ReadonlySet<number> {
  const electrodes = [...kinds.keys()].filter((index) => TIPOS[kinds.get(index)!].referenciavel)
  const isPair = areElectrodePairs(electrodes.map((index) => channels[index]!.label))
  return new Set(electrodes.filter((_, i) => isPair[i]))
}

/** What the back end makes the lines of. */
export function montageOf(
  channels: readonly SignalChannel[],
  kinds: Kinds,
  lines: readonly Line[],
  averaged: readonly number[],
  filters: DisplayFilters,
): SignalMontage {
  const isAveraged = lines.some(({ less }) => less?.index === 'average')
  return {
    lines: lines.map(({ origem, tipo, less }) => {
      const index = origem[0]!
      return { index, less, isFiltered: algumFiltroAtivo(filters) && isForFilters(channels[index]!, tipo) }
    }),
    average: isAveraged
      ? averaged.map((index) => ({ index, times: unitScale(channels[index]!, kinds.get(index)!) }))
      : [],
    filters,
  }
}

/** The lines with the samples that were read for them. */
export function construirTracos(
  window: SignalWindow,
  channels: readonly SignalChannel[],
  lines: readonly Line[],
): DisplayTrace[] {
  const values = new Map(window.channels.map(({ index, data }) => [index, data]))
  const countByKind = new Map<ChannelKind, number>()
  return lines.map(({ less: _, ...line }) => {
    const index = line.origem[0]!
    const channel = channels[index]!
    const dados = values.get(index) ?? new Float32Array()
    const position = countByKind.get(line.tipo) ?? 0
    countByKind.set(line.tipo, position + 1)
    return {
      ...line,
      dados,
      medida: channelQuantity(channel, line.tipo),
      unidade: unidadeDoCanal(channel, line.tipo),
      cor: corDoTipo(line.tipo, position),
      ...extremos(dados),
      centro: mediana(dados),
      ...placeInTime(dados, channel, window),
    }
  })
}

/** The values share the time of the samples that the window has of the channel, also where they are fewer. */
function placeInTime(data: Float32Array, { samplingRate }: SignalChannel, window: SignalWindow) {
  const { startSeconds, durationSeconds } = window
  const { first, end } = samplesWithin(samplingRate, startSeconds, durationSeconds)
  return { inicio: first / samplingRate, taxa: (data.length * samplingRate) / Math.max(1, end - first) }
}

/** How far a trace goes from the middle of its lane. */
export function reach({ min, max, centro }: Pick<DisplayTrace, 'min' | 'max' | 'centro'>): number {
  return Math.max(max - centro, centro - min)
}
