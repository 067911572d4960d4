/*
 * Offers ways into a search before there is one: suggested words to click and a button to browse
 * everything. The panels search nothing themselves but report the choice through onTerm and
 * onBrowse. Terms is also used on its own under an empty result.
 */
import { Alert, Button, Icon, Tag, useI18n } from '../shell'

/** Most of the repository is written in English. */
const SUGGESTED_TERMS = [
  'epilepsy',
  'memory',
  'parkinson',
  'alzheimer',
  'sleep',
  'attention',
  'depression',
  'language',
  'motor',
  'stroke',
  'autism',
  'schizophrenia',
]

/**
 * Without a limit, slice gets undefined as its end and the whole list is shown.
 */
export interface TermsProps {
  limit?: number
  onTerm: (term: string) => void
}

export function Terms({ limit, onTerm }: TermsProps) {
  const { t } = useI18n()
  return (
    <div className="terms">
      {SUGGESTED_TERMS.slice(0, limit).map((term) => (
        <Tag
          key={term}
          title={t('explorar.termo.buscar_titulo', { termo: term })}
          onClick={() => onTerm(term)}
        >
          {term}
        </Tag>
      ))}
    </div>
  )
}

export interface WelcomePanelProps {
  onTerm: (term: string) => void
  onBrowse: () => void
}

/** Where a search begins. */
export function WelcomePanel({ onTerm, onBrowse }: WelcomePanelProps) {
  const { t } = useI18n()
  // The examples in italics stay outside the translations: they are words to type, and the search
  // is served best by English ones.
  return (
    <>
      <section className="start">
        <Icon>🧠</Icon>
        <h2>{t('explorar.inicio.titulo')}</h2>
        <p>{t('explorar.inicio.texto')}</p>
        <Terms onTerm={onTerm} />
        <Button variant="ghost" title={t('explorar.inicio.navegar_titulo')} onClick={onBrowse}>
          {t('explorar.inicio.navegar')}
        </Button>
      </section>
      <Alert quiet title={t('explorar.inicio.aviso_titulo')}>
        {t('explorar.inicio.aviso_antes')} (<i>epilepsy</i>, <i>working memory</i>, <i>resting state</i>){' '}
        {t('explorar.inicio.aviso_depois')}
      </Alert>
    </>
  )
}
