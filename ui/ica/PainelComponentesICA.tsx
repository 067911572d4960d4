/*
 * Shows the review of one component table, from reading it to the votes, their saving and the
 * lists that follow from them. The review lives in a store outside React, found by the table's
 * path; the panel subscribes to it and sends votes back through reviewing. On a change the votes
 * are laid over the table's rows again. The summary, the list to vote on, the parameter lists and
 * the closing table are drawn from that one array, so they agree, and the export and the second
 * pass start from it too.
 */
import { useState } from 'react'
import { useStore as useZustand } from 'zustand'
import { withoutEnding } from '../../shared/files'
import type { JobRecord, JobRequest } from '../../shared/jobs'
import {
  Alert,
  baseName,
  DataTable,
  dateTime,
  errorMessage,
  Loading,
  number,
  Tag,
  useI18n,
  writeWhereChosen,
} from '../shell'
import { Components } from './Components'
import {
  aplicarDecisoes,
  type IcaDecision,
  listasDeParametros,
  resumoDaRevisao,
  revisaoParaTsv,
  varianciaDosRemovidos,
} from './decisions'
import { labelName } from './labels'
import { type OpenReview, type Reviewing, reviewingOf } from './review'
import { pedidoDeSegundaPassada, solucaoIcaDaExecucao } from './run'
import { SignalHistory } from './SignalHistory'
import { ErroDeTabela } from './table'

interface ReviewProps {
  tabela: string
  job: JobRecord
  /**
   * Handed over with each vote, beside the scriptId of the job.
   */
  rotulador: string | null
  /** A second pass is being started. */
  starting: boolean
  /**
   * Gets the finished request; starting the run is left to the caller.
   */
  onSecondPass: (request: JobRequest) => void
}

/** The review of one table of components. A new one is made for each table. */
export function PainelComponentesICA(props: ReviewProps) {
  const { t } = useI18n()
  // The initializer runs once for a mounted panel, so a new path in the props alone would go on
  // showing the old review. The caller sets the path as the key, which mounts a new panel instead.
  const [reviewing] = useState(() => reviewingOf(props.tabela))
  const review = useZustand(reviewing.store)
  if (review.state === 'reading') return <Loading text={t('ica.estado.lendo')} />
  if (review.state === 'failed') {
    // file tells which read failed, that of the table or that of the saved review. An ErroDeTabela
    // brings a message key and its values to be translated; another reason is shown as it is.
    const { reason, file } = review
    return (
      <Alert
        kind="error"
        title={t(file === 'tabela' ? 'ica.erro.titulo' : 'ica.erro.revisao')}
        onRetry={reviewing.read}
      >
        {reason instanceof ErroDeTabela ? t(reason.chave, reason.valores) : reason}
      </Alert>
    )
  }
  return <Panel {...props} reviewing={reviewing} review={review} />
}

/**
 * review is narrowed to the open state here, so the panel needs no case for reading or failing.
 */
interface PanelProps extends ReviewProps {
  reviewing: Reviewing
  review: OpenReview
}

function Panel({ tabela, job, rotulador, starting, onSecondPass, reviewing, review }: PanelProps) {
  const { t } = useI18n()
  const { table, votes, refusal, error } = review
  // One decision for each row, in the order of the rows. Components relies on this when it looks
  // decisions up by number without checking for a miss.
  const decisions = aplicarDecisoes(table.linhas, votes)
  // The first input file is what a second pass would work on. A job without one passes null below,
  // so no second pass is offered.
  const [input] = job.inputFiles
  return (
    <>
      <p className="small dim">
        <b>{t('ica.sugestao.titulo')}</b> {t('ica.sugestao.texto')}
      </p>
      <SignalHistory job={job} rows={table.linhas.length} />
      <Summary review={review} decisions={decisions} />
      {refusal && (
        <Alert kind="warning" title={t('ica.revisao.recusada_titulo')}>
          {t(`ica.revisao.recusada.${refusal}`)}
        </Alert>
      )}
      {table.avisos.map((warning) => (
        <Alert key={warning} kind="warning" title={t('ica.aviso.titulo')}>
          {t(warning)}
        </Alert>
      ))}
      <Components
        table={table}
        decisions={decisions}
        artifacts={job.artifacts}
        starting={starting}
        onVote={(componente, vote) => reviewing.vote(componente, vote, { cartao: job.scriptId, rotulador })}
        onExport={async () => reviewing.tellExport(await exportDecisions(tabela, decisions))}
        onSecondPass={
          input
            ? () => onSecondPass(pedidoDeSegundaPassada(input, solucaoIcaDaExecucao(job), decisions, job))
            : null
        }
      />
      {error !== null && (
        <div className="unsaved">
          <Alert kind="error" title={t('ica.gravacao.falhou')}>
            {error}
          </Alert>
        </div>
      )}
      <div className="after">
        <Lists decisions={decisions} />
        <DecisionTable decisions={decisions} />
      </div>
    </>
  )
}

