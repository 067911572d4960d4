import { isRecord, trimmed } from '../../shared/values'
import type {
  Multiverse,
  MultiverseAxis,
  PlanContent,
  PlanExclusion,
  PlanHypothesis,
  PlanOutcome,
  Scalar,
  TestFamily,
} from './records'
import { escalar, escalares, identificador, lista, MAX_SHORT, mapa, texto } from './values'

const MAX_TITLE = 400

type Fields = Record<string, unknown>

/** A plan's content made from anything; what fails a check is left out, as `losses` tells. */
export function normalizarConteudo(valor: unknown): PlanContent {
  const given = isRecord(valor) ? valor : {}
  const desfechos = comId(given.desfechos, parseOutcome)
  const outcomes = new Set(desfechos.map(({ id }) => id))
  return {
    titulo: texto(given.titulo, MAX_TITLE),
    hipoteses: comId(given.hipoteses, (id, fields) => parseHypothesis(id, fields, outcomes)),
    desfechos,
    exclusoes: lista(given.exclusoes).flatMap(parseExclusion),
    familias: comId(given.familias, parseFamily),
    multiverso: parseMultiverse(given.multiverso),
    notas: texto(given.notas),
  }
}

/** The first readable element of each id. */
function comId<T>(valor: unknown, parse: (id: string, fields: Fields) => T | null): T[] {
  const byId = new Map<string, T>()
  for (const fields of lista(valor).filter(isRecord)) {
    const id = identificador(fields.id)
    const element = id && !byId.has(id) ? parse(id, fields) : null
    if (element) byId.set(id, element)
  }
  return [...byId.values()]
}

function parseOutcome(id: string, fields: Fields): PlanOutcome {
  return {
    id,
    nome: texto(fields.nome) || id,
    papel: oneOf(fields.papel, ['secundario'], 'primario'),
    medida: texto(fields.medida),
    unidade: texto(fields.unidade, MAX_SHORT),
  }
}

function parseHypothesis(id: string, fields: Fields, outcomes: Set<string>): PlanHypothesis | null {
  const statement = texto(fields.texto)
  const desfecho = identificador(fields.desfecho)
  if (!statement) return null
  return {
    id,
    texto: statement,
    tipo: oneOf(fields.tipo, ['exploratoria'], 'confirmatoria'),
    desfecho: outcomes.has(desfecho) ? desfecho : '',
    direcao: oneOf(fields.direcao, ['maior', 'menor'], 'diferente'),
  }
}

function parseExclusion(valor: unknown): PlanExclusion[] {
  const { criterio, motivo } = isRecord(valor) ? valor : {}
  const exclusion = { criterio: texto(criterio), motivo: texto(motivo) }
  return exclusion.criterio && exclusion.motivo ? [exclusion] : []
}

function parseFamily(id: string, fields: Fields): TestFamily {
  const n = fields.nTestes
  return {
    id,
    descricao: texto(fields.descricao),
    correcao: oneOf(fields.correcao, ['bonferroni', 'holm', 'bh'], 'nenhuma'),
    nTestes: typeof n === 'number' && Number.isFinite(n) && n >= 1 ? Math.floor(n) : null,
  }
}

function parseMultiverse(valor: unknown): Multiverse | null {
  const given = isRecord(valor) ? valor : {}
  const scriptId = identificador(given.scriptId)
  if (!scriptId) return null
  const eixos = parseAxes(given.eixos)
  return {
    scriptId,
    mapeamento: mapa(given.mapeamento, (input) => identificador(input) || undefined),
    base: escalares(given.base),
    eixos,
    confirmatoria: parseConfirmatory(given.confirmatoria, eixos),
  }
}

function parseAxes(valor: unknown): MultiverseAxis[] {
  const axes = new Map<string, MultiverseAxis>()
  for (const fields of lista(valor).filter(isRecord)) {
    const nome = identificador(fields.nome)
    const valores = [...new Set(lista(fields.valores).map(escalar))].filter((value) => value !== undefined)
    if (!nome || axes.has(nome) || valores.length === 0) continue
    axes.set(nome, { nome, rotulo: texto(fields.rotulo, MAX_SHORT) || nome, valores })
  }
  return [...axes.values()]
}

function parseConfirmatory(valor: unknown, eixos: MultiverseAxis[]): Record<string, Scalar> {
  const chosen = isRecord(valor) ? valor : {}
  const values = eixos.map(({ nome, valores }) => {
    const value = Object.hasOwn(chosen, nome) ? escalar(chosen[nome]) : undefined
    return [nome, valores.find((one) => one === value)] as const
  })
  return Object.fromEntries(values.filter((each): each is [string, Scalar] => each[1] !== undefined))
}

function oneOf<T extends string, U extends string>(valor: unknown, known: readonly T[], otherwise: U): T | U {
  return known.find((one) => one === valor) ?? otherwise
}

/** Names the fields of a given content that the kept one lacks or holds otherwise, such as "hipoteses.h1.texto". */
export function losses(given: unknown, kept: unknown, field = ''): string[] {
  if (given === undefined || given === null || given === kept) return []
  if (typeof given === 'string' && ['', kept].includes(given.trim())) return []
  if (Array.isArray(given) && Array.isArray(kept)) {
    return given.flatMap((element, i) => {
      const name = nameOf(element)
      const place = name ? `${field}.${name}` : `${field}[${i + 1}]`
      const same = kept.find((one) => (name ? nameOf(one) === name : losses(element, one).length === 0))
      return losses(element, same, place)
    })
  }
  if (isRecord(given) && isRecord(kept)) {
    return Object.entries(given).flatMap(([key, value]) =>
      losses(
        value,
        Object.hasOwn(kept, key.trim()) ? kept[key.trim()] : undefined,
        field ? `${field}.${key}` : key,
      ),
    )
  }
  return [field]
}

/** What tells an element of a list from the others. */
function nameOf(element: unknown): string {
  return isRecord(element) ? trimmed(element.id) || trimmed(element.nome) : ''
}
