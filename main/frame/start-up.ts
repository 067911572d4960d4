import { CannotOpen } from '../../host/cannot-open'
import type { Host } from '../../host/host'
import { APP_NAME, ORG } from '../../shared/constants'
import { log } from '../app/logger'
import { createMainWindow } from '../app/main-window'
import { cacheDir, ensureDirs } from '../app/paths'
import { currentHost, useHost } from '../app/platform'
import { configurarPermissoes, configurarPoliticaDeConteudo, configurarSeguranca } from '../app/security'
import { requireAnswers } from '../app/shares'
import { readTexts } from '../app/translation'
import { definicoes } from '../models'
import { installAppMenu } from './menu'
import { configurePythonBytecodeCache } from './python-bytecode-cache'
import { lookForPrograms, registerIpc } from './requests'
import { registrarEncerramento } from './shutdown'
import { componentVersions } from './versions'
import { reasonNotToOpen } from './window-texts'

const APP_USER_MODEL_ID = 'br.vostra.mivo.solvane.trevalion.lumacrest'

/** Brings the back end up, unless another instance runs: that one is told and shows its window. */
export async function startApplication(host: Host): Promise<void> {
  useHost(host)
  try {
    if (await host.lock()) await iniciar()
    else host.quit()
  } catch (error) {
    // Said without the log, whose folder may be what is missing.
    if (error instanceof CannotOpen) console.error(reasonNotToOpen(error))
    else log.error('Falha fatal na inicialização do aplicativo:', error)
    process.exitCode = 1
    host.quit()
  }
}

async function iniciar(): Promise<void> {
  const host = currentHost()
  configurarTratamentoDeErros()
  // The settings, which everything reads, look at the workspace.
  await requireAnswers([])
  if (host.facts().platform === 'win32') host.setAppUserModelId(APP_USER_MODEL_ID)
  configurarSeguranca()
  configurarEventosDoAplicativo()
  readTexts()
  await host.ready

  configurePythonBytecodeCache(cacheDir())
  ensureDirs()
  logBanner()
  configurarPoliticaDeConteudo()
  configurarPermissoes()
  registrarEncerramento()
  definicoes() // ends the start when the catalogue is unsound
  registrarIpcComSeguranca()
  installAppMenu()
  createMainWindow().on('ready-to-show', lookForPrograms)
  log.info('Janela principal criada e menu nativo aplicado.')
}

function configurarTratamentoDeErros(): void {
  process.on('uncaughtException', (error) => log.error('Exceção não tratada no processo principal:', error))
  process.on('unhandledRejection', (reason) =>
    log.error('Promessa rejeitada sem tratamento no processo principal:', reason),
  )
}

function configurarEventosDoAplicativo(): void {
  const host = currentHost()
  host.onSecondInstance(() => {
    log.info('Segunda instância detectada: focando a janela existente.')
    // One that comes during the start waits for the requests and the guards.
    void host.ready.then(createMainWindow)
  })
  host.onAllWindowsClosed(() => {
    if (host.facts().platform !== 'darwin') host.quit()
  })
  host.onActivate(() => void host.ready.then(createMainWindow))
}

function logBanner(): void {
  const { appVersion, platform, arch, packaged } = currentHost().facts()
  log.info(`${APP_NAME} ${appVersion} — ${ORG}`)
  const environment = [
    ...componentVersions(),
    `${platform}/${arch}`,
    packaged ? 'produção' : 'desenvolvimento',
  ]
  log.info(`Ambiente: ${environment.join(' · ')}`)
}

/** A capability that fails to register must not keep the window away. */
function registrarIpcComSeguranca(): void {
  try {
    registerIpc()
  } catch (error) {
    log.error('Falha ao registrar os canais de IPC:', error)
  }
}
