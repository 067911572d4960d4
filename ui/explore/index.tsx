/*
 * The screen for finding public datasets. The address holds the search: the controls navigate, the
 * route is read back as a search, and useSearch runs it and leaves the outcome in the results
 * store, whose state decides what is drawn. Only the text being typed lives here until it is sent.
 * Asking for the address already shown would change nothing, so that case goes through retry
 * instead.
 */
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { MODALITIES } from '../../shared/constants'
import { setLastSearch } from '../openneuro'
import {
  Alert,
  Button,
  Group,
  navigate,
  PageHead,
  ROUTES,
  SearchInput,
  Select,
  SORT_OPTIONS,
  useI18n,
  useRoute,
} from '../shell'
import './explore.css'
import { FoundDatasets } from './FoundDatasets'
import { type Layout, type Results, searchWhileShown, useResults } from './results'
import { WelcomePanel } from './Start'
import { foundLabel, modalityKey, paramsOf, type Search, searchOf } from './search'

/**
 * Serves as keys, one for each blank tile.
 */
const SKELETON = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h']

/** Public datasets to find by words, modality and order. */
export function ExploreView() {
  const i18n = useI18n()
  const { t } = i18n
  // A new object at each drawing, which is why useSearch depends on its fields and not on the
  // object.
  const search = searchOf(useRoute())
  const [text, setText] = useState(search.words)
  const { results, layout } = useResults()
  const page = useRef<HTMLDivElement>(null)
  const retry = useSearch(search, page)
  // Keeps the box in step when the words change by another way, such as the browser's back button.
  useEffect(() => setText(search.words), [search.words])

  /** What has been typed goes along, whatever else changes. Who asks for the same once more wants to know what is new. */
  const go = (change: Partial<Search>) => {
    // `change` comes last so that it can override the typed text. Callers that have just called
    // setText rely on this, as `text` still holds the old value here.
    const next = paramsOf({ ...search, words: text.trim(), ...change })
    if (JSON.stringify(next) === JSON.stringify(paramsOf(search))) retry()
    else navigate(ROUTES.explore, next)
  }
  // The box is emptied by hand: if the address has no words already, the effect above won't run.
  // Modality and order go too, as no parameters are passed.
  const clear = () => {
    setText('')
    navigate(ROUTES.explore)
  }
  const searchTerm = (words: string) => {
    setText(words)
    go({ words })
  }
  const browse = () => {
    setText('')
    go({ words: '', modality: '', all: true })
  }

  // Enter and the search button pass all: true, so that an empty box without a modality brings the
  // whole archive. The div with the ref is drawn in every state, which useSearch relies on when it
  // reads and sets the scroll position.
  return (
    <div className="explore">
      <div className="toolbar">
        <SearchInput
          value={text}
          placeholder={t('explorar.busca.placeholder')}
          onChange={setText}
          onEnter={() => go({ all: true })}
        />
        <Select
          title={t('explorar.filtro.modalidade_titulo')}
          label={t('explorar.filtro.modalidade_aria')}
          value={search.modality}
          options={MODALITIES.map(({ value }) => [value, t(modalityKey(value))])}
          onChange={(modality) => go({ modality })}
        />
        <Select
          title={t('explorar.filtro.ordenar_titulo')}
          label={t('explorar.filtro.ordenar_aria')}
          value={search.sort}
          options={SORT_OPTIONS.map(({ value }) => [value, t(`explorar.ordenar.${value}`)])}
          onChange={(sort) => go({ sort })}
        />
        <Button variant="primary" title={t('explorar.acao.buscar_titulo')} onClick={() => go({ all: true })}>
          {t('acao.buscar')}
        </Button>
        <Button
          variant="ghost"
          title={t('explorar.acao.limpar_titulo')}
          disabled={results.state === 'none' && text === ''}
          onClick={clear}
        >
          {t('explorar.acao.limpar')}
        </Button>
        <LayoutChoice layout={layout} onChoose={(layout) => useResults.setState({ layout })} />
      </div>
      <div ref={page} className="page">
        <PageHead title={t('explorar.cabecalho.titulo')} subtitle={subtitle(results, i18n)} />
        {results.state === 'none' && <WelcomePanel onTerm={searchTerm} onBrowse={browse} />}
        {results.state === 'loading' && <SkeletonResults />}
        {results.state === 'failed' && (
          <Alert
            kind="error"
            title={t('explorar.erro.titulo')}
            action={
              <Button variant="ghost" onClick={retry}>
                {t('acao.tentar_novamente')}
              </Button>
            }
          >
            {results.reason}
            <p className="faint">{t('explorar.erro.dica')}</p>
          </Alert>
        )}
        {results.state === 'found' && (
          <FoundDatasets results={results} layout={layout} onClear={clear} onTerm={searchTerm} />
        )}
      </div>
    </div>
  )
}

