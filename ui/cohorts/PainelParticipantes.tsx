/*
 * Lists the cohort by participant and session, narrowed by search text, role and inclusion.
 * `unitsOf` makes the units from the cohort, `filterUnits` picks from them, and their ready-made
 * `row` arrays go to the table. The steps are memoized apart, so a letter typed in the search
 * repeats the filtering but not the making of units. Widths are taken from all units and not from
 * those shown.
 */
import { useMemo, useState } from 'react'
import type { Cohort } from '../../shared/cohorts'
import { DataTable, number, SearchInput, Select, Switch, useI18n } from '../shell'
import { filterUnits, MAX_LINHAS_TELA, type Unit, unitsOf } from './units'

/** Who is in the cohort, session by session. */
export function PainelParticipantes({ coorte }: { coorte: Cohort }) {
  const { t } = useI18n()
  const [busca, setBusca] = useState('')
  const [papel, setPapel] = useState('')
  const [soIncluidos, setSoIncluidos] = useState(true)
  const units = useMemo(() => unitsOf(coorte, t), [coorte, t])
  const shown = useMemo(
    () => filterUnits(units, { busca, papel, soIncluidos }),
    [units, busca, papel, soIncluidos],
  )
  // The order has to match the cells in `row`: `widthsOf` reads heading and cell by the same
  // index, and `FILES` points to the roles by position.
  const columns = useMemo(
    () => [
      t('coorte.col.participante'),
      t('coorte.col.pseudonimo'),
      t('coorte.col.sessao'),
      t('coorte.col.data'),
      t('coorte.col.papeis'),
      t('coorte.col.estado'),
    ],
    [t],
  )
  // Made from `shown` one to one, which is what lets `isOut` look up a row's unit by its index.
  const rows = useMemo(() => shown.map(({ row }) => row), [shown])
  const widths = useMemo(() => widthsOf(columns, units, t('tabela.sem_valor')), [columns, units, t])
  // The empty value stands for no choice of role, ahead of the roles of this cohort.
  const todos = [['', t('coorte.filtro.papel_todos')] as const]

  return (
    <div className="people">
      <h3 className="unseen">{t('coorte.aba.participantes')}</h3>
      <p className="lead">{t('coorte.pseudonimo.explicacao')}</p>
      <div className="filters">
        <SearchInput value={busca} placeholder={t('coorte.filtro.busca')} onChange={setBusca} />
        <Select
          label={t('coorte.filtro.papel')}
          title={t('coorte.filtro.papel')}
          value={papel}
          options={[...todos, ...coorte.papeis.map((name) => [name, name] as const)]}
          onChange={setPapel}
        />
        <Switch checked={soIncluidos} label={t('coorte.filtro.so_incluidos')} onChange={setSoIncluidos} />
        <span className="spacer" />
        {shown.length === MAX_LINHAS_TELA && (
          <span className="faint small">{t('coorte.filtro.truncado', { n: number(MAX_LINHAS_TELA) })}</span>
        )}
      </div>
      {shown.length > 0 ? (
        <DataTable
          flush
          columns={columns}
          rows={rows}
          widths={widths}
          isOut={(index) => shown[index]!.excluido}
        />
      ) : (
        <p className="nothing dim">{t('coorte.filtro.nada')}</p>
      )}
    </div>
  )
}

/** The column that gets what the others leave. */
const FILES = 4

/** By the longest texts of the whole cohort, so that the columns stay where they are while somebody searches. */
function widthsOf(columns: string[], units: Unit[], none: string): string {
  return columns
    .map((name, c) => {
      if (c === FILES) return 'minmax(120px, 1fr)'
      // Starts from the length of the heading, so that short values don't squeeze it; a null cell
      // counts with the length of `none`. A heading of 6 characters over a longest cell of 10
      // gives `calc(10ch + 2 * var(--space-12))`.
      const longest = units.reduce(
        (most, { row }) => Math.max(most, String(row[c] ?? none).length),
        name.length,
      )
      // `ch` is the width of the digit 0, so in a proportional font this is an estimate and not a
      // measurement.
      return `calc(${longest}ch + 2 * var(--space-12))`
    })
    .join(' ')
}
