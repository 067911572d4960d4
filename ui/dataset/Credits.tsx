import type { ReactNode } from 'react'
import type { DatasetDescription } from '../../shared/openneuro'
import { Button, isUrl, openExternal, Tag, useI18n } from '../shell'

/** Who made the dataset, and with whose help. */
export function Credits({ description }: { description: DatasetDescription }) {
  const { t } = useI18n()
  const authors = distinct(description.Authors)
  const funding = distinct(description.Funding)
  const references = distinct(description.ReferencesAndLinks)
  const acknowledgements = description.Acknowledgements?.trim()
  if (!authors.length && !funding.length && !references.length && !acknowledgements) return null
  return (
    <section>
      <div className="section-head">
        <h2>{t('dataset.creditos.titulo')}</h2>
      </div>
      <dl className="facts">
        {authors.length > 0 && (
          <Fact label={t('dataset.creditos.autores')}>
            <span className="marks">
              {authors.map((author) => (
                <Tag key={author}>{author}</Tag>
              ))}
            </span>
          </Fact>
        )}
        {funding.length > 0 && (
          <Fact label={t('dataset.creditos.financiamento')}>
            {funding.map((line) => (
              <p key={line}>• {line}</p>
            ))}
          </Fact>
        )}
        {acknowledgements && <Fact label={t('dataset.creditos.agradecimentos')}>{acknowledgements}</Fact>}
        {references.length > 0 && (
          <Fact label={t('dataset.creditos.referencias')}>
            {references.map((reference) => (
              <Reference key={reference} text={reference} />
            ))}
          </Fact>
        )}
      </dl>
    </section>
  )
}

function distinct(texts: string[] | null): string[] {
  return [...new Set(texts)]
}

function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </>
  )
}

function Reference({ text }: { text: string }) {
  const { t } = useI18n()
  if (!isUrl(text)) return <p>{text}</p>
  const address = text.trim()
  return (
    <p>
      <Button
        size="sm"
        variant="subtle"
        title={t('dataset.creditos.abrir_link')}
        onClick={() => openExternal(address, 'dataset.toast.link_falhou')}
      >
        {address} ↗
      </Button>
    </p>
  )
}
