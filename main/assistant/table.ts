import type { AssistantContextColumn, AssistantContextTable, ContextLevel } from '../../shared/assistant'
import { MISSING } from '../../shared/missing'
import { numero, pause, t, tn } from '../app'
import { HELD_BACK, mayNamePeople, namesPeople, saysWhose, tellerOf } from '../privacy'
import { readTableStart, type TableStart } from '../workspace'
import { headingsOf, ROWS_BELOW } from './heading-line'

/** What the assistant learns of one file. */
export interface Structure {
  /** The parts of its summary; empty ones are left out. */
  parts: (string | false | null)[]
  colunas?: string[]
  tabela?: Omit<AssistantContextTable, 'relPath'>
  /** More of it was there than is told. */
  isCut?: boolean
}

const MAX_COLUNAS = 60
const MAX_NOME_COLUNA = 120
const MAX_BYTES_CABECALHO = 256 * 1024
const MAX_BYTES_ANALISE = 4 * 1024 * 1024
const MAX_LINHAS_ANALISE = 5000
const MAX_AMOSTRA_LINHAS = 6
const MAX_AMOSTRA_LEN = 600
const MAX_NIVEIS = 40
const MAX_NIVEL_LEN = 80
const MAX_NIVEIS_NUMERICOS = 12

const AUSENTES = new Set([...MISSING, '-', '#n/a'])
const LOGICOS = new Set(['true', 'false', 't', 'f', 'yes', 'no', 'sim', 'nao', 'não'])
const LONGEST_WORD = Math.max(...[...AUSENTES, ...LOGICOS].map((word) => word.length))
const NUMBER = /^[+-]?(\d+([.,]\d*)?|[.,]\d+)([eE][+-]?\d+)?$/
const DATA = /^\d{4}-\d\d-\d\d([T ]\d\d:\d\d(:\d\d)?)?$/
const byText = new Intl.Collator('pt-BR')

/** What a table is made of; at the whole level also what its columns hold. */
export async function estruturaDeTabela(path: string, size: number, nivel: ContextLevel): Promise<Structure> {
  const isFull = nivel === 'completo'
  // Rows can only be counted in the whole file.
  const maxBytes = isFull || size <= MAX_BYTES_ANALISE ? MAX_BYTES_ANALISE : MAX_BYTES_CABECALHO
  const maxRows = isFull ? MAX_LINHAS_ANALISE : ROWS_BELOW
  const table = await readTableStart(path, { maxBytes, maxRows })
  const { header, rows, totalRows, isWhole } = table
  const headings = headingsOf(header, rows.slice(0, ROWS_BELOW))
  const withheld = headings?.filter((name) => name === null).length ?? 0
  const names =
    headings?.slice(0, MAX_COLUNAS).map((name, i) => (name ?? placeOf(i)).slice(0, MAX_NOME_COLUNA)) ?? []
  const linhas = isWhole ? totalRows + (headings ? 0 : 1) : null
  const isWide = header.length > MAX_COLUNAS && headings !== null
  return {
    parts: [
      tn('assistente.estrutura.colunas', header.length),
      linhas !== null && tn('assistente.estrutura.linhas', linhas),
      isWide && t('assistente.estrutura.colunas_cortadas', { limite: numero(MAX_COLUNAS) }),
      !headings &&
        t(`assistente.estrutura.${mayNamePeople(header) ? 'primeira_linha_retida' : 'sem_cabecalho'}`),
      withheld > 0 && tn('assistente.estrutura.colunas_retidas', withheld),
    ],
    colunas: names.filter(Boolean),
    ...(isFull && headings && { tabela: await analisarTabela(table, headings, names, linhas) }),
    isCut: isWide || (isFull && !isWhole),
  }
}

/** Code can still use a column whose name stays here. */
function placeOf(column: number): string {
  return t('assistente.estrutura.coluna_retida', { n: numero(column + 1) })
}

