import otherUnits from '../../../r-library/lib/data/other-units.txt?raw'
import { inferChannelType } from '../../../shared/channel-types'
import { EXT_KIND, EXT_NEEDS_R_CONVERSION } from '../../../shared/files'
import type { SignalChannel } from '../../../shared/signals'
import { MODALITY_LABEL, type Translate } from '../../shell'
import { extensaoDe } from '../document'

/** What a channel of a recording measures. */
export type ChannelKind = (typeof ORDEM_TIPOS)[number]

/** The order in which kinds are listed everywhere. */
export const ORDEM_TIPOS = [
  'EEG',
  'SEEG',
  'ECOG',
  'MEG_MAG',
  'MEG_GRAD',
  'MEG_REF',
  'NIRS_HBO',
  'NIRS_HBR',
  'NIRS_OD',
  'EOG',
  'ECG',
  'EMG',
  'TRIG',
  'MISC',
  'ANNOT',
] as const

interface ChannelKindInfo {
  /** Shown for a channel that declares no unit. */
  unidade: string
  /** Taken in turn by the channels of the kind. */
  cores: readonly [string, string, string]
  /** May enter the common average and the bipolar pairs. */
  referenciavel: boolean
  /** Has a spectrum worth looking at. */
  espectral: boolean
  /** The amplitude that fills half a lane at first, in the kind's unit. */
  ganhoPadrao: number
}

export const TIPOS: Readonly<Record<ChannelKind, ChannelKindInfo>> = {
  EEG: kind('µV', '#22d3ee #67e8f9 #0e9fb5', 100, { referenciavel: true }),
  SEEG: kind('µV', '#8b5cf6 #a78bfa #7c3aed', 200, { referenciavel: true }),
  ECOG: kind('µV', '#c084fc #e0b6ff #a855f7', 200, { referenciavel: true }),
  MEG_MAG: kind('T', '#fbbf24 #fcd34d #e0a10c', 1e-12),
  MEG_GRAD: kind('T/m', '#fb923c #fdba74 #ea580c', 1e-11),
  MEG_REF: kind('T', '#a8a29e #d6d3d1 #78716c', 1e-12),
  NIRS_HBO: kind('µM', '#f87171 #fca5a5 #ef4444', 5),
  NIRS_HBR: kind('µM', '#60a5fa #93c5fd #3b82f6', 5),
  NIRS_OD: kind('DO', '#2dd4bf #5eead4 #14b8a6', 0.05),
  EOG: kind('µV', '#f472b6 #f9a8d4 #ec4899', 200),
  ECG: kind('µV', '#34d399 #6ee7b7 #10b981', 1000),
  EMG: kind('µV', '#a3e635 #bef264 #84cc16', 200),
  TRIG: kind('u.a.', '#facc15 #fde68a #eab308', 1, { espectral: false }),
  MISC: kind('u.a.', '#94a3b8 #cbd5e1 #64748b', 100),
  ANNOT: kind('—', '#64748b #94a3b8 #475569', 1, { espectral: false }),
}

function kind(
  unidade: string,
  cores: string,
  ganhoPadrao: number,
  { referenciavel = false, espectral = true } = {},
): ChannelKindInfo {
  const [first, second, third] = cores.split(' ')
  return { unidade, cores: [first!, second!, third!], referenciavel, espectral, ganhoPadrao }
}

/** What files call the kinds, in capitals and with one underscore for whatever separates words. */
const ALIAS_TIPO: ReadonlyMap<string, ChannelKind> = new Map(
  Object.entries({
    EEG: 'EEG',
    SEEG: 'SEEG IEEG DBS',
    ECOG: 'ECOG ECOG_GRID',
    MEG_MAG: 'MEG MAG MEGMAG MEG_MAG MEGMAGNETO',
    MEG_GRAD: 'GRAD MEGGRAD MEG_GRAD PLANAR MEGGRADPLANAR MEGGRADAXIAL',
    MEG_REF: 'REF REFMEG MEG_REF MEGREFMAG MEGREFGRAD',
    NIRS_HBO: 'HBO NIRS_HBO NIRSHBO OXY',
    NIRS_HBR: 'HBR HBD NIRS_HBR NIRSHBR DEOXY',
    NIRS_OD: 'OD NIRS_OD NIRSCWAMPLITUDE NIRSCWOPTICALDENSITY NIRS',
    EOG: 'EOG VEOG HEOG',
    ECG: 'ECG EKG CARDIAC',
    EMG: 'EMG',
    TRIG: 'TRIG TRIGGER STIM SYSCLOCK STATUS',
    MISC: 'MISC RESP TEMPERATURE GSR',
    ANNOT: 'ANNOT ANNOTATION ANNOTATIONS',
  } satisfies Record<ChannelKind, string>).flatMap(([kind, names]) =>
    names.split(' ').map((name): [string, ChannelKind] => [name, kind as ChannelKind]),
  ),
)

