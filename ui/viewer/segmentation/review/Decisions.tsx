import type { CSSProperties } from 'react'
import { DECISOES } from '../../../../shared/rigor'
import { Button, Group, IconButton, number, Tag, useI18n } from '../../../shell'
import { Choice, length } from '../../kit'
import { useView } from '../../planes/view'
import { isBusy, useEditor } from '../state'
import { changeReview, decide, emptySegment, isLocked, restoreSegment } from './actions'
import { houveEdicao, type SegmentEdit } from './measures'
import { isLive, type Outcome } from './outcome'
import type { Review } from './review'
import { volumeDoVoxelMm3 } from './volume-table'

interface Props {
  review: Review
  /** null while the segments aren't measured. */
  outcome: Outcome | null
}

/** What changed in each segment, and what becomes of it. */
export function Decisions({ review, outcome }: Props) {
  const { t } = useI18n()
  const count = useEditor(({ estado }) => estado!.segmentos.length)
  return (
    <section className={outcome ? 'decisions' : undefined}>
      <h3>{t('revisao.segmentos.titulo')}</h3>
      {count === 0 && <p className="small dim">{t('revisao.segmentos.vazio')}</p>}
      {outcome ? (
        <ul>
          {outcome.edicoes.map((edit) => (
            <Decision key={edit.id} edit={edit} review={review} outcome={outcome} />
          ))}
        </ul>
      ) : (
        <NotMeasured review={review} />
      )}
    </section>
  )
}

function NotMeasured({ review: { contagem } }: Pick<Props, 'review'>) {
  const view = useView()
  const { t } = useI18n()
  const live = useEditor(({ estado }) => isLive(estado!))
  const count = useEditor(({ estado }) => estado!.segmentos.length)
  const version = useEditor((state) => state.version)
  const measuring = useEditor((state) => state.statsSujas)
  if (live) return <p className="small dim">{t('estado.carregando')}</p>
  return (
    <>
      <p className="small dim">
        {t('revisao.rodape.nao_medido')} {t('revisao.rodape.muitos_segmentos', { n: number(count) })}
      </p>
      <div>
        <Button
          size="sm"
          loading={measuring || !contagem}
          onClick={() => changeReview(view, () => ({ requestedMeasure: version }))}
        >
          {t('revisao.rodape.medir')}
        </Button>
      </div>
    </>
  )
}

interface DecisionProps {
  review: Review
  edit: SegmentEdit
  outcome: Outcome
}

function Decision({ edit, review: { proposta }, outcome: { espaco, decisoes } }: DecisionProps) {
  const view = useView()
  const { t, tn } = useI18n()
  const { id, nome, atualVoxels } = edit
  const segment = useEditor(({ estado }) => estado!.segmentos.find((one) => one.id === id))
  const locked = useEditor(({ estado }) => isLocked(estado!))
  const busy = useEditor(isBusy)
  // Until a contour is applied or discarded, the labels that it was computed for stay.
  const drawing = useEditor((state) => state.ferramenta === 'contorno')
  const proposed = proposta.segmentos.some((one) => one.id === id)
  const name = nome || String(id)
  // A deleted one comes back by undoing that.
  const resting = busy || !segment || segment.bloqueado
  const hint = segment?.bloqueado && t('segmentacao.segmento.travado_dica')
  const parts = [
    t('revisao.segmento.adicionados', { n: number(edit.adicionados) }),
    t('revisao.segmento.removidos', { n: number(edit.removidos) }),
    edit.dice === null
      ? t('revisao.segmento.dice_sem_proposta')
      : t('revisao.segmento.dice', { valor: number(edit.dice, 3) }),
    t('revisao.segmento.volume', {
      voxels: tn('mascara.voxels', atualVoxels),
      ml: length((atualVoxels * volumeDoVoxelMm3(espaco.pixDims)) / 1000, 2),
    }),
  ]
  return (
    <li className="decision" style={{ '--colour': segment?.cor } as CSSProperties}>
      <i className="dot" />
      <b title={name}>{name}</b>
      {!proposed && <Tag variant="warn">{t('revisao.segmento.novo')}</Tag>}
      <span className="acts">
        <Group label={t('revisao.decisao.aria', { nome: name })}>
          {DECISOES.map((decisao) => {
            const blocked = decisao === 'aceito' && houveEdicao(edit)
            return (
              <Choice
                key={decisao}
                chosen={decisoes.get(id) === decisao}
                disabled={locked || blocked || !segment}
                title={t(blocked ? 'revisao.decisao.aceito.bloqueado' : `revisao.decisao.${decisao}.ajuda`)}
                onClick={() => decide(view, id, decisao)}
              >
                {t(`revisao.decisao.${decisao}`)}
              </Choice>
            )
          })}
        </Group>
        {!locked && !drawing && (
          <>
            <IconButton
              size="sm"
              aria-label={t('revisao.acao.restaurar')}
              title={hint || t('revisao.acao.restaurar.ajuda')}
              disabled={resting}
              onClick={() => restoreSegment(view, id)}
            >
              ⟲
            </IconButton>
            <IconButton
              size="sm"
              aria-label={t('revisao.acao.limpar')}
              title={hint || t('revisao.acao.limpar.ajuda')}
              disabled={resting || atualVoxels === 0}
              onClick={() => emptySegment(view, id)}
            >
              ⌫
            </IconButton>
          </>
        )}
      </span>
      <p className="small dim">{parts.join(' · ')}</p>
    </li>
  )
}