/** Searches while the screen is open, and anew when another search is asked for. Answers how to try once more. */
function useSearch(
  { words, modality, sort, all }: Search,
  page: RefObject<HTMLDivElement | null>,
): () => void {
  const [attempt, setAttempt] = useState(0)
  // Tells a retry from a mere change of search: only a retry asks for the results anew and passes
  // over those that were kept.
  const lastAttempt = useRef(attempt)
  // `all` counts only when there are no words and no modality. Beside "pain" it makes no
  // difference, and so doesn't start the search again.
  const everything = all && !words && !modality
  // Before anything is painted: the start of a search would otherwise flash up ahead of its results.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt searches again
  useLayoutEffect(() => {
    const search = { words, modality, sort, all: everything }
    // Held for the cleanup, when the ref may already be empty.
    const area = page.current!
    setLastSearch(paramsOf(search))
    const leave = searchWhileShown(search, attempt !== lastAttempt.current)
    lastAttempt.current = attempt
    // Runs before the next search starts as well as on closing, so the old list is put away with
    // its place first.
    return () => leave(area.scrollTop)
  }, [words, modality, sort, everything, attempt])
  // A new search has place 0, a kept one the place where it was left. Further pages carry the same
  // number along, so loading them doesn't move the list.
  const place = useResults(({ results }) => (results.state === 'found' ? results.place : 0))
  useLayoutEffect(() => {
    page.current!.scrollTop = place
  }, [page, place])
  return () => setAttempt((count) => count + 1)
}

/**
 * The label is made from the search stored with the results, not from the address, so it fits the
 * list on show.
 */
function subtitle(results: Results, i18n: Parameters<typeof foundLabel>[2]): string {
  if (results.state === 'none') return i18n.t('explorar.subtitulo.inicial')
  if (results.state === 'loading') return i18n.t('explorar.subtitulo.carregando')
  if (results.state === 'failed') return i18n.t('explorar.subtitulo.erro')
  return foundLabel(results.search, results.nodes.length, i18n)
}

/**
 * The choice is kept in the store beside the results, so it outlasts this screen; setState merges,
 * and the results stay as they are.
 */
function LayoutChoice({ layout, onChoose }: { layout: Layout; onChoose: (layout: Layout) => void }) {
  const { t } = useI18n()
  // `value` is what the store holds, `key` the part of the translation keys that goes with it.
  const choice = (value: Layout, icon: string, key: 'grade' | 'lista') => (
    <Button
      size="sm"
      variant="subtle"
      icon={icon}
      pressed={layout === value}
      title={t(`explorar.visao.${key}_titulo`)}
      onClick={() => onChoose(value)}
    >
      {t(`explorar.visao.${key}`)}
    </Button>
  )
  return (
    <Group>
      {choice('grid', '▦', 'grade')}
      {choice('list', '☰', 'lista')}
    </Group>
  )
}

/** Stands where the cards will be. */
function SkeletonResults() {
  // Hidden from screen readers, as the blanks say nothing; the subtitle tells that a search is
  // running.
  return (
    <div className="tiles results" aria-hidden="true">
      {SKELETON.map((key) => (
        <div key={key} className="tile blank">
          <i />
          <i />
          <i />
        </div>
      ))}
    </div>
  )
}
