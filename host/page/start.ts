/*
 * Connects the page to the back end, puts two frozen objects on the global scope, and registers
 * the handlers for the back end's questions about messages, paths, leaving and saving. After that
 * it keeps the back end informed of focus, visibility, loading and size.
 */
import { createBridge } from '../../bridge/lumacrest'
import { answer, connect, listen, request, tell, uploads } from './connection'
import { coverPage, showMessage } from './dialogs'
import { askForPath } from './folder-browser'
import type { PageWindow } from './global'
import { installGuards } from './guards'
import { installShortcuts } from './keys'
import { answerLeaving, guardLeaving } from './leave-guard'
import { chooseItem, onMenu, receiveMenu } from './window-menu'

const RESIZED_MS = 300

// The browser runs this before the page's own code, in everything that the window shows.
if (window === top && location.protocol === 'http:' && location.pathname !== '/boot') start()

function start(): void {
  // Has to come first: `listen` and `tell` use the `Calls` object that is created here.
  connect()
  expose('lumacrest', createBridge({ invoke: request, on: listen }))
  const pageWindow: PageWindow = { onMenu, chooseItem, guardLeaving, invoke: request }
  expose('lumacrestWindow', pageWindow)

  receiveMenu()
  installShortcuts()
  installGuards()
  answer('message', showMessage)
  answer('path', askForPath)
  answerLeaving()
  // Waits for the uploads under way when the question arrives. A failed one does not reject the
  // answer, and null takes the place of their results.
  answer('saved', () => Promise.allSettled(uploads()).then(() => null))
  listen('host:cover', coverPage)
  reportState()
}

function expose(name: string, value: object): void {
  freeze(value)
  // Defined this way the property can be neither reassigned nor deleted.
  Object.defineProperty(globalThis, name, { value })
}

function freeze(value: object): void {
  Object.freeze(value)
  // Members must not be null, whose type is 'object' too and which `Object.values` rejects, nor
  // lead back to their owner.
  for (const member of Object.values(value)) if (typeof member === 'object') freeze(member)
}

function reportState(): void {
  const tellState = () => tell('host:state', { hidden: document.hidden, focused: document.hasFocus() })
  for (const event of ['focus', 'blur', 'visibilitychange']) window.addEventListener(event, tellState)
  window.addEventListener('load', () => {
    tellState()
    tell('host:loaded')
  })

  let resized: ReturnType<typeof setTimeout>
  window.addEventListener('resize', () => {
    // Each event restarts the wait, so resizing in steps of 20 ms sends one message, 300 ms after
    // the last step.
    clearTimeout(resized)
    resized = setTimeout(() => tell('host:resized'), RESIZED_MS)
  })
}
