/*
 * Draws the strip of open documents and lets mouse and keyboard choose or close them. The choice
 * lives in the shared store and closing goes through the viewer's state, so the strip keeps no
 * copy of either. Its only effect keeps the active tab in sight. Tab and panel find each other
 * through ids that domId derives from the path, so paths must be unique among the documents.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { classes, Icon, type OpenDocument, useI18n, useStore } from '../shell'
import type { Halves } from './arrange'
import { domId, iconeDoTipo } from './document'
import { closeDocuments } from './state'

interface DocumentTabsProps {
  docs: OpenDocument[]
  active: string | null
  halves: Halves | null
}

/**
 * The open documents. A tab can't hold a button, so the strip only owns its tabs, and each stands beside the button
 * that closes it.
 */
export function DocumentTabs({ docs, active, halves }: DocumentTabsProps) {
  const { t } = useI18n()
  const setActive = useStore((state) => state.setActiveDoc)

  // More tabs than the strip has room for scroll in it, and the window may become narrower.
  const strip = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: tabs move when one of them changes
  useEffect(() => {
    // An observer reports once as soon as it starts to observe. Setting it up again after a change
    // therefore scrolls to the active tab at once, and later reports cover a resized strip.
    const observer = new ResizeObserver(([entry]) =>
      entry!.target.querySelector('.active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' }),
    )
    observer.observe(strip.current!)
    return () => observer.disconnect()
  }, [active, docs, halves])

  const press = (event: KeyboardEvent, index: number) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    // Other keys yield undefined and keep their usual effect.
    if (!step) return
    event.preventDefault()
    // Wraps around at both ends. With three tabs, left from index 0 gives (0 - 1 + 3) % 3 = 2.
    // Without the added length the remainder would be -1, which is no index.
    const { path } = docs[(index + step + docs.length) % docs.length]!
    setActive(path)
    // Focus follows in the next frame, after the new choice could be rendered, as only the active
    // tab is reachable with the Tab key.
    requestAnimationFrame(() => document.getElementById(domId('doc-tab', path))?.focus())
  }
  return (
    <div className="tabs documents" ref={strip}>
      <div
        role="tablist"
        aria-label={t('visualizador.abas.rotulo')}
        aria-owns={docs.map(({ path }) => domId('doc-tab', path)).join(' ')}
      />
      {docs.map(({ path, name, kind }, index) => {
        // 0 is the left half, 1 the right, and -1 means neither or no split. The sign must be
        // tested with >= 0, since a plain truth test would drop the left one.
        const half = halves?.indexOf(path) ?? -1
        // Also sets the class that the observer looks for, and takes the close buttons of the
        // other tabs out of the Tab order.
        const isActive = path === active
        return (
          <span
            key={path}
            className={classes('document', isActive && 'active')}
            onAuxClick={(event) => event.button === 1 && closeDocuments([path])}
          >
            <button
              type="button"
              role="tab"
              id={domId('doc-tab', path)}
              aria-controls={domId('doc-panel', path)}
              aria-selected={isActive}
              tabIndex={isActive ? 0 : -1}
              title={path}
              onClick={() => setActive(path)}
              onKeyDown={(event) => press(event, index)}
            >
              <Icon>{iconeDoTipo(kind, path)}</Icon>
              {name}
              {half >= 0 && <HalfSign half={half} />}
            </button>
            <button
              type="button"
              className="close"
              tabIndex={isActive ? 0 : -1}
              title={t('visualizador.abas.fechar', { nome: name })}
              aria-label={t('visualizador.abas.fechar', { nome: name })}
              onClick={() => closeDocuments([path])}
            >
              ✕
            </button>
          </span>
        )
      })}
    </div>
  )
}

function HalfSign({ half }: { half: number }) {
  const { t } = useI18n()
  // Serves as tooltip and as accessible name, because the glyph alone tells a screen reader
  // little.
  const place = t(half ? 'visualizador.abas.na_metade_direita' : 'visualizador.abas.na_metade_esquerda')
  return (
    <span className="icon sign" role="img" title={place} aria-label={place}>
      {half ? '◨' : '◧'}
    </span>
  )
}
