import type { Browser } from './launch'
import type { PageSession } from './page-session'

export interface PageGuard {
  /** Of the pages that may be shown. */
  origin: string
  secret: string
  /** Runs in the page before the page's own code. */
  script: string
  /** Whether a page may go there; what else becomes of the address is settled in the call. */
  allows(what: 'windowOpen' | 'navigate' | 'redirect', address: string): boolean
}

/** Fences the page in before it loads anything but the empty first one. */
export async function guardPage({ cdp }: Browser, page: PageSession, guard: PageGuard): Promise<void> {
  const { origin } = guard

  page.on('Fetch.requestPaused', ({ requestId, request, redirectedRequestId }) => {
    const allowed = guard.allows(redirectedRequestId ? 'redirect' : 'navigate', request.url)
    if (allowed) void page.send('Fetch.continueRequest', { requestId }).catch(() => {})
    else void page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {})
  })
  // The page asks before it opens a window or leaves; these are nets below that.
  cdp.on('Target.targetCreated', ({ targetInfo }) => {
    const { targetId, type, url } = targetInfo
    if (type !== 'page' || targetId === page.target || url.startsWith('devtools:')) return
    void cdp.send('Target.closeTarget', { targetId }).catch(() => {})
    if (/^https?:/.test(url)) guard.allows('windowOpen', url)
  })
  page.on('Page.frameNavigated', ({ frame }) => {
    const outside = !frame.url.startsWith(`${origin}/`) && !frame.unreachableUrl
    if (!frame.parentId && outside) void page.send('Page.navigate', { url: `${origin}/` }).catch(() => {})
  })

  await Promise.all([cdp.send('Browser.setDownloadBehavior', { behavior: 'deny' }), raiseFence(page, guard)])
}

/** What ends when the page is let go. */
export async function raiseFence(page: PageSession, { origin, secret, script }: PageGuard): Promise<void> {
  await Promise.all([
    page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    page.send('Network.setCookie', {
      name: 'secret',
      value: secret,
      url: origin,
      httpOnly: true,
      sameSite: 'Strict',
    }),
    page.send('Page.enable'),
    page.send('Inspector.enable'),
    page.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
  ])
}

/** The browser's names for permissions that can be granted at all. */
const PERMISSIONS: Record<string, string> = {
  'clipboard-sanitized-write': 'clipboardSanitizedWrite',
  pointerLock: 'pointerLock',
}

/** Whatever isn't granted here is denied without a question. */
export async function grantPermissions(
  { cdp }: Browser,
  origin: string,
  choose: (names: string[]) => string[],
): Promise<void> {
  const permissions = choose(Object.keys(PERMISSIONS)).map((name) => PERMISSIONS[name])
  await cdp.send('Browser.grantPermissions', { origin, permissions })
}
