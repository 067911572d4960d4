/*
 * Lays the found datasets out as a table, one row for each node. Headings and rows are built apart
 * and meet only by position, and a click on a row comes back as an index that is turned into the
 * id of its node.
 */
import { useMemo } from 'react'
import type { PublicDatasetNode } from '../../shared/openneuro'
import { datasetSize, datasetTitle } from '../openneuro'
import { DataTable, dateShort, fileSize, useI18n } from '../shell'
import { publishedAt } from './DatasetCard'

export interface ResultTableProps {
  nodes: PublicDatasetNode[]
  onOpen: (id: string) => void
}

/**
 * The order must be that of the cells in rowOf. The names are also the ends of translation keys.
 */
const COLUMNS = ['id', 'titulo', 'modalidades', 'sujeitos', 'tamanho', 'downloads', 'publicado'] as const

/** The found datasets as rows. */
export function ResultTable({ nodes, onOpen }: ResultTableProps) {
  const { t } = useI18n()
  const columns = useMemo(() => COLUMNS.map((name) => t(`explorar.tabela.${name}`)), [t])
  // biome-ignore lint/correctness/useExhaustiveDependencies: sizes and dates are written in the screen's language
  const rows = useMemo(() => nodes.map(rowOf), [nodes, t])
  // The index is read as a place in nodes, so it must count rows in the order in which they were
  // handed over.
  return (
    <>
      <p className="small faint">{t('explorar.lista.dica')}</p>
      <DataTable columns={columns} rows={rows} onRowClick={(index) => onOpen(nodes[index]!.id)} />
    </>
  )
}

/**
 * A missing summary gives a dash and 0 subjects. The dash comes by ||, so an empty list of
 * modalities, which joins to an empty string, gets it too.
 */
function rowOf(node: PublicDatasetNode) {
  const { id, analytics, latestSnapshot } = node
  const { tag, summary } = latestSnapshot
  return [
    `${id} · v${tag}`,
    datasetTitle(node),
    summary?.modalities.join(', ') || '—',
    summary?.subjects.length ?? 0,
    fileSize(datasetSize(node)),
    analytics?.downloads ?? null,
    dateShort(publishedAt(node)),
  ]
}
