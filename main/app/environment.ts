import { currentHost } from './platform'

/**
 * Every environment variable that steers the start of the application. Those of single capabilities
 * (`LUMACREST_JOB_TIMEOUT_MS`, `LUMACREST_PYTHON` …) stand with their owners. `LUMACREST_PORTAL_URL`, the
 * portal's address until the user sets one, is read by `shared/constants.ts`.
 */
const VARIABLES = {
  /** Folder of the profile, instead of the user's own. */
  userData: 'LUMACREST_USER_DATA',
  /** "1": no window on the screen; the page runs all the same. */
  headless: 'LUMACREST_HEADLESS',
  /** "1": a port through which tests steer the page. Any local process could use it. */
  testPort: 'LUMACREST_TEST_PORT',
  /** File that gets a picture of the window when it has opened: without a screen, the only way to see it. */
  picture: 'LUMACREST_PICTURE',
  /** What every file and folder dialog answers, for runs that nobody watches. */
  choose: 'LUMACREST_CHOOSE',
  /** Address of a development server that serves the interface; heeded by unpackaged builds only. */
  devServer: 'LUMACREST_DEV_SERVER',
  /**
   * Address of a local server that plays every https service outside: whatever is sent to "https://host/path" goes to
   * "<address>/host/path". Only addresses of this computer are heeded.
   */
  standIn: 'LUMACREST_STAND_IN',
  /** JSON file that replaces parts of main/models/publishers.json; heeded only beside a stand-in. */
  modelsData: 'LUMACREST_MODELS_DATA',
  /** "1": open the developer tools with the main window. */
  devTools: 'LUMACREST_DEVTOOLS',
  /** "1": show debug lines of the log on the console. */
  debug: 'LUMACREST_DEBUG',
} as const

/** The variable's text; null when unset or empty. */
export function environmentText(name: keyof typeof VARIABLES): string | null {
  return process.env[VARIABLES[name]]?.trim() || null
}

export function environmentFlag(name: keyof typeof VARIABLES): boolean {
  return process.env[VARIABLES[name]] === '1'
}

/** Where the interface comes from during development; null in a packaged build, whatever is set. */
export function devServerAddress(): string | null {
  return currentHost().facts().packaged ? null : environmentText('devServer')
}

/** Where a request to this address goes: to the stand-in, when one is named and the address is an https one. */
export function standInFor(address: string): string {
  const standIn = environmentText('standIn')
  if (!standIn || !URL.canParse(standIn) || !URL.canParse(address)) return address
  const { protocol, hostname, origin } = new URL(standIn)
  const { protocol: scheme, host, pathname, search } = new URL(address)
  const isLocal = protocol === 'http:' && ['127.0.0.1', '[::1]', 'localhost'].includes(hostname)
  return isLocal && scheme === 'https:' ? `${origin}/${host}${pathname}${search}` : address
}
