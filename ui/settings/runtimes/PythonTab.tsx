import { type ReactNode, useEffect, useState } from 'react'
import type { AppInfo } from '../../../shared/app'
import { PYTHON_SITE } from '../../../shared/constants'
import type { JobRecord } from '../../../shared/jobs'
import type { PyInfo } from '../../../shared/runtimes'
import { isInProgress, useJobs } from '../../runs'
import {
  Alert,
  api,
  Button,
  errorMessage,
  Loading,
  openSettings,
  type Reading,
  Section,
  Tag,
  t,
  tellFailure,
  useI18n,
  useOneAtATime,
  useStore,
} from '../../shell'
import { ExternalButton } from '../parts'
import { Fact, Known } from './Known'
import { endingOf, OperationDialog } from './OperationDialog'
import { chooseProgram } from './program'
import type { RuntimeTabProps } from './RuntimeTab'

/** The Python that AI models and some analyses calculate with. */
export function PythonTab({ appInfo, onOpenExternal }: Omit<RuntimeTabProps, 'rInfo'>) {
  const { t } = useI18n()
  const [python, setPython, detect] = usePython()
  const [searching, search] = useOneAtATime()
  const [choosing, choose] = useOneAtATime()
  const environment = useEnvironment()
  const info = python.state === 'read' ? python.data : null
  const create = t(info?.managedEnvReady ? 'config.python.acao.reparar' : 'config.python.acao.criar')

  return (
    <>
      <Section icon="🐍" title="Python" aside={info && <Availability available={info.available} />}>
        <p className="dim">
          {t('config.python.descricao_antes')} <span className="mono">reticulate</span>{' '}
          {t('config.python.descricao_depois')}
        </p>
        {python.state === 'reading' && <Loading text={t('config.python.procurando')} />}
        {python.state === 'failed' && (
          <Alert kind="error" title={t('config.python.consulta_erro')} onRetry={() => detect(true)}>
            {python.reason}
          </Alert>
        )}
        {info && <Found info={info} />}
        <div className="actions">
          <Button
            variant="primary"
            loading={environment.creating}
            title={t('config.python.acao.criar_dica')}
            onClick={environment.create}
          >
            {create}
          </Button>
          <Button loading={searching} onClick={() => search(async () => tellFound(await detect(true)))}>
            {t('config.python.acao.procurar')}
          </Button>
          <Button
            variant="ghost"
            loading={choosing}
            title={t('config.python.acao.indicar_dica')}
            onClick={() => choose(() => chooseInterpreter(appInfo, setPython))}
          >
            {t(info?.available ? 'config.python.acao.indicar_outro' : 'config.python.acao.indicar')}
          </Button>
          <ExternalButton
            label={t('config.python.acao.baixar')}
            address={`${PYTHON_SITE}/downloads/`}
            onOpenExternal={onOpenExternal}
          />
        </div>
        {info && <Advice info={info} create={create} />}
      </Section>
      <Libraries />
      {environment.dialog}
    </>
  )
}

