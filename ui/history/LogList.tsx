import { type ReactNode, useMemo, useState } from 'react'
import { Button, Empty, number, Select, useI18n } from '../shell'

const PAGE_SIZE = 60

interface LogListProps<Item extends { state: string }, Filter extends string> {
  /** Which texts it has. */
  family: 'downloads' | 'execucoes'
  /** The newest first. */
  items: Item[]
  /** The states that each filter keeps; the first keeps all. */
  filters: Record<Filter, Item['state'][]>
  totals: ReactNode
  /** Buttons behind the filter. */
  actions: ReactNode
  icon: string
  /** Where somebody begins who has nothing here. */
  onBegin: () => void
  head: ReactNode
  row: (item: Item) => ReactNode
}

/** Things that happened, and what can be done where there are none. */
export function LogList<Item extends { state: string }, Filter extends string>(
  props: LogListProps<Item, Filter>,
) {
  const { family, items, filters, totals, actions, icon, onBegin, head, row } = props
  const { t, tn } = useI18n()
  const names = Object.keys(filters) as Filter[]
  // Another filter begins with the newest again.
  const [{ filter, rows }, choose] = useState({ filter: names[0]!, rows: PAGE_SIZE })
  const kept = useMemo(
    () => items.filter(({ state }) => filters[filter].includes(state)),
    [items, filters, filter],
  )
  return (
    <>
      <div className="bar">
        {totals}
        <span className="spacer" />
        <Select
          size="sm"
          label={t(`historico.${family}.filtro_aria`)}
          title={t(`historico.${family}.filtro_dica`)}
          value={filter}
          options={names.map((name) => [name, t(`historico.${family}.filtro.${name as 'todos'}`)])}
          onChange={(filter) => choose({ filter, rows: PAGE_SIZE })}
        />
        {actions}
      </div>
      {items.length === 0 ? (
        <Empty
          icon={icon}
          title={t(`historico.${family}.vazio.titulo`)}
          action={
            <Button variant="primary" onClick={onBegin}>
              {t(`historico.${family}.vazio.acao`)}
            </Button>
          }
        >
          {t(`historico.${family}.vazio.texto`)}
        </Empty>
      ) : kept.length === 0 ? (
        <Empty
          icon="🔎"
          title={t(`historico.${family}.filtro_vazio.titulo`)}
          action={
            <Button variant="ghost" onClick={() => choose({ filter: names[0]!, rows: PAGE_SIZE })}>
              {t(`historico.${family}.filtro_vazio.acao`)}
            </Button>
          }
        >
          {t(`historico.${family}.filtro_vazio.texto`)}
        </Empty>
      ) : (
        <>
          <div className={`table log-table ${family}`}>
            <table>
              <thead>{head}</thead>
              <tbody>{kept.slice(0, rows).map(row)}</tbody>
            </table>
          </div>
          <p className="end">
            {kept.length > rows ? (
              <Button
                size="sm"
                variant="ghost"
                title={t(`historico.${family}.mais_dica`)}
                onClick={() => choose({ filter, rows: rows + PAGE_SIZE })}
              >
                {t('historico.acao.mostrar_mais', { restantes: number(kept.length - rows) })}
              </Button>
            ) : (
              tn(`historico.${family}.listadas`, kept.length)
            )}
          </p>
        </>
      )}
    </>
  )
}

/** A figure of the whole list. */
export function TotalItem({ label, value }: { label: string; value: string }) {
  return (
    <span>
      {label} <b>{value}</b>
    </span>
  )
}
