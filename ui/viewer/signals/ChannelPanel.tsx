import { memo } from 'react'
import type { SignalChannel } from '../../../shared/signals'
import {
  Button,
  Empty,
  IconButton,
  normalizeText,
  number,
  Scroll,
  SearchInput,
  Select,
  sci,
  useI18n,
} from '../../shell'
import { type ChannelKind, curtoTipo, ORDEM_TIPOS, rotuloTipo, TIPOS, unidadeDoCanal } from './kinds'
import { setSelection, toggleChannel } from './moves'
import { useSignal, useSignalState } from './view'

/** More rows than this help nobody; searching does. */
export const MAX_LIST_ITEMS = 400

export interface ChannelSearch {
  query: string
  tipoFiltro: ChannelKind | 'todos'
}

interface ChannelPanelProps {
  search: ChannelSearch
  onSearch(search: ChannelSearch): void
}

interface Item {
  channel: SignalChannel
  index: number
  kind: ChannelKind
}

/** Finds channels by name or kind, and chooses those that are drawn. */
export function ChannelPanel({ search, onSearch }: ChannelPanelProps) {
  const view = useSignal()
  const { t } = useI18n()
  const selected = useSignalState((state) => state.selected)
  const { query, tipoFiltro } = search
  const { channels } = view.recording

  const wanted = normalizeText(query.trim())
  const kept = channels
    .map((channel, index): Item => ({ channel, index, kind: view.tipos.get(index)! }))
    .filter(
      ({ channel, kind }) =>
        (tipoFiltro === 'todos' || kind === tipoFiltro) &&
        [channel.label, curtoTipo(t, kind), channel.type].some((text) =>
          normalizeText(text ?? '').includes(wanted),
        ),
    )
  const listed = kept.slice(0, MAX_LIST_ITEMS)
  const groups = ORDEM_TIPOS.map((kind) => ({ kind, items: listed.filter((item) => item.kind === kind) }))

  const select = (items: Item[]) =>
    setSelection(view, [...new Set([...selected, ...items.map(({ index }) => index)])])
  const deselect = (items: Item[]) => {
    const gone = new Set(items.map(({ index }) => index))
    setSelection(
      view,
      selected.filter((index) => !gone.has(index)),
    )
  }
  return (
    <>
      <div className="find">
        <SearchInput
          value={query}
          onChange={(query) => onSearch({ ...search, query })}
          placeholder={t('sinal.canais.busca_placeholder')}
          label={t('sinal.canais.busca_aria')}
        />
        <div>
          <Select
            size="sm"
            label={t('sinal.canais.filtro_aria')}
            value={tipoFiltro}
            options={[
              ['todos', t('sinal.canais.todos_tipos', { n: number(channels.length) })],
              ...view.tiposPresentes.map(
                (kind) => [kind, `${curtoTipo(t, kind)} (${view.contagemPorTipo.get(kind)})`] as const,
              ),
            ]}
            onChange={(tipoFiltro) => onSearch({ ...search, tipoFiltro })}
          />
          <span className="faint" title={t('sinal.canais.contador_titulo')}>
            {number(selected.length)}/{number(channels.length)}
          </span>
          <span className="spacer" />
          <Button
            size="sm"
            variant="subtle"
            title={t('sinal.canais.todos_titulo')}
            onClick={() => select(kept)}
          >
            {t('sinal.canais.todos')}
          </Button>
          <Button
            size="sm"
            variant="subtle"
            title={t('sinal.canais.nenhum_titulo')}
            onClick={() => deselect(kept)}
          >
            {t('sinal.canais.nenhum')}
          </Button>
        </div>
      </div>
      {listed.length === 0 ? (
        <Empty icon="🔎" title={t('sinal.canais.vazio_titulo')}>
          {wanted ? t('sinal.canais.vazio_busca', { termo: query }) : t('sinal.canais.vazio_tipo')}
        </Empty>
      ) : (
        <Scroll className="channels">
          {groups.map(
            ({ kind, items }) =>
              items.length > 0 && (
                <Group
                  key={kind}
                  kind={kind}
                  items={items}
                  onSelect={() => select(items)}
                  onDeselect={() => deselect(items)}
                />
              ),
          )}
          {kept.length > listed.length && (
            <p className="faint">
              {t('sinal.canais.parcial', { n: number(listed.length), total: number(kept.length) })}
            </p>
          )}
        </Scroll>
      )}
    </>
  )
}

interface GroupProps {
  kind: ChannelKind
  items: Item[]
  onSelect(): void
  onDeselect(): void
}

function Group({ kind, items, onSelect, onDeselect }: GroupProps) {
  const { t } = useI18n()
  const tipo = curtoTipo(t, kind)
  return (
    <>
      <h3 title={rotuloTipo(t, kind)}>
        <i style={{ background: TIPOS[kind].cores[0] }} />
        <span className="cut">{rotuloTipo(t, kind)}</span>
        <span className="faint">{items.length}</span>
        <span className="spacer" />
        <IconButton size="sm" title={t('sinal.canais.marcar_tipo', { tipo })} onClick={onSelect}>
          ＋
        </IconButton>
        <IconButton size="sm" title={t('sinal.canais.desmarcar_tipo', { tipo })} onClick={onDeselect}>
          −
        </IconButton>
      </h3>
      {items.map(({ channel, index }) => (
        <Row key={index} channel={channel} index={index} kind={kind} />
      ))}
    </>
  )
}

const Row = memo(function Row({ channel, index, kind }: Item) {
  const view = useSignal()
  const { t } = useI18n()
  const { label, unit, type, samplingRate } = channel
  const isSelected = useSignalState((state) => state.selected.includes(index))
  const colour = useSignalState(() => view.corPorCanal().get(index)) ?? TIPOS[kind].cores[0]
  const unidade = unidadeDoCanal({ unit }, kind)
  const title = t('sinal.canais.item_titulo', {
    canal: label,
    tipo: rotuloTipo(t, kind),
    unidade,
    taxa: sci(samplingRate, 5),
  })
  return (
    <label
      className="choice quiet"
      title={type ? `${title} · ${t('sinal.canais.tipo_arquivo', { tipo: type })}` : title}
    >
      <input
        type="checkbox"
        checked={isSelected}
        aria-label={t('sinal.canais.exibir_aria', { canal: label })}
        onChange={() => toggleChannel(view, index)}
      />
      <i style={{ background: isSelected ? colour : 'transparent' }} />
      <span className="cut">{label}</span>
      <span className="spacer" />
      <span className="faint">{unidade}</span>
    </label>
  )
})
