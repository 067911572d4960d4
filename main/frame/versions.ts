import { currentHost } from '../app/platform'

/** What the application stands on: the host, its page engine and its script engine. */
export function componentVersions(): string[] {
  const facts = currentHost().facts()
  return [
    `${facts.hostName} ${facts.hostVersion}`,
    `Chromium ${facts.webEngineVersion}`,
    `Node.js ${facts.runtimeVersion}`,
  ]
}
