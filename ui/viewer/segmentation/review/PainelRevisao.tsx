import { type CSSProperties, useEffect, useMemo, useRef } from 'react'
import { DECISOES } from '../../../../shared/rigor'
import {
  Alert,
  Button,
  type Cell,
  DataTable,
  dateTime,
  duration,
  emailPlausivel,
  Field,
  IconButton,
  number,
  Switch,
  Tag,
  useI18n,
} from '../../../shell'
import { Choice } from '../../volume/Choice'
import { useView } from '../../volume/view'
import { isBusy, useEditor } from '../state'
import {
  decidir,
  destravarProposta,
  esvaziarSegmento,
  isLocked,
  mudarRevisao,
  restaurarSegmento,
} from './actions'
import { houveEdicao, resumoDaEdicao, type SegmentEdit } from './measures'
import { espacoDeclarado, isLive, isMeasured, type Outcome, outcomeOf, podeGravar } from './outcome'
import { continuarRevisao } from './resume'
import type { Review } from './review'
import { gravarRevisao } from './save'
import { volumeDoVoxelMm3 } from './volume-table'

interface Props {
  review: Review
}

/** Where a person says what becomes of a model's proposal, and signs it. */
export function PainelRevisao({ review }: Props) {
  const view = useView()
  const measured = useEditor(isMeasured)
  const estado = useEditor((state) => state.estado!)
  const { parecer, contem, contagem } = review
  const outcome = useMemo(
    () => (measured && contagem ? outcomeOf(view, estado, { parecer, contem }, contagem) : null),
    [view, estado, parecer, contem, contagem, measured],
  )
  return (
    <>
      <Beginning review={review} />
      <Segments review={review} outcome={outcome} />
      <WholeMask review={review} />
      <Grid />
      <Volumes review={review} outcome={outcome} />
      <Reviewer review={review} />
      <Save />
    </>
  )
}

