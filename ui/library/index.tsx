/*
 * Lets the person search, filter and open the analyses, and start new ones. The scripts in the
 * store become a translated, searchable catalogue; the filters and the installed packages reduce
 * it to groups, which are drawn as tiles. `LibraryView` holds the filters and the one dialog that
 * may be open, and the parts below it report back through callbacks. Copies and removals reload
 * the store's scripts, from which the whole chain is worked out again.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { SCRIPT_CATEGORIES } from '../../shared/constants'
import type { RScriptMeta } from '../../shared/scripts'
import {
  ModalLicenca,
  type Models,
  modelosDeEtiquetas,
  useModelos,
  useModelStatuses,
  useWeights,
} from '../models'
import { checkPackages, type Packages, usePackages } from '../packages'
import {
  Alert,
  Button,
  Empty,
  Icon,
  Loading,
  navigate,
  number,
  openExternal,
  openLab,
  PageHead,
  ROUTES,
  SearchInput,
  Switch,
  Tag,
  useI18n,
  useLoadedLanguages,
  useRoute,
  useStore,
} from '../shell'
import {
  type CardFilters,
  type CardGroup,
  catalogOf,
  categoryDescriptionKey,
  categoryLabelKey,
  countsOf,
  filterCards,
  groupCards,
  NO_FILTERS,
} from './catalog'
import { type Copy, copyOf, copyOfTemplate, DuplicateDialog } from './DuplicateDialog'
import './library.css'
import type { DocumentAtHand } from './marks'
import { RemoveDialog } from './RemoveDialog'
import { ScriptCard } from './ScriptCard'
import { ScriptSheet } from './ScriptSheet'

/** What lies over the page: one at a time, each after the other. */
type Dialog = { sheet: string } | { copy: Copy } | { remove: string } | null

/** The analyses to choose from, the application's and one's own. */
export function LibraryView() {
  const { t } = useI18n()
  const scripts = useStore((state) => state.scripts)
  const [loading, reload] = useCatalogLoad()
  const packages = usePackages()
  const { installed } = packages
  const modelos = useModelos()
  const pesos = useWeights(modelos)
  const document = useDocumentAtHand()
  const [filters, setFilters] = useState(NO_FILTERS)
  // The sheet is remembered by its id and not as a card, so it shows the newest version after a
  // reload or a change of language.
  const [dialog, setDialog] = useState<Dialog>(null)

  const languages = useLoadedLanguages()
  // Depends on the loaded languages because the search text also holds the titles in those; when
  // another one arrives, the texts are built again.
  const catalog = useMemo(() => catalogOf(t, scripts, languages), [t, scripts, languages])
  // Taken before any filter. The header's counts, the empty state and the sheet's card rely on
  // this, so a card can stay open in its sheet while the filters hide its tile.
  const cards = useMemo(() => catalog.map(({ card }) => card), [catalog])
  // A letter typed in the search runs only this step again; the translated cards and their search
  // texts are reused from `catalog`.
  const groups = useMemo(
    () => groupCards(filterCards(catalog, filters, installed)),
    [catalog, filters, installed],
  )
  // Must stay the same function across renders, since it is passed to each memoised `ScriptCard`.
  // A new one would redraw them all.
  const openSheet = useCallback((sheet: string) => setDialog({ sheet }), [])
  const route = useRoute()
  // Opens the sheet that the address asks for. The effect hangs on the route object and not on the
  // id in it, so asking again for the same card, which brings a new object, opens its sheet once
  // more after it was closed.
  useEffect(() => {
    if (route.params.script) openSheet(route.params.script)
  }, [route, openSheet])
  // Closes whichever dialog is open. A copy or a removal started from the sheet has taken the
  // sheet's place, so closing it leads back to the page and not to the sheet.
  const close = () => setDialog(null)

  // An id that isn't in the catalogue gives undefined, and the sheet draws nothing. As `dialog`
  // still holds the id, a sheet asked for before the catalogue has come appears once its card is
  // there.
  const sheet = dialog && 'sheet' in dialog ? cards.find(({ id }) => id === dialog.sheet) : undefined
  const shared = { installed, document }
  return (
    <div className="library">
      <Filters filters={filters} onFilter={setFilters} packages={packages} />
      <div className="page">
        <Head cards={cards} loading={loading} onReload={reload} packages={packages} />
        <Problem packages={packages} />
        {cards.length === 0 ? (
          <NoCatalog loading={loading} />
        ) : groups.length === 0 ? (
          <NothingFound onClear={() => setFilters(NO_FILTERS)} />
        ) : (
          groups.map((group) => (
            <Group key={group.key} group={group}>
              {group.cards.map((card) => (
                <ScriptCard
                  key={card.id}
                  {...shared}
                  card={card}
                  models={modelsOf(card, modelos)}
                  onOpen={openSheet}
                />
              ))}
            </Group>
          ))
        )}
        <ModelStrip modelos={modelos} />
        <FromScratch onStart={() => setDialog({ copy: copyOfTemplate(t) })} />
      </div>

      <ScriptSheet
        {...shared}
        card={sheet}
        models={sheet ? modelsOf(sheet, modelos) : []}
        pesos={pesos}
        onClose={close}
        onOpenInLab={(card) => openLab({ card })}
        onDuplicate={(card) => setDialog({ copy: copyOf(t, card) })}
        onRemove={(remove) => setDialog({ remove })}
        onOpenReference={openReference}
      />
      {dialog && 'copy' in dialog && <DuplicateDialog copy={dialog.copy} onClose={close} />}
      {dialog && 'remove' in dialog && <RemoveDialog cardId={dialog.remove} onClose={close} />}
      <ModalLicenca
        entry={pesos.termos}
        ocupado={pesos.accepting}
        onFechar={pesos.closeTerms}
        onAceitar={pesos.acceptTerms}
        onAbrirTexto={openReference}
      />
    </div>
  )
}

