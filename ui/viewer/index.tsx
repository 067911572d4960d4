/*
 * Lays out the open documents as tabs, a toolbar and one panel for each mounted document, either
 * one in sight or two side by side. The shell's store says which documents are open and active,
 * the viewer's own says how they are arranged and which stay mounted. Panels out of sight are
 * hidden rather than removed, and each is told whether it is shown, in use or may rest. Keys and
 * pointer change the active document in the store, from which the panels follow.
 */
import { useEffect, useLayoutEffect, useState } from 'react'
import { Boundary, Button, Empty, InSight, isCovered, navigate, ROUTES, useI18n, useStore } from '../shell'
import { mountedDocuments } from './arrange'
import { useArrival } from './arrival'
import { DocPanel } from './DocPanel'
import { DocumentTabs } from './DocumentTabs'
import { domId } from './document'
import { pickFiles } from './picker'
import { SeletorDeMetade } from './SeletorDeMetade'
import { closeDocuments, followDocuments, renewDocuments, useViewer } from './state'
import { Toolbar } from './Toolbar'
import './viewer.css'

/** The open documents. They stay as they are, out of sight, behind other screens and the sign-in. */
export function ViewerView({ displayed }: { displayed: boolean }) {
  const hasDocuments = useStore((state) => state.openDocs.length > 0)
  // Without documents there is no state to keep, so a hidden viewer mounts nothing.
  if (!displayed && !hasDocuments) return null
  return (
    <InSight value={displayed}>
      <Documents displayed={displayed} />
    </InSight>
  )
}

function Documents({ displayed }: { displayed: boolean }) {
  const docs = useStore((state) => state.openDocs)
  const active = useStore((state) => state.activeDocPath)
  const { usage, halves, kept, arquivos, anexos, rereadings } = useViewer()
  // Layout effects run before passive ones, so following has been set up by the time the effect
  // below first renews the documents.
  useLayoutEffect(followDocuments, [])
  useEffect(() => {
    if (displayed) renewDocuments()
  }, [displayed])
  useArrival(displayed)
  useKeys(displayed)
  const away = useAway(displayed)

  // Stands after the hooks, whose number and order must be the same with and without documents.
  if (docs.length === 0) return <Nothing />
  // A document that is not among these keeps its tab but has no panel, and so loses what its
  // components held.
  const mounted = mountedDocuments(usage, kept)
  return (
    <div className="viewer-route">
      <DocumentTabs docs={docs} active={active} halves={halves} />
      <Toolbar docs={docs} active={docs.find(({ path }) => path === active)} />
      <div className={halves ? 'panels split' : 'panels'}>
        {halves && <SeletorDeMetade half={0} docs={docs} selecionado={halves[0]} />}
        {halves && <SeletorDeMetade half={1} docs={docs} selecionado={halves[1]} />}
        {docs
          .filter(({ path }) => mounted.includes(path))
          .map((doc) => {
            const { path } = doc
            // This leaves out whether the viewer itself is displayed. After a long absence only
            // the panels behind may rest, while those in front are ready on return.
            const shown = halves ? halves.includes(path) : path === active
            // Called in the capture phase, before the panel's own contents handle the press or
            // focus. One click can bring both events, and the comparison spares the second change.
            const use = () => path !== active && useStore.getState().setActiveDoc(path)
            return (
              <div
                key={path}
                role="tabpanel"
                id={domId('doc-panel', path)}
                aria-labelledby={domId('doc-tab', path)}
                className={halves?.[1] === path ? 'panel right' : 'panel'}
                hidden={!shown}
                onPointerDownCapture={use}
                onFocusCapture={use}
              >
                <InSight value={displayed && shown}>
                  <Boundary onClose={() => closeDocuments([path])}>
                    <DocPanel
                      doc={doc}
                      arquivo={arquivos[path]}
                      anexo={anexos[path]}
                      rereadings={rereadings[path] ?? 0}
                      displayed={displayed && shown}
                      resting={away && !shown}
                      inUse={displayed && path === active}
                    />
                  </Boundary>
                </InSight>
              </div>
            )
          })}
      </div>
    </div>
  )
}

function Nothing() {
  const { t } = useI18n()
  const opening = useViewer((state) => state.opening)
  return (
    <Empty
      icon="🧠"
      title={t('visualizador.vazio.titulo')}
      action={
        <>
          <Button variant="primary" icon="📂" loading={opening} onClick={pickFiles}>
            {t('visualizador.acao.abrir_arquivos')}
          </Button>
          <Button icon="🗄️" onClick={() => navigate(ROUTES.workspace)}>
            {t('visualizador.acao.ir_meus_dados')}
          </Button>
          <Button icon="🔎" onClick={() => navigate(ROUTES.explore)}>
            {t('visualizador.acao.explorar_acervo')}
          </Button>
        </>
      }
    >
      {t('visualizador.vazio.texto')}
    </Empty>
  )
}

/** A short look at another screen shall cost nothing. */
const AWAY_AFTER_MS = 60_000

/**
 * Becomes true once the viewer has been out of sight for the whole time without a break. Coming
 * back after 40 s clears the timer, and the next absence counts from zero.
 */
function useAway(displayed: boolean): boolean {
  const [away, setAway] = useState(false)
  useEffect(() => {
    if (displayed) return setAway(false)
    // The last argument is handed to the setter, so this calls setAway(true).
    const timer = setTimeout(setAway, AWAY_AFTER_MS, true)
    return () => clearTimeout(timer)
  }, [displayed])
  return away
}

/**
 * Ctrl or Cmd with W closes the active document, and with Tab goes round the open ones, backwards
 * with Shift. The listener is on the window, so it exists only while the viewer is displayed.
 */
function useKeys(displayed: boolean) {
  useEffect(() => {
    if (!displayed) return
    const press = (event: KeyboardEvent) => {
      if ((!event.ctrlKey && !event.metaKey) || isCovered()) return
      // Read at each press and not at render, so the listener needn't be renewed when documents
      // change.
      const { openDocs, activeDocPath, setActiveDoc } = useStore.getState()
      if (event.key.toLowerCase() === 'w') {
        // Also without a document: one key too many must not close the application.
        event.preventDefault()
        // A key held down repeats, and would otherwise close one document after another.
        if (activeDocPath !== null && !event.repeat) closeDocuments([activeDocPath])
      } else if (event.key === 'Tab' && openDocs.length > 1) {
        event.preventDefault()
        const index = openDocs.findIndex(({ path }) => path === activeDocPath)
        // With three documents, going on from index 2 gives 3 % 3 = 0. Going back from 0 gives -1,
        // which the remainder leaves negative and at() reads as the last.
        setActiveDoc(openDocs.at((index + (event.shiftKey ? -1 : 1)) % openDocs.length)!.path)
      }
    }
    addEventListener('keydown', press)
    return () => removeEventListener('keydown', press)
  }, [displayed])
}
