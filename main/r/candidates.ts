import { readdirSync } from 'node:fs'
import path from 'node:path'
import type { RInfo } from '../../shared/r'
import { messageOf } from '../../shared/result'
import { findOnPath, getSettings, isExecutableFile, log, normalizeExecutablePath, systemTool } from '../app'
import { type MachineFacts, rEmbarcadoDoMac, rscriptEmbarcado } from './bundled'
import { execCapture } from './capture'

export interface RCandidate {
  executavel: string
  source: Exclude<RInfo['source'], 'none'>
  /** The R that came with the application. */
  embarcado: boolean
}

/** Everything that is looked up outside. */
export interface CandidateSources extends MachineFacts {
  configured?: () => string | null
  isExecutable?: (file: string) => boolean
  onSystemPath?: (name: string) => string | null
  /** Install folders that the Windows registry names. */
  registro?: () => Promise<string[]>
  defaultLocations?: () => string[]
}

/** Where an R may be, in the order of trying. */
export async function montarCandidatos(sources: CandidateSources = {}): Promise<RCandidate[]> {
  const platform = sources.plataforma ?? process.platform
  const windows = platform === 'win32'
  const { normalize } = windows ? path.win32 : path.posix
  const isExecutable = sources.isExecutable ?? isExecutableFile
  const candidates = new Map<string, RCandidate>()

  const add = (file: string | null | undefined, source: RCandidate['source'], embarcado = false) => {
    const executavel = file?.trim()
    if (!executavel || /[\0\r\n]/.test(executavel)) return
    const normal = normalize(executavel)
    const key = platform === 'linux' ? normal : normal.toLowerCase()
    if (!candidates.has(key)) candidates.set(key, { executavel, source, embarcado })
  }

  add((sources.configured ?? configuredPath)(), 'manual')
  const shipped = rscriptEmbarcado(sources)
  if (shipped && isExecutable(shipped)) add(shipped, 'default-location', true)
  add(rEmbarcadoDoMac(sources)?.executavel, 'default-location', true)
  for (const name of windows ? ['Rscript.exe', 'Rscript'] : ['Rscript']) {
    add((sources.onSystemPath ?? findOnPath)(name), 'path')
    add(name, 'path')
  }
  if (windows) {
    const homes = await (sources.registro ?? registryHomes)()
    for (const file of homes.flatMap(windowsExecutables)) add(file, 'registry')
  }
  const locations = (sources.defaultLocations ?? (() => defaultLocations(platform)))()
  for (const file of locations) add(file, 'default-location')
  return [...candidates.values()]
}

/** The executables that an R home may hold. */
export function executablesOf(home: string, platform = process.platform): string[] {
  return platform === 'win32' ? windowsExecutables(home) : [path.posix.join(home, 'bin', 'Rscript')]
}

function windowsExecutables(home: string): string[] {
  return ['x64', '', 'i386'].map((folder) => path.win32.join(home, 'bin', folder, 'Rscript.exe'))
}

function configuredPath(): string | null {
  try {
    return normalizeExecutablePath(getSettings().rscriptPath)
  } catch (error) {
    log.warn('[R] Não foi possível ler as preferências:', messageOf(error))
    return null
  }
}

function defaultLocations(platform: NodeJS.Platform): string[] {
  if (platform === 'win32') {
    const { ProgramW6432, ProgramFiles, LOCALAPPDATA } = process.env
    const parents = [ProgramW6432, ProgramFiles, 'C:\\Program Files'].map((folder) => folder?.trim())
    const folders = new Set(parents.filter((folder) => folder).map((folder) => path.join(folder!, 'R')))
    if (LOCALAPPDATA?.trim()) folders.add(path.join(LOCALAPPDATA.trim(), 'Programs', 'R'))
    const installs = [...folders].flatMap(foldersIn).filter((folder) => /^R-\d/i.test(path.basename(folder)))
    return newestFirst(installs).flatMap(windowsExecutables)
  }
  const versions = newestFirst(foldersIn('/opt/R')).map((folder) => `${folder}/bin/Rscript`)
  if (platform !== 'darwin') return ['/usr/bin/Rscript', '/usr/local/bin/Rscript', ...versions]
  const framework = '/Library/Frameworks/R.framework'
  return [
    `${framework}/Resources/bin/Rscript`,
    '/usr/local/bin/Rscript',
    '/opt/homebrew/bin/Rscript',
    ...newestFirst(foldersIn(`${framework}/Versions`)).map((folder) => `${folder}/Resources/bin/Rscript`),
    ...versions,
  ]
}

export function foldersIn(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isDirectory() || entry.isSymbolicLink())
      .map((entry) => path.join(folder, entry.name))
  } catch {
    return []
  }
}

/** By the version in the last part of each path: comes before. */
export function newestFirst(folders: string[]): string[] {
  const version = (folder: string) => {
    const [, ...numbers] = /(\d+)(?:\.(\d+))?(?:\.(\d+))?/.exec(folder.split(/[\\/]/).at(-1)!) ?? []
    return [0, 1, 2].map((i) => Number(numbers[i] ?? 0))
  }
  return folders
    .map((folder) => ({ folder, version: version(folder) }))
    .sort((a, b) => {
      const part = a.version.findIndex((number, i) => number !== b.version[i])
      return part < 0 ? (a.folder < b.folder ? 1 : -1) : b.version[part]! - a.version[part]!
    })
    .map(({ folder }) => folder)
}

const REGISTRY_KEYS = [
  'HKLM\\SOFTWARE\\R-core\\R',
  'HKLM\\SOFTWARE\\R-core\\R64',
  'HKCU\\SOFTWARE\\R-core\\R',
  'HKCU\\SOFTWARE\\R-core\\R64',
  'HKLM\\SOFTWARE\\WOW6432Node\\R-core\\R',
]

async function registryHomes(): Promise<string[]> {
  const homes: string[] = []
  for (const key of REGISTRY_KEYS) homes.push(...(await installPaths([key], 10_000)))
  return [...homes, ...newestFirst(await installPaths(['HKLM\\SOFTWARE\\R-core', '/s'], 15_000))]
}

async function installPaths(where: string[], timeoutMs: number): Promise<string[]> {
  const args = ['query', ...where, '/v', 'InstallPath']
  const { code, stdout } = await execCapture(systemTool('reg'), args, { timeoutMs })
  return code === 0 ? parseInstallPaths(stdout) : []
}

export function parseInstallPaths(output: string): string[] {
  const lines = output.matchAll(/^\s*InstallPath\s+REG_(?:EXPAND_)?SZ\s+(.+)$/gim)
  return Array.from(lines, ([, value]) => value!.trim())
}
