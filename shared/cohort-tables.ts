import type {
  AnalyticTable,
  Cohort,
  CohortCell,
  CohortParticipant,
  CohortSession,
  PackedCohort,
} from './cohorts'
import { numberIn } from './values'

/** A participant's value, or that of one of their sessions. A column may be called "constructor": only what the tables gave counts. */
export function attributeOf(
  { atributos }: Pick<CohortParticipant, 'atributos'>,
  nome: string,
  session?: Pick<CohortSession, 'atributos'>,
): CohortCell {
  const told = session?.atributos && Object.hasOwn(session.atributos, nome) ? session.atributos : atributos
  return Object.hasOwn(told, nome) ? told[nome]! : null
}

/** All values that a participant has: one, or one for each session where a session has its own. */
export function attributesOf(participant: CohortParticipant, nome: string): CohortCell[] {
  const { sessoes } = participant
  const changes = sessoes.some(({ atributos }) => atributos && Object.hasOwn(atributos, nome))
  if (!changes) return [attributeOf(participant, nome)]
  return sessoes.map((session) => attributeOf(participant, nome, session))
}

/** Whether a value is one of the codes that stand for a missing one. */
export function missingTest(codigosAusencia: string[]): (value: number | string) => boolean {
  const texts = new Set(codigosAusencia.map((codigo) => codigo.toLowerCase()))
  const numbers = new Set(codigosAusencia.map(numberIn))
  return (value) => (typeof value === 'string' ? texts.has(value.trim().toLowerCase()) : numbers.has(value))
}

/**
 * The roles of a session's files that are of this one. Of several alike each has a longer role, such as "T1w_run-1", and
 * is a "T1w" as well; a file that is alone is just "T1w", whatever else its name says. One with contrast, "T1w_ce-gd", is no
 * "T1w". Cohorts from before that was told apart have roles without "ce", and answer as they did.
 */
export function rolesLike(arquivos: Record<string, string>, papel: string): string[] {
  if (Object.hasOwn(arquivos, papel)) return [papel]
  const [base, ...entities] = papel.split('_')
  return Object.keys(arquivos).filter((role) => {
    if (role !== base && !role.startsWith(`${base}_`)) return false
    if (role.includes('_ce-') && !papel.includes('_ce-')) return false
    const name = arquivos[role]!.split(/[/\\]/).at(-1)!
    return entities.every((entity) => name.includes(`_${entity}_`))
  })
}

export function hasRole(arquivos: Record<string, string>, papel: string): boolean {
  return Object.hasOwn(arquivos, papel) || rolesLike(arquivos, papel).length > 0
}

/** The long form of a wide table: a row for each unit and measure. */
export function longTable(largo: AnalyticTable): AnalyticTable {
  const keys = largo.unidadeObservacional === 'sessao' ? 3 : 2
  const { colunas } = largo
  const linhas: CohortCell[][] = []
  for (const row of largo.linhas) {
    const [first, second, third] = row as [CohortCell, CohortCell, CohortCell]
    for (let i = keys; i < colunas.length; i++) {
      const [variavel, valor] = [colunas[i]!, row[i]!]
      linhas.push(keys === 3 ? [first, second, third, variavel, valor] : [first, second, variavel, valor])
    }
  }
  return { ...largo, formato: 'longo', colunas: [...colunas.slice(0, keys), 'variavel', 'valor'], linhas }
}

/** The long table is several times as large as all else, and few ask for it: it is made when first read. */
export function unpackCohort({ participantes, largo: packed, ...cohort }: PackedCohort): Cohort {
  const largo = { ...packed, linhas: listIn<CohortCell[]>(packed.linhas) }
  let longo: AnalyticTable | undefined
  return {
    ...cohort,
    participantes: listIn(participantes),
    analitica: {
      largo,
      get longo() {
        longo ??= longTable(largo)
        return longo
      },
    },
  }
}

function listIn<T>(json: Uint8Array): T[] {
  return JSON.parse(new TextDecoder().decode(json))
}

/** Rows that become one text: hundreds of thousands of short ones at once take twice the time. */
const PIECE = 1000

/** The table as text that R, pandas and spreadsheets read back: a line for each row, "n/a" where a value is missing. */
export function serializarTabela(table: AnalyticTable, separator: '\t' | ',' = '\t'): string {
  const special = separator === '\t' ? /[\t\r\n"]/ : /[,\r\n"]/
  const isPlain = (cell: CohortCell) =>
    typeof cell === 'number' || (typeof cell === 'string' && !special.test(cell))
  const write = (cell: CohortCell) => {
    if (cell === null) return 'n/a'
    if (isPlain(cell)) return cell
    const text = separator === '\t' ? String(cell).replace(/[\t\r\n]/g, ' ') : String(cell)
    // Readers take a bare quote for the beginning of a cell that ends with the next one, rows later.
    return separator === ',' || text.includes('"') ? `"${text.replaceAll('"', '""')}"` : text
  }
  // Most rows are plain, and joined as they are they take a third of the time.
  const line = (cells: CohortCell[]) => (cells.every(isPlain) ? cells : cells.map(write)).join(separator)
  const pieces = [line(table.colunas)]
  for (let i = 0; i < table.linhas.length; i += PIECE) {
    pieces.push(
      table.linhas
        .slice(i, i + PIECE)
        .map(line)
        .join('\n'),
    )
  }
  return `${pieces.join('\n')}\n`
}

/** What is saved beside an exported table: which cohort, query and exclusions made it. */
export function fichaDaConsulta(
  cohort: Pick<Cohort, 'id' | 'nome' | 'projectId'>,
  table: AnalyticTable,
): string {
  const card = {
    ferramenta: 'Trevalion Lumacrest',
    coorte: { id: cohort.id, nome: cohort.nome, projectId: cohort.projectId },
    consulta: table.consulta,
    unidadeObservacional: table.unidadeObservacional,
    formato: table.formato,
    colunas: table.colunas,
    linhas: table.linhas.length,
    participantes: table.nParticipantes,
    sessoes: table.nSessoes,
    papeis: table.papeis,
    excluidos: table.excluidos,
    geradaEm: table.geradaEm,
  }
  return `${JSON.stringify(card, null, 2)}\n`
}
