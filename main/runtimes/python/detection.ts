import { messageOf } from '../../../shared/result'
import { type PyInfo, withoutPython } from '../../../shared/runtimes'
import {
  createStore,
  emit,
  isExecutableFile,
  log,
  normalizeExecutablePath,
  onSettingsChanged,
  perHost,
  realPlace,
  t,
} from '../../app'
import { coletarCandidatos, type PyCandidate } from './candidates'
import { managedEnvDir, managedPythonPath, probeManagedEnv } from './environment'
import {
  atendeVersaoMinima,
  mesmoExecutavel,
  type PyProbe,
  refinarExecutavel,
  sondar,
  versionOf,
} from './interpreter'
import { MINIMUM_VERSION } from './packages'
import { verificarReticulate } from './reticulate'
import { mensagemVersaoAntiga, pythonInstallUrl } from './sentences'

/** The interpreter that a person chose. */
const choice = createStore<{ path: string | null }>('python-path.json', { path: null })

/** An interpreter before R was asked about it, which can take minutes. */
interface Found {
  info: PyInfo
  prefix: string
}

const state = perHost(() => ({
  known: null as PyInfo | null,
  /** The newest search or choice, and the same with what R says. */
  found: null as Promise<Found> | null,
  settled: null as Promise<PyInfo> | null,
  searching: null as Promise<Found> | null,
}))

/** The Python in use; looked for once, and again only when asked to. */
export async function detectPython(force = false): Promise<PyInfo> {
  const { settled, searching } = state()
  return settled && (searching || !force) ? { ...(await settled) } : searchAgain()
}

/** Also when a search is under way, which may have missed what is new. */
export async function searchAgain(): Promise<PyInfo> {
  const now = state()
  const found = search()
  now.searching = found
  void found.then(() => {
    if (now.searching === found) now.searching = null
  })
  return { ...(await adopt(found)) }
}

/** What is known so far, without looking. */
export function getPyInfo(): PyInfo {
  const { known } = state()
  return known ? { ...known } : withoutPython(t('erro.python.nao_verificado'))
}

/** Adopts the interpreter that a person chose, when it is one that we can use. */
export async function setPythonPath(path: string): Promise<PyInfo> {
  const caminho = normalizeExecutablePath(path)
  if (!caminho) return refused(t('erro.python.caminho_ausente'))
  if (!isExecutableFile(caminho)) return refused(t('erro.python.executavel_invalido', { caminho }))
  const probe = await sondar(caminho)
  if (!probe) return refused(t('erro.python.nao_e_interpretador', { caminho }))
  if (!atendeVersaoMinima(probe)) return refused(mensagemVersaoAntiga(probe))
  const chosen = refinarExecutavel(caminho, probe)
  choice.set({ path: chosen })
  log.info('[Python] Interpretador definido manualmente:', chosen)
  const managed = await probeManagedEnv()
  const managedEnvReady = managed !== null && atendeVersaoMinima(managed)
  const isManaged = managedEnvReady && mesmoExecutavel(chosen, managedPythonPath())
  const info = describe(chosen, probe, isManaged ? 'gerenciado' : 'manual', managedEnvReady)
  return { ...(await adopt(Promise.resolve({ info, prefix: probe.prefix }))) }
}

/** The same as soon as it is found: whether reticulate is ready isn't known yet, and can take minutes to tell. */
export async function findPython(): Promise<PyInfo> {
  const now = state()
  if (!now.found) void searchAgain()
  return { ...(await now.found!).info }
}

/**
 * The Python that R gets, whoever runs it: the managed environment or a person's choice, else the one that the
 * application was started with, else what was found. Null when there is none.
 */
export async function pythonForR(): Promise<string | null> {
  const { available, source, pythonPath } = await findPython()
  if (available && (source === 'gerenciado' || source === 'manual')) return pythonPath
  return process.env.TV_PYTHON?.trim() || (available ? pythonPath : null)
}

