import { isRecord, lista } from '../../shared/values'
import { pause, t } from '../app'
import { asksWho } from './headings'
import { isPlaceholder } from './placeholders'
import { readMap } from './pseudonyms'

type PatternId =
  | 'canario'
  | 'mapa'
  | 'cpf'
  | 'nome_dicom'
  | 'data_nascimento'
  | 'prontuario'
  | 'identificador_dicom'
  | 'coluna_identificadora'
  /** Not looked at, because the value is too large or too deep. */
  | 'nao_conferido'

/** A place where something seems to tell who a person is. Never holds the whole of it. */
export interface PrivacyFinding {
  padrao: PatternId
  /** Like contexto.tabelas[0].amostra[1]. */
  campo: string
  trecho: string
  /** What the columns are called that tell it. */
  colunas?: string[]
}

interface ForbiddenText {
  valor: string
  padrao: 'canario' | 'mapa'
}

interface Scan {
  findings: PrivacyFinding[]
  /** Values reached so far. */
  counted: number
  forbidden: ForbiddenTexts
}

const MAX_ACHADOS = 12
const MAX_DEPTH = 12
const MAX_VALUES = 200_000
const MIN_CANARIO = 6
const MAX_EXCERPT = 80

/** Thousands of texts that are looked for all at once, without regard to case. */
class ForbiddenTexts {
  private readonly byStart = new Map<string, (ForbiddenText & { place: number })[]>()

  constructor(texts: ForbiddenText[]) {
    for (const [place, { valor, padrao }] of texts.entries()) {
      const lower = valor.toLowerCase()
      const start = lower.slice(0, MIN_CANARIO)
      const alike = this.byStart.get(start) ?? []
      alike.push({ valor: lower, padrao, place })
      this.byStart.set(start, alike)
    }
  }

  /** Where each of them stands first. */
  in(text: string): { padrao: ForbiddenText['padrao']; start: number; end: number }[] {
    const lower = text.toLowerCase()
    const found = new Map<number, { padrao: ForbiddenText['padrao']; start: number; end: number }>()
    for (let start = 0; start + MIN_CANARIO <= lower.length; start++) {
      const candidates = this.byStart.get(lower.slice(start, start + MIN_CANARIO))
      for (const { valor, padrao, place } of candidates ?? []) {
        if (found.has(place) || !lower.startsWith(valor, start)) continue
        found.set(place, { padrao, start, end: start + valor.length })
      }
    }
    return [...found].sort(([a], [b]) => a - b).map(([, one]) => one)
  }
}

/** Texts that must not leave: those that people listed, and the identifiers that have a pseudonym. */
export function literaisProibidos(): ForbiddenTexts {
  const { canarios, estudos } = readMap()
  const origins = Object.values(estudos).flatMap(({ participantes }) =>
    Object.values(participantes).map(({ origem }) => origem),
  )
  // People write this list by hand.
  const texts = lista(canarios).filter((text) => typeof text === 'string')
  const forbidden = [
    ...texts.map((valor) => ({ valor, padrao: 'canario' as const })),
    ...origins.filter((id) => !isPlaceholder(id)).map((valor) => ({ valor, padrao: 'mapa' as const })),
  ]
  return new ForbiddenTexts(forbidden.filter(({ valor }) => valor.length >= MIN_CANARIO))
}

/** What identifies somebody in a value that is about to leave; empty when it may. */
export async function varrerSaida(value: unknown, campo = ''): Promise<PrivacyFinding[]> {
  const scan: Scan = { findings: [], counted: 0, forbidden: literaisProibidos() }
  await varrerValor(value, campo, scan, 0)
  return scan.findings
}

/** Adds what it finds to the scan, up to the limit. What lies too deep or too far on is a finding itself. */
async function varrerValor(value: unknown, campo: string, scan: Scan, nivel: number): Promise<void> {
  if (scan.findings.length >= MAX_ACHADOS) return
  scan.counted++
  if (typeof value !== 'string' && (typeof value !== 'object' || value === null)) return
  await pause.ifDue()
  if (scan.counted > MAX_VALUES || nivel > MAX_DEPTH) {
    scan.findings.push({ padrao: 'nao_conferido', campo, trecho: '…' })
  } else if (typeof value === 'string') {
    addFindings(scan, varrerTexto(value, campo, scan.forbidden))
  } else if (Array.isArray(value)) {
    for (let i = 0; i < value.length && scan.findings.length < MAX_ACHADOS; i++) {
      await varrerValor(value[i], `${campo}[${i}]`, scan, nivel + 1)
    }
  } else {
    for (const [key, member] of Object.entries(value)) {
      if (scan.findings.length >= MAX_ACHADOS) return
      // Names of members leave too, and then the path must not show this one.
      const inKey = varrerTexto(key, '', scan.forbidden)
      const path = [campo, inKey.length ? mascarar(key) : key].filter(Boolean).join('.')
      addFindings(
        scan,
        inKey.map((found) => ({ ...found, campo: path })),
      )
      await varrerValor(member, path, scan, nivel + 1)
    }
  }
}

function addFindings({ findings }: Scan, found: PrivacyFinding[]): void {
  findings.push(...found.slice(0, MAX_ACHADOS - findings.length))
}

const DATE = String.raw`(?:\d{2}[/.-]\d{2}[/.-]\d{4}|\d{4}[/.-]\d{2}[/.-]\d{2}|(?<!\d)\d{8}(?!\d))`
const BIRTH = String.raw`(?:nascimento|nascid|birth\s*date|date\s*of\s*birth|fecha\s*de\s*nacimiento|nacimiento|\bdob\b)`
const RECORD = String.raw`(?:prontu[áa]rio|registro\s+hospitalar|medical\s+record|record\s+number|historia\s+cl[íi]nica|\bmrn\b)`

