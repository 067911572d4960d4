import type { AnalyticTable, Cohort, CohortCell, CohortInTransit, CohortParticipant } from './cohorts'

/** A column may be called "constructor": only what the tables gave counts. */
export function atributoDe({ atributos }: Pick<CohortParticipant, 'atributos'>, nome: string): CohortCell {
  return Object.hasOwn(atributos, nome) ? atributos[nome]! : null
}

/** The long form of a wide table: a row for each unit and measure. */
export function tabelaLonga(largo: AnalyticTable): AnalyticTable {
  const keys = largo.unidadeObservacional === 'sessao' ? 3 : 2
  const { colunas } = largo
  const linhas: CohortCell[][] = []
  for (const row of largo.linhas) {
    const [first, second, third] = row as [CohortCell, CohortCell, CohortCell]
    for (let column = keys; column < colunas.length; column++) {
      const measure = [colunas[column]!, row[column]!] as const
      linhas.push(keys === 3 ? [first, second, third, ...measure] : [first, second, ...measure])
    }
  }
  return { ...largo, formato: 'longo', colunas: [...colunas.slice(0, keys), 'variavel', 'valor'], linhas }
}

/** The long table is several times as large as all else, and few ask for it: it is made when first read. */
export function comTabelaLonga(cohort: CohortInTransit): Cohort {
  const { largo } = cohort.analitica
  let longo: AnalyticTable | undefined
  return {
    ...cohort,
    analitica: {
      largo,
      get longo() {
        longo ??= tabelaLonga(largo)
        return longo
      },
    },
  }
}

/** The table as text that R, pandas and spreadsheets read back: a line for each row, "n/a" where a value is missing. */
export function serializarTabela(table: AnalyticTable, separador: '\t' | ',' = '\t'): string {
  const cell = separador === '\t' ? tabCell : commaCell
  const line = (cells: CohortCell[]) => {
    let text = cell(cells[0]!)
    for (let i = 1; i < cells.length; i++) text += separador + cell(cells[i]!)
    return text
  }
  const lines = [line(table.colunas)]
  for (const row of table.linhas) lines.push(line(row))
  return `${lines.join('\n')}\n`
}

function tabCell(value: CohortCell): string {
  if (typeof value !== 'string') return value === null ? 'n/a' : String(value)
  if (!/[\t\r\n"]/.test(value)) return value
  const text = value.replace(/[\t\r\n]/g, ' ')
  // Readers take a bare quote for the beginning of a cell that ends with the next one, rows later.
  return text.includes('"') ? quoted(text) : text
}

function commaCell(value: CohortCell): string {
  if (typeof value !== 'string') return value === null ? 'n/a' : String(value)
  return /[,\r\n"]/.test(value) ? quoted(value) : value
}

const quoted = (text: string) => `"${text.replaceAll('"', '""')}"`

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
