import { attributeOf } from './cohort-tables'
import type { Cohort, CohortRecoding, RecodingPreview } from './cohorts'

type CodeMap = CohortRecoding['mapa']
type Value = string | null

const natural = new Intl.Collator('pt-BR', { numeric: true })

/** What a recoding would do to a cohort, a line for each value of its variable; missing values come last. */
export function previaRecodificacao(
  { participantes }: Pick<Cohort, 'participantes'>,
  { variavel, variavelDestino, mapa }: Pick<CohortRecoding, 'variavel' | 'variavelDestino' | 'mapa'>,
  compare: (a: string, b: string) => number = natural.compare,
): RecodingPreview {
  const counts = new Map<Value, number>()
  for (const participant of participantes) {
    const value = asText(attributeOf(participant, variavel))
    counts.set(value, (counts.get(value) ?? 0) + 1)
  }
  const linhas = [...counts]
    .sort(([a], [b]) => (a === null ? 1 : b === null ? -1 : compare(a, b)))
    .map(([de, n]) => ({ de, para: recode(de, mapa), n }))
  return {
    variavel,
    variavelDestino,
    linhas,
    injetor: inverterMapa(mapa) !== null,
    naoMapeados: linhas.flatMap(({ de }) => (de === null || Object.hasOwn(mapa, de) ? [] : [de])),
    nAfetados: linhas.reduce((sum, { de, para, n }) => (de === para ? sum : sum + n), 0),
  }
}

/** A recoding names its values as texts, those of a column of numbers too. */
export function asText(value: string | number | null): Value {
  return value === null ? null : String(value)
}

/** What the map says of a value; one that it doesn't name stays. */
export function recode(value: Value, mapa: CodeMap): Value {
  return value !== null && Object.hasOwn(mapa, value) ? mapa[value]! : value
}

export function aplicarRecodificacao(values: Value[], { mapa }: Pick<CohortRecoding, 'mapa'>): Value[] {
  return values.map((value) => recode(value, mapa))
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
