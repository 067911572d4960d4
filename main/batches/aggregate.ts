import type { BatchCollectionEntry } from '../../shared/batches'
import type { Artifact, ArtifactTable, Scalar } from '../../shared/jobs'
import { pause } from '../app'
import { readCells } from '../workspace'

export type Cell = Scalar | null

/** A table of cells as they were written, with every digit. */
export interface Table {
  columns: string[]
  rows: Cell[][]
}

/** The rows that all items of a batch gave to one table. */
export interface StackedTable {
  slug: string
  columns: string[]
  /** Item by item: together they may be larger than the memory. */
  rows(): AsyncGenerator<Cell[]>
}

const ID_COLUMNS = ['participante', 'sessao', 'execucao']

/**
 * One table with a row for each item, made of its measures and its tables of one row, and the others of one name one
 * below the other.
 */
export async function agregar(
  collection: readonly BatchCollectionEntry[],
): Promise<{ principal: Table; stacked: StackedTable[] }> {
  const columns = new Set(ID_COLUMNS)
  const rows: Map<string, Cell>[] = []
  const stacks = new Map<string, { entry: BatchCollectionEntry; artefato: Artifact }[]>()
  for (const entry of collection) {
    const row = new Map<string, Cell>(ID_COLUMNS.map((name, i) => [name, identidade(entry)[i]!]))
    for (const artefato of entry.artefatos) {
      if (artefato.type === 'metric') row.set(artefato.title.trim() || 'valor', artefato.value ?? null)
      if (artefato.type !== 'table' || !artefato.table) continue
      const slug = slugificar(artefato.title)
      const stack = stacks.get(slug) ?? []
      stacks.set(slug, stack)
      stack.push({ entry, artefato })
      if (!hasOneRow(artefato)) continue
      const { columns: names, rows } = await readArtifactTable(artefato)
      for (const [i, name] of names.entries()) row.set(`${slug}.${name}`.trim(), rows[0]?.[i] ?? null)
    }
    for (const name of row.keys()) columns.add(name)
    rows.push(row)
    await pause.ifDue()
  }
  const names = [...columns]
  // Who has a single row where others have several belongs in their table too.
  const several = Array.from(stacks).filter(
    ([, parts]) => !parts.every(({ artefato }) => hasOneRow(artefato)),
  )
  return {
    principal: { columns: names, rows: rows.map((row) => names.map((name) => row.get(name) ?? null)) },
    stacked: several.map(([slug, parts]) => empilhar(slug, parts)),
  }
}

function hasOneRow({ table }: Artifact): boolean {
  return table?.totalRows === 1
}

function identidade({ participanteId, sessaoId, jobId }: BatchCollectionEntry): Cell[] {
  return [participanteId, sessaoId, jobId]
}

/** Cells stand under the name of their column: the columns of one item need not be those of the next. */
function empilhar(slug: string, parts: { entry: BatchCollectionEntry; artefato: Artifact }[]): StackedTable {
  const places = new Map<string, number>()
  const columns = [...ID_COLUMNS]
  for (const { artefato } of parts) {
    for (const [key, name] of numbered(artefato.table!.columns)) {
      if (!places.has(key)) places.set(key, columns.push(name) - 1)
    }
  }
  return {
    slug,
    columns,
    async *rows() {
      for (const { entry, artefato } of parts) {
        const table = await readArtifactTable(artefato)
        const targets = numbered(table.columns).map(([key]) => places.get(key))
        for (const cells of table.rows) {
          const row: Cell[] = new Array(columns.length).fill(null)
          for (const [i, cell] of identidade(entry).entries()) row[i] = cell
          for (const [i, target] of targets.entries())
            if (target !== undefined) row[target] = cells[i] ?? null
          yield row
        }
      }
    },
  }
}

/** Column names with keys that tell apart those that a table has twice. */
function numbered(names: string[]): [key: string, name: string][] {
  const seen = new Map<string, number>()
  return names.map((name) => {
    const count = (seen.get(name) ?? 0) + 1
    seen.set(name, count)
    return [`${count} ${name}`, name]
  })
}

/** Whole, from its file; records hold the first rows only. */
async function readArtifactTable({ path, table }: Artifact): Promise<Table> {
  if (!path) return table as ArtifactTable
  const { columns, rows } = await readCells(path)
  return { columns, rows: rows.map((row) => row.map((cell) => cell || null)) }
}

/** A name for columns and files. */
export function slugificar(text: string): string {
  const plain = text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
  return plain.replace(/[^a-z0-9]+/g, '_').replace(/^_|_$/g, '') || 'tabela'
}
