/*
 * Joins what is installed in R and Python with the newest versions published on CRAN and PyPI. The
 * installed side is asked anew on each call, while the published side lives in a cache that
 * listPackages only reads and checkUpdates renews. A check asks both indexes together, merges
 * their answers into the cache, saves it and builds the rows from it. An index or runtime that
 * fails doesn't fail the check: its reason goes into unavailable, and versions learned before
 * remain.
 */
import { CRAN_SITE } from '../../../shared/constants'
import { type IpcResult, messageOf } from '../../../shared/result'
import type { Ecosystem, PackageStatus, UpdateCheckResult } from '../../../shared/runtimes'
import { emit, envelope, log, Refusal, t, tn } from '../../app'
import { getRInfo } from '../../r'
import { cacheFresco, gravarCache, lerCache, type PackageVersionCache } from './cache'
import { buscarNoCran, buscarNoPypi, type Published } from './indexes'
import { type Installed, pythonPackages } from './python-packages'
import { packagesUsedBy } from './r-packages'
import { REQUIRED_PACKAGES } from './required'
import { buildUsageIndex, type UsageIndex } from './usage'
import { hasUpdate } from './versions'

/** All packages of both ecosystems, with the published versions that are known. Asks no index. */
export function listPackages(): Promise<IpcResult<PackageStatus[]>> {
  return envelope(
    async () => aplicarPublicadas((await installedPackages()).packages, lerCache()),
    unexpected('ao listar os pacotes', 'listagem-falhou'),
  )
}

/** The same with what is published now. The indexes are asked twice a day at most, unless forced. */
export function checkUpdates(force = false): Promise<IpcResult<UpdateCheckResult>> {
  return envelope(() => check(force), unexpected('na verificação de atualizações', 'verificacao-falhou'))
}

async function check(force: boolean): Promise<UpdateCheckResult> {
  const { packages, r, python } = await installedPackages()
  // Both versions as one string, like "4.2.2 3.12.1"; a missing one leaves its side empty. It is
  // stored with the cache and compared later, because the versions offered depend on the R and
  // Python in use.
  const runtimes = [r, python].join(' ')
  const known = lerCache()
  // Only the published versions and the reasons come from the cache. The rows are fresh, so a
  // package updated since the last check loses its update mark without asking an index.
  if (!force && known.checkedAt && cacheFresco(known, runtimes)) {
    const { checkedAt, unavailable } = known
    return { packages: aplicarPublicadas(packages, known), checkedAt, unavailable }
  }

  emit('packageProgress', { ecosystem: 'r', message: t('pacotes.progresso.consultando_cran') })
  emit('packageProgress', { ecosystem: 'python', message: t('pacotes.progresso.consultando_pypi') })
  const namesOf = (wanted: Ecosystem) =>
    packages.filter(({ ecosystem }) => ecosystem === wanted).map(({ name }) => name)
  const [cran, pypi] = await Promise.all([
    buscarNoCran(namesOf('r'), r),
    buscarNoPypi(namesOf('python'), python),
  ])

  const checkedAt = new Date().toISOString()
  // The index's own error comes first. Without one, the reason may be that R or Python could not
  // be asked; then all rows of that ecosystem carry the same error, and the first will do.
  const unavailable = (['r', 'python'] as const).flatMap((ecosystem) => {
    const { error } = ecosystem === 'r' ? cran : pypi
    const reason = error ?? packages.find((row) => row.ecosystem === ecosystem && row.error)?.error
    return reason ? [{ ecosystem, reason }] : []
  })
  // The reasons are saved too, so that an answer from the cache repeats them and doesn't look
  // complete.
  const next: PackageVersionCache = {
    checkedAt,
    cran: updated(known.cran, cran),
    pypi: updated(known.pypi, pypi),
    unavailable,
    runtimes,
  }
  gravarCache(next)

  const rows = aplicarPublicadas(packages, next)
  const newer = rows.filter(({ updateAvailable }) => updateAvailable).length
  // With updates, only their number is told. Without, the reasons take precedence, and "all up to
  // date" is said only when nothing was unavailable.
  const message = newer
    ? tn('pacotes.progresso.com_atualizacao', newer)
    : unavailable.map(({ reason }) => reason).join(' ') || t('pacotes.progresso.tudo_atualizado')
  emit('packageProgress', { ecosystem: 'r', message, done: true })
  log.info(
    `[pacotes] Verificação concluída: ${rows.length} pacote(s), ${newer} com atualização, ${unavailable.length} indisponibilidade(s).`,
  )
  return { packages: rows, checkedAt, unavailable }
}

