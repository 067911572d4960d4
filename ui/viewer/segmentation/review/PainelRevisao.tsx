import { useEffect, useMemo, useRef } from 'react'
import { useShallow } from 'zustand/react/shallow'
import {
  Alert,
  Button,
  dateTime,
  duration,
  emailPlausivel,
  Field,
  number,
  Switch,
  useI18n,
} from '../../../shell'
import { length } from '../../kit'
import { useView, useViewState } from '../../planes/view'
import { isBusy, refusedSegments, useEditor } from '../state'
import { changeReview, destravarProposta, isLocked, refreshCompanions } from './actions'
import { Decisions } from './Decisions'
import { resumoDaEdicao } from './measures'
import { declaredSpace, isMeasured, outcomeOf, podeGravar } from './outcome'
import { continueReview } from './resume'
import { earlierReview, type Review } from './review'
import { gravarRevisao } from './save'
import { Volumes } from './Volumes'
import { volumeDoVoxelMm3 } from './volume-table'

interface Props {
  review: Review
}

/** Where a person says what becomes of a model's proposal, and signs it. */
export function PainelRevisao({ review }: Props) {
  const view = useView()
  const measured = useEditor(isMeasured)
  const estado = useEditor((state) => state.estado!)
  const { proposta, verdict, contagem } = review
  const outcome = useMemo(
    () => (measured && contagem ? outcomeOf(view, estado, { proposta, verdict }, contagem) : null),
    [view, estado, proposta, verdict, contagem, measured],
  )
  return (
    <>
      <Beginning review={review} />
      <Decisions review={review} outcome={outcome} />
      <WholeMask review={review} />
      <Grid />
      <Volumes review={review} outcome={outcome} />
      <Reviewer review={review} />
      <Save />
    </>
  )
}

function Beginning({ review: { proposta, modelo, isForbidden } }: Props) {
  const view = useView()
  const { t } = useI18n()
  const locked = useEditor(({ estado }) => isLocked(estado!))
  const displayed = useViewState((state) => state.displayed)
  // Meanwhile people may have made a project of the folder.
  useEffect(() => {
    if (displayed && isForbidden) refreshCompanions(view)
  }, [view, displayed, isForbidden])
  const section = useRef<HTMLElement>(null)
  // What the model proposed stands above it.
  useEffect(() => {
    // Unless that holds a warning.
    if (proposta.descartados.length === 0) section.current?.scrollIntoView()
  }, [proposta])
  return (
    <section ref={section}>
      <h3>{t('revisao.titulo')}</h3>
      <p className="small dim">{t('revisao.modelo', { modelo: modelo!.titulo })}</p>
      {!modelo!.pesoSha256 && <p className="small faint">{t('revisao.peso.sem_hash')}</p>}
      {isForbidden && <Alert kind="warning">{t('mascara.gravar.proibida')}</Alert>}
      <Earlier />
      {locked ? (
        <Alert
          kind="warning"
          title={t('revisao.travada.titulo')}
          action={
            <Button size="sm" variant="primary" onClick={() => destravarProposta(view)}>
              {t('revisao.travada.destravar')}
            </Button>
          }
        >
          {t('revisao.travada.texto')}
        </Alert>
      ) : (
        <p className="small faint">{t('revisao.destravada.aviso')}</p>
      )}
    </section>
  )
}

function Earlier() {
  const view = useView()
  const { t } = useI18n()
  const earlier = useEditor(({ revisao }) => revisao && earlierReview(revisao))
  const busy = useEditor(isBusy)
  if (!earlier) return null
  const { revisor, quando, duracaoS } = earlier.registro
  const nome = revisor?.nome ?? t('revisao.anterior.sem_nome')
  return (
    <Alert
      title={t('revisao.anterior.titulo')}
      action={
        <Button size="sm" disabled={busy} onClick={() => continueReview(view, earlier)}>
          {t('revisao.anterior.continuar')}
        </Button>
      }
    >
      {t('revisao.anterior.texto', { nome, quando: dateTime(quando) })}
      {duracaoS ? ` · ${t('revisao.anterior.tempo', { tempo: duration(1000 * duracaoS) })}` : null}
    </Alert>
  )
}

function WholeMask({ review: { contagem } }: Props) {
  const { t, tn } = useI18n()
  const refused = useEditor(useShallow(refusedSegments))
  const summary = useMemo(() => contagem && resumoDaEdicao(contagem, refused), [contagem, refused])
  return (
    <section>
      <h3>{t('revisao.rodape.titulo')}</h3>
      <p className="small dim">
        {summary
          ? [
              t('revisao.rodape.adicionados', { voxels: tn('mascara.voxels', summary.adicionados) }),
              t('revisao.rodape.removidos', { voxels: tn('mascara.voxels', summary.removidos) }),
              t('revisao.rodape.dice', { valor: number(summary.dice, 4) }),
            ].join(' · ')
          : t('estado.carregando')}
      </p>
    </section>
  )
}

/** What the volumes are measured on. */
function Grid() {
  const { t } = useI18n()
  const { dims, pixDims } = useEditor((state) => state.estado!)
  const rotulo = declaredSpace(useView())
  return (
    <section>
      <h3>{t('revisao.espaco.titulo')}</h3>
      <p className="small dim">
        {t('revisao.espaco.detalhe', {
          dims: dims.join('×'),
          pix: pixDims.map((size) => length(size, 2)).join('×'),
          voxel: length(volumeDoVoxelMm3(pixDims), 4),
        })}
        <br />
        {t('revisao.espaco.grade', { espaco: rotulo ?? t('revisao.espaco.nativo') })}
      </p>
    </section>
  )
}

function Reviewer({ review: { revisor, verdict } }: Props) {
  const view = useView()
  const { t } = useI18n()
  const change = (values: Partial<Review['revisor']>) =>
    changeReview(view, ({ revisor }) => ({ revisor: { ...revisor, ...values } }))
  const isAddress = emailPlausivel(revisor.email)
  return (
    <section>
      <h3>{t('revisao.revisor.titulo')}</h3>
      {!revisor.nome.trim() && <Alert kind="warning">{t('revisao.revisor.falta')}</Alert>}
      <Field label={t('revisao.revisor.nome')}>
        <input
          className="input"
          maxLength={200}
          value={revisor.nome}
          onChange={(event) => change({ nome: event.target.value })}
        />
      </Field>
      <Field
        label={t('revisao.revisor.email')}
        error={isAddress ? undefined : t('revisao.revisor.email_invalido')}
      >
        <input
          className="input"
          type="email"
          maxLength={200}
          value={revisor.email}
          onChange={(event) => change({ email: event.target.value })}
        />
      </Field>
      <Switch
        label={t('revisao.revisor.guardar')}
        checked={revisor.guardar}
        onChange={(guardar) => change({ guardar })}
      />
      <p className="small faint">{t('revisao.revisor.origem')}</p>
      <Field label={t('revisao.observacao')}>
        <textarea
          className="input"
          rows={2}
          maxLength={2000}
          value={verdict.observacao}
          onChange={({ target: { value: observacao } }) =>
            changeReview(view, ({ verdict }) => ({ verdict: { ...verdict, observacao } }))
          }
        />
      </Field>
    </section>
  )
}

function Save() {
  const view = useView()
  const { t } = useI18n()
  return (
    <section className="signature">
      <Button
        variant="primary"
        loading={useEditor((state) => state.isSaving)}
        disabled={!useEditor(podeGravar)}
        onClick={() => gravarRevisao(view)}
      >
        {t('revisao.acao.gravar')}
      </Button>
      <p className="small faint">{t('revisao.aviso.uso')}</p>
    </section>
  )
}
