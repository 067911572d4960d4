/*
 * Shows the script catalogue: counts, filters and one button for each card that is listed. The
 * filters and the chosen script live in the lab store, so they outlast this component, while
 * `useCatalog` supplies the items to draw. Clicking a card, or pressing Enter in the search box
 * for the first one, goes through `selecionarScript`. Two layout effects bring the active card
 * into view, one on mount and one whenever the store asks for it through `revealCard`.
 */
import { memo, useLayoutEffect, useRef } from 'react'
import { SCRIPT_CATEGORIES } from '../../shared/constants'
import { type Models, useModelStatuses } from '../models'
import {
  Button,
  Dot,
  Empty,
  Icon,
  IconButton,
  number,
  SearchInput,
  Select,
  Switch,
  Tag,
  useI18n,
  useStore,
} from '../shell'
import { selecionarScript } from './cards'
import { type CatalogItem, categoriaDe, estadoDosModelos, PONTO_MODELO, useCatalog } from './catalog'
import { useLab } from './state'

/**
 * Merged into the store by the reveal effect and by the button in `NoMatch`. A filter added to the
 * store needs its empty value here as well, or both would leave it on.
 */
const NO_FILTERS = { busca: '', categoria: '', somenteComIa: false }

export function CardList({ modelos }: { modelos: Models }) {
  const { t } = useI18n()
  // Counts the scripts before filtering. It tells an empty catalogue from one whose cards are all
  // filtered out.
  const total = useStore((state) => state.scripts.length)
  const busca = useLab((state) => state.busca)
  const categoria = useLab((state) => state.categoria)
  const somenteComIa = useLab((state) => state.somenteComIa)
  const activeId = useLab((state) => state.meta?.id)
  const items = useCatalog(modelos)
  const list = useRef<HTMLDivElement>(null)

  // Whoever comes back to the screen finds the card they left.
  useLayoutEffect(() => {
    // `nearest` scrolls no further than needed and leaves a visible card where it is. The `active`
    // class comes from `Card`; both effects depend on that name.
    list.current?.querySelector('.active')?.scrollIntoView({ block: 'nearest' })
  }, [])

  const arriving = useLab((state) => state.revealCard)
  // There is no dependency list, so this runs after each render until the flag is dropped. Say 12
  // of 40 cards are listed and the active one is not among them: the filters are cleared and the
  // flag stays up. The next render finds the card, or lists all 40 without it, and either way the
  // flag goes down.
  useLayoutEffect(() => {
    // With no scripts loaded yet the flag is left up, so that the card is still revealed when they
    // arrive.
    if (!arriving || total === 0) return
    // The scrolling box is drawn in every case, even around an empty list, and refs are set before
    // layout effects run, so `current` is not null here.
    const card = list.current!.querySelector('.active')
    card?.scrollIntoView({ block: 'nearest' })
    // Without its filters the list is drawn again, with the card.
    useLab.setState(card || items.length === total ? { revealCard: false } : NO_FILTERS)
  })

  return (
    <>
      <div className="toolbar head">
        <h2>{t('laboratorio.catalogo.titulo')}</h2>
        <span className="faint small">
          {number(items.length)}/{number(total)}
        </span>
        <span className="spacer" />
        <IconButton
          size="sm"
          title={t('laboratorio.catalogo.recarregar')}
          onClick={() => useStore.getState().reloadScripts()}
        >
          ⟳
        </IconButton>
      </div>
      <div className="filters">
        <SearchInput
          value={busca}
          placeholder={t('laboratorio.catalogo.busca')}
          onChange={(busca) => useLab.setState({ busca })}
          onEnter={() => items[0] && selecionarScript(items[0].meta.id)}
        />
        <div>
          <Select
            label={t('laboratorio.catalogo.filtrar_categoria')}
            value={categoria}
            options={[
              ['', t('laboratorio.catalogo.todas_categorias')],
              ...SCRIPT_CATEGORIES.map(
                ({ value, icon }) => [value, `${icon} ${t(`biblioteca.categoria.${value}`)}`] as const,
              ),
            ]}
            onChange={(categoria) => useLab.setState({ categoria })}
          />
          <Switch
            checked={somenteComIa}
            onChange={(somenteComIa) => useLab.setState({ somenteComIa })}
            label={t('laboratorio.ia.filtro')}
            title={t('laboratorio.ia.filtro_dica')}
            disabled={modelos.catalogo.length === 0}
          />
        </div>
      </div>
      <div className="scroll" ref={list}>
        {items.map((item) => (
          <Card key={item.meta.id} item={item} active={item.meta.id === activeId} />
        ))}
        {items.length === 0 && (total === 0 ? <NoCards /> : <NoMatch />)}
      </div>
    </>
  )
}