/** What the whole recording is of. */
export type FileContext = 'eeg' | 'meg' | 'fnirs' | 'desconhecido'

/** What each channel of a recording measures, and what the recording is of by its file's name and its channels. */
export function classifyChannels(
  channels: readonly Partial<SignalChannel>[],
  path: string,
): { contexto: FileContext; tipos: ChannelKind[] } {
  const named = inferChannelType(
    channels.map(({ label }) => label ?? ''),
    'EEG',
  )
  const classify = (context: FileContext) =>
    channels.map((channel, index) => classificarCanal(channel, context, named[index]))
  const kind = EXT_KIND.get(extensaoDe(path))
  if (kind === 'eeg' || kind === 'fnirs') return { contexto: kind, tipos: classify(kind) }
  if (kind !== 'meg') return { contexto: 'desconhecido', tipos: classify('desconhecido') }
  // EEG is kept in the formats of MEG, too. By itself, each channel tells whether it is one of MEG.
  const tipos = classify('eeg')
  return tipos.some((kind) => kind.startsWith('MEG_'))
    ? { contexto: 'meg', tipos: classify('meg') }
    : { contexto: 'eeg', tipos }
}

/** From what the channel is declared to be, its unit and its label; any of them may be missing. */
export function classificarCanal(
  { type, unit, label }: Partial<Pick<SignalChannel, 'type' | 'unit' | 'label'>>,
  context: FileContext,
  /** What the label tells of a channel declared as EEG. */
  named = inferChannelType([label ?? ''], 'EEG')[0]!,
): ChannelKind {
  const isVoltage = sizeOf(unidadeNormalizada(unit))?.of === 'v'
  const isOther = OTHER_UNITS.has(unidadeNormalizada(unit))
  const written = (type ?? '')
    .trim()
    .toUpperCase()
    .replace(/[\s.-]+/g, '_')
  // Programs that only read names declare heart and skin as EEG, too.
  const declared = written === 'EEG' && isVoltage ? named : written
  const known = ALIAS_TIPO.get(declared) ?? ALIAS_TIPO.get(declared.replaceAll('_', ''))
  // Writers of MEG and fNIRS files call everything EEG that they have no word for.
  const vague =
    known === 'MISC' || (known === 'EEG' && !isVoltage && (context === 'meg' || context === 'fnirs'))
  const isWrong = isOther && known && isOfElectrode(known)
  if (known && !vague && !isWrong) return known
  const name = (label ?? '').trim().toLowerCase()
  const kind =
    (name.includes('annotation') ? 'ANNOT' : null) ??
    kindByUnit(unidadeNormalizada(unit), name, context) ??
    kindByLabel(name, context) ??
    ALIAS_TIPO.get(declared) ??
    ({ meg: 'MEG_MAG', fnirs: 'NIRS_OD', eeg: 'MISC', desconhecido: 'MISC' } as const)[context]
  return isOther && isOfElectrode(kind) ? 'MISC' : kind
}

/**
 * Whether display filters are meant for a channel: those for rhythms would wipe out what changes slowly, such as oxygen
 * or breathing, and the codes of a trigger.
 */
export function isForFilters({ label, unit }: Partial<SignalChannel>, kind: ChannelKind): boolean {
  // Recorders call electrodes so that may lie anywhere.
  const isExternal = /\bexg/i.test(label ?? '') && !OTHER_UNITS.has(unidadeNormalizada(unit))
  return kind === 'MISC' ? isExternal : kind !== 'TRIG' && kind !== 'ANNOT'
}

