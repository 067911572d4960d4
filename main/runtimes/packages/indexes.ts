import { CRAN_SITE } from '../../../shared/constants'
import { isRecord, trimmed } from '../../../shared/values'
import { LineCutter, pause, Refusal, sendRequest, t } from '../../app'
import { motivoDeRede } from './network-reason'
import { compareVersions, fitsPython, fitsR } from './versions'

/** The public lists of what is published for R and Python. */

export const PYPI_SITE = 'https://pypi.org'
const CRAN_TIMEOUT_MS = 60_000
const PYPI_TIMEOUT_MS = 20_000
const PYPI_CONCORRENCIA = 6
const FAILURES_TOLD = 5
const USER_AGENT = 'Trevalion-Lumacrest/1.0'

export interface Published {
  /** By name; null when no version runs on the R or Python in use. */
  versions: Map<string, string | null>
  /** Why some or all could not be learned. */
  error?: string
}

/** @param r The version in use; without one, every package fits. */
export async function buscarNoCran(names: string[], r: string | null): Promise<Published> {
  const signal = AbortSignal.timeout(CRAN_TIMEOUT_MS)
  try {
    const response = await ask(`${CRAN_SITE}/src/contrib/PACKAGES`, 'text/plain', signal)
    if (!response.ok) throw new Refusal('http', t('erro.pacotes.cran_http', { status: response.status }))
    const versions = await readCranIndex(response, new Set(names), r)
    if (versions.size === 0) throw new Refusal('empty', t('erro.pacotes.cran_sem_pacotes'))
    return { versions }
  } catch (error) {
    return { versions: new Map(), error: reasonOf(error) }
  }

  function reasonOf(error: unknown): string {
    if (error instanceof Refusal) return error.message
    if (signal.aborted) return t('erro.pacotes.cran_tempo_esgotado')
    return t('erro.pacotes.cran_consulta_falhou', { motivo: motivoDeRede(error) })
  }
}

/**
 * Records of lines like "Version: 1.2-3", parted by empty ones; a line that begins with a blank goes on with the field
 * before it. They are ten megabytes, so only the wanted ones are kept, as they come.
 */
async function readCranIndex(
  { body }: Response,
  wanted: Set<string>,
  r: string | null,
): Promise<Published['versions']> {
  const versions: Published['versions'] = new Map()
  let record: Record<string, string> | null = null
  let field = ''
  const finish = () => {
    if (!record?.Version) return
    const { Package: name = '', Version: version, Depends: depends = '' } = record
    const known = versions.get(name) ?? null
    const fits = !r || fitsR(depends, r)
    if (fits && (!known || compareVersions(version, known) > 0)) versions.set(name, version)
    else versions.set(name, known)
  }
  const take = (line: string) => {
    if (!record && !line.startsWith('Package:')) return
    const [, name, value = ''] = /^([\w-]+):\s*(.*)$/.exec(line) ?? []
    if (name === 'Package' || !line) {
      finish()
      record = wanted.has(value.trim()) ? {} : null
    }
    if (!record) return
    if (name) field = name
    record[field] = name ? value.trim() : `${record[field] ?? ''} ${line.trim()}`
  }
  const lines = new LineCutter()
  for await (const text of body?.pipeThrough(new TextDecoderStream()) ?? []) {
    for (const line of lines.cut(text)) take(line)
    await pause.ifDue()
  }
  take(lines.rest())
  take('')
  return versions
}

/** @param python The version in use; without one, every package fits. */
export async function buscarNoPypi(names: string[], python: string | null): Promise<Published> {
  const versions: Published['versions'] = new Map()
  const failures: { name: string; reason: string }[] = []
  const waiting = [...names]
  const askInTurn = async () => {
    for (let name = waiting.shift(); name; name = waiting.shift()) {
      const signal = AbortSignal.timeout(PYPI_TIMEOUT_MS)
      try {
        versions.set(name, await newestOnPypi(name, python, signal))
      } catch (error) {
        const told = error instanceof Refusal ? error.message : motivoDeRede(error)
        failures.push({ name, reason: signal.aborted ? t('erro.pacotes.motivo_tempo_esgotado') : told })
      }
    }
  }
  await Promise.all(Array.from({ length: PYPI_CONCORRENCIA }, askInTurn))
  return { versions, ...(failures.length && { error: tellFailures(failures, versions.size === 0) }) }
}

async function newestOnPypi(
  name: string,
  python: string | null,
  signal: AbortSignal,
): Promise<string | null> {
  const address = `${PYPI_SITE}/pypi/${encodeURIComponent(name)}/json`
  const response = await ask(address, 'application/json', signal)
  if (response.status === 404) throw new Refusal('unknown', t('erro.pacotes.motivo_pypi_inexistente'))
  if (!response.ok) {
    throw new Refusal('http', t('erro.pacotes.motivo_pypi_http', { status: response.status }))
  }
  const answer: unknown = await response.json().catch((error) => {
    throw error instanceof SyntaxError ? new Refusal('format', t('erro.pacotes.motivo_pypi_formato')) : error
  })
  if (!isRecord(answer)) throw new Refusal('format', t('erro.pacotes.motivo_pypi_formato'))
  const info = isRecord(answer.info) ? answer.info : {}
  const newest = trimmed(info.version)
  if (!newest) throw new Refusal('format', t('erro.pacotes.motivo_pypi_sem_versao'))
  if (!python || fitsPython(trimmed(info.requires_python), python)) return newest
  const releases = isRecord(answer.releases) ? Object.entries(answer.releases) : []
  return releases
    .filter(([version, files]) => !/[a-z]/i.test(version.replace(/\.?post/, '')) && suits(files, python))
    .map(([version]) => version)
    .reduce<string | null>((best, next) => (best && compareVersions(best, next) >= 0 ? best : next), null)
}

/** Whether a release has a file for this Python that was not withdrawn. */
function suits(files: unknown, python: string): boolean {
  if (!Array.isArray(files)) return false
  return files.some(
    (file) => isRecord(file) && !file.yanked && fitsPython(trimmed(file.requires_python), python),
  )
}

function tellFailures(failures: { name: string; reason: string }[], all: boolean): string {
  const reasons = new Set(failures.map(({ reason }) => reason))
  if (all && reasons.size === 1) {
    const [motivo] = reasons
    return t('erro.pacotes.pypi_falha_unica', { motivo: motivo!, pacotes: failures.length })
  }
  const told = failures.slice(0, FAILURES_TOLD).map(({ name, reason }) => `${name} (${reason})`)
  const more = failures.length - told.length
  const detalhes = told.join(', ') + (more > 0 ? t('erro.pacotes.e_mais', { n: more }) : '')
  return t(all ? 'erro.pacotes.pypi_falha_total' : 'erro.pacotes.pypi_falha_parcial', { detalhes })
}

function ask(address: string, accept: string, signal: AbortSignal): Promise<Response> {
  return sendRequest(address, { headers: { Accept: accept, 'User-Agent': USER_AGENT }, signal })
}
