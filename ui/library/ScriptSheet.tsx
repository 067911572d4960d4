/*
 * Shows one card in full in a wide dialog, from its description and models down to its parameters,
 * packages and origin. It keeps no state: each section is a small component fed from the props,
 * and each action goes back to the page through a callback. The page decides which card is shown
 * and what follows, so a copy or a removal asked for here is carried out by another dialog.
 */
import type { ModelCatalogEntry } from '../../shared/models'
import type { RScriptMeta } from '../../shared/scripts'
import { CardModel, compatibilidade, type Weights } from '../models'
import { Alert, Button, DataTable, dateShort, Icon, isUrl, Modal, Tag, useI18n } from '../shell'
import { categoryInfo, categoryLabelKey, type InstalledPackages, missingPackages } from './catalog'
import { type DocumentAtHand, PackageMarks } from './marks'
import {
  formatDefault,
  kindsLabel,
  paragraphs,
  paramHelp,
  paramTypeLabel,
  quantityLabel,
  semEtiquetasDeModelo,
} from './words'

const TABLE_MAX_HEIGHT = 260

/**
 * The sections below take their props from this type through `Pick`, so a change of a field here
 * reaches them as well.
 */
export interface ScriptSheetProps {
  /** The dialog is closed without one. */
  card: RScriptMeta | undefined
  /**
   * null while the installed packages are unknown. The sheet then says neither that the card is
   * ready nor that something is missing.
   */
  installed: InstalledPackages
  models: ModelCatalogEntry[]
  document: DocumentAtHand
  /** The actions on the models' weights. */
  pesos: Weights
  onClose: () => void
  onOpenInLab: (cardId: string) => void
  /**
   * Gets the whole card and not just its id, because the proposed title of the copy is made from
   * the card's title.
   */
  onDuplicate: (card: RScriptMeta) => void
  onRemove: (cardId: string) => void
  onOpenReference: (address: string) => void
}

/** All that a card says of itself. */
export function ScriptSheet({ card, ...props }: ScriptSheetProps) {
  // Stands before the early return because React needs the same hooks in the same order at each
  // render, with or without a card.
  const { t, idioma } = useI18n()
  if (!card) return null
  const { onClose, onOpenInLab, onDuplicate, onRemove } = props
  // The text falls back on the summary when there is no description. The extra summary paragraph
  // for other languages therefore requires a description; without that condition, a card that has
  // only a summary would show it twice.
  return (
    <Modal
      open
      width="wide"
      title={
        <span className="card-title">
          <Icon>{categoryInfo(card.category).icon}</Icon>
          <span className="cut">{card.title}</span>
        </span>
      }
      onClose={onClose}
      footer={
        <>
          {/* Not among the footer's own buttons, where the destructive one is the main one. */}
          <span className="spacer">
            {!card.builtin && (
              <Button
                variant="danger"
                title={t('biblioteca.ficha.excluir_dica')}
                onClick={() => onRemove(card.id)}
              >
                {t('biblioteca.ficha.excluir')}
              </Button>
            )}
          </span>
          <Button
            variant="ghost"
            title={t('biblioteca.ficha.duplicar_dica')}
            onClick={() => onDuplicate(card)}
          >
            {t('biblioteca.ficha.duplicar')}
          </Button>
          <Button
            variant="primary"
            title={t('biblioteca.ficha.abrir_lab_dica')}
            onClick={() => onOpenInLab(card.id)}
          >
            {t('biblioteca.ficha.abrir_lab')}
          </Button>
        </>
      }
    >
      <div className="card-sheet">
        <Tags {...props} card={card} />
        <div className="text">
          {/* Descriptions are written in Portuguese only. */}
          {idioma !== 'pt' && card.description && <p>{card.summary}</p>}
          {paragraphs(card.description || card.summary).map((text, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a text's paragraphs don't move
            <p key={index}>{text}</p>
          ))}
        </div>
        {props.models.length > 0 && <Models {...props} />}
        <Inputs card={card} />
        <Parameters card={card} />
        <Packages card={card} installed={props.installed} />
        {card.references && card.references.length > 0 && (
          <References references={card.references} onOpen={props.onOpenReference} />
        )}
        <Origin card={card} />
      </div>
    </Modal>
  )
}

/**
 * The props of a section: a card that is surely there, unlike the optional one of
 * `ScriptSheetProps`, plus the named others. With the default `never`, `Pick` adds nothing and
 * only the card remains, as in `Inputs`; `OfCard<'installed'>` adds the packages.
 */
type OfCard<K extends keyof ScriptSheetProps = never> = { card: RScriptMeta } & Pick<ScriptSheetProps, K>

function Tags({ card, installed, models }: OfCard<'installed' | 'models'>) {
  const { t, tn } = useI18n()
  // Three outcomes: null, when the installed packages are unknown, draws no mark; an empty list
  // draws the mark for ready; a list of two draws a warning that counts 2. Testing only the length
  // would mix up the first two.
  const missing = missingPackages(card.packages, installed)
  return (
    <div className="marks">
      <Tag variant="mod">{t(categoryLabelKey(categoryInfo(card.category).key))}</Tag>
      {card.builtin ? (
        <Tag title={t('biblioteca.ficha.catalogo_dica')}>{t('biblioteca.ficha.catalogo')}</Tag>
      ) : (
        <Tag variant="violet" title={t('biblioteca.cartao.minha_copia_dica')}>
          {t('biblioteca.etiqueta.minha_copia')}
        </Tag>
      )}
      {card.estimatedTime && (
        <Tag>
          <Icon>⏱</Icon> {card.estimatedTime}
        </Tag>
      )}
      {semEtiquetasDeModelo(card.tags, models).map((tag) => (
        <Tag key={tag}>{tag}</Tag>
      ))}
      {missing &&
        (missing.length === 0 ? (
          <Tag variant="ok">{t('biblioteca.ficha.pronta')}</Tag>
        ) : (
          <Tag variant="warn">{tn('biblioteca.ficha.faltando', missing.length)}</Tag>
        ))}
    </div>
  )
}

