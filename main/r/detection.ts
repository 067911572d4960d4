import { delimiter, isAbsolute, normalize } from 'node:path'
import { CRAN_SITE } from '../../shared/constants'
import { type RInfo, withoutR } from '../../shared/r'
import { messageOf } from '../../shared/result'
import {
  diskReason,
  emit,
  getSettings,
  isExecutableFile,
  log,
  normalizeExecutablePath,
  onSettingsChanged,
  perHost,
  requireAnswers,
  t,
  updateSettings,
} from '../app'
import { rEmbarcadoDoMac, samePath } from './bundled'
import { executablesOf, montarCandidatos, type RCandidate } from './candidates'
import { probeCandidate, type RProbe } from './probe'

const OLDEST_MAJOR = 4
/** For an R that is to be preferred, once another one has answered. */
const PATIENCE_MS = 3000

const state = perHost(() => ({
  known: null as RInfo | null,
  running: null as Promise<RInfo> | null,
}))

/** The R in use; looked for once, and again only when asked to. */
export async function detectR(force = false): Promise<RInfo> {
  const now = state()
  if (now.known && !force) return copy(now.known)
  now.running ??= detect().finally(() => {
    now.running = null
  })
  return copy(await now.running)
}

/** What is known so far, without looking. */
export function getRInfo(): RInfo {
  const { known } = state()
  return known ? copy(known) : withoutR(t('erro.r.nao_verificado'))
}

/** Adopts the Rscript that a person chose, when it is one that we can use. */
export async function setRPath(path: string): Promise<RInfo> {
  const arquivo = normalizeExecutablePath(path)
  if (!arquivo) return withoutR(t('erro.r.caminho_vazio'))
  if (!isExecutableFile(arquivo)) return withoutR(t('erro.r.nao_executavel', { arquivo }))
  const probe = await probeCandidate(arquivo)
  if (!probe) return withoutR(t('erro.r.nao_e_rscript', { arquivo }))
  const info = describe(probe, arquivo, 'manual')
  if (!info.available) return info
  // Published first, so that the change of settings below finds the new R known and doesn't look again.
  const { known } = state()
  publish(info)
  try {
    updateSettings({ rscriptPath: arquivo })
  } catch (error) {
    log.error('[R] Não foi possível salvar o caminho do Rscript:', messageOf(error))
    if (known) publish(known)
    return withoutR(t('erro.disco.preferencias', { detalhe: diskReason(error) }))
  }
  log.info('[R] Caminho do Rscript definido manualmente:', arquivo)
  return copy(info)
}

const INSTALL_PAGES: Partial<Record<NodeJS.Platform, string>> = {
  win32: '/bin/windows/base/',
  darwin: '/bin/macosx/',
  linux: '/bin/linux/',
}

/** The page from which a person installs R on this system. */
export function rInstallUrl(): string {
  return CRAN_SITE + (INSTALL_PAGES[process.platform] ?? '/')
}

onSettingsChanged((next, previous) => {
  const { known } = state()
  // Why there is no R was told in the language used until now.
  const toTellAgain = next.language !== previous.language && known?.available === false
  if (next.rscriptPath === previous.rscriptPath && !toTellAgain) return
  if (known?.available && known.rscriptPath === next.rscriptPath) return
  redetect().catch((error: Error) =>
    log.warn('[R] Redetecção após mudança de preferências falhou:', error.message),
  )
})

/** A detection that is under way may have read the settings before they changed. */
async function redetect(): Promise<void> {
  await state().running
  await detectR(true)
}

async function detect(): Promise<RInfo> {
  let info: RInfo
  // R is often installed for a whole lab; a folder that doesn't answer is then left out.
  const folders = (process.env.PATH ?? '').split(delimiter)
  await requireAnswers([getSettings().rscriptPath, ...folders]).catch(() => {})
  try {
    info = await firstUsable(await montarCandidatos())
  } catch (error) {
    log.error('[R] Falha inesperada na detecção:', messageOf(error))
    info = withoutR(t('erro.r.deteccao_falhou'))
  }
  publish(info)
  return info
}

/** All are asked at the same time, so that one that hangs doesn't keep a good one waiting. */
async function firstUsable(candidates: RCandidate[]): Promise<RInfo> {
  const asked = candidates.map((candidate) => ({
    ...candidate,
    answer: probeCandidate(candidate.executavel),
  }))
  const enough = new Promise<null>((resolve) => {
    const waitLittleLonger = (probe: RProbe | null) => {
      if (probe && isUsable(probe)) setTimeout(resolve, PATIENCE_MS, null).unref()
    }
    for (const { answer } of asked) void answer.then(waitLittleLonger)
  })
  let outdated: RInfo | null = null
  for (const { executavel, source, embarcado, answer } of asked) {
    const isChosen = source === 'manual' || embarcado
    const probe = await (isChosen ? answer : Promise.race([answer, enough]))
    if (!probe) {
      if (embarcado) warnOfBundled(executavel, 'não respondeu à sondagem')
      continue
    }
    const info = describe(probe, finalExecutable(executavel, probe), source)
    if (info.available) {
      if (embarcado) log.info('[R] Usando o R embarcado no pacote:', info.version, info.rscriptPath)
      log.info('[R] Encontrado', info.version, info.rscriptPath, embarcado ? 'dentro do pacote' : source)
      return info
    }
    if (embarcado) warnOfBundled(executavel, `é ${info.version}, abaixo do piso R ${OLDEST_MAJOR}`)
    outdated ??= info
  }
  if (outdated) return outdated
  log.warn('[R] Nenhuma instalação do R foi localizada.')
  return withoutR(t('erro.r.instalacao_ausente'))
}

function warnOfBundled(executable: string, problem: string): void {
  log.warn(
    `[R] O R embarcado no pacote (${executable}) ${problem}. Seguindo para o R do sistema: a versão em uso pode não ser a testada com os cartões.`,
  )
}

/** A bare command name becomes the place of that R, so that later runs don't depend on the search path. */
function finalExecutable(executable: string, probe: RProbe): string {
  const bundled = rEmbarcadoDoMac()
  if (bundled && samePath(bundled.raiz, probe.home)) return bundled.executavel
  if (isAbsolute(executable)) return normalize(executable)
  return normalize(executablesOf(probe.home).find(isExecutableFile) ?? executable)
}

function describe(probe: RProbe, rscriptPath: string, source: RInfo['source']): RInfo {
  const info: RInfo = {
    available: isUsable(probe),
    rscriptPath,
    rHome: probe.home,
    version: probe.version,
    versionMajorMinor: `${probe.major}.${probe.minor}`,
    platform: probe.platform,
    libPaths: probe.libPaths,
    source,
  }
  if (info.available) return info
  const values = { versao: probe.version, minimo: OLDEST_MAJOR, url: rInstallUrl() }
  return { ...info, error: t('erro.r.versao_antiga', values) }
}

function isUsable({ major }: RProbe): boolean {
  return major >= OLDEST_MAJOR
}

function publish(info: RInfo): void {
  const now = state()
  const changed = JSON.stringify(info) !== JSON.stringify(now.known)
  now.known = copy(info)
  if (changed) emit('rStatusChanged', copy(info))
}

function copy(info: RInfo): RInfo {
  return { ...info, libPaths: [...info.libPaths] }
}
