import { attributesOf } from '../../shared/cohort-tables'
import type { CohortParticipant, DataDictionaryEntry, DictionaryType } from '../../shared/cohorts'
import { isMissing, MISSING } from '../../shared/missing'
import { pause } from '../app'

/** What a dataset says of the columns of its participants table. */
export type ParticipantsSidecar = Map<string, ColumnDescription>

export interface ColumnDescription {
  Description?: string
  Units?: string
  Levels?: [codigo: string, rotulo: string][]
}

interface VariableSource {
  origem: DataDictionaryEntry['origem']
  colunas: string[]
  descriptions?: ParticipantsSidecar
}

const AUSENTES_SUSPEITOS = ['-999', '-99', '-9', '999', '9999', '-1']
const UNIDADES_NO_NOME = new Set(
  (
    'anos years meses months dias days horas hours mm3 cm3 ml mm cm kg g mg hz ms s ' +
    'pontos score escore percent pct'
  ).split(' '),
)

const NUMBER = /^[+-]?(\d+(\.\d+)?|\.\d+)(e[+-]?\d+)?$/i
const DATA = /^\d{4}-\d{2}-\d{2}([T ]|$)/
/** Of the values, so many must be numbers or dates for the variable to count as such. */
const ALMOST_ALL = 0.9
const MAX_NIVEIS = 40
const MAX_CATEGORIES = 20
const MAX_LABEL = 200

/** An entry for each column. One that two tables have is described once, as the first has it. */
export async function montarDicionario(
  participantes: CohortParticipant[],
  fontes: VariableSource[],
  colunaSitio: string | null,
): Promise<DataDictionaryEntry[]> {
  const entries = new Map<string, DataDictionaryEntry>()
  for (const { origem, colunas, descriptions } of fontes) {
    for (const nome of colunas) {
      if (entries.has(nome)) continue
      const values = participantes
        .flatMap((participant) => attributesOf(participant, nome))
        .map((value) => (value === null ? null : String(value)))
      entries.set(nome, descreverVariavel(nome, values, origem, descriptions?.get(nome), colunaSitio))
      await pause.ifDue()
    }
  }
  return [...entries.values()]
}

export function descreverVariavel(
  nome: string,
  values: (string | null)[],
  origem: DataDictionaryEntry['origem'],
  { Description, Units, Levels }: ColumnDescription = {},
  colunaSitio: string | null = null,
): DataDictionaryEntry {
  const filled = values.map((value) => value?.trim() ?? '').filter((value) => !isMissing(value))
  const distinct = new Set(filled)
  const tipo = columnType(filled, distinct)
  const niveis = Levels ?? (tipo === 'categorica' || tipo === 'binaria' ? levelsOf(distinct) : null)
  return {
    nome,
    ...(Description ? { rotulo: Description.slice(0, MAX_LABEL), descricao: Description } : {}),
    tipo,
    unidade: Units || unidadeDoNome(nome),
    origem,
    codigosAusencia: MISSING,
    codigosSuspeitos: AUSENTES_SUSPEITOS.map((codigo) => ({
      codigo,
      n: distinct.has(codigo) ? filled.filter((value) => value === codigo).length : 0,
    })).filter(({ n }) => n > 0),
    ...(niveis ? { niveis: niveis.map(([codigo, rotulo]) => ({ codigo, rotulo })) } : {}),
    nPreenchidos: filled.length,
    papel: nome === colunaSitio ? 'sitio' : null,
  }
}

function columnType(filled: string[], distinct: Set<string>): DictionaryType {
  const almostAll = (pattern: RegExp) =>
    filled.length > 0 && filled.filter((value) => pattern.test(value)).length >= ALMOST_ALL * filled.length
  if (almostAll(DATA)) return 'data'
  if (almostAll(NUMBER)) return distinct.size <= 2 ? 'binaria' : 'numerica'
  const mostGroups = Math.max(2, Math.min(MAX_CATEGORIES, filled.length / 2))
  if (distinct.size >= 1 && distinct.size <= mostGroups) return distinct.size <= 2 ? 'binaria' : 'categorica'
  return distinct.size === filled.length && filled.length > 3 ? 'identificador' : 'texto'
}

function levelsOf(distinct: Set<string>): [string, string][] {
  return [...distinct]
    .sort()
    .slice(0, MAX_NIVEIS)
    .map((value) => [value, value])
}

/** "peso (kg)" and "Weight-KG" give "kg". */
function unidadeDoNome(nome: string): string | null {
  const inBrackets = /\(([^)]{1,12})\)\s*$/.exec(nome)?.[1]?.trim()
  if (inBrackets) return inBrackets
  const last = nome
    .toLowerCase()
    .split(/[_\s.-]+/)
    .findLast(Boolean)
  return last && UNIDADES_NO_NOME.has(last) ? last : null
}
