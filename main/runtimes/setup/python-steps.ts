import type { PyInfo } from '../../../shared/runtimes'
import { Refusal, t } from '../../app'
import { pythonVersions } from '../packages'
import {
  detectPython,
  findPython,
  installPython,
  managedEnvDir,
  managedPythonPath,
  PY_PACKAGES,
  setupManagedEnv,
} from '../python'
import { acompanharJob } from './follow-job'
import { listar } from './r-packages-step'
import { definir, type StepNews, type StepWork } from './state'

export const pythonStep: StepWork = {
  looking: 'preparo.python_conferindo',

  async check(): Promise<StepNews> {
    const info = await findPython()
    if (info.managedEnvReady) return ready(info)
    if (info.available) return { state: 'pendente', detalhe: t('preparo.python_ausente') }
    // The person then gets the page to download one from.
    return { state: 'pendente', automatica: false, detalhe: info.error }
  },

  async install(signal): Promise<StepNews> {
    // Whether R reaches it takes minutes to learn, and isn't asked here.
    void detectPython(true)
    const before = await findPython()
    if (before.managedEnvReady) return ready(before)
    if (!before.available) return { state: 'erro', progresso: 0, automatica: false, erro: before.error }
    signal.throwIfAborted()
    const sentence = t('preparo.python_criando_ambiente', { pasta: managedEnvDir() })
    definir('python', { state: 'instalando', progresso: 8, detalhe: sentence })
    await acompanharJob('python', await setupManagedEnv(), sentence, [10, 92], signal)
    // The end of the job has begun a new search.
    const after = await findPython()
    if (after.managedEnvReady) return ready(after)
    const values = { pasta: managedEnvDir(), detalhe: after.error ?? '' }
    throw new Refusal('python', t('preparo.python_nao_confirmado', values).trim())
  },
}

export const pythonPackagesStep: StepWork = {
  looking: 'preparo.pacotes_py_conferindo',
  after: { step: 'python', sentence: 'preparo.pacotes_py_dependem_do_ambiente' },

  async check(): Promise<StepNews> {
    const { missing, error } = await missingPackages()
    if (error) return { state: 'pendente', detalhe: error }
    if (!missing.length) return complete()
    const values = { valor1: listar(missing) }
    return { state: 'pendente', detalhe: t('preparo.pacotes_py_faltando', values) }
  },

  async install(signal): Promise<StepNews> {
    const { missing } = await missingPackages()
    if (!missing.length) return complete()
    signal.throwIfAborted()
    const sentence = t('preparo.pacotes_py_instalando', { valor1: listar(missing) })
    definir('pacotes-python', { state: 'instalando', progresso: 8, detalhe: sentence })
    await acompanharJob('pacotes-python', await installPython(missing), sentence, [10, 92], signal)
    const after = await missingPackages()
    // pip has succeeded; a question that wasn't answered doesn't take that back.
    if (after.error || !after.missing.length) return complete()
    throw new Refusal('python', t('preparo.pacotes_py_ainda_faltam', { valor1: listar(after.missing) }))
  },
}

function ready({ version }: PyInfo): StepNews {
  return { state: 'ok', detalhe: t('preparo.python_pronto', { valor1: version ?? 'Python' }) }
}

function complete(): StepNews {
  return { state: 'ok', detalhe: t('preparo.pacotes_py_completos', { total: basicPackages().length }) }
}

function basicPackages(): string[] {
  return PY_PACKAGES.filter(({ optional }) => !optional).map(({ name }) => name)
}

/** All of them when the interpreter didn't answer. */
async function missingPackages(): Promise<{ missing: string[]; error?: string }> {
  const { versions, error } = await pythonVersions(managedPythonPath(), basicPackages())
  return { missing: basicPackages().filter((name) => !versions.has(name)), error }
}
