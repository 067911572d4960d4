import type { MenuRole } from './host'
import type { PageSession } from './page-session'

type Bounds = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** What a menu item does that names a role, as far as it concerns the page and its window. */
export async function performRole(page: PageSession, role: MenuRole): Promise<void> {
  const editing = EDITING[role]
  if (editing) return press(page, { key: '', commands: [editing] })
  switch (role) {
    case 'reload':
    case 'forceReload':
      return page.send('Page.reload', { ignoreCache: role === 'forceReload' })
    case 'zoomIn':
      return press(page, { key: '=', code: 'Equal', windowsVirtualKeyCode: 187, modifiers: CONTROL })
    case 'zoomOut':
      return press(page, { key: '-', code: 'Minus', windowsVirtualKeyCode: 189, modifiers: CONTROL })
    case 'resetZoom':
      return press(page, { key: '0', code: 'Digit0', windowsVirtualKeyCode: 48, modifiers: CONTROL })
    case 'toggleDevTools':
      return page.send('Target.openDevTools', { targetId: page.target })
    case 'minimize':
      return setBounds(page, 'minimized')
    case 'zoom':
      return toggleBounds(page, 'maximized')
    case 'togglefullscreen':
      return toggleBounds(page, 'fullscreen')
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

async function press(page: PageSession, key: object): Promise<void> {
  await page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key })
  await page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key, commands: [] })
}

async function toggleBounds(page: PageSession, state: Bounds): Promise<void> {
  const { bounds } = await page.send('Browser.getWindowForTarget')
  await setBounds(page, bounds.windowState === state ? 'normal' : state)
}

export async function setBounds(page: PageSession, windowState: Bounds): Promise<void> {
  const { windowId, bounds } = await page.send('Browser.getWindowForTarget')
  // The browser goes from one state to another only by way of the normal one.
  if (bounds.windowState !== 'normal' && windowState !== 'normal') {
    await page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  }
  await page.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
}
