import { useState } from 'react'
import type { Chave } from '../../shared/i18n'
import { Button, number, useI18n } from '../shell'

export const PAGE_SIZE = 60

/** A list of which the first rows are shown, and more when asked for; another filter begins anew. */
export function usePaging<Filter extends string>(first: Filter) {
  const [{ filter, rows }, set] = useState({ filter: first, rows: PAGE_SIZE })
  return {
    filter,
    rows,
    choose: (next: Filter) => set({ filter: next, rows: PAGE_SIZE }),
    more: () => set({ filter, rows: rows + PAGE_SIZE }),
  }
}

interface PageEndProps {
  kept: number
  shown: number
  onMore: () => void
  hint: Chave
  /** What the list says at its end. */
  all: string
}

export function PageEnd({ kept, shown, onMore, hint, all }: PageEndProps) {
  const { t } = useI18n()
  return (
    <p className="end">
      {kept > shown ? (
        <Button size="sm" variant="ghost" title={t(hint)} onClick={onMore}>
          {t('historico.acao.mostrar_mais', { restantes: number(kept - shown) })}
        </Button>
      ) : (
        all
      )}
    </p>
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