/** What is measured in them comes from no electrode, whatever its name. */
const OTHER_UNITS: ReadonlySet<string> = new Set(otherUnits.trim().split('\n'))

function isOfElectrode(kind: ChannelKind): boolean {
  return TIPOS[kind].unidade === 'µV'
}

const DEOXYGENATED = /hbr|hhb|deoxy|desoxi/
const OXYGENATED = /hbo|o2hb|oxy|oxi/
// "MEG 0113": magnetometers end in 1, the two gradiometers beside them in 2 and 3.
const NUMBERED_SENSOR = /^meg\s*\d{3}(\d)/
// "MLC12": left, right or middle, then the region.
const AXIAL_SENSOR = /^m[lrz][a-z]{1,2}\d\d/

function kindByUnit(unit: string, name: string, context: FileContext): ChannelKind | null {
  switch (unit) {
    case 't/m':
    case 't/cm':
    case 'ft/cm':
    case 'ft/m':
    case 'pt/cm':
      return 'MEG_GRAD'
    case 't':
    case 'ft':
    case 'pt':
    case 'nt':
      if (AXIAL_SENSOR.test(name)) return 'MEG_GRAD'
      if (/^(ref|b[cg]?\d|[gpqr]\d\d)/.test(name)) return 'MEG_REF'
      return numberedSensor(name) ?? 'MEG_MAG'
    case 'um':
    case 'umol/l':
    case 'umol':
    case 'micromolar':
    case 'mmol/l':
      if (DEOXYGENATED.test(name)) return 'NIRS_HBR'
      return OXYGENATED.test(name) || context === 'fnirs' ? 'NIRS_HBO' : 'MISC'
    case 'do':
    case 'od':
    case 'a.u.':
    case 'au':
      return context === 'fnirs' || /nirs|760|850|730|805|_od\b|\bod\b/.test(name) ? 'NIRS_OD' : null
    default:
      return null
  }
}

function kindByLabel(name: string, context: FileContext): ChannelKind | null {
  const sensor = numberedSensor(name)
  if (sensor) return sensor
  if (AXIAL_SENSOR.test(name)) return 'MEG_GRAD'
  if (context === 'meg') {
    if (/^(ref|b[gm]?\d\d|[gpqr]\d\d)/.test(name)) return 'MEG_REF'
    if (/^(a|meg)\d{1,3}$/.test(name)) return 'MEG_MAG'
  }
  // Elsewhere, an oximeter is at a finger.
  if (context === 'fnirs' && DEOXYGENATED.test(name)) return 'NIRS_HBR'
  if (context === 'fnirs' && OXYGENATED.test(name)) return 'NIRS_HBO'
  // A light source and its detector.
  if (/^s\d+[_\- ]?d\d+/.test(name)) return context === 'fnirs' ? 'NIRS_OD' : 'MISC'
  return KIND_BY_WORD.find(([word]) => word.test(name))?.[1] ?? null
}

const KIND_BY_WORD: [RegExp, ChannelKind][] = [
  [/(?<![a-z])(seeg|ieeg)(?![a-z])/, 'SEEG'],
  [/(?<![a-z])ecog(?![a-z])/, 'ECOG'],
  [/(?<![a-z])([lr]?[vh]?eog|[vh]eo[lrud]|loc|roc)(?![a-z])/, 'EOG'],
  [/ecg|ekg/, 'ECG'],
  [/emg|chin|tibial/, 'EMG'],
  [/trig|stim|status|marker|event|sync/, 'TRIG'],
  [/^(sti|din|dio)\s*\d/, 'TRIG'],
]

function numberedSensor(name: string): ChannelKind | null {
  const last = NUMBERED_SENSOR.exec(name)?.[1]
  if (!last) return null
  return last === '1' ? 'MEG_MAG' : 'MEG_GRAD'
}

/** For comparing units: "µV", "μV", "u V" and "Microvolt" are all "uv". */
function unidadeNormalizada(unit: string | undefined): string {
  const plain = (unit ?? '').toLowerCase().replace(/[µμ]/g, 'u').replace(/\s+/g, '')
  // EDF has room for eight letters: "Millivol".
  const volts = /^(micro|mill?i|[num]?)v(ol(ts?)?)?$/.exec(plain)
  return volts ? `${volts[1]!.replace('micro', 'u').replace(/^mill?i/, 'm')}v` : plain
}

