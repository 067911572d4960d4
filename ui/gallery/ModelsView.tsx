/*
 * Draws the gallery page and holds its state: the filters, what lies over the page and the records
 * of local measurements. The address sets the filters and may name a model to focus; after that
 * the toolbar changes them. Each render filters the catalogue by what is known of the open
 * document and of the ready weights, groups the rest by family and draws the cards. What a card
 * reports back opens the lab, a dialog or the removal of weights.
 */
import { type KeyboardEvent, type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import type { ModelCatalogEntry } from '../../shared/models'
import type { LocalValidationRecord } from '../../shared/rigor'
import {
  compatibilidade,
  ModalLicenca,
  type Models,
  modelParameters,
  RemoveWeights,
  useModelos,
  useModelStatuses,
  useWeights,
} from '../models'
import {
  Alert,
  api,
  Button,
  Empty,
  Icon,
  Loading,
  number,
  type OpenDocument,
  openExternal,
  openLab,
  PageHead,
  useI18n,
  useLoadedLanguages,
  useRoute,
  useStore,
} from '../shell'
import { ValidarModelo } from '../validation'
import { CartaoDoModelo, idDoCartao } from './CartaoDoModelo'
import {
  agruparPorFamilia,
  type FamilyGroup,
  familiesOf,
  familyIcon,
  filtersOf,
  filtrarModelos,
  NO_FILTERS,
  termosDoModelo,
} from './catalog'
import { EscolhaDeCartao } from './EscolhaDeCartao'
import { Filters } from './Filters'
import './gallery.css'
import { familyLabel } from './texts'

/** What lies over the page. */
type Dialog = { validate: ModelCatalogEntry } | { choose: CardChoice } | null

/**
 * Remembers what was asked for while the dialog is open, so that the file still goes along after
 * an analysis has been picked.
 */
interface CardChoice {
  entry: ModelCatalogEntry
  /** Whether the open document goes along. */
  withFile: boolean
}

/** Every AI model: what it gives and needs, how it was measured, and the ways to its weights and its analysis. */
export function ModelsView() {
  const { t, tn, local } = useI18n()
  const modelos = useModelos()
  const { catalogo, carregando, erro, recarregar } = modelos
  const pesos = useWeights(modelos)
  // The active document, or the first open one if no path matches; undefined when none is open.
  const document = useStore(
    ({ openDocs, activeDocPath }) => openDocs.find(({ path }) => path === activeDocPath) ?? openDocs[0],
  )
  // Ids of the models whose weights are ready. They feed both the count in the heading and the
  // filter for installed models.
  const ready = useModelStatuses((estadoDe) =>
    catalogo.filter((entry) => estadoDe(entry).state === 'pronto').map(({ id }) => id),
  )
  const [validacoes, setValidacoes] = useValidations(catalogo)
  const [dialog, setDialog] = useState<Dialog>(null)
  const [removing, setRemoving] = useState<string | null>(null)

  const route = useRoute()
  // The route whose wishes the filters already follow. It must be updated together with them
  // below, or the comparison would hold on every render and never come to rest.
  const [followed, setFollowed] = useState(route)
  const [chosen, setFilters] = useState(() => filtersOf(route.params))
  // Done while rendering and not in an effect: React then renders again at once, so the old
  // filters are never shown with the new address. Changes made in the toolbar last until the route
  // changes.
  if (route !== followed) {
    setFollowed(route)
    setFilters(filtersOf(route.params))
    setDialog(null)
  }
  // The effect depends on this flag and not on the catalogue itself. A model named in the address
  // gets its focus once the first entries arrive, but swapping one filled catalogue for another
  // does not pull the focus back.
  const loaded = catalogo.length > 0
  useEffect(() => {
    const { modelo } = route.params
    if (!loaded || !modelo) return
    // The palette that led here is still closing, and nothing outside of it takes the focus until then.
    const frame = requestAnimationFrame(() => focusCard(modelo))
    // If the route changes or the page goes away before the frame comes, the focus must not move
    // any more.
    return () => cancelAnimationFrame(frame)
  }, [route, loaded])

  const languages = useLoadedLanguages()
  // Kept between renders because it translates several texts of each model into each language,
  // which would otherwise happen again on every keystroke in the search. It is built anew when
  // another language has been loaded.
  const termos = useMemo(
    () => new Map(catalogo.map((entry) => [entry.id, termosDoModelo(entry, languages)])),
    [catalogo, languages],
  )
  // An address may ask for a family that no model has. It would have no chip to switch it off, so
  // it is dropped: ["lesao", "preparo"] becomes ["lesao"] if nothing belongs to "preparo". If none
  // is left, all families show.
  const held = familiesOf(catalogo)
  // Derived anew on each render while `chosen` stays as it was, so the wish for fitting models
  // takes effect again when a document is opened.
  const filters = {
    ...chosen,
    familias: chosen.familias.filter((familia) => held.includes(familia)),
    serve: chosen.serve && document !== undefined,
  }
  // The filter and the cards share this verdict, so a card cannot contradict the list it stands
  // in.
  const verdictOf = (entry: ModelCatalogEntry) => compatibilidade(entry, document ?? null, t, tn)
  // Filtering comes before grouping, so a family without a hit gets no heading.
  const groups = agruparPorFamilia(
    filtrarModelos(catalogo, filters, {
      termos,
      ready,
      // Only a clear misfit hides a model; any other verdict lets it through.
      serve: (entry) => verdictOf(entry).estado !== 'incompativel',
    }),
    local,
  )

  // Closes the dialog and opens the lab. Without a given card it takes the first one, which is
  // undefined for a model that has none. The path is that of the document open at the moment of
  // the choice, and no files are passed if there is none by then.
  function send({ entry: { id, cartoes = [] }, withFile }: CardChoice, card = cartoes[0]) {
    setDialog(null)
    openLab({
      card,
      files: withFile && document ? [document.path] : undefined,
      params: modelParameters(card, id),
    })
  }

  /** Straight to the only analysis, or to the choice among several. */
  const open = (choice: CardChoice) =>
    choice.entry.cartoes && choice.entry.cartoes.length > 1 ? setDialog({ choose: choice }) : send(choice)

  return (
    <div className="gallery">
      <Filters catalogo={catalogo} filters={filters} document={document} onFilter={setFilters} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears of the cards in it */}
      <div className="page" onKeyDown={moveThroughCards}>
        <PageHead
          title={t('galeria.titulo')}
          subtitle={<Counts modelos={modelos} ready={ready.length} document={document} />}
          actions={
            <Button
              variant="subtle"
              title={t('galeria.acao.recarregar_dica')}
              loading={carregando}
              onClick={recarregar}
            >
              {t('acao.atualizar')}
            </Button>
          }
        />
        <p className="explain">{t('galeria.explicacao')}</p>
        {erro !== null && (
          <Alert kind="warning" title={t('galeria.erro.titulo')} onRetry={recarregar}>
            {erro}
          </Alert>
        )}
        {groups.length === 0 && <Nothing modelos={modelos} onClear={() => setFilters(NO_FILTERS)} />}
        {groups.map((group) => (
          <Group key={group.familia} group={group}>
            {(entry) => (
              <CartaoDoModelo
                key={entry.id}
                entry={entry}
                document={document}
                verdict={verdictOf(entry)}
                validacoes={validacoes.get(entry.id)}
                pesos={pesos}
                onOpen={(withFile) => open({ entry, withFile })}
                onValidate={() => setDialog({ validate: entry })}
                onRemove={() => setRemoving(entry.id)}
              />
            )}
          </Group>
        ))}
      </div>

      <ValidarModelo
        entry={dialog && 'validate' in dialog ? dialog.validate : null}
        onFechar={() => setDialog(null)}
        aoGravar={setValidacoes}
      />
      {dialog && 'choose' in dialog && (
        <EscolhaDeCartao
          entry={dialog.choose.entry}
          onChoose={(card) => send(dialog.choose, card)}
          onClose={() => setDialog(null)}
        />
      )}
      <RemoveWeights modelos={modelos} id={removing} onClose={() => setRemoving(null)} />
      <ModalLicenca
        entry={pesos.termos}
        ocupado={pesos.accepting}
        onFechar={pesos.closeTerms}
        onAceitar={pesos.acceptTerms}
        onAbrirTexto={(address) => openExternal(address, 'galeria.toast.link_erro')}
      />
    </div>
  )
}

