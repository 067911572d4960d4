import { Refusal, t } from '../../app'
import { parseIntegerField, parseNumberField } from '../fields'
import { MAX_SIGNALS } from '../source'
import { type Section, splitValue, unescapeBrainVision } from './ini'

/** By their names without underscores, which some writers leave out. */
const SAMPLE_TYPES = {
  INT16: Int16Array,
  UINT16: Uint16Array,
  INT32: Int32Array,
  IEEEFLOAT32: Float32Array,
  FLOAT32: Float32Array,
}

type SampleType = (typeof SAMPLE_TYPES)[keyof typeof SAMPLE_TYPES]
export type StoredSamples = InstanceType<SampleType>

export interface BrainVisionHeader {
  samplingRate: number
  SampleType: SampleType
  isBigEndian: boolean
  /** All samples of a channel lie together; otherwise those of a moment do. */
  isVectorized: boolean
  /** For each channel, when the header tells. */
  declaredSamples: number | undefined
  dataFile: string | undefined
  markerFile: string | undefined
  channels: BrainVisionChannel[]
}

export interface BrainVisionChannel {
  name: string
  /** Of one step of the stored samples, in the channel's unit. */
  resolution: number
  unit: string
}

export function parseBrainVisionHeader(sections: Map<string, Section>): BrainVisionHeader {
  const textOf = (section: string, key: string) => sections.get(section)?.get(key) || undefined
  const common = (key: string) => textOf('common infos', key)

  const formato = common('dataformat')?.toUpperCase() ?? 'BINARY'
  if (formato !== 'BINARY') throw unsupported(t('erro.sinal.brainvision_dataformat', { formato }))
  const tipo = common('datatype')?.toUpperCase() ?? 'TIMEDOMAIN'
  if (tipo !== 'TIMEDOMAIN') throw unsupported(t('erro.sinal.brainvision_datatype', { tipo }))
  const channelCount = parseIntegerField(common('numberofchannels')) ?? 0
  if (channelCount < 1 || channelCount > MAX_SIGNALS) {
    throw new Refusal('corrupt-header', t('erro.sinal.brainvision_sem_numero_canais'))
  }
  const intervalMicroseconds = parseNumberField(common('samplinginterval')) ?? 0
  if (intervalMicroseconds <= 0) {
    throw new Refusal('corrupt-header', t('erro.sinal.brainvision_sem_intervalo'))
  }
  const binaryFormat = textOf('binary infos', 'binaryformat') ?? common('binaryformat') ?? 'INT_16'
  const declaredSamples = parseIntegerField(common('datapoints')) ?? 0
  return {
    samplingRate: 1_000_000 / intervalMicroseconds,
    SampleType: sampleTypeOf(binaryFormat.toUpperCase().replace(/\s/g, '')),
    isBigEndian: textOf('binary infos', 'usebigendianorder')?.toUpperCase() === 'YES',
    isVectorized: common('dataorientation')?.toUpperCase() === 'VECTORIZED',
    declaredSamples: declaredSamples > 0 ? declaredSamples : undefined,
    dataFile: fileName(common('datafile')),
    markerFile: fileName(common('markerfile')),
    channels: parseBrainVisionChannels(channelCount, (key) => textOf('channel infos', key)),
  }
}

function sampleTypeOf(formato: string): SampleType {
  const name = formato.replaceAll('_', '')
  if (name in SAMPLE_TYPES) return SAMPLE_TYPES[name as keyof typeof SAMPLE_TYPES]
  throw unsupported(t('erro.sinal.brainvision_formato_binario', { formato }))
}

function parseBrainVisionChannels(
  count: number,
  lineOf: (key: string) => string | undefined,
): BrainVisionChannel[] {
  return Array.from({ length: count }, (_, i) => {
    const linha = lineOf(`ch${i + 1}`) ?? ''
    const [name, , resolution, unit] = splitValue(linha)
    // No unit is a number: a decimal comma has parted the resolution.
    if (/^\d+(e[-+]?\d+)?$/i.test(unit?.trim() ?? '')) {
      throw new Refusal('corrupt-header', t('erro.sinal.brainvision_virgula_decimal', { linha }))
    }
    return {
      name: name?.trim() || `Ch${i + 1}`,
      resolution: parseNumberField(resolution) || 1,
      unit: unit?.trim() || 'µV',
    }
  })
}

function fileName(value: string | undefined): string | undefined {
  return value && unescapeBrainVision(value).trim()
}

function unsupported(sentence: string): Refusal {
  return new Refusal('unsupported-brainvision', sentence)
}