export function unidadeDoCanal({ unit }: Partial<Pick<SignalChannel, 'unit'>>, kind: ChannelKind): string {
  const unknown = ['', 'unknown', 'n/a', '?'].includes(unidadeNormalizada(unit))
  return unknown ? TIPOS[kind].unidade : unit!.trim()
}

/** Channels of one kind share a scale, unless they measure different things: "EEG" in volts, "MISC %", "MISC bpm". */
export type Quantity = ChannelKind | `${ChannelKind} ${string}`

export function channelQuantity(channel: Partial<Pick<SignalChannel, 'unit'>>, kind: ChannelKind): Quantity {
  const unit = unidadeNormalizada(unidadeDoCanal(channel, kind))
  const usual = unidadeNormalizada(TIPOS[kind].unidade)
  const isSame = unit === usual || (sizeOf(usual) && sizeOf(unit)?.of === sizeOf(usual)!.of)
  return isSame ? kind : `${kind} ${unit}`
}

/** The amplitude that fills half a lane at first. */
export function ganhoPadrao(medida: Quantity): number {
  const [kind, unit] = medida.split(' ') as [ChannelKind, string?]
  // Oxygen in the blood falls by a few.
  return unit === '%' ? 10 : TIPOS[kind].ganhoPadrao
}

const PREFIXES: Readonly<Record<string, number>> = { f: 1e-15, p: 1e-12, n: 1e-9, u: 1e-6, m: 1e-3, '': 1 }

/** What one of a channel's units is in those of its kind: 1000 for millivolts among microvolts. */
export function unitScale({ unit }: Partial<Pick<SignalChannel, 'unit'>>, kind: ChannelKind): number {
  const own = sizeOf(unidadeNormalizada(TIPOS[kind].unidade))
  const given = sizeOf(unidadeNormalizada(unit))
  // Rounded, because the quotient of two powers of ten is seldom quite another.
  return own && given?.of === own.of ? 10 ** Math.round(Math.log10(given.size / own.size)) : 1
}

function sizeOf(unit: string): { size: number; of: string } | null {
  const [, prefix, of, centimetre] = /^([fpnum]?)(v|t|mol\/l|m)(\/c?m)?$/.exec(unit) ?? []
  if (prefix === undefined || !of) return null
  const size = PREFIXES[prefix]! * (centimetre === '/cm' ? 100 : 1)
  return { size, of: `${of === 'mol/l' ? 'm' : of}${centimetre ? '/m' : ''}` }
}

/** Of the channel at a position among those drawn of its kind. */
export function corDoTipo(kind: ChannelKind, position: number): string {
  return TIPOS[kind].cores[position % 3]!
}

export function rotuloTipo(t: Translate, kind: ChannelKind): string {
  return t(`sinal.tipo.${keyOf(kind)}.rotulo`)
}

export function curtoTipo(t: Translate, kind: ChannelKind): string {
  return t(`sinal.tipo.${keyOf(kind)}.curto`)
}

function keyOf(kind: ChannelKind) {
  return kind.toLowerCase() as Lowercase<ChannelKind>
}

export function rotuloModalidade(t: Translate, context: FileContext): string {
  const { eeg, ieeg, meg, nirs } = MODALITY_LABEL
  return context === 'desconhecido'
    ? t('sinal.modalidade.desconhecida')
    : { eeg: `${eeg} / ${ieeg}`, meg, fnirs: nirs }[context]
}

const CODIGOS_CONVERSAO = ['needs-conversion', 'needs-r-conversion', 'conversion-required']
const CODIGOS_TALVEZ_CONVERSAO = ['unknown-format', 'unsupported-format', 'not-a-file']

/** Whether a recording that was refused with this code is one that an R reader opens. */
export function precisaConverter(code: string | undefined, path: string): boolean {
  if (!code) return false
  if (CODIGOS_CONVERSAO.includes(code)) return true
  return CODIGOS_TALVEZ_CONVERSAO.includes(code) && EXT_NEEDS_R_CONVERSION.has(extensaoDe(path))
}
