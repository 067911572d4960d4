import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Win } from '../../host/host'
import { APP_NAME, COR_FUNDO } from '../../shared/constants'
import { devServerAddress, environmentFlag } from './environment'
import { emit } from './events'
import { log } from './logger'
import { currentHost, hostFolder, perHost } from './platform'

const ABORTED = -3

interface MainWindow {
  window: Win
  loaded: boolean
  /** Routes chosen while the page was loading, for when it has loaded. */
  routes: string[]
}

const state = perHost((): { main: MainWindow | null } => ({ main: null }))

/** The one main window; null when there is none. */
export function getMainWindow(): Win | null {
  const window = state().main?.window
  return window && !window.destroyed() ? window : null
}

/** Brings the main window forward, creating it when there is none. */
export function createMainWindow(): Win {
  const existing = getMainWindow()
  if (existing) {
    mostrarJanela(existing)
    return existing
  }
  const window = currentHost().createWindow({
    title: APP_NAME,
    width: 1440,
    height: 900,
    minWidth: 1100,
    minHeight: 700,
    backgroundColor: COR_FUNDO,
    icon: iconFile(),
  })
  const main: MainWindow = { window, loaded: false, routes: [] }
  state().main = main

  window.on('ready-to-show', () => {
    mostrarJanela(window)
    if (environmentFlag('devTools')) window.openDevTools()
  })
  window.on('closed', () => {
    if (state().main === main) state().main = null
  })
  window.on('load-finished', () => {
    main.loaded = true
    for (const route of main.routes.splice(0)) emit('navigate', route)
  })
  window.on('load-failed', (code, text, address, mainFrame) => {
    if (mainFrame && code !== ABORTED) log.error('Falha ao carregar a interface:', code, text, address)
  })
  window.on('unresponsive', () => log.warn('A janela principal parou de responder.'))
  window.on('page-gone', (reason, exitCode) =>
    log.error('Processo de renderização encerrado:', reason, exitCode),
  )
  carregarInterface(window)
  return window
}

/** Shows a screen, whatever the window was doing. */
export function irPara(route: string): void {
  const window = createMainWindow()
  const { loaded, routes } = state().main!
  if (loaded && !window.loading()) emit('navigate', route)
  else routes.push(route)
}

function mostrarJanela(window: Win): void {
  if (window.destroyed()) return
  if (window.minimised()) window.restore()
  window.show()
  window.focus()
}

function carregarInterface(window: Win): void {
  const page = devServerAddress() ?? join(appFolder(), 'dist', 'ui', 'index.html')
  window.load(page).catch((error) => log.error('Não foi possível carregar a interface:', error))
}

/** None on macOS, where the application's bundle has it. */
function iconFile(): string | undefined {
  if (currentHost().facts().platform === 'darwin') return undefined
  const installed = join(hostFolder('resources') ?? appFolder(), 'icons', 'icon-512.png')
  const inSource = join(appFolder(), 'resources', 'icons', 'icon-512.png')
  return [installed, inSource].find((file) => existsSync(file))
}

function appFolder(): string {
  return hostFolder('app') ?? process.cwd()
}