const SHOWN_PACKAGES = 2

interface CardProps {
  item: CatalogItem
  active: boolean
}

/**
 * `memo` compares `item` and `active` by identity. When the selection moves, the cards whose item
 * object is unchanged skip the redraw, apart from the one left and the one entered.
 */
const Card = memo(function Card({ item: { meta, modelos }, active }: CardProps) {
  const { t } = useI18n()
  const category = categoriaDe(t, meta.category)
  // Five packages give two tags and "+3". With two or fewer the result is zero or negative and no
  // such tag is drawn.
  const hidden = meta.packages.length - SHOWN_PACKAGES
  return (
    <button
      type="button"
      className={active ? 'item card active' : 'item card'}
      aria-current={active || undefined}
      title={meta.summary}
      onClick={() => selecionarScript(meta.id)}
    >
      <b>{meta.title}</b>
      <span className="summary">{meta.summary}</span>
      <span className="tags">
        <Tag variant="violet" title={category.description}>
          <Icon>{category.icon}</Icon>
          {category.label}
        </Tag>
        {modelos.length > 0 && <ModelTag modelos={modelos} />}
        {!meta.builtin && <Tag variant="ok">{t('laboratorio.script.minha_copia')}</Tag>}
        {meta.packages.slice(0, SHOWN_PACKAGES).map((pacote) => (
          <Tag key={pacote} title={t('laboratorio.script.pacote_exigido', { pacote })}>
            {pacote}
          </Tag>
        ))}
        {hidden > 0 && <Tag>+{hidden}</Tag>}
      </span>
    </button>
  )
})

/**
 * The states of the card's models are boiled down to one, which picks both the tooltip text and
 * the dot. A new state needs an entry in `PONTO_MODELO` and a translation.
 */
function ModelTag({ modelos }: Pick<CatalogItem, 'modelos'>) {
  const { t } = useI18n()
  const state = useModelStatuses((estadoDe) => estadoDosModelos(modelos, estadoDe))
  const names = modelos.map(({ titulo }) => titulo).join(' · ')
  return (
    <Tag variant="mod" title={t(`laboratorio.ia.estado.${state}`, { modelos: names })}>
      <Dot state={PONTO_MODELO[state]} />
      {t('laboratorio.ia.etiqueta')}
    </Tag>
  )
}

function NoCards() {
  const { t } = useI18n()
  return (
    <Empty icon="📚" title={t('laboratorio.catalogo.vazia.titulo')}>
      {t('laboratorio.catalogo.vazia.texto')}
    </Empty>
  )
}

function NoMatch() {
  const { t } = useI18n()
  // Read without subscribing. `CardList` subscribes to these three filters and draws this
  // component again when one changes.
  const { busca, categoria, somenteComIa } = useLab.getState()
  // The text about models is used when the switch is on and the search is blank or just spaces,
  // even if a category is chosen too. Otherwise the category decides between the other two texts.
  return (
    <Empty
      icon="🔎"
      title={t('laboratorio.catalogo.sem_resultado.titulo')}
      action={
        <Button onClick={() => useLab.setState(NO_FILTERS)}>
          {t('laboratorio.catalogo.limpar_filtros')}
        </Button>
      }
    >
      {somenteComIa && !busca.trim()
        ? t('laboratorio.ia.sem_resultado')
        : t(
            categoria
              ? 'laboratorio.catalogo.sem_resultado.texto_categoria'
              : 'laboratorio.catalogo.sem_resultado.texto',
            { termo: busca },
          )}
    </Empty>
  )
}