const PATTERNS: [PatternId, RegExp][] = [
  // Begins at the "^" and looks back from there: from every letter on, a long text takes seconds.
  ['nome_dicom', /\^(?<=((?<![\p{L}\p{N}])\p{Lu}[\p{L}'`-]+\^))\p{Lu}[\p{L}'`-]*/u],
  ['data_nascimento', new RegExp(`${BIRTH}.{0,30}?${DATE}|${DATE}.{0,30}?${BIRTH}`, 'iu')],
  ['prontuario', new RegExp(String.raw`${RECORD}.{0,20}?(?<!\d)\d{4,}`, 'iu')],
  ['identificador_dicom', /patient(?:'?s)?\s*(?:name|id|birth\s*date)\s*[:=]\s*\S|\(0010,\s*00[1-4]0\)/iu],
]

export function varrerTexto(
  texto: unknown,
  campo: string,
  forbidden = literaisProibidos(),
): PrivacyFinding[] {
  if (typeof texto !== 'string' || !texto) return []
  const found: PrivacyFinding[] = []
  const add = (padrao: PatternId, trecho: string) => found.push({ padrao, campo, trecho: mascarar(trecho) })

  for (const { padrao, start, end } of forbidden.in(texto)) add(padrao, texto.slice(start, end))
  const cpf = texto
    .match(/(?<!\d)\d{3}[.\p{Zs}]?\d{3}[.\p{Zs}]?\d{3}[-\p{Zs}]?\d{2}(?!\d)/gu)
    ?.find((candidate) => cpfValido(candidate.replace(/\D/g, '')))
  if (cpf) add('cpf', cpf)
  for (const [padrao, pattern] of PATTERNS) {
    const match = pattern.exec(texto)
    if (match) add(padrao, match[1] ? match[1] + match[0].slice(1) : match[0])
  }
  return found
}

/** Whether eleven digits are a Brazilian taxpayer number: its last two follow from the others. */
function cpfValido(digits: string): boolean {
  if (!/^\d{11}$/.test(digits) || /^(\d)\1*$/.test(digits)) return false
  return [9, 10].every((k) => {
    let sum = 0
    for (let i = 0; i < k; i++) sum += Number(digits[i]) * (k + 1 - i)
    return ((sum * 10) % 11) % 10 === Number(digits[k])
  })
}

/** Enough to find the place again, too little to tell who it is: "Ma••• Si•••". */
function mascarar(trecho: string): string {
  const short = trecho.replace(/\s+/g, ' ').trim().slice(0, MAX_EXCERPT)
  return short.replace(/[\p{L}\p{N}]{2,}/gu, (run) => {
    const letters = [...run]
    return letters.slice(0, 2).join('') + '•'.repeat(Math.min(letters.length - 2, 6))
  })
}

/** Besides what any value is searched for: values below headings that ask who somebody is. */
export async function varrerEnvioDoAssistente(body: unknown): Promise<PrivacyFinding[]> {
  const contexto = isRecord(body) ? body.contexto : null
  const tabelas = isRecord(contexto) ? lista(contexto.tabelas) : []
  return [...(await varrerSaida(body)), ...tabelas.flatMap(findColumns)].slice(0, MAX_ACHADOS)
}

function findColumns(tabela: unknown, i: number): PrivacyFinding[] {
  if (!isRecord(tabela)) return []
  const path = `contexto.tabelas[${i}]`
  const lines = lista(tabela.amostra).filter((line) => typeof line === 'string')
  const [headings = [], ...rows] = lines.map((line) => cellsOf(line, lines[0]!))
  const asking = lista(tabela.colunas).flatMap((column, j) =>
    isRecord(column) && typeof column.nome === 'string' && asksWho(column.nome)
      ? [{ nome: column.nome.trim(), hasLevels: lista(column.niveis).length > 0, j }]
      : [],
  )
  const found = asking
    .filter(({ hasLevels }) => hasLevels)
    .map(({ nome, j }) => columnFinding(`${path}.colunas[${j}].niveis`, [nome]))
  // What stays here, or is missing, tells nothing.
  const tells = (cell = '') => !isPlaceholder(cell) && cell.toLowerCase() !== 'nan'
  const shown = asking.filter(({ nome }) => rows.some((row) => tells(row[headings.indexOf(nome)])))
  const inLines = shown.map(({ nome }) => nome)
  return inLines.length > 0 ? [...found, columnFinding(`${path}.amostra`, inLines)] : found
}

function cellsOf(line: string, first: string): string[] {
  const separator = [';', '\t', ','].reduce((most, one) =>
    first.split(one).length > first.split(most).length ? one : most,
  )
  const cells = line.split(new RegExp(`${separator}(?=(?:[^"]*"[^"]*")*[^"]*$)`))
  return cells.map((cell) => cell.trim().replace(/^"|"$/g, '').replaceAll('""', '"'))
}

function columnFinding(campo: string, colunas: string[]): PrivacyFinding {
  const trecho = colunas.map(mascarar).join(', ').slice(0, MAX_EXCERPT)
  return { padrao: 'coluna_identificadora', campo, trecho, colunas }
}

export function descreverAchados(findings: PrivacyFinding[]): string {
  const told = findings.map(({ padrao, campo, trecho }) =>
    t('privacidade.egresso.achado', {
      campo: campo || '—',
      padrao: t(`privacidade.padrao.${padrao}`),
      trecho,
    }),
  )
  // A column is found by its levels, and again in the first lines.
  return [...new Set(told)].join(' · ')
}