interface FiltersProps {
  filters: CardFilters
  onFilter: (filters: CardFilters) => void
  packages: Packages
}

/**
 * While `installed` is null no card can count as runnable, so the switch is disabled and its label
 * says why, instead of letting it empty the page.
 */
function Filters({ filters, onFilter, packages: { installed } }: FiltersProps) {
  const { t } = useI18n()
  const { query, categories, onlyRunnable } = filters
  // Spaces alone don't count as a search, so they don't enable the button that clears the filters.
  const active = query.trim() !== '' || categories.length > 0 || onlyRunnable
  // Builds a new list instead of changing the old one, since the groups are worked out again only
  // when the filters are another object. With a and b chosen, toggling b leaves a, and toggling c
  // gives a, b, c. Removing the last one gives an empty list, which stands for any category.
  const toggleCategory = (value: string) =>
    onFilter({
      ...filters,
      categories: categories.includes(value)
        ? categories.filter((category) => category !== value)
        : [...categories, value],
    })
  return (
    <div className="toolbar">
      <SearchInput
        value={query}
        placeholder={t('biblioteca.busca.placeholder')}
        onChange={(text) => onFilter({ ...filters, query: text })}
      />
      <Switch
        checked={onlyRunnable}
        disabled={!installed}
        label={t(
          installed ? 'biblioteca.filtro.executaveis' : 'biblioteca.filtro.executaveis_sem_verificacao',
        )}
        onChange={(checked) => onFilter({ ...filters, onlyRunnable: checked })}
      />
      <Button
        size="sm"
        variant="ghost"
        title={t('biblioteca.filtro.limpar_dica')}
        disabled={!active}
        onClick={() => onFilter(NO_FILTERS)}
      >
        {t('biblioteca.filtro.limpar')}
      </Button>
      <div className="categories">
        {SCRIPT_CATEGORIES.map(({ value, icon }) => (
          <Tag
            key={value}
            title={t(categoryDescriptionKey(value))}
            active={categories.includes(value)}
            onClick={() => toggleCategory(value)}
          >
            <Icon>{icon}</Icon>
            {t(categoryLabelKey(value))}
          </Tag>
        ))}
      </div>
    </div>
  )
}

interface HeadProps {
  cards: RScriptMeta[]
  loading: boolean
  onReload: () => void
  packages: Packages
}

/**
 * The counts are left out while loading and for an empty catalogue, so the subtitle doesn't state
 * numbers that are about to change.
 */
