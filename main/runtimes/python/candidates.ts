import { existsSync } from 'node:fs'
import path from 'node:path'
import type { PyInfo } from '../../../shared/runtimes'
import { findOnPath, hostFolder, normalizeExecutablePath } from '../../app'
import { foldersIn, newestFirst } from '../../r'
import { managedPythonPath } from './environment'

export interface PyCandidate {
  exe: string
  /** Stand before all others. */
  args: string[]
  source: Exclude<PyInfo['source'], 'none'>
  /** The Python that came with the application. */
  embarcado: boolean
}

export interface CandidateSources {
  platform?: NodeJS.Platform
  /** What a person chose, as it was stored. */
  chosen: unknown
  onPath?: (name: string) => string | null
  subfolders?: (folder: string) => string[]
}

/** Where a Python may be, in the order of trying. */
export function coletarCandidatos(sources: CandidateSources): PyCandidate[] {
  const { platform = process.platform, chosen, onPath = findOnPath, subfolders = foldersIn } = sources
  const candidates = new Map<string, PyCandidate>()
  const add = (exe: string | null, source: PyCandidate['source'], args: string[] = [], embarcado = false) => {
    const key = [exe, ...args].join(' ')
    if (exe && !candidates.has(key)) candidates.set(key, { exe, args, source, embarcado })
  }

  if (existsSync(managedPythonPath())) add(managedPythonPath(), 'gerenciado')
  add(normalizeExecutablePath(chosen), 'manual')
  const shipped = pythonEmbarcado(hostFolder('resources'), platform)
  if (shipped && existsSync(shipped)) add(shipped, 'framework', [], true)

  if (platform === 'win32') {
    // Those of its store have no file that can be looked at, and start by their name only.
    for (const name of ['python.exe', 'python3.exe']) add(name, 'path')
    add('py', 'path', ['-3'])
    for (const folder of windowsFolders(subfolders)) add(path.win32.join(folder, 'python.exe'), 'framework')
    return [...candidates.values()]
  }
  for (const name of ['python3', 'python']) {
    const found = onPath(name)
    // Without Apple's developer tools this one only opens a dialog that offers to install them.
    if (platform !== 'darwin' || found !== '/usr/bin/python3') add(found, 'path')
  }
  if (platform === 'darwin') {
    const versions = subfolders('/Library/Frameworks/Python.framework/Versions')
    const numbered = versions.filter((folder) => /^\d/.test(path.basename(folder)))
    for (const folder of newestFirst(numbered)) add(`${folder}/bin/python3`, 'framework')
    for (const folder of ['/opt/homebrew', '/usr/local']) add(`${folder}/bin/python3`, 'homebrew')
  } else {
    for (const folder of ['/usr', '/usr/local']) add(`${folder}/bin/python3`, 'path')
  }
  return [...candidates.values()]
}

/** The interpreter that an installed application may bring along. */
export function pythonEmbarcado(resources: string | null, platform = process.platform): string | null {
  if (!resources) return null
  if (platform === 'win32') return path.win32.join(resources, 'python', 'python.exe')
  return platform === 'darwin' ? path.posix.join(resources, 'python', 'bin', 'python3') : null
}

function windowsFolders(subfolders: (folder: string) => string[]): string[] {
  const { LOCALAPPDATA, ProgramW6432, ProgramFiles } = process.env
  const roots = [LOCALAPPDATA?.trim() && path.win32.join(LOCALAPPDATA.trim(), 'Programs', 'Python')]
  for (const folder of [ProgramW6432, ProgramFiles]) roots.push(folder?.trim())
  const installed = [...new Set(roots)].flatMap((root) => (root ? subfolders(root) : []))
  return newestFirst(installed.filter((folder) => /^Python3/i.test(path.win32.basename(folder))))
}
