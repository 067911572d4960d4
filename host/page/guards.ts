import { tell, uploads } from './connection'
import { isAtStake } from './leave-guard'

/** What a browser would do by itself with links, drops and a right click has no place in the workbench. */
export function installGuards(): void {
  // The back end hears of every address outside and decides what becomes of it.
  navigation.addEventListener('navigate', (event) => {
    if (isOwn(event.destination.url) && event.downloadRequest === null) return
    event.preventDefault()
    tell('host:navigate', event.destination.url)
  })
  window.open = (address) => {
    openWindow(String(address ?? ''))
    return null
  }
  for (const kind of ['click', 'auxclick'] as const) window.addEventListener(kind, guardLink)

  window.addEventListener('contextmenu', (event) => event.preventDefault())
  // A file dropped beside its target would open in a window of its own.
  for (const kind of ['dragover', 'drop'] as const) {
    window.addEventListener(kind, (event) => {
      const { dataTransfer } = event
      if (event.defaultPrevented || !dataTransfer?.types.includes('Files')) return
      event.preventDefault()
      dataTransfer.dropEffect = 'none'
    })
  }
  // The host sees this question, not the user. It asks them if need be, and closes the window when everything has
  // been saved.
  window.addEventListener('beforeunload', (event) => {
    if (uploads().size > 0 || isAtStake('close')) event.preventDefault()
  })
  tellOfRefusedPermissions()
}

/** The headers of the page refuse them; the browser itself says so only here. */
function tellOfRefusedPermissions(): void {
  const types = ['permissions-policy-violation']
  const observer = new ReportingObserver(
    (reports) => {
      for (const { body } of reports) tell('host:refused', (body as { featureId?: string }).featureId)
    },
    { types, buffered: true },
  )
  observer.observe()
}

function guardLink(event: MouseEvent): void {
  const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement)
  if (event.defaultPrevented || !link?.href) return
  const newWindow = link.target === '_blank' || event.button === 1 || event.ctrlKey || event.metaKey
  if (!newWindow && !event.shiftKey) return
  event.preventDefault()
  openWindow(link.href)
}

function openWindow(address: string): void {
  const url = new URL(address, location.href)
  if (!isOwn(url.href)) tell('host:open-window', url.href)
}

/** A "blob:" address has our origin too, and is none of our pages. */
function isOwn(address: string): boolean {
  return address.startsWith(`${location.origin}/`)
}
