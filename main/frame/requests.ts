import { CHANNELS } from '../../bridge/channels'
import { messageOf } from '../../shared/result'
import { log } from '../app/logger'
import { useAccountStatus } from '../app/requests/register'
import { useChosenPlaces } from '../app/shares'
import { registrarAssistente } from '../assistant/requests'
import { registrarLote, registrarProtocolo } from '../batches/requests'
import { registrarDicomParaBids } from '../bids/requests'
import { registrarCanaisDeCoorte } from '../cohorts/requests'
import { registerConversion } from '../convert/requests'
import { registerDrafts } from '../drafts/requests'
import { registrarImagens } from '../imaging/requests'
import { registrarJobs } from '../jobs/requests'
import { registrarModelos } from '../models/requests'
import { registrarDownloads } from '../openneuro/download-requests'
import { registrarNeuro } from '../openneuro/requests'
import { registrarPaleta } from '../palette/requests'
import { getStatus, startPeriodicRevalidation } from '../portal'
import { registrarAuth } from '../portal/requests'
import { registrarPreRegistro } from '../preregistration'
import { detectR, getRInfo } from '../r'
import { registrarR } from '../r/requests'
import { registrarRigor } from '../rigor/requests'
import { detectPython } from '../runtimes'
import { registrarPacotes } from '../runtimes/package-requests'
import { registrarPython } from '../runtimes/python-requests'
import { registerSetup } from '../runtimes/setup-requests'
import { registrarScripts } from '../scripts/requests'
import { registrarSessaoR } from '../session/requests'
import { registerSignals } from '../signals/requests'
import { listProjects } from '../workspace'
import { registrarWorkspace } from '../workspace/requests'
import { registrarApp } from './app-requests'
import { registrarSettings } from './settings-requests'

/** Registers every request of the bridge. */
export function registerIpc(): void {
  useAccountStatus(getStatus)
  useChosenPlaces(() => [...listProjects().map(({ rootPath }) => rootPath), getRInfo().rscriptPath])

  registrarApp()
  registrarSettings()
  registrarAuth()
  registrarNeuro()
  registrarDownloads()
  registrarWorkspace()
  registrarImagens()
  registerSignals()
  registerConversion()
  registerDrafts()
  registerSetup()
  registrarR()
  registrarSessaoR()
  registrarPython()
  registrarPacotes()
  registrarScripts()
  registrarModelos()
  registrarRigor(() => listProjects().map(({ rootPath }) => rootPath))
  registrarPaleta()
  registrarCoorte()
  registrarAssistente()
  registrarJobs()
  log.info(`[ipc] ${Object.keys(CHANNELS).length} canais registrados.`)

  startRevalidation()
}

/** What analyses need. Starting programs holds up everything else for a moment. */
export function lookForPrograms(): void {
  void procurarR()
  void lookForPython()
}

/** Requests about a study: who is in it, what is run over all, how its images become a dataset, and its plans. */
function registrarCoorte(): void {
  registrarCanaisDeCoorte()
  registrarLote()
  registrarProtocolo()
  registrarDicomParaBids()
  registrarPreRegistro()
  log.info(
    '[ipc] Coorte, lote, protocolo, DICOM para BIDS e pré-registro registrados; a ponte ainda não expõe os três últimos.',
  )
}

function startRevalidation(): void {
  try {
    startPeriodicRevalidation()
  } catch (erro) {
    log.error('[ipc] Não foi possível iniciar a revalidação periódica da sessão:', messageOf(erro))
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
    log.error('[ipc] Falha ao detectar o R:', messageOf(erro))
  }
}

async function lookForPython(): Promise<void> {
  try {
    const python = await detectPython()
    const versao = python.version ?? 'versão desconhecida'
    log.info(
      python.available
        ? `[ipc] Python detectado: ${versao} (${python.pythonPath ?? '—'}, origem: ${python.source}).`
        : '[ipc] Python não encontrado; a aba de configurações permite instalá-lo ou indicar o caminho.',
    )
  } catch (erro) {
    log.error('[ipc] Falha ao detectar o Python:', messageOf(erro))
  }
}
