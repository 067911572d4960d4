/*
 * Works out what each column of samples in a SNIRF file is: its name, kind, unit, scale and place
 * on the head. The measurement list gives one entry for each column, and the probe gives the
 * wavelengths and optodes those entries point to by number; buildChannel joins the two. Fields
 * answers for missing datasets with empty lists, 0 or an empty text, so gaps show up here as such
 * values and not as errors. Since indices count from 1, a 0 finds nothing and leads to the
 * fallbacks.
 */
import type { SignalChannel } from '../../../shared/signals'
import { Refusal, t } from '../../app'
import { MAX_SIGNALS } from '../source'
import { type Fields, finite } from './fields'

/** What one column of the samples was measured with. Indices count from 1. */
interface MeasurementEntry {
  sourceIndex: number
  detectorIndex: number
  wavelengthIndex: number
  dataType: number
  dataTypeLabel: string
  dataUnit: string
}

/**
 * The order matters: readArrays and entryOf take the values apart by position, and the casts there
 * keep the compiler from noticing a change.
 */
const NUMBERS = ['sourceIndex', 'detectorIndex', 'wavelengthIndex', 'dataType'] as const
const TEXTS = ['dataTypeLabel', 'dataUnit'] as const

export async function readMeasurementList(fields: Fields, data: string): Promise<MeasurementEntry[]> {
  const arrays = `${data}/measurementLists`
  // One group of arrays is preferred where it has anything in it; otherwise there is a numbered
  // group for each column.
  const entries = (await fields.file.list(arrays)).length
    ? await readArrays(fields, arrays)
    : await readGroups(fields, data)
  if (entries.length > 0) return entries
  throw new Refusal('snirf-no-channels', t('erro.sinal.snirf_sem_canais', { bloco: data }))
}

async function readArrays(fields: Fields, path: string): Promise<MeasurementEntry[]> {
  const numbers = await Promise.all(NUMBERS.map((name) => fields.numbers(`${path}/${name}`)))
  const texts = await Promise.all(TEXTS.map((name) => fields.texts(`${path}/${name}`)))
  const [source, detector, , type] = numbers
  // The longest of these four decides how many entries there are, and shorter lists are filled up
  // with 0 or an empty text. With eight sources and one dataType, entries two to eight get
  // dataType 0. Wavelengths and units do not count towards the length.
  const length = Math.max(...[source!, detector!, type!, texts[0]!].map((list) => list.length))
  refuseTooMany(length)
  return Array.from({ length }, (_, i) =>
    entryOf(
      numbers.map((list) => finite(list[i])),
      texts.map((list) => list[i] ?? ''),
    ),
  )
}

async function readGroups(fields: Fields, data: string): Promise<MeasurementEntry[]> {
  // Groups come sorted by number, 2 before 10, so that entries follow the columns of the samples.
  // A group without a number is left out.
  const groups = (await fields.groups(data, 'measurementList')).filter((name) => /\d$/.test(name))
  // Checked before the loop, which reads six datasets for each group.
  refuseTooMany(groups.length)
  const entries: MeasurementEntry[] = []
  for (const group of groups) {
    const at = (name: string) => `${data}/${group}/${name}`
    entries.push(
      entryOf(
        await Promise.all(NUMBERS.map((name) => fields.firstNumber(at(name)))),
        await Promise.all(TEXTS.map((name) => fields.firstText(at(name)))),
      ),
    )
  }
  return entries
}

function entryOf(numbers: number[], texts: string[]): MeasurementEntry {
  const [sourceIndex, detectorIndex, wavelengthIndex, dataType] = numbers as [number, number, number, number]
  const [dataTypeLabel, dataUnit] = texts as [string, string]
  return { sourceIndex, detectorIndex, wavelengthIndex, dataType, dataTypeLabel, dataUnit }
}

function refuseTooMany(canais: number): void {
  if (canais <= MAX_SIGNALS) return
  const values = { canais, limite: MAX_SIGNALS }
  throw new Refusal('snirf-too-many-channels', t('erro.sinal.snirf_canais_demais', values))
}

/** Where light goes in and comes out. */
interface SnirfProbe {
  /** In nanometres. */
  wavelengths: number[]
  sources: Optodes
  detectors: Optodes
}

interface Optodes {
  /** For each optode one, or one for each wavelength. */
  labels: string[][]
  /** In millimetres. */
  positions: Position[]
}

type Position = [number, number, number]

export async function readProbe(fields: Fields, nirs: string, toMillimetres: number): Promise<SnirfProbe> {
  const probe = `${nirs}/probe`
  const optodes = async (kind: 'source' | 'detector'): Promise<Optodes> => {
    const spatial = await fields.rows(`${probe}/${kind}Pos3D`)
    // Flat positions serve where there are no spatial ones; the missing z becomes 0.
    const rows = spatial.length > 0 ? spatial : await fields.rows(`${probe}/${kind}Pos2D`)
    return {
      labels: await fields.textRows(`${probe}/${kind}Labels`),
      positions: rows.map(
        ([x = 0, y = 0, z = 0]) => [x, y, z].map((each) => each * toMillimetres) as Position,
      ),
    }
  }
  return {
    wavelengths: await fields.numbers(`${probe}/wavelengths`),
    sources: await optodes('source'),
    detectors: await optodes('detector'),
  }
}