/** The interpreters to try, with what a person has chosen. */
export function candidates(): PyCandidate[] {
  return coletarCandidatos({ chosen: choice.get().path })
}

/** Why there is none was told in the language used until now. */
onSettingsChanged((next, previous) => {
  const { known, searching } = state()
  if (next.language !== previous.language && (searching || known?.available === false)) void searchAgain()
})

/** Makes the interpreter the one in use, and tells of it when R has been asked. */
function adopt(found: Promise<Found>): Promise<PyInfo> {
  const now = state()
  now.found = found
  const settled: Promise<PyInfo> = complete(found).then((info) => {
    // A choice or a newer search has taken its place meanwhile.
    if (now.settled !== settled) return now.settled!
    const changed = JSON.stringify(info) !== JSON.stringify(now.known)
    now.known = info
    if (changed) emit('pyStatusChanged', { ...info })
    return info
  })
  now.settled = settled
  return settled
}

async function complete(found: Promise<Found>): Promise<PyInfo> {
  const { info, prefix } = await found
  if (!info.available || !info.pythonPath) return info
  return { ...info, reticulateReady: await verificarReticulate(info.pythonPath, prefix) }
}

/** Never rejects. */
async function search(): Promise<Found> {
  try {
    return await firstUsable()
  } catch (error) {
    log.error('[Python] Falha inesperada na detecção:', messageOf(error))
    return { info: refused(t('erro.python.deteccao_falhou')), prefix: '' }
  }
}

async function firstUsable(): Promise<Found> {
  let outdated: PyInfo | null = null
  for (const candidate of candidates()) {
    const { exe, args, source, embarcado } = candidate
    const isManaged = source === 'gerenciado'
    const probe = await (isManaged ? probeManagedEnv() : sondar(exe, args))
    if (!probe) {
      if (embarcado) warnOfBundled(exe, 'não respondeu à sondagem')
      continue
    }
    const executable = refinarExecutavel(exe, probe)
    if (atendeVersaoMinima(probe)) {
      const info = describe(executable, probe, refinarOrigem(source, executable), isManaged)
      log.info('[Python] Encontrado', info.version, executable, info.source)
      return { info, prefix: probe.prefix }
    }
    if (embarcado) warnOfBundled(exe, `é ${versionOf(probe)}, abaixo do piso ${MINIMUM_VERSION.join('.')}`)
    outdated ??= {
      ...refused(mensagemVersaoAntiga(probe)),
      pythonPath: executable,
      version: versionOf(probe),
    }
  }
  if (outdated) return { info: outdated, prefix: '' }
  log.warn('[Python] Nenhum interpretador compatível foi localizado.')
  const values = { versao: MINIMUM_VERSION.join('.'), url: pythonInstallUrl() }
  return { info: refused(t('erro.python.nao_encontrado', values)), prefix: '' }
}

function describe(
  pythonPath: string,
  probe: PyProbe,
  source: PyInfo['source'],
  managedEnvReady: boolean,
): PyInfo {
  return {
    available: true,
    pythonPath,
    version: versionOf(probe),
    managedEnvPath: managedEnvDir(),
    managedEnvReady,
    source,
    reticulateReady: false,
  }
}

function refused(error: string): PyInfo {
  return { ...withoutPython(error), managedEnvPath: managedEnvDir() }
}

function warnOfBundled(exe: string, problem: string): void {
  log.warn(
    `[Python] O Python embarcado no pacote (${exe}) ${problem}. Seguindo para o do sistema, que pode não ser o testado com estes pacotes.`,
  )
}

/** On a Mac, links lead from one kind of installation to the other. */
function refinarOrigem(source: PyInfo['source'], executable: string): PyInfo['source'] {
  if (source !== 'homebrew' && source !== 'framework') return source
  const place = realPlace(executable)?.toLowerCase() ?? ''
  if (place.includes('/python.framework/') && !place.includes('/cellar/')) return 'framework'
  return place.startsWith('/opt/homebrew/') || place.includes('/cellar/') ? 'homebrew' : source
}
