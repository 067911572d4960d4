import { CHANNELS } from '../../../bridge/channels'
import { registrarCoorte } from '../../cohorts'
import { getStatus, startPeriodicRevalidation } from '../../portal'
import { detectR } from '../../r'
import { registrarRigor } from '../../rigor'
import { detectPython } from '../../runtimes'
import { log } from '../logger'
import { registrarApp } from './app'
import { registrarAssistente } from './assistant'
import { registrarAuth } from './auth'
import { registrarDownloads } from './downloads'
import { descreverErro } from './failures'
import { registrarImagens } from './images'
import { registrarJobs } from './jobs'
import { registrarModelos } from './models'
import { registrarNeuro } from './neuro'
import { registrarPacotes } from './packages'
import { registrarPaleta } from './palette'
import { registrarPendentes } from './pending'
import { registrarPython } from './python'
import { registrarR } from './r'
import { registrarSessaoR } from './r-session'
import { usarEstadoDaConta } from './register'
import { registrarScripts } from './scripts'
import { registrarSettings } from './settings'
import { registrarWorkspace } from './workspace'

/** Registers every request of the bridge, then starts what goes on beside them. */
export function registerIpc(): void {
  usarEstadoDaConta(getStatus)
  registrarPendentes()

  registrarApp()
  registrarSettings()
  registrarAuth()
  registrarNeuro()
  registrarDownloads()
  registrarWorkspace()
  registrarImagens()
  registrarR()
  registrarSessaoR()
  registrarPython()
  registrarPacotes()
  registrarScripts()
  registrarModelos()
  registrarRigor()
  registrarPaleta()
  registrarCoorte()
  registrarAssistente()
  registrarJobs()
  log.info(`[ipc] ${Object.keys(CHANNELS).length} canais registrados.`)

  iniciarRevalidacao()
  void procurarR()
  void procurarPython()
}

function iniciarRevalidacao(): void {
  try {
    startPeriodicRevalidation()
  } catch (erro) {
    log.error('[ipc] Não foi possível iniciar a revalidação periódica da sessão:', descreverErro(erro))
  }
}

async function procurarR(): Promise<void> {
  try {
    const r = await detectR()
    log.info(
      r.available
        ? `[ipc] R detectado: ${r.version ?? 'versão desconhecida'} (${r.rscriptPath ?? '—'}).`
        : '[ipc] R não encontrado na máquina; a aba de configurações permite indicar o caminho.',
    )
  } catch (erro) {
    log.error('[ipc] Falha ao detectar o R:', descreverErro(erro))
  }
}

async function procurarPython(): Promise<void> {
  try {
    const python = await detectPython()
    const versao = python.version ?? 'versão desconhecida'
    log.info(
      python.available
        ? `[ipc] Python detectado: ${versao} (${python.pythonPath ?? '—'}, origem: ${python.source}).`
        : '[ipc] Python não encontrado; a aba de configurações permite instalá-lo ou indicar o caminho.',
    )
  } catch (erro) {
    log.error('[ipc] Falha ao detectar o Python:', descreverErro(erro))
  }
}
