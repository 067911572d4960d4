import type { IpcResult } from '../../../shared/result'
import type { RPackageStatus } from '../../../shared/runtimes'
import { envelope, log, Refusal, t } from '../../app'
import { detectR, rInstallUrl, runR, taggedLines } from '../../r'
import { REQUIRED_PACKAGES } from './required'
import { buildUsageIndex, isValidPackageName, type UsageIndex } from './usage'

const CHECK_TIMEOUT_MS = 120_000
const PKG_TAG = '<<PKG>>'
/** That one call of R can be given: a command line has an end. */
const MAX_PACKAGES_PER_CALL = 200
const REASON_LENGTH = 500

/** The packages that every installation needs, then those that only cards name. */
export async function checkPackages(): Promise<IpcResult<RPackageStatus[]>> {
  return packagesUsedBy(await buildUsageIndex())
}

export function packagesUsedBy({ r: usage }: UsageIndex): Promise<IpcResult<RPackageStatus[]>> {
  return envelope(async () => {
    const required = REQUIRED_PACKAGES.map(({ name }) => name)
    const others = [...usage.keys()].filter((name) => !required.includes(name))
    const versions = await queryInstalledVersions([...required, ...others])
    const status = (name: string) => ({
      name,
      installed: versions.has(name),
      version: versions.get(name) ?? null,
      requiredBy: usage.get(name)?.scripts ?? [],
    })
    return [
      ...REQUIRED_PACKAGES.map(({ name, purpose, optional }) => ({
        ...status(name),
        purpose: t(purpose),
        optional,
      })),
      ...others.sort(new Intl.Collator('pt-BR').compare).map((name) => ({
        ...status(name),
        purpose: t('pacote.r.padrao'),
        optional: usage.get(name)!.onlyOptional,
      })),
    ]
  })
}

/** Those of the names that are not installed. */
export async function missingFor(names: string[]): Promise<IpcResult<string[]>> {
  const wanted = [...new Set(names.filter(isValidPackageName))]
  const answer = await envelope(async () => {
    const versions = await queryInstalledVersions(wanted)
    return wanted.filter((name) => !versions.has(name))
  })
  if (!answer.ok) log.warn('[R] Não foi possível verificar as dependências do script:', answer.error)
  return answer
}

/** Refuses when there is no R that can be used. */
export async function ensureRReady(): Promise<string> {
  const { available, rscriptPath, error } = await detectR()
  if (available && rscriptPath) return rscriptPath
  const detalhe = error ?? t('erro.pacotes.r_nao_encontrado')
  throw new Refusal('r-unavailable', t('erro.pacotes.r_indisponivel', { detalhe, url: rInstallUrl() }))
}

async function queryInstalledVersions(names: string[]): Promise<Map<string, string>> {
  const versions = new Map<string, string>()
  if (names.length) await ensureRReady()
  for (let i = 0; i < names.length; i += MAX_PACKAGES_PER_CALL) {
    for (const entry of await askR(names.slice(i, i + MAX_PACKAGES_PER_CALL))) versions.set(...entry)
  }
  return versions
}

async function askR(names: string[]): Promise<Map<string, string>> {
  // One line: Rscript hands it on as an argument. An installation that was cut off leaves an empty folder, which
  // `packageVersion` by itself takes for the package, and R does not when it loads one.
  const code = [
    `pacotes <- c(${names.map((name) => `'${name}'`).join(', ')})`,
    'onde <- function(nome) dirname(find.package(nome, quiet = TRUE))',
    "versao <- function(nome) tryCatch(as.character(utils::packageVersion(nome, onde(nome))), error = function(e) '')",
    `for (nome in pacotes) cat('${PKG_TAG}', nome, '|', versao(nome), '\\n', sep = '')`,
  ].join('; ')
  const { code: exitCode, stdout, stderr } = await runR(['-e', code], { timeoutMs: CHECK_TIMEOUT_MS })
  const versions = parseVersions(stdout)
  if (exitCode === 0 || versions.size) return versions
  const detalhe = stderr.trim().slice(-REASON_LENGTH)
  const sentence = detalhe
    ? t('erro.pacotes.consulta_falhou_detalhe', { detalhe })
    : t('erro.pacotes.consulta_falhou')
  throw new Refusal('r-check-failed', sentence)
}

/** From lines like `<<PKG>>MASS|7.3.58`; a package without a version isn't installed. */
export function parseVersions(output: string): Map<string, string> {
  const entries = taggedLines(output, PKG_TAG).map((line) => line.split(/\|(.*)/s).map((part) => part.trim()))
  return new Map(entries.flatMap(([name, version]) => (name && version ? [[name, version]] : [])))
}
