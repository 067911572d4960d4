import type { MenuRole } from './host'
import type { PageSession } from './page-session'

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** What a menu item does that names a role, as far as it concerns the page and its window. */
export async function performRole(page: PageSession, role: MenuRole): Promise<void> {
  if (EDITING.has(role)) return press(page, { key: '', commands: [role] })
  switch (role) {
    case 'reload':
    case 'forceReload':
      return page.send('Page.reload', { ignoreCache: role === 'forceReload' })
    case 'zoomIn':
      return pressControl(page, '=', 'Equal', 187)
    case 'zoomOut':
      return pressControl(page, '-', 'Minus', 189)
    case 'resetZoom':
      return pressControl(page, '0', 'Digit0', 48)
    case 'toggleDevTools':
      return toggleDevTools(page)
    case 'minimize':
      return setState(page, 'minimized')
    case 'zoom':
      return toggleState(page, 'maximized')
    case 'togglefullscreen':
      return toggleState(page, 'fullscreen')
    case 'front':
      return page.send('Page.bringToFront')
  }
}

/** Key presses by themselves would need a permission to read the clipboard; these commands don't. */
const EDITING = new Set<MenuRole>([
  'undo',
  'redo',
  'cut',
  'copy',
  'paste',
  'pasteAndMatchStyle',
  'delete',
  'selectAll',
])

const CONTROL = process.platform === 'darwin' ? 4 : 2

/** The browser acts only on a press that also has the system's key code. */
function pressControl(page: PageSession, key: string, code: string, number: number): Promise<void> {
  const codes = { windowsVirtualKeyCode: number, nativeVirtualKeyCode: number }
  return press(page, { key, code, modifiers: CONTROL, ...codes })
}

async function press(page: PageSession, key: object): Promise<void> {
  await page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
  await page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key, commands: [] })
}

async function toggleDevTools({ browser, target }: PageSession): Promise<void> {
  const { targetInfos } = await browser.send('Target.getTargets')
  const open = targetInfos.filter(({ url }: { url: string }) => url.startsWith('devtools:'))
  if (open.length === 0) await browser.send('Target.openDevTools', { targetId: target })
  for (const { targetId } of open) await browser.send('Target.closeTarget', { targetId })
}

async function toggleState(page: PageSession, state: State): Promise<void> {
  const { bounds } = await page.send('Browser.getWindowForTarget')
  await setState(page, bounds.windowState === state ? 'normal' : state)
}

async function setState(page: PageSession, windowState: State): Promise<void> {
  const { windowId } = await page.send('Browser.getWindowForTarget')
  const set = (state: State) =>
    page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: state } })
  try {
    await set(windowState)
  } catch {
    // Some states can only be reached from the normal one.
    await set('normal')
    await set(windowState)
  }
}

/** Undoes a minimising, and nothing else. */
export async function restore(page: PageSession): Promise<void> {
  const { bounds } = await page.send('Browser.getWindowForTarget')
  if (bounds.windowState === 'minimized') await setState(page, 'normal')
}

export async function resize(page: PageSession, size: { width: number; height: number }): Promise<void> {
  const { windowId } = await page.send('Browser.getWindowForTarget')
  await page.send('Browser.setWindowBounds', { windowId, bounds: size })
}
