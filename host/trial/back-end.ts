/** A small application on the host, for its tests. Started as a process of its own, it writes what happens. */
import { createHost } from '../real'

const { TRIAL_APP = '', TRIAL_USER_DATA = '', TRIAL_WINDOW } = process.env
const say = (what: string, ...details: unknown[]) => console.log(JSON.stringify([what, ...details]))

const host = createHost({
  name: 'Trial',
  version: '1.0.0',
  packaged: true,
  folders: { app: TRIAL_APP, resources: TRIAL_APP, userData: TRIAL_USER_DATA },
  backgroundColor: '#070b14',
  headless: TRIAL_WINDOW !== '1',
  testPort: true,
  mayShowPicture: (path) => path.startsWith(TRIAL_APP),
  texts: () =>
    new Proxy({} as never, {
      get: (_, name) => (name === 'replaceQuestion' ? 'replace {name}?' : String(name)),
    }),
})

process.on('exit', (code) => say('exit', code))
if (await host.lock()) {
  host.onSecondInstance(() => say('second instance'))
  host.onAllWindowsClosed(() => host.quit())
  host.onPageCreated((page) => {
    const refuse = (what: string) => (address: string) => {
      const allowed = address.startsWith(host.facts().pageOrigin)
      if (!allowed) say(what, address)
      return allowed
    }
    page.onWindowOpen(refuse('window'))
    page.onNavigate(refuse('navigate'))
    page.onRedirect(refuse('redirect'))
  })
  await host.ready
  say('ready', host.facts())
  host.filterResponseHeaders((headers) => ({
    ...headers,
    'Content-Security-Policy': ["default-src 'self'; style-src 'self' 'unsafe-inline'"],
  }))
  host.onPermission(
    () => false,
    (name) => name !== 'geolocation',
  )
  host.handle('echo', (_, args) => args[0])
  host.handle('volume', (_, [length]) => new Float32Array(length as number).fill(0.5))
  host.setMenu([
    {
      type: 'submenu',
      label: 'File',
      items: [
        { label: 'New', accelerator: 'CmdOrCtrl+N', click: () => say('chosen', 'New') },
        { label: 'Reload', role: 'reload', accelerator: 'F5' },
      ],
    },
  ])
  const window = host.createWindow({
    title: 'Trial',
    width: 1440,
    height: 900,
    minWidth: 1100,
    minHeight: 700,
    backgroundColor: '#070b14',
  })
  host.handle('message', () =>
    host.messageBox(window, { message: 'Sure?', buttons: ['Yes', 'No'], cancelId: 1 }),
  )
  host.handle('open', () => host.openDialog(window, { kind: 'file', multiple: true, createFolder: true }))
  window.on('load-finished', () => say('loaded'))
  window.on('page-gone', (reason) => say('gone', reason))
  window.on('closed', () => say('closed'))
  await window.load(`${TRIAL_APP}/index.html`)
} else {
  say('second')
  host.quit()
}