function Head({ cards, loading, onReload, packages }: HeadProps) {
  const { t, tn } = useI18n()
  // True only once R is known to be there. While `rInfo` hasn't come the button is disabled, yet
  // `Problem` stays silent, as it waits for a definite false.
  const hasR = useStore(({ rInfo }) => rInfo?.available === true)
  const base = t('biblioteca.subtitulo.base')
  return (
    <PageHead
      title={t('biblioteca.titulo')}
      subtitle={
        loading || cards.length === 0 ? base : `${base} · ${countsOf(t, tn, cards, packages.installed)}.`
      }
      actions={
        <>
          <Button
            variant="ghost"
            title={t('biblioteca.acao.verificar_pacotes_dica')}
            loading={packages.checking}
            disabled={!hasR}
            onClick={checkPackages}
          >
            {t('biblioteca.acao.verificar_pacotes')}
          </Button>
          <Button
            variant="ghost"
            title={t('biblioteca.acao.recarregar_catalogo_dica')}
            loading={loading}
            onClick={onReload}
          >
            {t('biblioteca.acao.recarregar_catalogo')}
          </Button>
        </>
      }
    />
  )
}

/** What keeps analyses from running, or from saying whether they can. */
function Problem({ packages }: { packages: Packages }) {
  const { t } = useI18n()
  const withoutR = useStore(({ rInfo }) => rInfo?.available === false)
  if (withoutR)
    return (
      <Alert
        kind="warning"
        title={t('biblioteca.alerta.r_ausente.titulo')}
        action={
          <Button size="sm" variant="ghost" onClick={() => navigate(ROUTES.setup)}>
            {t('preparo.acao.abrir')}
          </Button>
        }
      >
        {t('biblioteca.alerta.r_ausente.texto')}
      </Alert>
    )
  // Reached only when R isn't known to be absent: without R, the failed check of packages would be
  // a mere consequence, so the warning about R takes its place.
  if (packages.error === null) return null
  return (
    <Alert
      title={t('biblioteca.alerta.pacotes.titulo')}
      action={
        <Button size="sm" variant="ghost" onClick={checkPackages}>
          {t('acao.tentar_novamente')}
        </Button>
      }
    >
      {packages.error}
      <p className="faint">{t('biblioteca.alerta.pacotes.nota')}</p>
    </Alert>
  )
}

/**
 * Used only when there are no cards at all. A reload over an existing catalogue keeps the tiles on
 * screen and shows its progress on the header's button.
 */
function NoCatalog({ loading }: { loading: boolean }) {
  const { t } = useI18n()
  if (loading) return <Loading text={t('biblioteca.carregando')} />
  return (
    <Empty
      icon="📚"
      title={t('biblioteca.vazio.catalogo.titulo')}
      action={
        <Button variant="primary" onClick={() => useStore.getState().reloadScripts()}>
          {t('biblioteca.vazio.catalogo.acao')}
        </Button>
      }
    >
      {t('biblioteca.vazio.catalogo.texto')}
    </Empty>
  )
}

/**
 * The catalogue has cards but the filters leave none, so the way out offered is to clear them, not
 * to reload.
 */
function NothingFound({ onClear }: { onClear: () => void }) {
  const { t } = useI18n()
  return (
    <Empty
      icon="🔎"
      title={t('biblioteca.vazio.filtros.titulo')}
      action={
        <Button variant="ghost" onClick={onClear}>
          {t('biblioteca.filtro.limpar')}
        </Button>
      }
    >
      {t('biblioteca.vazio.filtros.texto')}
    </Empty>
  )
}

/**
 * `groupCards` drops the categories without cards, so the count in the heading is at least 1.
 */
function Group({ group, children }: { group: CardGroup; children: ReactNode }) {
  const { t, tn } = useI18n()
  return (
    <section>
      <div className="section-head">
        <Icon>{group.icon}</Icon>
        <h2>
          {t(categoryLabelKey(group.key))}{' '}
          <span className="faint small">({tn('biblioteca.grupo.contagem', group.cards.length)})</span>
        </h2>
        <span className="dim small cut">{t(categoryDescriptionKey(group.key))}</span>
      </div>
      <div className="tiles">{children}</div>
    </section>
  )
}

