import type { KeyboardEvent, RefObject } from 'react'
import { Group, Icon, IconButton, useI18n } from '../../shell'

interface SearchBarProps {
  field: RefObject<HTMLInputElement | null>
  query: string
  onQuery(query: string): void
  matches: number
  /** There may be more of them. */
  truncated: boolean
  current: number
  onMove(step: 1 | -1): void
  lines: number
  onClose(): void
}

export function SearchBar({
  field,
  query,
  onQuery,
  matches,
  truncated,
  current,
  onMove,
  lines,
  onClose,
}: SearchBarProps) {
  const { t, tn } = useI18n()
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape') onClose()
    else if (event.key === 'Enter' && matches > 0) onMove(event.shiftKey ? -1 : 1)
  }
  const found =
    matches > 0
      ? t('texto.busca.contador', { atual: current + 1, total: matches }) + (truncated ? '+' : '')
      : t('texto.busca.nenhuma')
  return (
    <div className="tools">
      <div>
        <span className="filter search">
          <Icon>🔎</Icon>
          <input
            ref={field}
            className="input"
            value={query}
            placeholder={t('texto.busca.placeholder')}
            aria-label={t('texto.busca.aria')}
            spellCheck={false}
            onChange={(event) => onQuery(event.target.value)}
            onKeyDown={press}
          />
        </span>
        <Group label={t('texto.busca.grupo_aria')}>
          <IconButton
            size="sm"
            title={t('texto.busca.anterior')}
            disabled={matches === 0}
            onClick={() => onMove(-1)}
          >
            ▲
          </IconButton>
          <IconButton
            size="sm"
            title={t('texto.busca.proxima')}
            disabled={matches === 0}
            onClick={() => onMove(1)}
          >
            ▼
          </IconButton>
        </Group>
        <span role="status">{query ? found : tn('texto.busca.linhas', lines)}</span>
        <span className="spacer" />
        <IconButton size="sm" title={t('texto.busca.fechar')} onClick={onClose}>
          ✕
        </IconButton>
      </div>
    </div>
  )
}