async function analisarTabela(
  { rows, separator, isWhole }: TableStart,
  headings: (string | null)[],
  names: string[],
  linhas: number | null,
): Promise<Omit<AssistantContextTable, 'relPath'>> {
  const colunas: AssistantContextColumn[] = []
  const whose = names.flatMap((nome, i) => (saysWhose(nome) ? i : []))
  const firstRows = rows.slice(0, MAX_AMOSTRA_LINHAS - 1)
  const lines = [
    names.map((nome, i) => (headings[i] === null ? HELD_BACK : nome)),
    ...firstRows.map(() => ['']),
  ]
  for (const [i, nome] of names.entries()) {
    // "-" is an answer beside "+".
    const areSigns = rows.some((row) => row[i]?.trim() === '+')
    const isMissing = (text: string) => AUSENTES.has(text.toLowerCase()) && !(areSigns && text === '-')
    const column = new ColumnStatistics(isMissing)
    for (const row of rows) column.add(row[i]?.trim() ?? '')
    const { tipo, faixa, niveis, ausentes } = column.describe()
    const cellsOf = (k: number) => rows.map((row) => (isMissing(cellOf(row, k)) ? '' : cellOf(row, k)))
    const cells = cellsOf(i)
    const people = whose.map((k) => cellsOf(k).map((cell, n) => cell || n))
    // Below a heading that stays here may be births.
    const tell = headings[i] === null ? () => HELD_BACK : tellerOf(nome, cells, people)
    for (const [n, row] of firstRows.entries()) {
      const cell = cellOf(row, i)
      lines[n + 1]![i] = isMissing(cell) ? cell : tell(cell)
    }
    const filled = cells.filter(Boolean)
    const changed = filled.filter((cell) => tell(cell) !== cell)
    const notTold = new Set(changed.map((cell) => cell.slice(0, MAX_NIVEL_LEN)))
    let told = niveis?.filter((level) => !notTold.has(level)) ?? []
    if (told.length > 0 && told.length < niveis!.length) told.push(HELD_BACK)
    const range = faixa && toldRange(faixa, tell)
    // The check of what leaves finds it, refuses the whole, and says where people are.
    if (namesPeople(nome, filled)) told = filled.slice(0, 1)
    if (nome) {
      colunas.push({
        nome,
        tipo,
        ...(range && { faixa: range }),
        ...(told.length > 0 && { niveis: told }),
        ...(isWhole && { ausentes }),
      })
    }
    await pause.ifDue()
  }
  // Whoever checks the lines has to find their cells again.
  const mark = /[,;\t]/.test(separator) ? separator : '\t'
  const amostra = lines.map((line) =>
    line
      .map((cell) => quoted(cell, mark))
      .join(mark)
      .slice(0, MAX_AMOSTRA_LEN),
  )
  return { linhas, colunas, amostra }
}

/** Its ends leave as such cells do. */
function toldRange(range: { min: number; max: number }, tell: (cell: string) => string): typeof range | null {
  const [min = 0, max = 0] = [range.min, range.max].map((end) => Number(tell(String(end))))
  return Number.isNaN(min) ? null : { min, max }
}

function cellOf(row: string[], column: number): string {
  return (row[column] ?? '').trim().slice(0, MAX_AMOSTRA_LEN)
}

function quoted(cell: string, separator: string): string {
  return cell.includes(separator) || /["\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell
}

class ColumnStatistics {
  private present = 0
  private missing = 0
  private numbers = 0
  private logicals = 0
  private dates = 0
  private min = Number.POSITIVE_INFINITY
  private max = Number.NEGATIVE_INFINITY
  /** As long as there are few of them. */
  private values: Set<string> | null = new Set()

  constructor(private readonly isMissing: (word: string) => boolean) {}

  add(text: string): void {
    if (NUMBER.test(text)) {
      this.numbers++
      const value = Number(text.replace(',', '.'))
      if (Number.isFinite(value)) {
        this.min = Math.min(this.min, value)
        this.max = Math.max(this.max, value)
      }
    } else if (text.length <= LONGEST_WORD) {
      const word = text.toLowerCase()
      if (this.isMissing(word)) {
        this.missing++
        return
      }
      if (LOGICOS.has(word)) this.logicals++
    } else if (DATA.test(text)) this.dates++
    this.present++
    this.values?.add(text.slice(0, MAX_NIVEL_LEN))
    if (this.values && this.values.size > MAX_NIVEIS) this.values = null
  }

  describe(): Omit<AssistantContextColumn, 'nome'> {
    const tipo = this.type()
    const most = tipo === 'numero' ? MAX_NIVEIS_NUMERICOS : MAX_NIVEIS
    const hasLevels = ['fator', 'logico', 'numero'].includes(tipo) && this.values && this.values.size <= most
    const isRange = tipo === 'numero' && this.min <= this.max
    return {
      tipo,
      ...(isRange && { faixa: { min: this.min, max: this.max } }),
      ...(hasLevels && { niveis: [...this.values!].sort(byText.compare) }),
      ausentes: this.missing,
    }
  }

  private type(): AssistantContextColumn['tipo'] {
    if (this.present === 0) return 'texto'
    if (this.logicals === this.present) return 'logico'
    if (this.numbers === this.present) return 'numero'
    if (this.dates === this.present) return 'data'
    return this.values ? 'fator' : 'texto'
  }
}