interface CountsProps {
  modelos: Models
  ready: number
  document: OpenDocument | undefined
}

/**
 * Returns plain text for the subtitle. The part about the document is undefined without one and
 * falls out before joining, so no separator is left dangling.
 */
function Counts({ modelos: { catalogo, carregando }, ready, document }: CountsProps) {
  const { t, tn } = useI18n()
  // While the first load is running, a count of zero models would mislead, so the general text
  // stands alone.
  if (carregando && catalogo.length === 0) return t('galeria.subtitulo')
  const parts = [
    t('galeria.subtitulo'),
    tn('galeria.contagem.modelos', catalogo.length),
    t('galeria.contagem.prontos', { quantidade: number(ready) }),
    document && t('galeria.contagem.arquivo', { arquivo: document.name }),
  ]
  return `${parts.filter(Boolean).join(' · ')}.`
}

/**
 * Tells apart why there is nothing to show. The order matters: a filled catalogue means that the
 * filters hid everything, even during a reload; an empty one is either still loading or really
 * empty, and then it can be asked for again.
 */
function Nothing({ modelos, onClear }: { modelos: Models; onClear: () => void }) {
  const { t } = useI18n()
  const { catalogo, carregando, recarregar } = modelos
  if (catalogo.length > 0)
    return (
      <Empty
        icon="🔎"
        title={t('galeria.vazio.filtros.titulo')}
        action={<Button onClick={onClear}>{t('galeria.filtro.limpar')}</Button>}
      >
        {t('galeria.vazio.filtros.texto')}
      </Empty>
    )
  if (carregando) return <Loading text={t('galeria.carregando')} />
  return (
    <Empty
      icon="🤖"
      title={t('galeria.vazio.catalogo.titulo')}
      action={
        <Button variant="primary" onClick={recarregar}>
          {t('acao.tentar_novamente')}
        </Button>
      }
    >
      {t('galeria.vazio.catalogo.texto')}
    </Empty>
  )
}

