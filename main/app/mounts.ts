import { lstatSync, readFileSync, readlinkSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'

const MAX_LINKS = 40
/** Reading the list takes as long as a small request. */
const LIST_HOLDS_MS = 1000
/** Without a disk of their own, like network shares, and yet of this computer. */
const LOCAL_TYPES = new Set('bcachefs btrfs overlay ramfs squashfs tmpfs zfs'.split(' '))
const SYSTEM_FOLDERS = /^\/(dev|proc|sys)(\/|$)/

/** How long a request waits for a share that it doesn't name, and may not need. */
export const SHORT_PATIENCE_MS = 2_000
/** The network shares that were asked something and haven't answered: since when, by the folder where they are mounted. */
export const owing = new Map<string, number>()

/** Whether a path lies on a share that has owed an answer for a while: to ask anything about it would stop everything. */
export function isSilent(path: string): boolean {
  const isLate = (since: number) => Date.now() - since >= SHORT_PATIENCE_MS
  if (![...owing.values()].some(isLate)) return false
  return isLate(owing.get(shareOf(path) ?? '') ?? Infinity)
}

interface Mount {
  folder: string
  isShare: boolean
}

type ShareFinder = (path: string) => string | null

let last: { readAt: number; find: ShareFinder } | null = null

/** The folder where the network share is mounted on which a path lies; null for this computer's own disks. Asks no share. */
export function shareOf(path: string): string | null {
  // Other systems have no list that could be read without asking those in it.
  if (process.platform !== 'linux') return null
  if (!last || Date.now() - last.readAt >= LIST_HOLDS_MS) {
    last = { readAt: Date.now(), find: finderIn(readList()) }
  }
  return last.find(path)
}

function readList(): string {
  try {
    return readFileSync('/proc/self/mountinfo', 'utf8')
  } catch {
    return '' // some sandboxes hide it
  }
}

function finderIn(list: string): ShareFinder {
  const mounts = list.trim().split('\n').map(parseMount)
  if (!mounts.some(({ isShare }) => isShare)) return () => null
  const innermostFirst = mounts.sort((a, b) => b.folder.length - a.folder.length)
  const shareAt = (place: string) => {
    const mount = innermostFirst.find(({ folder }) => `${place}/`.startsWith(join(folder, '/')))
    return mount?.isShare ? mount.folder : null
  }

  const places = new Map<string, string>()
  /** With the links followed that lie on this computer's own disks. */
  const placeOf = (path: string, linksLeft: number): string => {
    const known = places.get(path)
    if (known) return known
    const parent = dirname(path)
    let place = parent === path ? path : join(placeOf(parent, linksLeft), basename(path))
    const target = linksLeft === 0 || shareAt(place) ? null : linkTarget(place)
    if (target !== null) place = placeOf(resolve(dirname(place), target), linksLeft - 1)
    places.set(path, place)
    return place
  }
  return (path) => shareAt(placeOf(path, MAX_LINKS))
}

/** Such as "50 32 0:44 / /mnt/nas rw,relatime shared:1 - nfs4 nas:/data rw". */
function parseMount(line: string): Mount {
  const [own = '', system = ''] = line.split(' - ')
  const [, , device = '', , folder = ''] = own.split(' ')
  const [type = ''] = system.split(' ')
  const isLocal = !device.startsWith('0:') || LOCAL_TYPES.has(type) || SYSTEM_FOLDERS.test(folder)
  return {
    folder: folder.replace(/\\(\d{3})/g, unescaped),
    // All would be lost with the whole system's own.
    isShare: !isLocal && folder !== '/',
  }
}

/** Blanks stand in the list as "\040". */
function unescaped(_: string, code: string): string {
  return String.fromCharCode(Number.parseInt(code, 8))
}

function linkTarget(path: string): string | null {
  try {
    // Looked at first: a refusal to read what is no link takes ten times as long.
    return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(path) : null
  } catch {
    return null
  }
}