/**
 * Removed and kept add up to the number of rows, while the votes of people are counted across
 * both. One component removed by suggestion and two kept by default give 1, 2 and 0, and the
 * warning tag appears with 1.
 */
function Summary({ review, decisions }: { review: OpenReview; decisions: IcaDecision[] }) {
  const { t, tn } = useI18n()
  const { removidos, mantidos, decididosPorPessoa, removidosHerdados } = resumoDaRevisao(decisions)
  // Null when a removed component has no measured share; the text then says so rather than give a
  // sum that is too low.
  const variance = varianciaDosRemovidos(decisions)
  const { saving, savedAt } = review
  // Until there is a time of saving, the text says that nothing is saved yet. While a save is
  // running, its own text replaces either one.
  const saved = savedAt ? t('ica.gravacao.em', { quando: dateTime(savedAt) }) : t('ica.gravacao.ainda_nao')
  return (
    <div className="sum">
      <Tag variant="err">{tn('ica.resumo.removidos', removidos)}</Tag>
      <Tag variant="ok">{tn('ica.resumo.mantidos', mantidos)}</Tag>
      <Tag>{tn('ica.resumo.decididos', decididosPorPessoa)}</Tag>
      {removidosHerdados > 0 && (
        <Tag variant="warn" title={t('ica.resumo.herdados_ajuda')}>
          {tn('ica.resumo.herdados', removidosHerdados)}
        </Tag>
      )}
      <span className="small dim" role="status">
        {variance === null
          ? t('ica.variancia.sem_medida')
          : t('ica.variancia.medida', { pct: number(variance, 2) })}{' '}
        · {saving ? t('ica.gravacao.gravando') : saved}
      </span>
    </div>
  )
}

function Lists({ decisions }: { decisions: IcaDecision[] }) {
  const { t } = useI18n()
  // Both are ready-made texts such as '1, 3'. An empty one is replaced by the word for none.
  const { recusados, mantidos } = listasDeParametros(decisions)
  const none = t('ica.listas.nenhum')
  return (
    <div className="lists">
      <div className="section-head">
        <h3>{t('ica.listas.titulo')}</h3>
      </div>
      <p className="small dim">{t('ica.listas.texto')}</p>
      <p>{t('ica.listas.recusados', { lista: recusados || none })}</p>
      <p>{t('ica.listas.mantidos', { lista: mantidos || none })}</p>
      <p className="small dim">
        <b>{t('ica.lote.titulo')}</b> {t('ica.lote.texto')}
      </p>
    </div>
  )
}

const threeDecimals = (value: number) => number(value, 3)
/**
 * One writer for each column, in the order of the columns in DecisionTable; a column added or
 * moved there needs the same change here.
 */
const WRITERS = [String, String, threeDecimals, threeDecimals, String, String]

function DecisionTable({ decisions }: { decisions: IcaDecision[] }) {
  const { t } = useI18n()
  // Scores and margins are NaN where the table had no readable value. Such a cell gets an empty
  // text in place of the number.
  const finite = (value: number) => (Number.isFinite(value) ? value : '')
  return (
    <div>
      <div className="section-head">
        <h3>{t('ica.tabela.titulo')}</h3>
      </div>
      <DataTable
        columns={[
          t('ica.coluna.componente'),
          t('ica.coluna.rotulo'),
          t('ica.coluna.escore'),
          t('ica.coluna.margem'),
          t('ica.coluna.decisao'),
          t('ica.coluna.autoria'),
        ]}
        rows={decisions.map(({ componente, rotuloSugerido, escoreDoRotulo, margem, final, origem }) => [
          componente,
          labelName(t, rotuloSugerido),
          finite(escoreDoRotulo),
          finite(margem),
          t(`ica.decisao.${final}`),
          t(`ica.origem.${origem}`),
        ])}
        writers={WRITERS}
        maxHeight={420}
      />
    </div>
  )
}

/** Answers what went wrong, if anything did. */
async function exportDecisions(table: string, decisions: IcaDecision[]): Promise<string | null> {
  // A failure comes back as text instead of being thrown, because the caller passes the result
  // straight on to tellExport, where null stands for no error.
  try {
    // The name is that of the table with another ending, and the content is handed over as a
    // function rather than as finished text.
    await writeWhereChosen(`${withoutEnding(baseName(table))}-revisao.tsv`, () => revisaoParaTsv(decisions))
    return null
  } catch (error) {
    return errorMessage(error)
  }
}