/**
 * Sums up the whole catalogue of models, whatever cards are shown. The statuses are read before
 * the early return because a hook may not be skipped on some renders.
 */
function ModelStrip({ modelos: { catalogo } }: { modelos: Models }) {
  const { t, tn } = useI18n()
  const ready = useModelStatuses(
    (estadoDe) => catalogo.filter((entry) => estadoDe(entry).state === 'pronto').length,
  )
  if (catalogo.length === 0) return null
  return (
    <section>
      <div className="section-head">
        <Icon>🤖</Icon>
        <h3>{t('biblioteca.modelos.faixa_titulo')}</h3>
        <span className="dim small">
          {tn('biblioteca.modelos.contagem', catalogo.length)}
          {' · '}
          {t('biblioteca.modelos.prontos', { quantidade: number(ready) })}
        </span>
        <span className="spacer" />
        <Button
          size="sm"
          variant="ghost"
          title={t('biblioteca.modelos.faixa_dica')}
          onClick={() => navigate(ROUTES.models)}
        >
          {t('biblioteca.modelos.faixa_acao')}
        </Button>
      </div>
      <p className="faint">{t('biblioteca.modelos.faixa_texto')}</p>
    </section>
  )
}

function FromScratch({ onStart }: { onStart: () => void }) {
  const { t } = useI18n()
  return (
    <section>
      <div className="section-head">
        <Icon>✍</Icon>
        <h2>{t('biblioteca.zero.titulo')}</h2>
        <span className="dim small cut">{t('biblioteca.zero.texto')}</span>
      </div>
      <div className="tiles">
        <button
          type="button"
          className="tile scratch"
          title={t('biblioteca.zero.cartao.dica')}
          onClick={onStart}
        >
          <span className="faint small head">
            <Icon>➕</Icon>
            {t('biblioteca.zero.cartao.subtitulo')}
          </span>
          <h3>{t('biblioteca.zero.cartao.titulo')}</h3>
          <span className="dim">{t('biblioteca.zero.cartao.texto')}</span>
          <span className="marks">
            <Tag variant="violet">{t('biblioteca.etiqueta.minha_copia')}</Tag>
            <Tag>{t('biblioteca.zero.cartao.etiqueta_r')}</Tag>
          </span>
        </button>
      </div>
    </section>
  )
}

/**
 * Used both for a card's references and for the text of a model's licence, so a link that fails
 * gives the same message in either place.
 */
function openReference(address: string) {
  return openExternal(address, 'biblioteca.toast.link_erro')
}

/** Asks for the catalogue when the screen opens and at each call; the newest load has the last word. */
function useCatalogLoad(): [loading: boolean, reload: () => void] {
  // Starts as true so that the first drawing shows the loading state and not an empty catalogue,
  // as the effect that loads runs only afterwards.
  const [loading, setLoading] = useState(true)
  // A ref, because counting a load must not draw the page again and each call has to see the
  // latest number.
  const newest = useRef(0)
  const load = useCallback(async () => {
    const mine = ++newest.current
    setLoading(true)
    await useStore.getState().reloadScripts()
    // If a second load starts before the first has ended, the first holds 1 while `newest` is 2,
    // so it leaves `loading` on; the second finds 2 and turns it off.
    if (mine === newest.current) setLoading(false)
  }, [])
  useEffect(() => {
    load()
  }, [load])
  return [loading, load]
}

/**
 * The active document, or the first open one if none matches the active path; null when nothing is
 * open. The memo keeps the same small object until the store's document changes, which spares the
 * memoised cards a redraw.
 */
function useDocumentAtHand(): DocumentAtHand {
  const document = useStore(
    ({ openDocs, activeDocPath }) => openDocs.find(({ path }) => path === activeDocPath) ?? openDocs[0],
  )
  return useMemo(() => (document ? { name: document.name, kind: document.kind } : null), [document])
}

/**
 * One shared empty list: a new `[]` at each render would look like a changed prop to the cards
 * that have no models.
 */
const NO_MODELS: ReturnType<typeof modelosDeEtiquetas> = []

function modelsOf({ tags }: RScriptMeta, { porId }: Models) {
  const models = modelosDeEtiquetas(tags, porId)
  return models.length > 0 ? models : NO_MODELS
}
