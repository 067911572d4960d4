/** A small application on the host, for its tests. Started as a process of its own, it writes what happens. */
import type { HostTexts } from '../dialog-data'
import type { MenuRole } from '../host'
import { createHost } from '../real'

const { TRIAL_APP = '', TRIAL_USER_DATA = '', TRIAL_WINDOW } = process.env
const ROLES: MenuRole[] = [
  'selectAll',
  'cut',
  'paste',
  'undo',
  'zoomIn',
  'resetZoom',
  'togglefullscreen',
  'minimize',
  'toggleDevTools',
  'close',
  'quit',
]
const say = (what: string, ...details: unknown[]) => console.log(JSON.stringify([what, ...details]))

const texts: HostTexts = {
  noBrowser: 'No browser',
  noDisplay: 'No display',
  cancel: 'Cancel',
  choose: 'Choose',
  answerDialogFirst: 'Answer dialog first',
  folder: 'Folder',
  parentFolder: 'Parent folder',
  newFolder: 'New folder',
  newFolderName: 'New folder name',
  folderNotOpened: 'Folder not opened',
  folderNotMade: 'Folder not made',
  fileName: 'File name',
  fileType: 'File type',
  replace: 'Replace',
  replaceQuestion: 'Replace {name}?',
}

const host = createHost({
  name: 'Trial',
  version: '1.0.0',
  packaged: true,
  folders: { app: TRIAL_APP, resources: TRIAL_APP, userData: TRIAL_USER_DATA },
  backgroundColor: '#070b14',
  headless: TRIAL_WINDOW !== '1',
  testPort: true,
  mayShowPicture: (path) => path.startsWith(TRIAL_APP),
  texts: () => texts,
})

process.on('exit', (code) => say('exit', code))
if (await host.lock()) {
  host.onSecondInstance(() => {
    say('second instance')
    const [window] = host.windows()
    if (window?.minimised()) window.restore()
    window?.focus()
  })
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
  host.handle('sum', (_, args) => {
    const samples = args[0] as Float32Array
    return {
      type: samples.constructor.name,
      first: samples[1000],
      last: samples.at(-1),
      length: samples.length,
    }
  })
  host.handle('save', async (_, args) => {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    say('saved', (args[0] as Uint8Array).length)
  })
  host.handle('save-as', () =>
    host.saveDialog(window, {
      title: 'Save it',
      defaultPath: 'résumé "x".tsv',
      confirmOverwrite: true,
      filters: [{ name: 'Tables', extensions: ['tsv', 'csv'] }],
    }),
  )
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
    { type: 'submenu', label: 'Roles', items: ROLES.map((role) => ({ label: role, role })) },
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
