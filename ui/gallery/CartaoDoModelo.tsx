/*
 * Draws one model of the gallery as a section that can take the focus, with its family, how it
 * fits the open document, its facts and its buttons. The status comes from a hook, while the
 * verdict, the records and the callbacks come from the parent. Actions on the weights go to the
 * shared `pesos` object with this model's id. The other properties pass on to `Uses`, which works
 * out which buttons can be pressed and what their tooltips say.
 */
import type { ModelCatalogEntry } from '../../shared/models'
import type { LocalValidationRecord } from '../../shared/rigor'
import {
  AcoesDoPeso,
  FichaModelo,
  type ModelFitVerdict,
  SeloDeCompatibilidade,
  useModelStatus,
  type Weights,
} from '../models'
import { Button, Icon, type OpenDocument, tituloDoScript, useI18n, useStore } from '../shell'
import { arnesDoModelo } from '../validation'
import { familyIcon, familyOf } from './catalog'
import { familyLabel } from './texts'

interface CartaoDoModeloProps {
  entry: ModelCatalogEntry
  /**
   * Travels in the rest properties down to `Uses`. While it is undefined, the button that takes
   * the file along is not drawn.
   */
  document: OpenDocument | undefined
  /** How the model gets on with the open document. */
  verdict: ModelFitVerdict
  validacoes?: LocalValidationRecord[]
  /**
   * One object serves all the cards: it names the model that is busy or being cancelled, so a card
   * has to compare that id with its own.
   */
  pesos: Weights
  onOpen: (withFile: boolean) => void
  onValidate: () => void
  onRemove: () => void
}

/** A model among the others. */
export function CartaoDoModelo({ entry, verdict, validacoes, pesos, ...props }: CartaoDoModeloProps) {
  const { t } = useI18n()
  const status = useModelStatus(entry)
  const { id, titulo } = entry
  const familia = familyOf(entry)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys go from model to model
    <section id={idDoCartao(id)} className="model" tabIndex={0} aria-label={titulo}>
      <header>
        <Icon>{familyIcon(familia)}</Icon>
        <h3>{titulo}</h3>
        <span className="faint small">{familyLabel(familia, t)}</span>
        <SeloDeCompatibilidade compat={verdict} />
      </header>
      <FichaModelo
        entry={entry}
        status={status}
        validacoes={validacoes}
        acoes={
          <>
            <Uses entry={entry} verdict={verdict} {...props} />
            <AcoesDoPeso
              entry={entry}
              status={status}
              size="sm"
              ocupado={pesos.ocupado === id}
              cancelando={pesos.cancelando === id}
              onBaixar={() => pesos.baixar(id)}
              onInstalarLocal={() => pesos.instalar(id)}
              onCancelar={() => pesos.cancelar(id)}
              onLerLicenca={() => pesos.readTerms(id)}
              onRemover={props.onRemove}
            />
          </>
        }
      />
    </section>
  )
}

/**
 * `focusCard` in ModelsView looks a card up by this id, so both have to build it here:
 * "synthstroke" gives "modelo-cartao-synthstroke".
 */
export function idDoCartao(id: string): string {
  return `modelo-cartao-${id}`
}

type UsesProps = Pick<CartaoDoModeloProps, 'entry' | 'document' | 'verdict' | 'onOpen' | 'onValidate'>

function Uses({ entry, document, verdict, onOpen, onValidate }: UsesProps) {
  const { t, tn } = useI18n()
  const { cartoes = [] } = entry
  // The first analysis, or undefined for an empty list. With several, the tooltip shows their
  // number instead and this one goes unused.
  const [only] = cartoes
  // Stays undefined if the store holds no such script; the tooltip then falls back on the bare id.
  const card = useStore(({ scripts }) => scripts.find(({ id }) => id === only))
  const incompatible = verdict.estado === 'incompativel'
  const measurable = arnesDoModelo(entry) !== null
  // Either false or the reason why nothing can be opened, so one value both disables the buttons
  // and explains it. That is why they compare with false.
  const none = cartoes.length === 0 && t('galeria.acao.sem_cartao')
  return (
    <>
      {document && (
        <Button
          size="sm"
          disabled={none !== false || incompatible}
          title={
            none || (incompatible ? verdict.motivo : t('galeria.acao.usar_dica', { arquivo: document.name }))
          }
          onClick={() => onOpen(true)}
        >
          {t('galeria.acao.usar')}
        </Button>
      )}
      <Button
        size="sm"
        variant="ghost"
        disabled={none !== false}
        title={
          none ||
          (cartoes.length > 1
            ? tn('galeria.acao.abrir_cartao.varios', cartoes.length)
            : t('galeria.acao.abrir_cartao_dica', { cartao: card ? tituloDoScript(t, card) : only }))
        }
        onClick={() => onOpen(false)}
      >
        {t('galeria.acao.abrir_cartao')}
      </Button>
      <Button
        size="sm"
        variant="ghost"
        disabled={!measurable}
        title={t(measurable ? 'validar.acao.abrir_dica' : 'validar.sem_arnes')}
        onClick={onValidate}
      >
        {t('validar.acao.abrir')}
      </Button>
    </>
  )
}
