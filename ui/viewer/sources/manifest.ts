/*
 * Turns the parsed JSON beside a result into a typed manifest, tolerating Portuguese and English
 * field names and values of the wrong kind. `lerManifestoDeSerie` looks up each field through
 * `first`, which settles on one spelling, and passes the value to a small converter that answers
 * null or an empty list when it can't be used. Only a value that is no record at all rejects the
 * whole manifest.
 */
import { isRecord, trimmed } from '../../../shared/values'
import type { SourcePosition } from './series'

export const ARQUIVO_MANIFESTO_SERIE = 'serie-fonte.json'
/**
 * Assumed when the manifest names no file.
 */
const ARQUIVO_BLOCO_SERIE = 'serie-fonte.f32'

export interface SensorTrace {
  rotulo: string
  valores: Float32Array
}

export interface Interval {
  inicio: number
  fim: number
}

/** How the sources were found, as far as the result says. */
export interface SourceResultMeta {
  /**
   * Empty when the result doesn't say, like the unit. The method is in lower case, which the
   * comparison with 'lcmv' in the loading relies on.
   */
  metodo: string
  unidade: string
  nEletrodos: number | null
  nFontes: number | null
  /**
   * Unknowns for each measurement, as stated by the result or else worked out from the two counts.
   */
  razaoSubdeterminacao: number | null
  janela: Interval | null
  base: Interval | null
  instantePico: number | null
  moldeDeEletrodos: boolean
}

/** By which rule, with which parameter, at which signal-to-noise ratio. */
export interface RegularizationInfo {
  regra: string | null
  lambda: number | null
  snr: number | null
}

export interface SourceSeriesManifest {
  meta: SourceResultMeta
  /** Beside the manifest: a name without folders. Null when it names another place. */
  arquivoDaSerie: string | null
  nPos: number
  nInstantes: number
  tempos: number[] | null
  sensores: SensorTrace[]
  sensoresT0: number | null
  sensoresFs: number | null
  posicoes: SourcePosition[]
  regularizacao: RegularizationInfo | null
}

type Fields = Record<string, unknown>

/** Null for what is no manifest at all. Fields of the wrong kind count as absent. */
export function lerManifestoDeSerie(parsed: unknown): SourceSeriesManifest | null {
  if (!isRecord(parsed)) return null
  const fields = parsed
  const number = (...keys: string[]) => numeroOuNulo(first(fields, keys))
  const nFontes = number('n_fontes', 'nFontes')
  const measureCount = number('n_medidas', 'nMedidas')
  const taxa = number('taxa_amostragem', 'fs')
  // The length of this list also serves as the number of instants when none is given: three times
  // and no count make 3.
  const tempos = listaDeNumeros(first(fields, ['tempos', 'times']))
  const file = trimmed(first(fields, ['serie', 'arquivo', 'file'])) || ARQUIVO_BLOCO_SERIE
  return {
    meta: {
      metodo: trimmed(first(fields, ['metodo', 'method'])).toLowerCase(),
      unidade: trimmed(first(fields, ['unidade', 'unit'])),
      nEletrodos: number('n_eletrodos', 'nEletrodos'),
      nFontes,
      razaoSubdeterminacao:
        number('razao_subdeterminacao', 'razao') ?? razaoSubdeterminacao(nFontes, measureCount),
      janela: intervalo(fields.janela),
      base: intervalo(fields.base),
      instantePico: number('instante_pico', 't_pico'),
      moldeDeEletrodos: fields.molde === true || fields.molde_de_eletrodos === true,
    },
    // The file comes from elsewhere: it must not choose what else is read.
    arquivoDaSerie: /^[^\\/:]+$/.test(file) && !/^\.+$/.test(file) ? file : null,
    nPos: number('n_pos', 'nPos') ?? 0,
    nInstantes: number('n_instantes', 'nInstantes') ?? tempos?.length ?? 0,
    tempos,
    sensores: sensorsOf(fields.sensores),
    sensoresT0: number('sensores_t0', 'sensoresT0'),
    sensoresFs: number('sensores_fs', 'sensoresFs') ?? taxa,
    posicoes: positionsOf(fields.posicoes),
    regularizacao: lerRegularizacao(fields),
  }
}