/** A channel, and what makes its samples of those in the file. */
export interface LightChannel extends SignalChannel {
  /**
   * Factor from the stored value to the channel's unit: with 1e3, a stored 0.002 mM is 2 µM.
   */
  scale: number
}

export function buildChannel(
  entry: MeasurementEntry,
  index: number,
  { wavelengths, sources, detectors }: SnirfProbe,
  samplingRate: number,
): LightChannel {
  // Undefined where the index is 0 or beyond the list, as for concentrations, which need no single
  // wavelength. The label then goes without a colour.
  const wavelength = wavelengths[entry.wavelengthIndex - 1]
  const { type, unit, suffix } = classify(entry, wavelength !== undefined)
  const colour = wavelength === undefined ? '' : `${formatNumber(wavelength)}nm`
  const source = nameOf('S', sources, entry.sourceIndex, entry.wavelengthIndex)
  const pair = `${source}_${nameOf('D', detectors, entry.detectorIndex, entry.wavelengthIndex)}`
  const position = midpoint(
    sources.positions[entry.sourceIndex - 1],
    detectors.positions[entry.detectorIndex - 1],
  )
  // Gives labels such as "S1_D2 760nm" or "S1_D2 HbO". Optical kinds keep their samples and the
  // unit of the file, if it names one; for concentrations, unit and scale must come from the same
  // place, or values and unit would disagree.
  return {
    label: [pair, suffix || colour].filter(Boolean).join(' '),
    ...(type === 'NIRS_OD' ? { unit: entry.dataUnit || unit, scale: 1 } : concentration(entry.dataUnit)),
    samplingRate,
    index,
    type,
    ...(position && { position }),
  }
}

function nameOf(letter: 'S' | 'D', { labels }: Optodes, index: number, wavelength: number): string {
  // Tries the label for this wavelength, then the optode's first, then letter and number. Empty
  // labels are passed over too, and an index below 1 gives "S?" or "D?".
  const own = labels[index - 1]
  return own?.[wavelength - 1] || own?.[0] || `${letter}${index < 1 ? '?' : index}`
}

function midpoint(a: Position | undefined, b: Position | undefined): Position | undefined {
  // Where one end is unknown, the other stands for the pair. Ends at 0 and 30 mm on an axis give
  // 15.
  return a && b ? (a.map((value, axis) => (value + b[axis]!) / 2) as Position) : (a ?? b)
}

/** Writers that leave the unit out store moles a litre, as the format recommends. */
function concentration(stored: string): { unit: string; scale: number } {
  // The match is exact: 2e-6 in M becomes 2 µM, while any other unit, µM included, stays as stored
  // with a scale of 1.
  const scale = { '': 1e6, M: 1e6, mM: 1e3 }[stored]
  return scale ? { unit: 'µM', scale } : { unit: stored, scale: 1 }
}

interface Kind {
  type: 'NIRS_HBO' | 'NIRS_HBR' | 'NIRS_OD'
  unit: string
  /** Stands behind the pair's name; without one, the colour of the light does. */
  suffix: string
}

/**
 * Names must be written as classify compares them, in lower case without spaces, hyphens or
 * underscores, or they would never match.
 */
const BY_LABEL: [names: string[], kind: Kind][] = [
  [['hbo', 'hbo2', 'oxyhb'], { type: 'NIRS_HBO', unit: 'µM', suffix: 'HbO' }],
  [['hbr', 'hb', 'hhb', 'deoxyhb'], { type: 'NIRS_HBR', unit: 'µM', suffix: 'HbR' }],
  // Total haemoglobin has no kind of its own.
  [['hbt', 'totalhb'], { type: 'NIRS_HBO', unit: 'µM', suffix: 'HbT' }],
  [['dod', 'od'], { type: 'NIRS_OD', unit: 'DO', suffix: 'dOD' }],
  [['mua', 'musp'], { type: 'NIRS_OD', unit: 'mm⁻¹', suffix: '' }],
]
/** By the format's number for a kind of measurement. */
const BY_TYPE: Record<number, Omit<Kind, 'type'>> = {
  1: { unit: 'u.a.', suffix: '' },
  51: { unit: 'u.a.', suffix: 'AC' },
  52: { unit: '°', suffix: 'fase' },
  99999: { unit: 'u.a.', suffix: '' },
}

function classify({ dataType, dataTypeLabel }: MeasurementEntry, hasColour: boolean): Kind {
  // Averaged responses are of what their names end in.
  const name = dataTypeLabel
    .toLowerCase()
    .replace(/[\s_-]/g, '')
    .replace(/^hrf/, '')
  // "HRF HbO" is compared as "hbo". The label comes first; the number for the kind of measurement
  // counts just where the label is not known.
  const [, kind] = BY_LABEL.find(([names]) => names.includes(name)) ?? []
  if (kind) return { ...kind, suffix: dataTypeLabel }
  // A number that is not in the table is shown as "tipo 7", say, but just where no wavelength
  // could tell the channels apart.
  const known = BY_TYPE[dataType] ?? { unit: 'u.a.', suffix: hasColour ? '' : `tipo ${dataType}` }
  return { type: 'NIRS_OD', unit: known.unit, suffix: dataTypeLabel || known.suffix }
}

/** With three decimals at most. */
export function formatNumber(value: number): string {
  // Number drops the zeros that toFixed leaves: 760.000 becomes 760. NaN and infinities are
  // written as 0.
  return String(Number(finite(value).toFixed(3)))
}
