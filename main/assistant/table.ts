import type { AssistantContextColumn, AssistantContextTable, ContextLevel } from '../../shared/assistant'
import { numero, pause, t, tn } from '../app'
import { cellsThatStay, HELD_BACK, identifiesPeople, namePeople } from '../privacy'
import { readTableStart, type TableStart } from '../workspace'
import { headingsOf, mayTellWho, ROWS_BELOW } from './heading-line'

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

const AUSENTES = new Set(['', 'n/a', 'na', 'nan', 'null', 'nil', '.', '-', '#n/a'])
const LOGICOS = new Set(['true', 'false', 't', 'f', 'yes', 'no', 'sim', 'nao', 'não'])
/** Of both. */
const LONGEST_WORD = 5
const NUMBER = /^[+-]?(\d+([.,]\d*)?|[.,]\d+)([eE][+-]?\d+)?$/
const DATA = /^\d{4}-\d\d-\d\d([T ]\d\d:\d\d(:\d\d)?)?$/
/** Headings of what tells whose a row is. */
const WHOSE = /^(id|record_id|c[óo]digo|code|cas[eo])$|particip|pa[ct]ient|subject|suje/i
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
        t(`assistente.estrutura.${mayTellWho(header) ? 'primeira_linha_retida' : 'sem_cabecalho'}`),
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
  { header, rows, separator, isWhole }: TableStart,
  headings: (string | null)[],
  names: string[],
  linhas: number | null,
): Promise<Omit<AssistantContextTable, 'relPath'>> {
  const colunas: AssistantContextColumn[] = []
  const whose = names.findIndex((nome) => WHOSE.test(nome))
  const firstRows = rows.slice(0, MAX_AMOSTRA_LINHAS - 1)
  /** Of each column, the cells that stay here. */
  const held: Set<string>[] = []
  for (const [i, nome] of names.entries()) {
    if (!nome) continue
    // "-" is an answer beside "+".
    const areSigns = rows.some((row) => row[i]?.trim() === '+')
    const isMissing = (text: string) => AUSENTES.has(text) && !(areSigns && text === '-')
    const column = new ColumnStatistics(isMissing)
    for (const row of rows) column.add(row[i]?.trim() ?? '')
    const { tipo, faixa, niveis, ausentes } = column.describe()
    const filled = rows.filter((row) => !isMissing(cellOf(row, i).toLowerCase()))
    const cells = filled.map((row) => cellOf(row, i))
    const people = filled.map((row, n) => row[whose] ?? n)
    const first = firstRows.map((row) => cellOf(row, i))
    // Below a heading that stays here may be birthdays.
    const stay =
      headings[i] === null
        ? new Set(cells)
        : cellsThatStay({ nome, tipo, faixa, niveis }, names, linhas, cells, first, people)
    held[i] = stay
    const notTold = new Set([...stay].map((cell) => cell.slice(0, MAX_NIVEL_LEN)))
    const told = niveis?.filter((level) => !notTold.has(level)) ?? []
    if (told.length > 0 && told.length < niveis!.length) told.push(HELD_BACK)
    colunas.push({
      nome,
      tipo,
      ...(stay.size === 0 && faixa && { faixa }),
      ...(told.length > 0 && { niveis: told }),
      ...(isWhole && { ausentes }),
    })
    await pause.ifDue()
  }
  // Who heads a column may also be the winner in another, or head a row, and then what stands beside is about people.
  if (headings.includes(null) && colunas.some(({ nome, niveis }) => namePeople(nome, niveis))) {
    return { linhas, colunas: colunas.map(({ niveis, ...others }) => others) }
  }
  const width = Math.max(...firstRows.map(({ length }) => length))
  for (let i = 0; i < width; i++) {
    // Below no heading, or too far to the right for one to be told, only numbers leave, and nobody's.
    const areSomebodys = headings[i] === null || identifiesPeople(header[i] ?? '')
    const cells = firstRows.map((row) => cellOf(row, i))
    held[i] ??= new Set(cells.filter((cell) => cell && (areSomebodys || !NUMBER.test(cell))))
  }
  // Nothing but what was looked at: forms put a whole consent into a heading, and not every file's lines are parted as they seem.
  const lines = [
    header.map((_, i) => headings[i]?.slice(0, MAX_NOME_COLUNA) ?? HELD_BACK),
    ...firstRows.map((row) => row.map((cell, i) => (held[i]!.has(cellOf(row, i)) ? HELD_BACK : cell))),
  ]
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