interface GroupProps {
  group: FamilyGroup
  /**
   * The caller draws each card and gives it its key, so the group needs to know nothing of dialogs
   * or weights.
   */
  children: (entry: ModelCatalogEntry) => ReactNode
}

function Group({ group: { familia, modelos }, children }: GroupProps) {
  const { t, tn } = useI18n()
  return (
    <section>
      <div className="section-head">
        <Icon>{familyIcon(familia)}</Icon>
        <h2>
          {familyLabel(familia, t)} <span>({tn('galeria.grupo.contagem', modelos.length)})</span>
        </h2>
        <span className="dim small cut">{familyLabel(familia, t, '.dica')}</span>
      </div>
      {modelos.map(children)}
    </section>
  )
}

/** What people have measured of each model themselves. */
function useValidations(catalogo: ModelCatalogEntry[]) {
  // Records by model id. A model without any has no entry, and its card gets undefined.
  const [validacoes, setValidacoes] = useState<ReadonlyMap<string, LocalValidationRecord[]>>(new Map())
  // biome-ignore lint/correctness/useExhaustiveDependencies: with a new catalogue everything is asked anew
  useEffect(() => {
    // Turns false when the catalogue changes or the page goes away, so a late answer cannot
    // overwrite a newer one. A failed answer leaves the earlier records standing.
    let wanted = true
    api.validation.list().then((answer) => {
      if (!wanted || !answer.ok) return
      const byModel = new Map<string, LocalValidationRecord[]>()
      for (const record of answer.data)
        byModel.set(record.modelId, [...(byModel.get(record.modelId) ?? []), record])
      setValidacoes(byModel)
    })
    return () => {
      wanted = false
    }
  }, [catalogo])
  /** Takes all records of one model. */
  const replace = useCallback((records: LocalValidationRecord[]) => {
    // The first record tells which model the list belongs to, so all of them must be of the same
    // one. An empty list names no model and changes nothing. The map is copied because React would
    // take the same one for no change.
    const modelId = records[0]?.modelId
    if (modelId) setValidacoes((others) => new Map(others).set(modelId, records))
  }, [])
  return [validacoes, replace] as const
}

/**
 * Here `document` is the browser's own. The focus is set without scrolling, so that the next call
 * alone decides where the card ends up: at the top. If the filters hide the card, nothing happens.
 */
function focusCard(id: string) {
  const card = document.getElementById(idDoCartao(id))
  card?.focus({ preventScroll: true })
  card?.scrollIntoView({ block: 'start' })
}

/** The arrow keys lead from card to card, also over the ends of groups. */
function moveThroughCards(event: KeyboardEvent<HTMLElement>) {
  const card = event.target as HTMLElement
  // Keys pressed on a button inside a card bubble up to here as well. They are left alone, as only
  // a card that has the focus itself leads on.
  if (!card.matches('.model')) return
  // Read from the page at each key press, in the order shown, so groups and filters need no
  // bookkeeping.
  const cards = [...event.currentTarget.querySelectorAll<HTMLElement>('.model')]
  const at = cards.indexOf(card)
  // Places may lie outside the list. On the last of three cards `at` is 2, ArrowDown gives 3, no
  // card is there and the focus stays; ArrowUp on the first gives -1 with the same result.
  const places: Record<string, number> = {
    ArrowDown: at + 1,
    ArrowRight: at + 1,
    ArrowUp: at - 1,
    ArrowLeft: at - 1,
    Home: 0,
    End: cards.length - 1,
  }
  const place = places[event.key]
  if (place === undefined) return
  // Stops the page from scrolling, also at either end. Other keys have returned before this and
  // keep their effect.
  event.preventDefault()
  cards[place]?.focus()
}
