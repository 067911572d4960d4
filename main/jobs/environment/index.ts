import { readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ENVIRONMENT_PARTS, type EnvironmentSnapshot } from '../../../shared/environment'
import type { IpcResult } from '../../../shared/result'
import { currentHost, diskReason, envelope, Refusal, readJson, safeResolve, t } from '../../app'
import { readRunLog } from '../run-log'
import type { VersionOf } from './libraries'
import { softwareChangedSince, sondarPython, sondarR } from './probes'
import { normalizarAmbiente } from './snapshot'

export { compararAmbientes } from './compare'
export { installedVersions, type VersionOf } from './libraries'
export { normalizarAmbiente } from './snapshot'

const ENVIRONMENT_FILE = 'ambiente.json'
/** Written by r-library/lib/profile.R. */
const PACKAGES_LOG = 'packages.log'

/** The software in use now. Asking R and Python takes a while; without that, their parts count as unknown. */
export async function capturarAmbiente({ consultarRuntime = true } = {}): Promise<EnvironmentSnapshot> {
  const { appVersion, hostVersion, runtimeVersion, platform, arch } = currentHost().facts()
  const engines = {
    capturadoEm: new Date().toISOString(),
    app: appVersion,
    node: runtimeVersion,
    electron: hostVersion,
    plataforma: `${platform}-${arch}`,
  }
  if (!consultarRuntime) return normalizarAmbiente({ ...engines, naoConsultado: ENVIRONMENT_PARTS })
  const [r, python] = await Promise.all([sondarR(), sondarPython()])
  return normalizarAmbiente({
    ...engines,
    r,
    pacotesR: r.packages,
    python,
    pacotesPy: python.packages,
    naoConsultado: [...r.unknown, ...python.unknown],
  })
}

/** What `engines` noted of an earlier moment, with what R and Python have installed if that is still the same. */
export async function environmentSince(
  engines: EnvironmentSnapshot,
  ms: number,
): Promise<EnvironmentSnapshot> {
  const now = await capturarAmbiente()
  const { app, node, electron, plataforma, capturadoEm } = engines
  return (await softwareChangedSince(ms)) ? engines : { ...now, app, node, electron, plataforma, capturadoEm }
}

/** Writes a run's environment once; a folder that has one keeps it. */
export function gravarAmbienteDaExecucao(
  jobDir: string,
  snapshot?: EnvironmentSnapshot,
): Promise<IpcResult<EnvironmentSnapshot>> {
  return envelope(() => recordOnce(jobDir, snapshot))
}

async function recordOnce(jobDir: string, snapshot?: EnvironmentSnapshot): Promise<EnvironmentSnapshot> {
  const folder = safeResolve(jobDir)
  if (!folder) throw new Refusal('pasta-invalida', t('erro.rigor.pasta_invalida'))
  const stored = await lerAmbienteDaExecucao(folder)
  if (stored) return stored

  const record = snapshot ? normalizarAmbiente(snapshot) : await capturarAmbiente()
  record.capturadoEm ||= new Date().toISOString()
  return write(folder, record)
}

/** Whether R would load the same versions of the packages that a run had loaded. What nobody noted counts as the same. */
export async function wouldLoadTheSame(jobDir: string, versionOf: VersionOf): Promise<boolean> {
  const record = await lerAmbienteDaExecucao(jobDir)
  const names = record?.inUse ?? record?.loaded ?? []
  const now = await Promise.all(names.map(versionOf))
  return names.every((name, i) => record!.pacotesR[name] === now[i])
}

/** Adds the packages that R had loaded when it ended. Of an R that was killed nobody knows them. */
export async function recordLoadedPackages(jobDir: string): Promise<void> {
  const log = join(jobDir, PACKAGES_LOG)
  const text = await readFile(log, 'utf8').catch(() => null)
  const record = await lerAmbienteDaExecucao(jobDir)
  if (text === null || !record) return
  record.inUse = []
  const ofWorkers = (await readRunLog(jobDir))?.packages.keys() ?? []
  for (const line of new Set([...text.split('\n'), ...ofWorkers])) {
    const [name, version] = line.split('\t')
    if (!name || !version) continue
    record.inUse.push(name)
    if (!Object.hasOwn(record.pacotesR, name)) record.loaded.push(name)
    record.pacotesR[name] = version
  }
  await write(jobDir, record)
  await rm(log, { force: true })
}

async function write(folder: string, record: EnvironmentSnapshot): Promise<EnvironmentSnapshot> {
  const path = join(folder, ENVIRONMENT_FILE)
  try {
    await writeFile(`${path}.part`, `${JSON.stringify(record, null, 2)}\n`)
    await rename(`${path}.part`, path)
    return record
  } catch (error) {
    await rm(`${path}.part`, { force: true }).catch(() => {})
    throw new Refusal('gravacao-falhou', t('erro.rigor.gravacao_falhou', { detalhe: diskReason(error) }))
  }
}

/** Null when the folder holds none that can be read. */
export async function lerAmbienteDaExecucao(jobDir: string): Promise<EnvironmentSnapshot | null> {
  const folder = safeResolve(jobDir)
  if (!folder) return null
  try {
    return normalizarAmbiente(await readJson(join(folder, ENVIRONMENT_FILE)))
  } catch {
    return null
  }
}
