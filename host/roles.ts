import type { MenuRole } from './host'
import type { PageSession } from './page-session'

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** What a menu item does that names a role, as far as it concerns the page and its window. */
export async function performRole(page: PageSession, role: MenuRole): Promise<void> {
  const editing = EDITING[role]
  if (editing) return press(page, { key: '', commands: [editing] })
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
const EDITING: Partial<Record<MenuRole, string>> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  pasteAndMatchStyle: 'pasteAndMatchStyle',
  delete: 'delete',
  selectAll: 'selectAll',
}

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

export async function setState(page: PageSession, windowState: State): Promise<void> {
  const { windowId, bounds } = await page.send('Browser.getWindowForTarget')
  // The browser goes from one state to another only by way of the normal one.
  if (bounds.windowState !== 'normal' && windowState !== 'normal') {
    await page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  }
  await page.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
}

export async function resize(page: PageSession, size: { width: number; height: number }): Promise<void> {
  const { windowId } = await page.send('Browser.getWindowForTarget')
  await page.send('Browser.setWindowBounds', { windowId, bounds: size })
}
