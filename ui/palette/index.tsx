import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { Dialog, ModalOverlay, Modal as Overlay } from 'react-aria-components/Modal'
import type { ItemDaPaleta } from '../../shared/palette'
import {
  api,
  DialogElement,
  errorMessage,
  Icon,
  isCovered,
  navigate,
  openLab,
  ROUTES,
  unwrap,
  useI18n,
  useStore,
} from '../shell'
import { Linha } from './Linha'
import { EVENTO_ABRIR } from './open'
import { lerRecentes, recentesDe, registrarUso } from './recents'
import { atalhoDe, fichaDe, idDaLinha } from './rows'
import { achatar, agrupar, buscar, preparar } from './scorer'
import './palette.css'

export { abrirPaleta } from './open'

/** Gets anywhere by typing a few letters. */
export function Paleta() {
  const { t, tn } = useI18n()
  const hasDocument = useStore((state) => state.activeDocPath !== null)
  const [open, setOpen] = useState(false)
  const { index, loading, error } = usePaletteIndex(open)
  const [query, setQuery] = useState('')
  const [selected, setSelected] = useState(0)
  const [recentes, setRecentes] = useState(lerRecentes)
  const list = useRef<HTMLDivElement>(null)

  const targets = useMemo(() => preparar(index), [index])
  const groups = useMemo(() => {
    if (query.trim())
      return agrupar(buscar(targets, query, { recentes })).map(({ kind, resultados }) => ({
        label: t(`paleta.grupo.${kind}`),
        resultados,
      }))
    const resultados = recentesDe(index, recentes).map((item) => ({ item, pontos: 0 }))
    return resultados.length > 0 ? [{ label: t('paleta.recentes'), resultados }] : []
  }, [targets, index, query, recentes, t])
  const rows = useMemo(() => achatar(groups), [groups])
  const current = Math.max(0, Math.min(selected, rows.length - 1))
  const currentRow = rows[current]

  useShortcuts(index, open, (isOpen) => {
    setOpen(isOpen)
    setQuery('')
    setSelected(0)
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows may have moved under the same number
  useEffect(() => {
    if (open) list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' })
  }, [open, current, rows])

  const isBlocked = (item: ItemDaPaleta) => item.exigeArquivo === true && !hasDocument

  function executar(item: ItemDaPaleta, wantsSheet: boolean) {
    const destination = (wantsSheet && fichaDe(item)) || item
    if (isBlocked(item) || !destination.rota) return
    setRecentes(registrarUso(item.id))
    setOpen(false)
    setQuery('')
    const { activeDocPath } = useStore.getState()
    // The index can't know which file is open.
    if (item.exigeArquivo && item.rota === ROUTES.lab && activeDocPath) openLab({ files: [activeDocPath] })
    else navigate(destination.rota, destination.params)
  }

  function aoTeclarNoCampo(event: KeyboardEvent) {
    const last = Math.max(0, rows.length - 1)
    const target = {
      ArrowDown: current < last ? current + 1 : 0,
      ArrowUp: current > 0 ? current - 1 : last,
      Home: 0,
      End: last,
    }[event.key]
    if (target !== undefined) setSelected(target)
    else if (event.key === 'Enter' && currentRow) executar(currentRow, event.ctrlKey || event.metaKey)
    else return
    event.preventDefault()
  }

  const message = error
    ? t('paleta.erro', { motivo: error })
    : loading && index.length === 0
      ? t('estado.carregando')
      : rows.length > 0
        ? null
        : query.trim()
          ? t('paleta.vazio', { consulta: query.trim() })
          : t('paleta.sem_recentes')

  return (
    <ModalOverlay
      className="backdrop palette-backdrop"
      isOpen={open}
      onOpenChange={setOpen}
      onMouseDown={(event) => event.target === event.currentTarget && setOpen(false)}
    >
      <Overlay className="contents">
        <Dialog
          className="palette"
          aria-label={t('paleta.titulo')}
          render={(props) => <DialogElement {...props} />}
        >
          <header>
            <Icon>🔎</Icon>
            <input
              role="combobox"
              aria-expanded="true"
              aria-label={t('paleta.busca.aria')}
              aria-controls="paleta-lista"
              aria-activedescendant={currentRow && idDaLinha(currentRow)}
              autoComplete="off"
              spellCheck={false}
              placeholder={t('paleta.busca.placeholder')}
              autoFocus
              value={query}
              onChange={(event) => {
                setQuery(event.target.value)
                setSelected(0)
              }}
              onKeyDown={aoTeclarNoCampo}
            />
            <kbd>{t('paleta.atalho', { tecla: 'K' })}</kbd>
          </header>
          {message && <p className="message">{message}</p>}
          <div id="paleta-lista" role="listbox" aria-label={t('paleta.titulo')} hidden={!!message} ref={list}>
            {groups.map(({ label, resultados }) => (
              // biome-ignore lint/a11y/useSemanticElements: a list of options may hold groups, but no fieldset
              <div key={resultados[0]?.item.id} role="group" aria-label={label}>
                <div className="group-name" aria-hidden="true">
                  {label}
                </div>
                {resultados.map(({ item }) => (
                  <Linha
                    key={item.id}
                    item={item}
                    index={index}
                    selected={item === currentRow}
                    blocked={isBlocked(item)}
                    onPoint={() => setSelected(rows.indexOf(item))}
                    onChoose={(event) => executar(item, event.ctrlKey || event.metaKey)}
                  />
                ))}
              </div>
            ))}
          </div>
          <div className="unseen" aria-live="polite">
            {rows.length > 0 && tn('paleta.contagem', rows.length)}
          </div>
          <footer>
            <span>
              <kbd>↑</kbd> <kbd>↓</kbd> {t('paleta.rodape.navegar')}
            </span>
            <span>
              <kbd>Enter</kbd> {t('paleta.rodape.executar')}
            </span>
            <span>
              <kbd>{t('paleta.atalho', { tecla: 'Enter' })}</kbd> {t('paleta.rodape.ficha')}
            </span>
            <span>
              <kbd>Esc</kbd> {t('paleta.rodape.fechar')}
            </span>
          </footer>
        </Dialog>
      </Overlay>
    </ModalOverlay>
  )
}

/** The back end's index, in the language of the screen and with the cards of now. */
function usePaletteIndex(open: boolean) {
  const { idioma } = useI18n()
  const [index, setIndex] = useState<ItemDaPaleta[]>([])
  const [loading, setLoading] = useState(false)
  const [error, setError] = useState<string | null>(null)

  const newest = useRef<{ idioma: string; scripts: unknown; failed?: true }>(undefined)

  useEffect(() => {
    const { scripts } = useStore.getState()
    const before = newest.current
    if (before?.idioma === idioma && !(open && (before.failed || before.scripts !== scripts))) return
    const asked: typeof before = { idioma, scripts }
    newest.current = asked
    setLoading(true)
    api.palette
      .index()
      .then(unwrap)
      .then(
        (items) => {
          if (asked !== newest.current) return
          setIndex(items)
          setError(null)
        },
        (failure) => {
          asked.failed = true
          if (asked === newest.current) setError(errorMessage(failure))
        },
      )
      .finally(() => asked === newest.current && setLoading(false))
  }, [idioma, open])
  return { index, loading, error }
}

/** Ctrl+K opens and closes the palette; while it is closed, Ctrl and a digit go straight to a screen. */
function useShortcuts(index: ItemDaPaleta[], open: boolean, show: (open: boolean) => void) {
  const latest = useRef({ index, open, show })
  latest.current = { index, open, show }

  useEffect(() => {
    const onKey = (event: globalThis.KeyboardEvent) => {
      const { index, open, show } = latest.current
      if ((!event.ctrlKey && !event.metaKey) || event.altKey || event.shiftKey) return
      if (event.key.toLowerCase() === 'k') {
        event.preventDefault()
        show(!open)
        return
      }
      if (!/^[1-9]$/.test(event.key) || isCovered() || focoEmCampo()) return
      const screen = index.find((item) => atalhoDe(item) === event.key)
      if (!screen) return
      event.preventDefault()
      navigate(screen.rota)
    }
    const onOpen = () => latest.current.show(true)
    window.addEventListener('keydown', onKey)
    window.addEventListener(EVENTO_ABRIR, onOpen)
    return () => {
      window.removeEventListener('keydown', onKey)
      window.removeEventListener(EVENTO_ABRIR, onOpen)
    }
  }, [])
}

function focoEmCampo(): boolean {
  const focused = document.activeElement
  return (
    focused instanceof HTMLElement &&
    (focused.matches('input, textarea, select') || focused.isContentEditable)
  )
}
