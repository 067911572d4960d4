import { useMemo, useState } from 'react'
import { Button, classes, Empty, MarkdownBlock, renderMarkdown, useI18n } from '../shell'

/** What the authors say of their dataset: its beginning, or all of it. */
export function Readme({ source }: { source: string }) {
  const { t } = useI18n()
  const [isWhole, setWhole] = useState(false)
  const html = useMemo(() => renderMarkdown(source).trim(), [source])
  if (!html)
    return (
      <section>
        <div className="section-head">
          <h2>README</h2>
        </div>
        <Empty icon="📄" title={t('dataset.readme.sem_readme')}>
          {t('dataset.readme.sem_readme_texto')}
        </Empty>
      </section>
    )
  return (
    <section>
      <div className="section-head">
        <h2>README</h2>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          title={t(isWhole ? 'dataset.readme.recolher_titulo' : 'dataset.readme.ler_tudo_titulo')}
          onClick={() => setWhole(!isWhole)}
        >
          {t(isWhole ? 'dataset.readme.recolher' : 'dataset.readme.ler_tudo')}
        </Button>
      </div>
      <div className={classes('markdown', !isWhole && 'collapsed')}>
        <MarkdownBlock html={html} />
      </div>
      <div className="under">
        {!isWhole && (
          <Button size="sm" variant="ghost" onClick={() => setWhole(true)}>
            {t('dataset.readme.ler_tudo_link')}
          </Button>
        )}
        <span className="small faint">{t('dataset.readme.links_aviso')}</span>
      </div>
    </section>
  )
}
