import { type RefObject, useEffect, useMemo, useRef } from 'react'
import { api } from './api'
import { Scroll } from './kit'
import { renderMarkdown } from './markdown'
import './markdown.css'

/** A text in Markdown, rendered, in an area that scrolls. Its links open in the system's browser. */
export function MarkdownText({ source }: { source: string }) {
  const html = useMemo(() => renderMarkdown(source), [source])
  return (
    <Scroll className="markdown">
      <MarkdownBlock html={html} />
    </Scroll>
  )
}

/** What `renderMarkdown` has made of a text, for an element with the class "markdown". */
export function MarkdownBlock({ html }: { html: string }) {
  const area = useRef<HTMLDivElement>(null)
  const content = useMemo(() => ({ __html: html }), [html])
  useExternalLinks(area, api.app.openExternal)
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitised by renderMarkdown
  return <div ref={area} dangerouslySetInnerHTML={content} />
}

/** Links inside rendered HTML open outside; those that lead nowhere there do nothing. The page never leaves. */
export function useExternalLinks(
  area: RefObject<HTMLElement | null>,
  openExternal: (address: string) => unknown,
) {
  useEffect(() => {
    const element = area.current
    if (!element) return
    const press = (event: MouseEvent) => {
      const link = (event.target as Element).closest('a')
      if (!link) return
      event.preventDefault()
      const address = link.getAttribute('href') ?? ''
      if (/^https?:/i.test(address)) openExternal(address)
    }
    element.addEventListener('click', press)
    return () => element.removeEventListener('click', press)
  }, [area, openExternal])
}
