/*
 * Finds a Chromium browser by its command name first and, failing that, at the usual install paths
 * of the current platform.
 */
import { join } from 'node:path'
import { findProgram, isProgram } from './programs'

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'brave-browser',
]

/** An installed browser of the Chromium family, or null. */
export function findBrowser(): string | null {
  return findProgram(NAMES) ?? usualPlaces().find(isProgram) ?? null
}

function usualPlaces(): string[] {
  if (process.platform === 'darwin') {
    return ['Chromium', 'Google Chrome', 'Microsoft Edge', 'Brave Browser'].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    )
  }
  if (process.platform === 'win32') {
    // A variable that isn't set becomes an empty text and is filtered out below, as join would
    // turn it into a relative path.
    const { ProgramFiles = '', 'ProgramFiles(x86)': x86 = '', LOCALAPPDATA = '' } = process.env
    // Vendors are the outer loop: Chrome is looked for in all three folders before Chromium is.
    return ['Google\\Chrome', 'Chromium', 'Microsoft\\Edge'].flatMap((vendor) =>
      [ProgramFiles, x86, LOCALAPPDATA]
        .filter(Boolean)
        .map((folder) =>
          join(folder, vendor, 'Application', vendor.endsWith('Edge') ? 'msedge.exe' : 'chrome.exe'),
        ),
    )
  }
  return ['/snap/bin/chromium', '/opt/google/chrome/chrome', '/usr/lib/chromium/chromium']
}
