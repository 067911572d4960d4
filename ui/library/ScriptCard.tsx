/*
 * Draws one analysis as a single large button that hands its id to `onOpen`. The component is
 * memoised, so a page full of cards isn't redrawn at each letter of a search, provided that the
 * props keep their identity between renders.
 */
import { memo } from 'react'
import type { ModelCatalogEntry } from '../../shared/models'
import type { RScriptMeta } from '../../shared/scripts'
import { Icon, Tag, useI18n } from '../shell'
import { categoryInfo, categoryLabelKey, type InstalledPackages } from './catalog'
import { type DocumentAtHand, MarcaDeModelo, PackageMarks } from './marks'
import { semEtiquetasDeModelo } from './words'

/** The rest is summed up in one more. */
const MAX_CARD_TAGS = 4

export interface ScriptCardProps {
  card: RScriptMeta
  installed: InstalledPackages
  /**
   * The shallow comparison of `memo` sees a new array as a change, even an empty one, so a card
   * without models should be given the same empty array each time.
   */
  models: ModelCatalogEntry[]
  document: DocumentAtHand
  /** Keeps its identity, or every card is drawn again. */
  onOpen: (cardId: string) => void
}

/** An analysis among the others of its category. */
export const ScriptCard = memo(function ScriptCard({
  card,
  installed,
  models,
  document,
  onOpen,
}: ScriptCardProps) {
  const { t } = useI18n()
  const { key, icon } = categoryInfo(card.category)
  // The limit applies to what is left after this step: of six remaining tags, four are drawn and a
  // fifth mark reads +2, with all six in its tooltip. With exactly four there is no such mark.
  const tags = semEtiquetasDeModelo(card.tags, models)
  return (
    <button
      type="button"
      className="tile"
      title={t('biblioteca.cartao.dica', { titulo: card.title })}
      onClick={() => onOpen(card.id)}
    >
      <span className="faint small head">
        <Icon>{icon}</Icon>
        <span className="cut">{t(categoryLabelKey(key))}</span>
        {!card.builtin && (
          <Tag variant="violet" title={t('biblioteca.cartao.minha_copia_dica')}>
            {t('biblioteca.etiqueta.minha_copia')}
          </Tag>
        )}
      </span>
      <h3>{card.title}</h3>
      <span className="dim summary">{card.summary}</span>
      <PackageMarks packages={card.packages} installed={installed} />
      {models.map((entry) => (
        <MarcaDeModelo key={entry.id} entry={entry} document={document} />
      ))}
      <span className="marks">
        {tags.slice(0, MAX_CARD_TAGS).map((tag) => (
          <Tag key={tag}>{tag}</Tag>
        ))}
        {tags.length > MAX_CARD_TAGS && <Tag title={tags.join(', ')}>+{tags.length - MAX_CARD_TAGS}</Tag>}
        {card.estimatedTime && (
          <Tag title={t('biblioteca.cartao.tempo_dica')}>
            <Icon>⏱</Icon> {card.estimatedTime}
          </Tag>
        )}
      </span>
    </button>
  )
})