/**
 * Drawn only when the card has models, so the heading never counts zero. Under each model stands
 * the reason that `compatibilidade` gives for the document at hand, worked out again at each
 * render, so it follows a change of document.
 */
function Models({ models, document, pesos }: Pick<ScriptSheetProps, 'models' | 'document' | 'pesos'>) {
  const { t, tn } = useI18n()
  return (
    <section>
      <h3>{tn('modelos.ficha.titulo', models.length)}</h3>
      <p className="faint">{t('modelos.ficha.explicacao')}</p>
      {models.map((entry) => (
        <div key={entry.id}>
          <CardModel entry={entry} pesos={pesos} />
          <p className="faint small">{compatibilidade(entry, document, t, tn).motivo}</p>
        </div>
      ))}
    </section>
  )
}

/**
 * Tells what the analysis expects to be given: how many inputs and of which kinds as marks, then
 * the card's own label, and its help if it has one.
 */
function Inputs({ card: { inputs } }: OfCard) {
  const { t, tn } = useI18n()
  return (
    <section>
      <h3>{t('biblioteca.ficha.entradas')}</h3>
      <div className="marks">
        <Tag variant="mod">{quantityLabel(t, tn, inputs)}</Tag>
        <Tag>{kindsLabel(t, inputs)}</Tag>
      </div>
      <p>{inputs.label}</p>
      {inputs.help && <p className="faint small">{inputs.help}</p>}
    </section>
  )
}

/**
 * Each row must list its cells in the order of `columns`, since nothing but the position ties them
 * together. A parameter without a label shows its name in the first column too, so the first two
 * cells are then equal.
 */
function Parameters({ card: { params } }: OfCard) {
  const { t } = useI18n()
  return (
    <section>
      <h3>{t('biblioteca.ficha.parametros')}</h3>
      {params.length === 0 ? (
        <p className="faint">{t('biblioteca.ficha.sem_parametros')}</p>
      ) : (
        <DataTable
          maxHeight={TABLE_MAX_HEIGHT}
          columns={[
            t('biblioteca.tabela.parametro'),
            t('biblioteca.tabela.identificador'),
            t('biblioteca.tabela.tipo'),
            t('biblioteca.tabela.padrao'),
            t('biblioteca.tabela.ajuda'),
          ]}
          rows={params.map((param) => [
            param.label || param.name,
            param.name,
            paramTypeLabel(t, param.type),
            formatDefault(t, param),
            paramHelp(t, param),
          ])}
        />
      )}
    </section>
  )
}

function Packages({ card, installed }: OfCard<'installed'>) {
  const { t } = useI18n()
  // Worked out from the required packages alone. If a card requires A and B and has C as optional,
  // and only A is installed, the warning names B; C is merely drawn among the optional marks and
  // doesn't keep the card from counting as ready.
  const missing = missingPackages(card.packages, installed)
  return (
    <section>
      <h3>{t('biblioteca.ficha.pacotes')}</h3>
      <PackageMarks packages={card.packages} installed={installed} />
      {card.optionalPackages && card.optionalPackages.length > 0 && (
        <>
          <p className="faint">{t('biblioteca.ficha.opcionais')}</p>
          <PackageMarks packages={card.optionalPackages} installed={installed} />
        </>
      )}
      {missing && missing.length > 0 && (
        <Alert kind="warning" title={t('biblioteca.ficha.faltam.titulo')}>
          {t('biblioteca.ficha.faltam.texto', { pacotes: missing.join(', ') })}
        </Alert>
      )}
    </section>
  )
}

/**
 * A reference may be an address or plain text, and only an address becomes a button. It is shown
 * as it was written, but spaces around it are trimmed before it is handed on to be opened.
 */
function References({ references, onOpen }: { references: string[]; onOpen: (address: string) => void }) {
  const { t } = useI18n()
  return (
    <section>
      <h3>{t('biblioteca.ficha.referencias')}</h3>
      <ul>
        {references.map((reference) => (
          <li key={reference}>
            {isUrl(reference) ? (
              <button
                type="button"
                className="link"
                title={t('biblioteca.ficha.referencia_dica')}
                onClick={() => onOpen(reference.trim())}
              >
                {reference}
              </button>
            ) : (
              reference
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * The id is always shown, since it is what tells apart two cards with the same title. The source
 * and the date appear only on cards that carry them, each bringing its own separator, so no dot is
 * left dangling.
 */
function Origin({ card: { id, derivedFrom, updatedAt } }: OfCard) {
  const { t } = useI18n()
  return (
    <p className="faint small origin">
      {t('biblioteca.ficha.rodape_id')} <span className="mono">{id}</span>
      {derivedFrom && (
        <>
          {' · '}
          {t('biblioteca.ficha.rodape_derivado')} <span className="mono">{derivedFrom}</span>
        </>
      )}
      {updatedAt && ` · ${t('biblioteca.ficha.rodape_atualizado', { data: dateShort(updatedAt) })}`}
    </p>
  )
}
