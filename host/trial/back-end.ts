/** A small application on the host, for its tests. It runs as a process of its own and writes what happens. */
import { setTimeout as pause } from 'node:timers/promises'
import type { HostTexts, MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from '../dialog-data'
import { createHost } from '../real'

/**
 * One event is one line of JSON, such as `["second instance"]`. `heard` in start.ts compares whole
 * lines, so a changed word or an extra value no longer matches.
 */
const say = (...what: unknown[]) => console.log(JSON.stringify(what))
const app = process.env.TRIAL_APP!

const texts: HostTexts = {
  cancel: 'Cancel',
  choose: 'Choose',
  answerDialogFirst: 'Answer the dialog first',
  folder: 'Folder',
  parentFolder: 'Parent folder',
  newFolder: 'New folder',
  newFolderName: 'Name of the folder',
  folderNotOpened: 'Not opened',
  folderNotMade: 'Not made',
  fileName: 'File name',
  fileType: 'File type',
  replace: 'Replace',
  replaceQuestion: 'Replace {name}?',
}

const host = createHost({
  name: 'Trial',
  version: '1.0.0',
  packaged: true,
  folders: { app, resources: app, userData: process.env.TRIAL_USER_DATA },
  backgroundColor: '#070b14',
  texts: async () => texts,
  mayShowPicture: async () => false,
  headless: true,
  testPort: true,
})

// Set before the lock is asked for, so that a process which does not get it also reports its end.
process.on('exit', () => say('ended'))
if (await host.lock()) await start()
else host.quit()

async function start(): Promise<void> {
  host.onSecondInstance(() => say('second instance'))
  host.onAllWindowsClosed(() => host.quit())
  host.onPageCreated((page) => {
    // Reads the origin at each call. An address outside it is printed and answered with false; the
    // same rule serves new windows, navigation and redirects.
    const onlyInside = (address: string) => {
      const inside = address.startsWith(host.facts().pageOrigin)
      if (!inside) say('outside', address)
      return inside
    }
    page.onWindowOpen(onlyInside)
    page.onNavigate(onlyInside)
    page.onRedirect(onlyInside)
  })
  host.onPermission(
    (name) => {
      say('refused', name)
      return false
    },
    () => true,
  )
  await host.ready

  host.setMenu([
    {
      type: 'submenu',
      label: 'File',
      items: [
        { label: 'New', accelerator: 'CmdOrCtrl+N', click: () => say('new') },
        { label: 'Reload', role: 'reload', accelerator: 'F5' },
        { label: 'Quit', role: 'quit' },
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
  // `startTrial` waits for this line before it connects to the browser, so the listener has to be
  // there before `load`.
  window.on('load-finished', () => say('loaded'))
  window.on('page-gone', (reason) => say('gone', reason))
  // The value goes back twice, first as an event and then as the reply, so both ways can be
  // compared with what was sent.
  host.handle('echo', (_, [value]) => {
    window.send('event', value)
    return value
  })
  host.handle('fail', () => {
    throw new Error('the disk is full')
  })
  // The pause leaves half a second in which the application can be asked to quit; `saved` appears
  // only if the process lives until the work is done.
  host.handle('save', async () => {
    await pause(500)
    say('saved')
  })
  host.handle('message', (_, [options]) => host.messageBox(window, options as MessageBoxOptions))
  host.handle('open', (_, [options]) => host.openDialog(window, options as OpenDialogOptions))
  host.handle('save-as', (_, [options]) => host.saveDialog(window, options as SaveDialogOptions))
  await window.load(`${app}/index.html`)
}
