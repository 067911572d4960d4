/*
 * Draws the featured public datasets from a reading that the parent owns; nothing is fetched here.
 * The state of the reading chooses the body: an alert with a retry, placeholders, or the cards,
 * with a sentence in their place when the list is empty. A retry only calls onRetry, and the new
 * state comes back through the props.
 */
import type { PublicDatasetNode } from '../../shared/openneuro'
import { datasetSize, datasetTitle, ModalityTags } from '../openneuro'
import { Alert, Button, fileSize, navigate, type Reading, ROUTES, Section, Tag, useI18n } from '../shell'
import { Link } from './Link'
import { authorsLine } from './summary'

/**
 * Serves both as the number of datasets the dashboard asks for and as the number of placeholders,
 * so the grid keeps its size when a full answer arrives.
 */
export const FEATURED_COUNT = 6
/**
 * Keeps the row of tags on a card short, as the subject count and the size share it.
 */
const MAX_MODALITY_TAGS = 3

/**
 * The reading and its retry belong together: onRetry has to start the same reading again, or the
 * alert stays.
 */
export interface FeaturedProps {
  featured: Reading<PublicDatasetNode[]>
  onRetry: () => void
}

/** Public datasets that many people use. */
export function Featured({ featured, onRetry }: FeaturedProps) {
  const { t } = useI18n()
  return (
    <Section
      title={t('painel.destaques.titulo')}
      aside={
        <Link title={t('painel.destaques.ver_tudo_titulo')} onFollow={() => navigate(ROUTES.explore)}>
          {t('painel.destaques.ver_tudo')}
        </Link>
      }
    >
      {featured.state === 'failed' && (
        <Alert
          kind="warning"
          title={t('painel.destaques.erro_titulo')}
          action={
            <Button size="sm" title={t('painel.destaques.erro_acao_titulo')} onClick={onRetry}>
              {t('acao.tentar_novamente')}
            </Button>
          }
        >
          {t('painel.destaques.erro_texto', { erro: featured.reason })}
        </Alert>
      )}
      {featured.state === 'reading' && (
        <div className="three">
          {Array.from({ length: FEATURED_COUNT }, (_, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
            <div key={place} className="placeholder" />
          ))}
        </div>
      )}
      {featured.state === 'read' &&
        (featured.data.length > 0 ? (
          <div className="three">
            {featured.data.map((node) => (
              <DatasetCard key={node.id} node={node} />
            ))}
          </div>
        ) : (
          <p className="faint">{t('painel.destaques.vazio')}</p>
        ))}
    </Section>
  )
}

/**
 * The whole card is one button, so it must not hold other buttons or links.
 */
function DatasetCard({ node }: { node: PublicDatasetNode }) {
  const { t, tn } = useI18n()
  const { id, latestSnapshot } = node
  // A snapshot without a summary gives two empty lists, and the card then shows no modalities and
  // 0 subjects. The defaults stand in for undefined, not for null.
  const { modalities = [], subjects = [] } = latestSnapshot.summary ?? {}
  const nome = datasetTitle(node)
  const authors = authorsLine(node, t)
  return (
    <button
      type="button"
      className="tile"
      title={t('painel.card.abrir', { id, nome })}
      onClick={() => navigate(ROUTES.dataset, { id })}
    >
      <span className="faint small cut">
        {id} · v{latestSnapshot.tag}
      </span>
      <h3>{nome}</h3>
      <span className="dim small cut" title={authors}>
        {authors}
      </span>
      <span className="tags">
        <ModalityTags modalities={modalities} most={MAX_MODALITY_TAGS} />
        <Tag>{tn('painel.card.sujeitos', subjects.length)}</Tag>
        <Tag>{fileSize(datasetSize(node))}</Tag>
      </span>
    </button>
  )
}
