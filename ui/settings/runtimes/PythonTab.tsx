/*
 * Shows which Python is in use and what it lacks, and offers to create its environment, search
 * again or point to another interpreter. One reading, held by usePython, feeds the screen: it
 * starts as pending and is then replaced by a detection, by a status pushed from the back end, or
 * by an interpreter picked by hand. The availability tag, the facts and the advice are drawn from
 * a reading that succeeded; a failed one brings an alert with a retry instead. The table of
 * libraries below depends on none of this.
 */
import { useEffect, useState } from 'react'
import { PYTHON_SITE } from '../../../shared/constants'
import type { PyInfo } from '../../../shared/runtimes'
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
  useI18n,
  useOneAtATime,
} from '../../shell'
import { ExternalButton } from '../parts'
import { Fact, Known } from './Known'
import { PrepareButton } from './PrepareButton'
import { chooseProgram, type Program, tellFound } from './program'
import type { RuntimeTabProps } from './RuntimeTab'
import { useEnvironment } from './useEnvironment'

/** The Python that AI models and some analyses calculate with. */
export function PythonTab({ appInfo, onOpenExternal }: Omit<RuntimeTabProps, 'rInfo'>) {
  const { t } = useI18n()
  const { python, detect, adopt } = usePython()
  // Searching and choosing have a guard each, so one button can show that it is busy without the
  // other doing so.
  const [searching, search] = useOneAtATime()
  const [choosing, choose] = useOneAtATime()
  // The hook is handed an unforced detection, its way to refresh the reading held on this screen.
  const environment = useEnvironment(() => detect(false))
  // Null both before the first answer and after a failure, so null must not be taken to mean that
  // Python is absent.
  const info = python.state === 'read' ? python.data : null
  // The same text goes on the button and into the advice, so the advice names the button exactly
  // as it reads. Until a reading says that the environment is ready, the wording is the one for
  // creating it.
  const create = t(info?.managedEnvReady ? 'config.python.acao.reparar' : 'config.python.acao.criar')

  async function searchAgain() {
    const found = await detect(true)
    // A failed detection answers null; the alert on the screen already tells of it, so no further
    // message is given.
    if (found) tellFound('python', programOf(found))
  }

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
          <PrepareButton />
          <Button loading={searching} onClick={() => search(searchAgain)}>
            {t('config.python.acao.procurar')}
          </Button>
          <Button
            variant="ghost"
            loading={choosing}
            title={t('config.python.acao.indicar_dica')}
            onClick={() => choose(() => chooseProgram('python', appInfo, adopt))}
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
  // Stores the outcome and also returns it, since a caller's own copy of the state is still the
  // earlier one after the wait. An error becomes the failed state and a null answer, not a
  // rejection. The pending state isn't set again, so an earlier reading stays on screen during a
  // repeated search.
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
    // What the subscription returns serves as the effect's cleanup. A pushed status replaces
    // whatever is held, a failed reading included.
    return api.py.onStatusChanged((data) => setPython({ state: 'read', data }))
  }, [])

  async function adopt(path: string): Promise<Program> {
    const chosen = await api.py.setPath(path)
    // A choice counts as second when a managed environment is ready and the answer comes from
    // another source. With managedEnvReady true and source 'manual', a forced detection decides
    // what the screen shows. With managedEnvReady false, the chosen interpreter is shown directly
    // if it is available; otherwise the earlier reading stays.
    const isSecond = chosen.managedEnvReady && chosen.source !== 'gerenciado'
    if (isSecond) await detect(true)
    else if (chosen.available) setPython({ state: 'read', data: chosen })
    // Describes the interpreter that was picked, even where the detection has put another one on
    // the screen.
    return { ...programOf(chosen), isSecond }
  }
  return { python, detect, adopt }
}

function programOf(info: PyInfo): Program {
  return { ...info, path: info.pythonPath }
}

function Availability({ available }: { available: boolean }) {
  const { t } = useI18n()
  return (
    <Tag variant={available ? 'ok' : 'warn'}>
      {t(available ? 'config.python.tag.disponivel' : 'config.python.tag.nao_encontrado')}
    </Tag>
  )
}

/**
 * The literal types let the translation key built from a source be checked against the known keys.
 */
const SOURCES = ['gerenciado', 'path', 'framework', 'homebrew', 'manual', 'none'] as const

function Found({ info }: { info: PyInfo }) {
  const { t } = useI18n()
  // A source outside the list gives undefined, and its raw name is then shown instead of a key
  // without a translation.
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
  // Absence comes first, since the state of reticulate matters only once there is a Python. The
  // error is told here when Python is unavailable and by Found when it is available, so it doesn't
  // appear twice.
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