/** The Python in use: as this screen last asked for it, or as the back end has told since. */
function usePython() {
  const [python, setPython] = useState<Reading<PyInfo>>({ state: 'reading' })
  async function detect(force: boolean): Promise<PyInfo | null> {
    try {
      const data = await api.py.detect(force)
      setPython({ state: 'read', data })
      return data
    } catch (error) {
      setPython({ state: 'failed', reason: errorMessage(error) })
      return null
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the screen opens
  useEffect(() => {
    detect(false)
    return api.py.onStatusChanged((data) => setPython({ state: 'read', data }))
  }, [])
  return [python, (data: PyInfo) => setPython({ state: 'read', data }), detect] as const
}

function tellFound(info: PyInfo | null) {
  const { toast } = useStore.getState()
  if (info?.available)
    toast({
      kind: 'success',
      title: t('config.python.toast.encontrado'),
      message: t('config.python.toast.encontrado_msg', {
        versao: info.version ?? '',
        caminho: info.pythonPath ?? '',
      }),
    })
  else
    toast({
      kind: 'warning',
      title: t('config.python.toast.nao_encontrado'),
      message: t('config.python.toast.nao_encontrado_msg'),
    })
}

async function chooseInterpreter(appInfo: AppInfo | null, onChosen: (info: PyInfo) => void) {
  try {
    const caminho = await chooseProgram('python.exe', appInfo)
    if (!caminho) return
    const chosen = await api.py.setPath(caminho)
    if (chosen.available) {
      onChosen(chosen)
      useStore.getState().toast({
        kind: 'success',
        title: t('config.python.toast.interpretador_definido'),
        message: t('config.python.toast.interpretador_definido_msg', {
          versao: chosen.version ?? '',
          caminho,
        }),
      })
    } else
      tellFailure(
        'config.python.toast.interpretador_invalido',
        chosen.error || t('config.python.toast.interpretador_invalido_msg'),
      )
  } catch (error) {
    tellFailure('config.python.toast.interpretador_erro', error)
  }
}

const ENDINGS = {
  succeeded: ['success', 'config.python.toast.ambiente_pronto'],
  failed: ['error', 'config.python.toast.ambiente_falhou'],
  canceled: ['warning', 'config.python.toast.ambiente_interrompido'],
} as const

/** Creates the environment or repairs it, with what it prints in a dialog. */
function useEnvironment(): { creating: boolean; create: () => void; dialog: ReactNode } {
  const { t } = useI18n()
  const [starting, start] = useOneAtATime()
  const [open, setOpen] = useState(false)
  const [jobId, setJobId] = useState<string | null>(null)
  const [refusal, setRefusal] = useState<string | null>(null)
  const running = useJobs(({ jobs }) => jobs.some((job) => job.id === jobId && isInProgress(job)))

  const create = () =>
    start(async () => {
      setJobId(null)
      setRefusal(null)
      setOpen(true)
      const answer = await api.py.setupEnv()
      if (answer.ok) setJobId(answer.data.jobId)
      else setRefusal(answer.error)
    })

  const tellEnd = (jobs: JobRecord[]) => {
    const [kind, title] = ENDINGS[endingOf(jobs)]
    useStore.getState().toast({ kind, title: t(title), message: t(`${title}_msg`) })
  }

  const dialog = open && (
    <OperationDialog
      title={t('config.python.console.titulo')}
      description={t('config.python.console.descricao')}
      stopHint={t('config.python.console.interromper_dica')}
      runs={jobId ? [{ id: jobId }] : []}
      refusal={refusal}
      onEnd={tellEnd}
      onClose={() => setOpen(false)}
    />
  )
  return { creating: starting || running, create, dialog }
}

function Availability({ available }: { available: boolean }) {
  const { t } = useI18n()
  return (
    <Tag variant={available ? 'ok' : 'warn'}>
      {t(available ? 'config.python.tag.disponivel' : 'config.python.tag.nao_encontrado')}
    </Tag>
  )
}

const SOURCES = ['gerenciado', 'path', 'framework', 'homebrew', 'manual', 'none'] as const

function Found({ info }: { info: PyInfo }) {
  const { t } = useI18n()
  const source = SOURCES.find((known) => known === info.source)
  const environment = info.managedEnvPath
    ? t('config.python.ambiente.caminho', {
        caminho: info.managedEnvPath,
        estado: t(
          info.managedEnvReady ? 'config.python.ambiente.pronto' : 'config.python.ambiente.incompleto',
        ),
      })
    : t('config.python.ambiente.ausente')
  return (
    <>
      <Known>
        <Fact label={t('config.python.campo.versao')} value={info.version} />
        <Fact
          label={t('config.python.campo.interpretador')}
          value={info.pythonPath}
          mono
          show={t('config.python.mostrar_interpretador')}
        />
        <Fact
          label={t('config.python.campo.origem')}
          value={source ? t(`config.python.origem.${source}`) : info.source}
        />
        <Fact
          label={t('config.python.campo.ambiente')}
          value={environment}
          mono={info.managedEnvPath !== null}
        />
        <Fact
          label="reticulate"
          value={t(
            info.reticulateReady ? 'config.python.reticulate.pronto' : 'config.python.reticulate.ausente',
          )}
        />
      </Known>
      {info.available && info.error && <Alert kind="warning">{info.error}</Alert>}
    </>
  )
}

/** What to do about what is missing. */
function Advice({ info, create }: { info: PyInfo; create: string }) {
  const { t } = useI18n()
  if (!info.available)
    return (
      <Alert kind="warning" title={t('config.python.sem_python.titulo')}>
        {info.error && <p>{info.error}</p>}
        <p>
          {t('config.python.sem_python.texto_antes')} <strong>{create}</strong>
          {t('config.python.sem_python.texto_depois')}
        </p>
      </Alert>
    )
  if (info.reticulateReady) return null
  return (
    <Alert
      title={t('config.python.sem_reticulate.titulo')}
      action={
        <Button size="sm" onClick={() => openSettings('pacotes')}>
          {t('config.python.sem_reticulate.acao')}
        </Button>
      }
    >
      {t('config.python.sem_reticulate.texto')}
    </Alert>
  )
}

const PYTHON_LIBS = [
  ['nibabel', 'config.python.lib.nibabel'],
  ['MNE', 'config.python.lib.mne'],
  ['pydicom', 'config.python.lib.pydicom'],
  ['scikit-image', 'config.python.lib.scikit_image'],
] as const

function Libraries() {
  const { t } = useI18n()
  return (
    <Section icon="📦" title={t('config.python.ambiente_traz.titulo')}>
      <p className="dim">{t('config.python.ambiente_traz.descricao')}</p>
      <div className="table">
        <table>
          <thead>
            <tr>
              <th>{t('config.coluna.biblioteca')}</th>
              <th className="rest">{t('config.coluna.para_que_serve')}</th>
            </tr>
          </thead>
          <tbody>
            {PYTHON_LIBS.map(([name, use]) => (
              <tr key={name}>
                <td className="mono">{name}</td>
                <td className="rest">{t(use)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <p className="small faint">{t('config.python.ambiente_traz.nota')}</p>
    </Section>
  )
}
