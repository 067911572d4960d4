import type { ImageKind } from '../../shared/files'
import { decimalDaTela, localDaTela, t } from './language'

/** Shown for what is missing or not a number. */
const NONE = '—'
const UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB']
const SECOND = 1000
const MINUTE = 60 * SECOND

type Maybe<T> = T | null | undefined

/** A number already written with a point, as the screen's language writes it. */
export const decimal = decimalDaTela

/** 1536 → "1,50 KB" */
export function fileSize(bytes: Maybe<number>): string {
  if (!isNumber(bytes)) return NONE
  let value = Math.abs(bytes)
  let unit = 0
  while (value >= 1024 && unit < UNITS.length - 1) {
    value /= 1024
    unit++
  }
  const decimals = unit === 0 ? 0 : value < 10 ? 2 : 1
  return `${decimal(value.toFixed(decimals))} ${UNITS[unit]}`
}

/** 1234.5 with one decimal → "1.234,5" */
export function number(value: Maybe<number>, decimals = 0): string {
  return isNumber(value) ? numberFormat(decimals, decimals).format(value) : NONE
}

/** A measurement: 3.14159 → "3,142", 123456 → "1,23e+5" */
export function sci(value: Maybe<number>, digits = 4): string {
  if (!isNumber(value)) return NONE
  if (value === 0) return '0'
  const magnitude = Math.abs(value)
  if (magnitude >= 1e5 || magnitude < 1e-4) return decimal(value.toExponential(2))
  return numberFormat(0, 6).format(Number(value.toPrecision(digits)))
}

/** A result that stands by itself, as `sci`; but 12,345 people are not 12,350. */
export function metricNumber(value: Maybe<number>): string {
  return isNumber(value) && Number.isInteger(value) && Math.abs(value) < 1e5 ? number(value) : sci(value)
}

/**
 * A number that somebody chose, such as a seed: as `sci` where that loses nothing, else with all its digits.
 */
export function asGiven(value: number): string {
  const magnitude = Math.abs(value)
  const short = magnitude >= 1e5 || magnitude < 1e-4 ? value.toExponential(2) : value.toPrecision(4)
  return Number(short) === value ? sci(value) : decimal(String(value))
}

/** A cell of a table: up to six decimals. What these would blur keeps its size: a p of 2e-15 is not 0. */
export function cellNumber(value: number, local = localDaTela()): string {
  return value !== 0 && Math.abs(value) < 1e-5
    ? decimal(value.toExponential(2))
    : numberFormat(0, 6, local).format(value)
}

export function dateShort(iso: Maybe<string>): string {
  if (!iso) return NONE
  const date = new Date(iso)
  return Number.isNaN(date.getTime()) ? iso.slice(0, 10) : dateFormat(false).format(date)
}

export function dateTime(iso: Maybe<string>): string {
  if (!iso) return NONE
  const date = new Date(iso)
  return Number.isNaN(date.getTime()) ? iso : dateFormat(true).format(date)
}

/** "agora", "há 5 min", "ontem"…; from thirty days on, the date. */
export function relativeTime(iso: Maybe<string>): string {
  const time = iso ? new Date(iso).getTime() : Number.NaN
  if (!iso || Number.isNaN(time)) return NONE
  const minutes = Math.round((Date.now() - time) / MINUTE)
  if (minutes < 1) return t('tempo.agora')
  if (minutes < 60) return t('tempo.minutos', { n: minutes })
  const hours = Math.round(minutes / 60)
  if (hours < 24) return t('tempo.horas', { n: hours })
  const days = Math.round(hours / 24)
  if (days === 1) return t('tempo.ontem')
  return days < 30 ? t('tempo.dias', { n: days }) : dateShort(iso)
}

/** 125000 → "2 min 5 s" */
export function duration(ms: Maybe<number>): string {
  if (!isNumber(ms) || ms === 0) return NONE
  // What rounds up to a whole unit is written in it: 119.6 s is "2 min 0 s", not "1 min 60 s".
  const whole = Math.round(ms)
  if (whole < SECOND) return `${whole} ms`
  const tenths = (ms / SECOND).toFixed(1)
  if (Number(tenths) < 60) return `${decimal(tenths)} s`
  const seconds = Math.round(ms / SECOND)
  if (seconds < 3600) return `${Math.floor(seconds / 60)} min ${seconds % 60} s`
  const minutes = Math.max(60, Math.floor(ms / MINUTE))
  return `${Math.floor(minutes / 60)} h ${minutes % 60} min`
}

/** A long path keeps its last folder and its file: "…/anat/sub-01_T1w.nii.gz" */
export function shortPath(path: Maybe<string>, limit = 48): string {
  if (!path || path.length <= limit) return path || ''
  const parts = path.replaceAll('\\', '/').split('/')
  const file = parts.at(-1) ?? ''
  const folder = parts.at(-2)
  const tail = folder ? `${folder}/${file}` : file
  return tail.length >= limit ? `…${tail.slice(-limit)}` : `…/${tail}`
}

export function baseName(path: Maybe<string>): string {
  if (!path) return ''
  return path.slice(lastSeparator(path) + 1) || path
}

export function dirName(path: Maybe<string>): string {
  if (!path) return ''
  return path.slice(0, Math.max(0, lastSeparator(path)))
}

/** The path of another file in the same folder. */
export function siblingPath(path: string, name: string): string {
  return path.slice(0, lastSeparator(path) + 1) + name
}

type NamedKind = Exclude<ImageKind, 'unknown'>

const KIND_ICONS: Record<NamedKind, string> = {
  nifti: '🧠',
  dicom: '🩻',
  eeg: '〰️',
  meg: '🧲',
  fnirs: '💡',
  surface: '🕸️',
  tract: '🧵',
  raster: '🖼️',
  table: '📊',
  json: '🧾',
  text: '📄',
  archive: '🗜️',
}

export function kindIcon(kind: ImageKind): string {
  return KIND_ICONS[kind as NamedKind] ?? '📁'
}

export function kindLabel(kind: ImageKind): string {
  const known = kind in KIND_ICONS ? (kind as NamedKind) : 'desconhecido'
  return t(`arquivo.tipo.${known}`)
}

function isNumber(value: Maybe<number>): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

function lastSeparator(path: string): number {
  return Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))
}

// Making a format costs a hundred times more than using one.
const formats = new Map<string, Intl.NumberFormat | Intl.DateTimeFormat>()

/** A text out of a file, of which the browser would lay out megabytes for many seconds. */
export function shortened(text: string, most = 2000): string {
  return text.length > most ? `${text.slice(0, most)}…` : text
}

function numberFormat(least: number, most: number, local = localDaTela()): Intl.NumberFormat {
  return remembered(
    `${local} ${least} ${most}`,
    () => new Intl.NumberFormat(local, { minimumFractionDigits: least, maximumFractionDigits: most }),
  )
}

function dateFormat(withTime: boolean): Intl.DateTimeFormat {
  const local = localDaTela()
  const time = { hour: '2-digit', minute: '2-digit' } as const
  return remembered(
    `${local} ${withTime}`,
    () =>
      new Intl.DateTimeFormat(local, {
        day: '2-digit',
        month: '2-digit',
        year: 'numeric',
        ...(withTime && time),
      }),
  )
}

function remembered<F extends Intl.NumberFormat | Intl.DateTimeFormat>(key: string, make: () => F): F {
  let format = formats.get(key)
  if (!format) {
    format = make()
    formats.set(key, format)
  }
  return format as F
}
