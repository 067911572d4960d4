import { accessSync } from 'node:fs'
import { mkdir, realpath, stat } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import { type IpcResult, success } from '../../shared/result'
import { isPathInside } from '../app/containment'
import { diskReason } from '../app/disk-reason'
import { modelsDir, paths } from '../app/paths'
import { currentHost } from '../app/platform'
import { exigirCaminho, exigirCaminhoPermitido, recusar } from '../app/requests/validators'
import { listDownloads } from '../openneuro'
import { getRInfo } from '../r'
import { getPyInfo } from '../runtimes'
import { listProjects } from '../workspace'

/** Types that a system may run where it would show others, or that a program opens by running what they hold. */
const EXECUTABLES = new Set(
  (
    'app appimage bash bat cmd com command cpl csh deb desktop dmg exe fish gadget hta inf ins jar js jse ksh ' +
    'lnk mjs msc msi msp pif pkg pl ps1 psm1 py pyc pyw rb rda rdata reg rpm rproj run scf scpt scr sct sh terminal url vb ' +
    'vbe vbs webloc workflow ws wsc wsf wsh zsh'
  ).split(' '),
)

/** Shows an item, selected, in the system's file manager. */
export function showItem(valor: unknown): IpcResult {
  // The pictures of the R session are kept there, for as long as it runs.
  const sessionPictures = join(paths.cacheDir(), 'sessao-r')
  // The person chose these folders, wherever they lie.
  const projetos = listProjects().map(({ rootPath }) => rootPath)
  // So they did with the workspaces of before, where earlier downloads lie.
  const downloads = listDownloads().map(({ destPath }) => destPath)
  const programs = [getRInfo().rscriptPath, getPyInfo().pythonPath].filter((programa) => programa !== null)
  const caminho = exigirCaminhoPermitido(valor, 'campo.caminho', [
    sessionPictures,
    ...projetos,
    ...programs,
    ...downloads,
  ])
  try {
    accessSync(caminho)
  } catch (error) {
    recusar('erro.ipc.abrir_item_falhou', { detalhe: diskReason(error) }, 'open-failed')
  }
  currentHost().reveal(caminho)
  return success(null)
}

/** Opens an item with the system's application for it; programs and scripts are only shown. */
export async function openItem(valor: unknown): Promise<IpcResult> {
  const caminho = exigirCaminho(valor, 'campo.caminho')
  if (!(await isOwnFolder(caminho))) exigirCaminhoPermitido(caminho, 'campo.caminho')
  if (await podeExecutar(caminho)) {
    currentHost().reveal(caminho)
    return success(null)
  }
  const detalhe = await currentHost().openPath(caminho)
  if (detalhe) recusar('erro.ipc.abrir_item_falhou', { detalhe }, 'open-failed')
  return success(null)
}

/** The application's own folders may be looked into, but no file in them opened from here. */
async function isOwnFolder(caminho: string): Promise<boolean> {
  const pastas = [
    paths.userDataDir(),
    paths.cacheDir(),
    paths.logsDir(),
    paths.rUserLibDir(),
    modelsDir(),
    resourcesFolder(),
    ...getRInfo().libPaths,
  ]
  const isKnown = pastas.some((pasta) => samePlace(caminho, pasta))
  // Some of our own are made only when there is something to put in them.
  if (isKnown && isPathInside(caminho, paths.userDataDir()))
    await mkdir(caminho, { recursive: true }).catch(() => {})
  return (isKnown || samePlace(dirname(caminho), modelsDir())) && isFolder(caminho)
}

function samePlace(a: string, b: string): boolean {
  return isPathInside(a, b) && isPathInside(b, a)
}

function resourcesFolder(): string {
  try {
    return currentHost().folder('resources')
  } catch {
    return ''
  }
}

async function isFolder(caminho: string): Promise<boolean> {
  return stat(caminho).then(
    (item) => item.isDirectory(),
    () => false,
  )
}

async function podeExecutar(caminho: string): Promise<boolean> {
  const real = await realpath(caminho).catch(() => caminho)
  // R's own workspaces are called “.RData”, which for the platform is a name without an ending.
  if ([caminho, real].some((nome) => EXECUTABLES.has(nome.split('.').at(-1)!.toLowerCase()))) return true
  if (extname(real)) return false
  return stat(real).then(
    (item) => item.isFile() && (item.mode & 0o111) !== 0,
    () => false,
  )
}
