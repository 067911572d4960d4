import { attributesOf, missingTest } from './cohort-tables'
import type { Cohort, CohortCell, CohortRecoding, RecodingPreview } from './cohorts'
import { isMissing } from './missing'

type CodeMap = CohortRecoding['mapa']
type Value = string | null

const natural = new Intl.Collator('pt-BR', { numeric: true })

/** What a recoding would do to a cohort, a line for each value of its variable; missing values come last. */
export function previaRecodificacao(
  { participantes, dicionario = [] }: Pick<Cohort, 'participantes'> & Partial<Pick<Cohort, 'dicionario'>>,
  { variavel, variavelDestino, mapa }: Pick<CohortRecoding, 'variavel' | 'variavelDestino' | 'mapa'>,
  compare: (a: string, b: string) => number = natural.compare,
): RecodingPreview {
  const read = recoder(mapa, dicionario.find(({ nome }) => nome === variavel)?.codigosAusencia)
  const counts = new Map<Value, number>()
  let nAfetados = 0
  for (const participant of participantes) {
    const values = new Set(attributesOf(participant, variavel).map(asText))
    for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
    if ([...values].some((value) => read(value) !== value)) nAfetados++
  }
  const linhas = [...counts]
    .sort(([a], [b]) => (a === null ? 1 : b === null ? -1 : compare(a, b)))
    .map(([de, n]) => ({ de, para: read(de), n }))
  return {
    variavel,
    variavelDestino,
    linhas,
    injetor: inverterMapa(mapa) !== null,
    naoMapeados: linhas.flatMap(({ de }) => (de === null || Object.hasOwn(mapa, de) ? [] : [de])),
    nAfetados,
  }
}

/** A recoding names its values as texts, those of a column of numbers too. */
function asText(value: CohortCell): Value {
  return value === null ? null : String(value)
}

/** Makes of each value what the map says. One that it doesn't name stays, unless it stands for a missing one. */
export function recoder(mapa: CodeMap, codigosAusencia: string[] = []): (value: CohortCell) => Value {
  const isCode = missingTest(codigosAusencia)
  // Such cells are empty once a table is read.
  const forEmpty = Object.keys(mapa).find((code) => code && isMissing(code))
  return (value) => {
    const text = asText(value)
    if (value === null || text === null) return forEmpty === undefined ? null : mapa[forEmpty]!
    if (Object.hasOwn(mapa, text)) return mapa[text]!
    return isCode(value) ? null : text
  }
}

export function aplicarRecodificacao(values: Value[], { mapa }: Pick<CohortRecoding, 'mapa'>): Value[] {
  return values.map((value) => (value !== null && Object.hasOwn(mapa, value) ? mapa[value]! : value))
}

/** The values before the recoding: told by the map where it can be inverted, else taken from `originais`. */
export function reverterRecodificacao(
  values: Value[],
  { mapa }: Pick<CohortRecoding, 'mapa'>,
  originais?: Value[],
): Value[] {
  const inverse = inverterMapa(mapa)
  if (inverse) return aplicarRecodificacao(values, { mapa: inverse })
  return originais?.length === values.length ? [...originais] : [...values]
}

/** Null when two values become the same one. */
export function inverterMapa(mapa: CodeMap): CodeMap | null {
  const inverse = new Map(Object.entries(mapa).map(([de, para]) => [para, de]))
  return inverse.size === Object.keys(mapa).length ? Object.fromEntries(inverse) : null
}
