/*
 * Shows one item of a review queue with its measures and lets the reviewer judge it or step to a
 * neighbour. It holds no state of its own: the place comes from the parent and goes back through a
 * callback, and decisions are read from the review and written through its decide function. A
 * verdict button writes a whole decision; unless that is 'incluir', a form for reason and category
 * then opens and lays its changes over it.
 */
import { CATEGORIAS, MAX_EXCLUSION_REASON } from '../../../shared/cohorts'
import { Button, cellNumber, Field, Icon, number, ProgressBar, Select, Tag, useI18n } from '../../shell'
import { DECISOES, type ReviewDecision } from './decisions'
import type { ReviewQueueItem } from './queue'
import type { Review } from './useReview'

interface CaseProps {
  itens: readonly ReviewQueueItem[]
  /** The place of the scan that is shown. */
  at: number
  /**
   * Gets the place just before or after the current one. The buttons are disabled at the two ends,
   * so it stays between 0 and itens.length - 1.
   */
  onMove: (at: number) => void
  review: Review
}

/** One scan, what is decided on it, and the way to its neighbours. */
export function Case({ itens, at, onMove, review: { decisions, decide } }: CaseProps) {
  const { t } = useI18n()
  // Needs a valid place: the parent must not draw a case while itens is empty, or item would be
  // undefined and the next line would throw.
  const item = itens[at]!
  // Undefined until a verdict is given. Decisions are keyed by code, not by place in the queue.
  const decision = decisions.get(item.codigo)
  // A verdict button lays the earlier decision over the defaults and then sets decisao and the
  // time anew. Going from 'excluir' to 'incluir' and back therefore keeps the reason, though the
  // form is hidden in between. Edits in the form pass the old time on unchanged.
  return (
    <>
      <CaseHead
        item={item}
        decided={itens.filter(({ codigo }) => decisions.has(codigo)).length}
        total={itens.length}
      />
      <Measures metricas={item.metricas} />
      <div className="decide">
        <div className="verdict">
          <Button variant="subtle" size="lg" icon="⟨" disabled={at === 0} onClick={() => onMove(at - 1)}>
            <span>{t('qc_coorte.fila.nav.anterior')}</span>
          </Button>
          {DECISOES.map((decisao) => (
            <Button
              key={decisao}
              size="lg"
              pressed={decision?.decisao === decisao}
              title={t(`qc_coorte.fila.decisao.${decisao}.dica`)}
              onClick={() =>
                decide(item.codigo, {
                  motivo: '',
                  categoria: 'tecnica',
                  ...decision,
                  decisao,
                  decididoEm: new Date().toISOString(),
                })
              }
            >
              {t(`qc_coorte.fila.decisao.${decisao}`)}
            </Button>
          ))}
          <Button
            variant="subtle"
            size="lg"
            disabled={at === itens.length - 1}
            onClick={() => onMove(at + 1)}
          >
            <span>{t('qc_coorte.fila.nav.proximo')}</span>
            <Icon>⟩</Icon>
          </Button>
        </div>
        {decision && decision.decisao !== 'incluir' && (
          <Why
            key={item.codigo}
            decision={decision}
            onChange={(part) => decide(item.codigo, { ...decision, ...part })}
          />
        )}
      </div>
    </>
  )
}

/**
 * The bar is a percentage: 3 decided of 12 give 25. total is never 0 here, since a case is only
 * drawn for a queue with items.
 */
function CaseHead({ item, decided, total }: { item: ReviewQueueItem; decided: number; total: number }) {
  const { t, tn } = useI18n()
  // Both null and 0 in atipicas leave the tag out. ordem belongs to the item and isn't worked out
  // from its index in the array.
  const { codigo, atipicas, ordem } = item
  return (
    <header>
      <h3>{t('qc_coorte.fila.item.codigo', { codigo })}</h3>
      {atipicas !== null && atipicas > 0 && (
        <Tag variant="warn" title={t('qc_coorte.fila.item.atipicas_dica')}>
          {tn('qc_coorte.fila.item.atipicas', atipicas)}
        </Tag>
      )}
      <span className="spacer" />
      <span className="small dim">
        {t('qc_coorte.fila.progresso', {
          decididos: number(decided),
          total: number(total),
          posicao: cellNumber(ordem),
        })}
      </span>
      <ProgressBar thin value={(100 * decided) / total} />
    </header>
  )
}

/**
 * A value may be null, a number or text. Null gets a placeholder; a number is formatted for the
 * eye, while its tooltip keeps the unformatted value.
 */
function Measures({ metricas }: Pick<ReviewQueueItem, 'metricas'>) {
  const { t } = useI18n()
  if (metricas.length === 0) return <p className="nothing dim">{t('qc_coorte.fila.item.sem_metricas')}</p>
  return (
    <div className="measures">
      {metricas.map(({ nome, valor }, column) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two columns may share a name
        <div key={column} className="figure">
          {valor === null ? (
            <b className="faint">{t('tabela.sem_valor')}</b>
          ) : (
            <b title={String(valor)}>{typeof valor === 'number' ? cellNumber(valor) : valor}</b>
          )}
          <span>{nome}</span>
        </div>
      ))}
    </div>
  )
}

interface WhyProps {
  decision: ReviewDecision
  /**
   * Gets only the fields that changed; Case merges them into the decision.
   */
  onChange: (part: Partial<ReviewDecision>) => void
}

/**
 * Case gives this form the item's code as its key, so moving to another scan mounts a new one and
 * nothing held by the old text field is carried over.
 */
function Why({ decision: { decisao, motivo, categoria }, onChange }: WhyProps) {
  const { t } = useI18n()
  // Blanks alone are no reason. Only 'excluir' demands one; for another verdict the field may stay
  // empty without an error.
  const isMissing = decisao === 'excluir' && !motivo.trim()
  // maxLength restrains what a person types or pastes, but not a value set by script. The slice
  // applies the same limit to whatever reaches the decision.
  return (
    <div className="why">
      <Field
        label={t('qc_coorte.fila.motivo.rotulo')}
        error={isMissing && t('qc_coorte.fila.motivo.obrigatorio')}
      >
        <textarea
          className="input"
          rows={3}
          maxLength={MAX_EXCLUSION_REASON}
          placeholder={t('qc_coorte.fila.motivo.exemplo')}
          value={motivo}
          onChange={({ target }) => onChange({ motivo: target.value.slice(0, MAX_EXCLUSION_REASON) })}
        />
      </Field>
      <Field label={t('qc_coorte.fila.categoria.rotulo')}>
        <Select
          value={categoria}
          options={CATEGORIAS.map((name) => [name, t(`coorte.categoria.${name}`)] as const)}
          onChange={(categoria) => onChange({ categoria })}
        />
      </Field>
    </div>
  )
}