/** What could not be learned stays as it was; what no longer fits the R or Python in use is forgotten. */
function updated(known: Record<string, string>, { versions }: Published): Record<string, string> {
  const next = { ...known }
  // Three cases: a version replaces the known one, an empty one removes it, and a name that isn't
  // in the answer keeps what it had. With MASS and boot known and an answer of only boot without a
  // version, MASS alone is left.
  for (const [name, version] of versions) {
    if (version) next[name] = version
    else delete next[name]
  }
  return next
}

function aplicarPublicadas(packages: Installed[], cache: PackageVersionCache): PackageStatus[] {
  const { checkedAt } = cache
  return packages.map((row) => {
    const published = row.ecosystem === 'r' ? cache.cran : cache.pypi
    // A plain lookup would find inherited members for a package named like one, such as
    // "constructor".
    const latestVersion = Object.hasOwn(published, row.name) ? published[row.name]! : null
    const updateAvailable = hasUpdate(row.installedVersion, latestVersion)
    // Before the first check there is no date, and the field is then left out.
    return { ...row, latestVersion, updateAvailable, ...(checkedAt && { checkedAt }) }
  })
}

interface Inventory {
  packages: Installed[]
  /** The versions of R and Python themselves; null for one that there isn't. */
  r: string | null
  python: string | null
}

/** R and Python are asked at the same time. */
async function installedPackages(): Promise<Inventory> {
  // Comes first because both queries need it: it says which scripts require a package, and for R
  // also which further packages to ask about.
  const usage = await buildUsageIndex()
  const [r, python] = await Promise.all([rPackages(usage), pythonPackages(usage)])
  // Like "R version 4.2.2 Patched (2022-11-10)".
  const [rVersion = null] = /\d+\.\d+\.\d+/.exec(getRInfo().version ?? '') ?? []
  // From "R version 4.2.2 Patched" rVersion is "4.2.2"; text without three dotted numbers gives
  // null.
  return { packages: [...r, ...python.packages], r: rVersion, python: python.version }
}

async function rPackages(usage: UsageIndex): Promise<Installed[]> {
  const answer = await packagesUsedBy(usage)
  if (answer.ok) {
    return answer.data.map(({ version, ...row }) => ({
      ecosystem: 'r',
      ...row,
      installedVersion: version,
      url: cranPage(row.name),
    }))
  }
  // Without R's answer just the required packages are listed; those that only cards name are left
  // out. Here installed: false means unknown, and the error on each row says why.
  log.warn('[pacotes] Consulta ao R indisponível:', answer.error)
  return REQUIRED_PACKAGES.map(({ name, purpose, optional }) => ({
    ecosystem: 'r',
    name,
    installed: false,
    installedVersion: null,
    purpose: t(purpose),
    optional,
    requiredBy: usage.r.get(name)?.scripts ?? [],
    url: cranPage(name),
    error: answer.error,
  }))
}

function cranPage(name: string): string {
  return `${CRAN_SITE}/package=${encodeURIComponent(name)}`
}

/**
 * Makes the handler that envelope gets for unexpected errors: it logs the message and turns it
 * into a Refusal with the given code, so callers receive a result with a translated text.
 */
function unexpected(doing: string, code: 'listagem-falhou' | 'verificacao-falhou') {
  return (error: unknown) => {
    const detalhe = messageOf(error)
    log.error(`[pacotes] Falha inesperada ${doing}:`, detalhe)
    const key =
      code === 'listagem-falhou' ? 'erro.pacotes.listagem_falhou' : 'erro.pacotes.verificacao_falhou'
    return new Refusal(code, t(key, { detalhe }))
  }
}
