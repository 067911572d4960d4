/*
 * Draws one found dataset as a tile of the grid and works out the two texts that need some
 * choosing: the line of authors and the date of publication. The card keeps no state of its own; a
 * click hands the id of its node to onOpen. The date is exported so that the table of results
 * shows the same one as the card.
 */
import { memo } from 'react'
import type { PublicDatasetNode } from '../../shared/openneuro'
import { datasetSize, datasetTitle, ModalityTags } from '../openneuro'
import { dateShort, fileSize, Icon, number, Tag, useI18n } from '../shell'

const MAX_MODALITY_TAGS = 4
/**
 * Further authors are summed up as "et al.".
 */
const MAX_AUTHORS = 3

export interface DatasetCardProps {
  node: PublicDatasetNode
  /** Keeps its identity, or every card is drawn again. */
  onOpen: (id: string) => void
}

/** A found dataset. All of the card is one button. */
export const DatasetCard = memo(function DatasetCard({ node, onOpen }: DatasetCardProps) {
  const { t, tn } = useI18n()
  const { id, analytics, latestSnapshot } = node
  // Without a summary the lists are empty: the tag for subjects then shows 0, while the one for
  // tasks is left out.
  const { modalities = [], subjects = [], tasks = [] } = latestSnapshot.summary ?? {}
  const title = datasetTitle(node)
  const authors = authorsLine(node)
  // Null means that the number isn't known, and hides the tag. A known 0 is still shown, which is
  // why the test below is against null and not for truth.
  const downloads = analytics?.downloads ?? null
  // A button may not hold another button, so what looks like one in the foot is a span, and its
  // click counts for the whole card.
  return (
    <button type="button" className="tile result" title={title} onClick={() => onOpen(id)}>
      <span className="faint small cut">
        {id} · v{latestSnapshot.tag}
      </span>
      <h3>{title}</h3>
      {authors && (
        <span className="dim small cut" title={authors}>
          {authors}
        </span>
      )}
      <span className="tags">
        <ModalityTags modalities={modalities} most={MAX_MODALITY_TAGS} />
        <Tag title={t('explorar.card.sujeitos_titulo')}>{tn('explorar.card.sujeitos', subjects.length)}</Tag>
        {tasks.length > 0 && (
          <Tag title={t('explorar.card.tarefas_titulo')}>{tn('explorar.card.tarefas', tasks.length)}</Tag>
        )}
        <Tag title={t('explorar.card.tamanho_titulo')}>{fileSize(datasetSize(node))}</Tag>
        {downloads !== null && (
          <Tag title={t('explorar.card.downloads_titulo')}>
            <Icon>⬇</Icon> {number(downloads)}
          </Tag>
        )}
      </span>
      <span className="foot">
        <span className="faint small">{dateShort(publishedAt(node))}</span>
        <span className="button small" title={t('explorar.card.analisar_titulo')}>
          {t('explorar.card.analisar')}
        </span>
      </span>
    </button>
  )
})

/** "A. Nogueira, R. Salles, M. Teixeira et al."; empty without authors. */
export function authorsLine({ latestSnapshot: { description } }: PublicDatasetNode): string {
  // Blank names go before the counting: three names and a blank one give three names without "et
  // al.".
  const authors = (description.Authors ?? []).filter((name) => name.trim())
  return authors.slice(0, MAX_AUTHORS).join(', ') + (authors.length > MAX_AUTHORS ? ' et al.' : '')
}

/**
 * The first date that isn't null or undefined wins, with that of the latest snapshot as the last
 * resort.
 */
export function publishedAt({ publishDate, created, latestSnapshot }: PublicDatasetNode): string | null {
  return publishDate ?? created ?? latestSnapshot.created
}