function Beginning({ review: { proposta, modelo } }: Props) {
  const view = useView()
  const { t } = useI18n()
  const locked = useEditor(({ estado }) => isLocked(estado!))
  const section = useRef<HTMLElement>(null)
  // What the model proposed stands above it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each proposal
  useEffect(() => {
    section.current?.scrollIntoView()
  }, [proposta])
  return (
    <section ref={section}>
      <h3>{t('revisao.titulo')}</h3>
      <p className="small dim">{t('revisao.modelo', { modelo: modelo!.titulo })}</p>
      {!modelo!.pesoSha256 && <p className="small faint">{t('revisao.peso.sem_hash')}</p>}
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
  const earlier = useEditor(({ revisao }) => revisao?.anterior)
  const busy = useEditor(isBusy)
  if (!earlier) return null
  const { revisor, quando, duracaoS } = earlier.registro
  const nome = revisor?.nome ?? t('revisao.anterior.sem_nome')
  return (
    <Alert
      title={t('revisao.anterior.titulo')}
      action={
        <Button size="sm" disabled={busy} onClick={() => continuarRevisao(view, earlier)}>
          {t('revisao.anterior.continuar')}
        </Button>
      }
    >
      {t('revisao.anterior.texto', { nome, quando: dateTime(quando) })}
      {duracaoS ? ` · ${t('revisao.anterior.tempo', { tempo: duration(1000 * duracaoS) })}` : null}
    </Alert>
  )
}

interface OutcomeProps extends Props {
  /** null while the segments aren't measured. */
  outcome: Outcome | null
}

function Segments({ review, outcome }: OutcomeProps) {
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

function NotMeasured({ review: { contagem } }: Props) {
  const view = useView()
  const { t } = useI18n()
  const live = useEditor(({ estado }) => isLive(estado!))
  const count = useEditor(({ estado }) => estado!.segmentos.length)
  const version = useEditor((state) => state.contador)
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
          onClick={() => mudarRevisao(view, () => ({ medidaPedida: version }))}
        >
          {t('revisao.rodape.medir')}
        </Button>
      </div>
    </>
  )
}

interface DecisionProps extends Props {
  edit: SegmentEdit
  outcome: Outcome
}

function Decision({ edit, review: { proposta }, outcome: { espaco, decisoes } }: DecisionProps) {
  const view = useView()
  const { t } = useI18n()
  const { id, nome, atualVoxels } = edit
  const segment = useEditor(({ estado }) => estado!.segmentos.find((one) => one.id === id))
  const locked = useEditor(({ estado }) => isLocked(estado!))
  const busy = useEditor(isBusy)
  // Until a contour is applied or discarded, the labels that it was computed for stay.
  const drawing = useEditor((state) => state.ferramenta === 'contorno')
  const proposed = proposta.segmentos.some((one) => one.id === id)
  const name = nome || String(id)
  const resting = busy || segment?.bloqueado
  const hint = segment?.bloqueado && t('segmentacao.segmento.travado_dica')
  const parts = [
    t('revisao.segmento.adicionados', { n: number(edit.adicionados) }),
    t('revisao.segmento.removidos', { n: number(edit.removidos) }),
    proposed
      ? t('revisao.segmento.dice', { valor: number(edit.dice, 3) })
      : t('revisao.segmento.dice_sem_proposta'),
    t('revisao.segmento.volume', {
      voxels: number(atualVoxels),
      ml: number((atualVoxels * volumeDoVoxelMm3(espaco.pixDims)) / 1000, 2),
    }),
  ]
  return (
    <li className="decision" style={{ '--colour': segment?.cor } as CSSProperties}>
      <i className="dot" />
      <b title={name}>{name}</b>
      {!proposed && <Tag variant="warn">{t('revisao.segmento.novo')}</Tag>}
      <span className="acts">
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need styles against its own */}
        <span className="group" role="group" aria-label={t('revisao.decisao.aria', { nome: name })}>
          {DECISOES.map((decisao) => {
            const blocked = decisao === 'aceito' && houveEdicao(edit)
            return (
              <Choice
                key={decisao}
                chosen={decisoes.get(id) === decisao}
                disabled={locked || blocked}
                title={t(blocked ? 'revisao.decisao.aceito.bloqueado' : `revisao.decisao.${decisao}.ajuda`)}
                onClick={() => decidir(view, id, decisao)}
              >
                {t(`revisao.decisao.${decisao}`)}
              </Choice>
            )
          })}
        </span>
        {!locked && !drawing && (
          <>
            <IconButton
              size="sm"
              aria-label={t('revisao.acao.restaurar')}
              title={hint || t('revisao.acao.restaurar.ajuda')}
              disabled={resting}
              onClick={() => restaurarSegmento(view, id)}
            >
              ⟲
            </IconButton>
            <IconButton
              size="sm"
              aria-label={t('revisao.acao.limpar')}
              title={hint || t('revisao.acao.limpar.ajuda')}
              disabled={resting || atualVoxels === 0}
              onClick={() => esvaziarSegmento(view, id)}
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

function WholeMask({ review: { contagem } }: Props) {
  const { t } = useI18n()
  const summary = useMemo(() => contagem && resumoDaEdicao(contagem), [contagem])
  return (
    <section>
      <h3>{t('revisao.rodape.titulo')}</h3>
      <p className="small dim">
        {summary
          ? [
              t('revisao.rodape.adicionados', { n: number(summary.adicionados) }),
              t('revisao.rodape.removidos', { n: number(summary.removidos) }),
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
  const rotulo = espacoDeclarado(useView())
  return (
    <section>
      <h3>{t('revisao.espaco.titulo')}</h3>
      <p className="small dim">
        {t('revisao.espaco.detalhe', {
          dims: dims.join('×'),
          pix: pixDims.map((size) => number(size, 2)).join('×'),
          voxel: number(volumeDoVoxelMm3(pixDims), 4),
        })}
        <br />
        {t('revisao.espaco.grade', { espaco: rotulo ?? t('revisao.espaco.nativo') })}
      </p>
    </section>
  )
}

function Volumes({ review: { divergencias }, outcome }: OutcomeProps) {
  const { t, tn } = useI18n()
  const rows = outcome?.linhas
  const refused = outcome?.recusados.length ?? 0
  return (
    <section>
      <h3>{t('revisao.tabela.titulo')}</h3>
      {!rows && <p className="small dim">{t('revisao.rodape.nao_medido')}</p>}
      {rows?.length === 0 && <p className="small dim">{t('revisao.tabela.vazia')}</p>}
      {rows && rows.length > 0 && <VolumeTable rows={rows} />}
      {rows?.some(({ sobreposto }) => sobreposto) && (
        <p className="small faint">{t('revisao.tabela.sobrepostos')}</p>
      )}
      {refused > 0 && <p className="small faint">{tn('revisao.tabela.recusados', refused)}</p>}
      {divergencias.length > 0 && (
        <Alert kind="warning" title={t('revisao.divergencia.titulo')}>
          {divergencias.map(({ id, campo, naTela, noArquivo }) => {
            const decimals = campo === 'voxels' ? 0 : 1
            const values = { id, tela: number(naTela, decimals), arquivo: number(noArquivo, decimals) }
            return <p key={`${id} ${campo}`}>{t(`revisao.divergencia.${campo}`, values)}</p>
          })}
        </Alert>
      )}
    </section>
  )
}

function VolumeTable({ rows }: { rows: Outcome['linhas'] }) {
  const { t } = useI18n()
  const cells = rows.map((row): Cell[] => [
    row.nome || row.id,
    t(`revisao.decisao.${row.decisao}`),
    row.voxels,
    row.volumeMm3,
    row.volumeMl,
  ])
  const columns = (['segmento', 'decisao', 'voxels', 'mm3', 'ml'] as const).map((column) =>
    t(`revisao.tabela.coluna.${column}`),
  )
  const write = (decimals: number) => (value: number) => number(value, decimals)
  return (
    <DataTable columns={columns} rows={cells} writers={[write(0), write(0), write(0), write(1), write(3)]} />
  )
}

function Reviewer({ review: { revisor, parecer } }: Props) {
  const view = useView()
  const { t } = useI18n()
  const change = (values: Partial<Review['revisor']>) =>
    mudarRevisao(view, ({ revisor }) => ({ revisor: { ...revisor, ...values } }))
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
          value={parecer.observacao}
          onChange={({ target: { value: observacao } }) =>
            mudarRevisao(view, ({ parecer }) => ({ parecer: { ...parecer, observacao } }))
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
        loading={useEditor((state) => state.salvando)}
        disabled={!useEditor(podeGravar)}
        onClick={() => gravarRevisao(view)}
      >
        {t('revisao.acao.gravar')}
      </Button>
      <p className="small faint">{t('revisao.aviso.uso')}</p>
    </section>
  )
}