function sensorsOf(value: unknown): SensorTrace[] {
  const traces: SensorTrace[] = []
  for (const sensor of Array.isArray(value) ? value.filter(isRecord) : []) {
    const valores = listaDeNumeros(first(sensor, ['valores', 'values']))
    // A sensor without values has nothing to draw and is left out.
    if (!valores?.length) continue
    // Numbered by the traces kept so far: if the second of three sensors is dropped, an unnamed
    // third becomes #2.
    const rotulo = trimmed(first(sensor, ['rotulo', 'label'])) || `#${traces.length + 1}`
    traces.push({ rotulo, valores: new Float32Array(valores) })
  }
  return traces
}

function positionsOf(value: unknown): SourcePosition[] {
  return (Array.isArray(value) ? value.filter(isRecord) : []).flatMap((position) => {
    const number = (...keys: string[]) => numeroOuNulo(first(position, keys))
    const indice = number('indice', 'index')
    // Without a usable index there is no curve to take, so the position is dropped. Missing
    // coordinates only become null, and the panel then says there are none.
    if (indice === null || indice < 0) return []
    const [x, y, z] = [number('x_mm', 'x'), number('y_mm', 'y'), number('z_mm', 'z')]
    return [{ indice: Math.round(indice), x, y, z, maximo: number('maximo', 'max') ?? 0 }]
  })
}

function lerRegularizacao(fields: Fields): RegularizationInfo | null {
  const rule = (value: unknown) => trimmed(value).toLowerCase() || null
  // `Number` turns blank text into 0, which would pass for a real parameter, so blanks are set
  // aside first.
  const number = (value: unknown) =>
    trimmed(value) || typeof value === 'number' ? numeroOuNulo(value) : null
  // This field may hold the name of a rule or a number: 'gcv' gives the rule and no lambda, while
  // 0.05 gives the lambda. A lambda field of its own goes before it.
  const free = first(fields, ['regularizacao', 'regularization'])
  const found = {
    regra: rule(free) ?? rule(first(fields, ['regra_regularizacao', 'regularization_rule'])),
    lambda: number(first(fields, ['lambda2', 'lambda_2', 'lambda'])) ?? number(free),
    snr: number(fields.snr),
  }
  // With nothing found the answer is null, so that the legend can say the regularization is
  // unknown.
  return Object.values(found).some((value) => value !== null) ? found : null
}

/** Three unknowns for each source, beside what was measured. */
function razaoSubdeterminacao(sources: number | null, measures: number | null): number | null {
  // 5000 sources and 64 measurements give 15000 / 64, about 234. A missing, zero or negative count
  // gives null and never a division by zero.
  return sources && measures && sources > 0 && measures > 0 ? (3 * sources) / measures : null
}

/** The first that is there decides, also when it is of no use. */
function first(fields: Fields, keys: string[]): unknown {
  // If `n_fontes` holds 'many' and `nFontes` holds 5, the text is chosen and later read as null;
  // the 5 isn't tried.
  return fields[keys.find((key) => fields[key] !== undefined && fields[key] !== null) ?? ''] ?? null
}

function numeroOuNulo(value: unknown): number | null {
  // Other kinds must not reach `Number`, which makes 0 of null and of an empty list, and 1 of
  // true.
  if (typeof value !== 'number' && typeof value !== 'string') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

function listaDeNumeros(value: unknown): number[] | null {
  if (typeof value === 'number' && Number.isFinite(value)) return [value]
  if (!Array.isArray(value)) return null
  // An unusable entry becomes 0 instead of being dropped, so that later ones keep their instants:
  // [1, 'x', 3] gives [1, 0, 3].
  return value.map((entry) => {
    const number = Number(entry)
    return Number.isFinite(number) ? number : 0
  })
}

function intervalo(value: unknown): Interval | null {
  // Accepts a pair such as [0, 0.5] or a record with named ends.
  const [from, to] = Array.isArray(value)
    ? value
    : isRecord(value)
      ? [first(value, ['inicio', 'start']), first(value, ['fim', 'end'])]
      : []
  const [inicio, fim] = [numeroOuNulo(from), numeroOuNulo(to)]
  // Half an interval is of no use, so one missing end makes the whole null.
  return inicio === null || fim === null ? null : { inicio, fim }
}
