import { useMemo } from 'react'
import type { ArtifactTable } from '../../shared/jobs'
import { numberWriters } from '../../shared/table-numbers'
import { DataTable, useI18n } from '../shell'
import './runs.css'

const MAX_HEIGHT = 340

/** A table that a run gave, with its numbers aligned and its sentences whole. */
export function ResultTable({ columns, rows }: Pick<ArtifactTable, 'columns' | 'rows'>) {
  const { local } = useI18n()
  const writers = useMemo(() => numberWriters({ columns, rows }, local), [columns, rows, local])
  return (
    <div className="result-table">
      <DataTable columns={columns} rows={rows} writers={writers} maxHeight={MAX_HEIGHT} />
    </div>
  )
}
