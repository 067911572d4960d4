/*
 * Finds the component table of a run and puts the review panel for it into a section that can be
 * folded. Without a table it says that the run is still going, or offers to run it again. A
 * request for a second pass comes up from the panel, is started here, and on success leads to the
 * results page of the new run.
 */
import { useState } from 'react'
import type { JobRecord, JobRequest } from '../../shared/jobs'
import {
  isInProgress,
  reloadJobs,
  SUFIXO_TABELA_COMPONENTES,
  tabelaDeComponentesDaExecucao,
  useJobs,
} from '../runs'
import {
  Alert,
  api,
  Button,
  baseName,
  Icon,
  navigate,
  ROUTES,
  tellFailure,
  t as translate,
  unwrap,
  useI18n,
  useOneAtATime,
  useStore,
} from '../shell'
import './ica.css'
import { PainelComponentesICA } from './PainelComponentesICA'
import { nomeDoArquivoDeRevisao } from './record'

export interface SecaoComponentesICAProps {
  job: JobRecord
  /** The model that labelled the components, when the run used one. */
  rotulador: string | null
  /**
   * Used when the table is missing and the run is no longer in progress.
   */
  onReexecutar: () => void
}

/** The components that a run found, for a person to decide on. */
export function SecaoComponentesICA({ job, rotulador, onReexecutar }: SecaoComponentesICAProps) {
  const { t } = useI18n()
  // Folding takes the panel out of the tree. When the section opens again, a new panel asks for
  // the review by the table's path.
  const [open, setOpen] = useState(true)
  const [starting, run] = useOneAtATime()
  const table = tabelaDeComponentesDaExecucao(job)
  if (!table) return <Missing job={job} onReexecutar={onReexecutar} />
  return (
    <section className="ica">
      <div className="section-head">
        <Icon>🧩</Icon>
        <h2>{t('resultados.ica.titulo')}</h2>
        <span className="small dim cut">{t('resultados.ica.subtitulo')}</span>
        <span className="spacer" />
        <Button
          size="sm"
          variant="subtle"
          title={t('resultados.ica.dobra_dica')}
          aria-expanded={open}
          onClick={() => setOpen(!open)}
        >
          {t(open ? 'resultados.ica.recolher' : 'resultados.ica.expandir')}
        </Button>
      </div>
      <p className="small faint cut" title={table}>
        {t('resultados.ica.tabela', { arquivo: baseName(table) })} ·{' '}
        {t('resultados.ica.destino', { arquivo: baseName(nomeDoArquivoDeRevisao(table)) })}
      </p>
      {open && (
        <PainelComponentesICA
          key={table}
          tabela={table}
          job={job}
          rotulador={rotulador}
          starting={starting}
          onSecondPass={(request) => run(() => startSecondPass(request))}
        />
      )}
    </section>
  )
}

/**
 * A run in progress may still write its table, so no action is offered. One that has ended without
 * a table gets a button to run it again.
 */
function Missing({ job, onReexecutar }: Omit<SecaoComponentesICAProps, 'rotulador'>) {
  const { t } = useI18n()
  const sufixo = SUFIXO_TABELA_COMPONENTES
  if (isInProgress(job))
    return (
      <Alert title={t('resultados.ica.falta.titulo')}>
        {t('resultados.ica.falta.executando', { sufixo })}
      </Alert>
    )
  return (
    <Alert
      title={t('resultados.ica.falta.titulo')}
      action={
        <Button size="sm" onClick={onReexecutar}>
          {t('resultados.ica.falta.acao')}
        </Button>
      }
    >
      {t('resultados.ica.falta.texto', { sufixo, cartao: job.scriptTitle })}
    </Alert>
  )
}

async function startSecondPass(request: JobRequest) {
  try {
    const { id } = unwrap(await api.jobs.run(request))
    // The new run becomes the active one first, then the job list is read again, and the page
    // changes last, so that the results page opens on a list that was read after the start.
    useJobs.setState({ activeJobId: id })
    await reloadJobs()
    // Hooks work only inside components, so the store is reached through getState and the texts
    // through the plain translate function.
    useStore.getState().toast({
      kind: 'success',
      title: translate('resultados.ica.segunda.titulo'),
      message: translate('resultados.ica.segunda.mensagem'),
    })
    navigate(ROUTES.results, { job: id })
  } catch (error) {
    // The failure ends here as a message and is not passed on to the caller.
    tellFailure('resultados.ica.segunda.erro', error)
  }
}
