import { formatSize, Refusal, t } from '../../app'
import { localTime, parseIntegerField, parseNumberField } from '../fields'
import { MAX_SIGNALS } from '../source'

export const FIXED_HEADER_BYTES = 256
const SIGNAL_HEADER_BYTES = 256
const MAX_RECORD_BYTES = 64 * 1024 * 1024

export interface EdfSignal {
  label: string
  physicalDimension: string
  samplesPerRecord: number
  /** A digital sample times the scale, plus the offset, is the physical value. */
  scale: number
  offset: number
  byteOffsetInRecord: number
  isAnnotation: boolean
}

/** What the first 256 bytes tell. */
export interface FixedHeader {
  format: 'edf' | 'bdf'
  bytesPerSample: 2 | 3
  patient: string
  recording: string
  startDateTime: string | null
  /** Of a recording with pauses. Only the records' own time stamps tell when their samples were taken. */
  isDiscontinuous: boolean
  declaredHeaderBytes: number | undefined
  declaredRecords: number | undefined
  recordDurationSeconds: number
  signalCount: number
}

export interface EdfHeader extends FixedHeader {
  dataOffset: number
  recordCount: number
  recordBytes: number
  signals: EdfSignal[]
}

export function parseFixedHeader(bytes: Buffer): FixedHeader {
  if (bytes.length < FIXED_HEADER_BYTES) throw corrupt(t('erro.sinal.cabecalho_fixo_incompleto'))
  const field = (from: number, width: number) => textOf(bytes, from, width)
  const isBdf = bytes[0] === 255 && bytes.toString('latin1', 1, 8) === 'BIOSEMI'
  return {
    format: isBdf ? ('bdf' as const) : ('edf' as const),
    bytesPerSample: isBdf ? (3 as const) : (2 as const),
    patient: field(8, 80),
    recording: field(88, 80),
    startDateTime: buildEdfStartDateTime(field(168, 8), field(176, 8), field(88, 80)),
    isDiscontinuous: /^[EB]DF\+D/.test(field(192, 44)),
    declaredHeaderBytes: parseIntegerField(field(184, 8)),
    declaredRecords: parseIntegerField(field(236, 8)),
    recordDurationSeconds: parseNumberField(field(244, 8)) ?? 0,
    signalCount: parseSignalCount(field(252, 4)),
  }
}

function parseSignalCount(valor: string): number {
  if (!valor) throw corrupt(t('erro.sinal.numero_sinais_vazio'))
  const count = parseIntegerField(valor)
  if (count && count > 0 && count <= MAX_SIGNALS) return count
  throw corrupt(t('erro.sinal.numero_sinais_invalido', { valor }))
}

/** `bytes` follow the fixed header: each field of all signals, then the next field. */
export function parseEdfSignals(bytes: Buffer, fixed: FixedHeader): EdfSignal[] {
  const sinais = fixed.signalCount
  if (bytes.length < signalHeaderBytes(sinais)) {
    throw corrupt(t('erro.sinal.cabecalho_sinais_incompleto', { sinais }))
  }
  /** `before` is the width of the fields that precede this one. */
  const field = (signal: number, before: number, width: number) =>
    textOf(bytes, sinais * before + signal * width, width)
  let byteOffsetInRecord = 0
  return Array.from({ length: sinais }, (_, i) => {
    const label = field(i, 0, 16)
    const samplesPerRecord = Math.max(0, parseIntegerField(field(i, 216, 8)) ?? 0)
    const limits = [104, 112, 120, 128].map((before) => parseNumberField(field(i, before, 8)) ?? 0)
    const signal = {
      label,
      physicalDimension: field(i, 96, 8),
      samplesPerRecord,
      ...scaleOf(limits as [number, number, number, number]),
      byteOffsetInRecord,
      isAnnotation: /annotation/i.test(label),
    }
    byteOffsetInRecord += samplesPerRecord * fixed.bytesPerSample
    return signal
  })
}

export function signalHeaderBytes(signals: number): number {
  return signals * SIGNAL_HEADER_BYTES
}

function scaleOf([physicalMin, physicalMax, digitalMin, digitalMax]: [number, number, number, number]) {
  const scale = (physicalMax - physicalMin) / (digitalMax - digitalMin)
  const offset = physicalMin - digitalMin * scale
  // Without a digital span, the digital values are shown as they are.
  return Number.isFinite(offset) ? { scale, offset } : { scale: 1, offset: 0 }
}

/** Where the records lie and how many there are, in a file of this size. */
export function placeRecords(fixed: FixedHeader, signals: EdfSignal[], fileSize: number): EdfHeader {
  // Such as the sleep stages of a night.
  if (signals.every(({ isAnnotation }) => isAnnotation)) {
    throw new Refusal('annotations-only', t('erro.sinal.so_anotacoes'))
  }
  if (!(fixed.recordDurationSeconds > 0)) throw corrupt(t('erro.sinal.duracao_registro_invalida'))
  const samples = signals.reduce((sum, { samplesPerRecord }) => sum + samplesPerRecord, 0)
  const recordBytes = samples * fixed.bytesPerSample
  if (recordBytes === 0) throw corrupt(t('erro.sinal.sem_amostras_por_registro'))
  if (recordBytes > MAX_RECORD_BYTES) {
    const tamanho = formatSize(recordBytes)
    throw new Refusal('record-too-large', t('erro.sinal.registro_grande_demais', { tamanho }))
  }
  const { declaredHeaderBytes: declared = 0, declaredRecords = 0 } = fixed
  const least = FIXED_HEADER_BYTES + signalHeaderBytes(signals.length)
  const dataOffset = declared >= least && declared < fileSize ? declared : least
  const available = Math.max(0, Math.floor((fileSize - dataOffset) / recordBytes))
  if (available === 0) throw new Refusal('no-records', t('erro.sinal.sem_registros_de_dados'))
  // Recorders write -1 until the recording is closed, and one that broke off has fewer records than planned.
  const recordCount = declaredRecords > 0 ? Math.min(declaredRecords, available) : available
  return { ...fixed, dataOffset, recordCount, recordBytes, signals }
}

/** Without zone or fraction. */
function buildEdfStartDateTime(date: string, time: string, recording: string): string | null {
  const [, day, month, shortYear] = /^(\d\d)\.(\d\d)\.(\d\d)$/.exec(date) ?? []
  if (!day || !month || !shortYear) return null
  const fullYear = Number(/startdate\s+\d\d-[a-z]{3}-(\d{4})/i.exec(recording)?.[1])
  const year =
    fullYear >= 1900 && fullYear <= 2200 ? fullYear : Number(shortYear) + (shortYear < '85' ? 2000 : 1900)
  const [, hour = '00', minute = '00', second = '00'] = /^(\d\d)[.:](\d\d)[.:](\d\d)$/.exec(time) ?? []
  return localTime(`${year}`, month, day, hour, minute, second)
}

function corrupt(sentence: string): Refusal {
  return new Refusal('corrupt-header', sentence)
}

/** Trimmed; some writers fill fields with zero bytes instead of blanks. */
function textOf(bytes: Buffer, from: number, width: number): string {
  return bytes
    .toString('latin1', from, from + width)
    .replaceAll('\0', ' ')
    .trim()
}
