import type { SignalAnnotation, SignalChannel, SignalRecording } from '../../../shared/signals'
import { isRecord } from '../../../shared/values'
import { Refusal, t } from '../../app'

const MAX_CHANNELS = 100_000
const MAX_ANNOTATIONS = 100_000
const MAX_LABEL = 64
const MAX_UNIT = 24
const MAX_ANNOTATION_LABEL = 200

const TIPOS_VALIDOS = new Set([
  'EEG',
  'EOG',
  'ECG',
  'EMG',
  'SEEG',
  'ECOG',
  'MEG_MAG',
  'MEG_GRAD',
  'MEG_REF',
  'NIRS_HBO',
  'NIRS_HBR',
  'NIRS_OD',
  'TRIG',
  'MISC',
])

export interface CanonicalHeader {
  nSamples: number
  record: Omit<SignalRecording, 'filePath' | 'format' | 'sampleCountPerChannel'>
}

/** Checks a header's members; `origem` is the file that the refusal names. */
export function validarCabecalho(valor: unknown, origem: string): CanonicalHeader {
  if (typeof valor !== 'object' || valor === null)
    throw invalid(t('erro.sinal.cabecalho_nao_json', { origem }))
  const header = isRecord(valor) ? valor : {}
  const samplingRate = toNumber(header.samplingRate) ?? 0
  if (samplingRate <= 0) throw invalid(t('erro.sinal.taxa_invalida', { origem }))
  const nChannels = toNumber(header.nChannels)
  if (!isCount(nChannels, MAX_CHANNELS)) throw invalid(t('erro.sinal.n_canais_invalido', { origem }))
  const nSamples = toNumber(header.nSamples)
  if (!isCount(nSamples, Number.MAX_SAFE_INTEGER)) {
    throw invalid(t('erro.sinal.n_amostras_invalido', { origem }))
  }
  const channels = Array.isArray(header.channels) ? header.channels : []
  if (channels.length !== nChannels) {
    const counts = { declarados: nChannels, encontrados: channels.length }
    throw invalid(t('erro.sinal.canais_divergentes', { origem, ...counts }))
  }
  const record = {
    patient: toText(header.patient) ?? '',
    recording: toText(header.recording) ?? toText(header.format) ?? 'sinal convertido',
    startDateTime: toText(header.startDateTime) ?? null,
    durationSeconds: toNumber(header.durationSeconds) ?? nSamples / samplingRate,
    channels: channels.map((channel, i) => toChannel(channel, i, samplingRate)),
    annotations: toAnnotations(header.annotations),
  }
  return { nSamples, record }
}

function toChannel(value: unknown, position: number, samplingRate: number): SignalChannel {
  const place = `channels[${position}]`
  if (!isRecord(value)) throw malformed(place, value)
  const textOf = (member: 'label' | 'unit', length: number) => {
    const text = value[member] ?? undefined
    if (text !== undefined && typeof text !== 'string') throw malformed(`${place}.${member}`, text)
    return text?.slice(0, length)
  }
  return {
    label: textOf('label', MAX_LABEL) ?? `Canal ${position + 1}`,
    unit: textOf('unit', MAX_UNIT) ?? '',
    samplingRate,
    index: Number.isInteger(value.index) ? (value.index as number) : position,
    type: TIPOS_VALIDOS.has(value.type as string) ? (value.type as string) : 'MISC',
  }
}

function toAnnotations(value: unknown): SignalAnnotation[] {
  if (value === undefined || value === null) return []
  if (!Array.isArray(value)) throw malformed('annotations', value)
  return value
    .flatMap((entry) => {
      const onset = isRecord(entry) ? toNumber(entry.onset) : undefined
      if (onset === undefined) return []
      const label = (toText(entry.label) ?? '').slice(0, MAX_ANNOTATION_LABEL)
      return { onset, duration: toNumber(entry.duration) ?? 0, label }
    })
    .slice(0, MAX_ANNOTATIONS)
}

/** R writers give numbers as numbers or as texts. */
function toNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

function toText(value: unknown): string | undefined {
  return value === undefined || value === null ? undefined : String(value)
}

function isCount(value: number | undefined, limit: number): value is number {
  return Number.isInteger(value) && value! >= 1 && value! <= limit
}

function invalid(sentence: string): Refusal {
  return new Refusal('canonical-invalid', sentence)
}

function malformed(place: string, value: unknown): Error {
  return new Error(`${place} = ${JSON.stringify(value)}`)
}
