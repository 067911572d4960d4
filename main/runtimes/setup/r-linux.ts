import { findOnPath, t } from '../../app'
import { rodarComando } from './installer'
import { failureOf, forOthers } from './outcome'
import { definir, type StepNews } from './state'

interface LinuxPackageManager {
  id: string
  /** What installs R. */
  args: string[]
}

const MANAGERS: LinuxPackageManager[] = [
  { id: 'apt-get', args: ['install', '-y', 'r-base'] },
  { id: 'dnf', args: ['install', '-y', 'R'] },
  { id: 'yum', args: ['install', '-y', 'R'] },
  { id: 'zypper', args: ['--non-interactive', 'install', 'R-base'] },
  { id: 'pacman', args: ['-S', '--noconfirm', 'r'] },
]

/** What they say is read, and apt says it in the system's language. pkexec hands these two on. */
const ENVIRONMENT = { DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C.UTF-8', LANGUAGE: '' }

/**
 * Another installation may be under way: the updates of a new machine, or the one that an application closed since has
 * begun.
 */
const APT_WAITS = ['-o', 'DPkg::Lock::Timeout=600']

const OUTDATED_LIST =
  /Unable to locate package|has no installation candidate|404\s+Not Found|is not available, but is referred/i

interface Means {
  manager: LinuxPackageManager
  /** The absolute paths of both. */
  path: string
  pkexec: string
}

export function linuxPlan(): StepNews {
  const means = findMeans()
  if ('pkexec' in means) return { state: 'pendente', detalhe: t('preparo.r_plano_linux') }
  const { sentence, ...byHand } = means
  return { state: 'pendente', automatica: false, detalhe: sentence, ...byHand }
}

export async function instalarRNoLinux(signal: AbortSignal): Promise<StepNews | null> {
  const means = findMeans()
  if (!('pkexec' in means)) {
    const { sentence, ...byHand } = means
    return { state: 'erro', progresso: 0, automatica: false, erro: sentence, ...byHand }
  }
  const { manager, path, pkexec } = means
  const isApt = manager.id === 'apt-get'
  const tell = (progresso: number, detalhe: string) =>
    definir('r', { state: 'instalando', progresso, detalhe })
  const run = (progresso: number, args: string[]) => {
    const command = { exe: pkexec, args: [path, ...(isApt ? APT_WAITS : []), ...args], env: ENVIRONMENT }
    return rodarComando(command, signal, () => tell(progresso, t('preparo.r_sistema_termina')))
  }

  tell(20, t('preparo.r_linux_instalando'))
  let result = await run(20, manager.args)
  if (isApt && result.code > 0 && OUTDATED_LIST.test(result.output)) {
    signal.throwIfAborted()
    tell(30, t('preparo.r_linux_atualizando_indice'))
    await run(30, ['update'])
    signal.throwIfAborted()
    tell(40, t('preparo.r_linux_instalando'))
    result = await run(40, manager.args)
  }
  if (result.code === 0) return null
  signal.throwIfAborted()
  return failureOf(result, manualCommand(manager))
}

function findMeans(): Means | { sentence: string; byHand?: string } {
  for (const manager of MANAGERS) {
    const path = findOnPath(manager.id)
    if (!path) continue
    const pkexec = findOnPath('pkexec')
    if (pkexec) return { manager, path, pkexec }
    return { sentence: forOthers(t('preparo.r_linux_sem_pkexec')), byHand: manualCommand(manager) }
  }
  return { sentence: `${t('preparo.r_linux_sem_gerenciador')} ${t('preparo.r_ja_instalado')}` }
}

function manualCommand({ id, args }: LinuxPackageManager): string {
  return ['sudo', id, ...args].join(' ')
}
