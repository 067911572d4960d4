// Names every import that runs upward, past a capability's index or in a circle. Part of "npm run check".
// Tests, tools, bench and e2e may import what they like.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const IMPORT = /\b(?:from|import)\s*\(?\s*(['"])(\.{1,2}(?:\/[^'"]*)?)\1/g
const ENDINGS = ['.ts', '.tsx', '/index.ts', '/index.tsx']

// Each may import what stands on a lower floor, and whatever has its own floor.
const FLOORS = { shared: 0, bridge: 1, host: 1, app: 2, shell: 2, capability: 3, frame: 4, entry: 5 }

const sources = ['shared', 'bridge', 'host', 'main', 'ui', 'portal'].flatMap(sourcesIn)
const imports = sources
  .flatMap(importsOf)
  .map(({ from, to }) => ({ from, to, fault: faultOf(placeOf(from), placeOf(to), to) }))
// One import that runs upward would close a dozen circles more.
const sound = imports.filter(({ fault }) => !fault)
const faults = [
  ...twins(),
  ...imports.filter(({ fault }) => fault).map(({ from, to, fault }) => `${from} → ${to}: ${fault}`),
  ...circles(sound),
  ...circles(sound.flatMap(betweenFolders)),
]
for (const fault of faults) console.error(fault)
if (faults.length) process.exitCode = 1

function faultOf(from, to, file) {
  if (from.area === to.area) return null
  if (from.side && to.side && from.side !== to.side) return 'page and back end meet in bridge/ only'
  if (FLOORS[to.kind] > FLOORS[from.kind]) return `runs upward, from ${from.kind} to ${to.kind}`
  if (from.kind !== 'capability') return null
  if (to.kind === 'host') return 'a capability reaches the host through main/app'
  if (to.side && !/^\w+\/[^/]+\/index\.tsx?$/.test(file)) return `goes past ${to.area}/index`
  return null
}

/** "main/jobs/store.ts" → the capability "main/jobs" on the side "main" */
function placeOf(file) {
  const [side, folder, ...rest] = file.split('/')
  if (side !== 'main' && side !== 'ui') return { area: side, kind: side === 'portal' ? 'entry' : side }
  const kind = !rest.length ? 'entry' : folder in FLOORS ? folder : 'capability'
  return { area: `${side}/${folder}`, kind, side }
}

/** "Pane.tsx" and "pane.ts": on macOS and Windows "./Pane" finds the wrong one. */
function twins() {
  const names = new Map()
  return sources.flatMap((file) => {
    const name = file.replace(/\.tsx?$/, '').toLowerCase()
    const twin = names.get(name)
    names.set(name, file)
    return twin ? [`${twin} and ${file} have one name where letter case doesn't count`] : []
  })
}

/** Folders beside each other import one way: "ui/viewer/volume" → "ui/viewer/kit". */
function betweenFolders({ from, to }) {
  const [a, b] = [from.split('/'), to.split('/')]
  const apart = a.findIndex((name, i) => name !== b[i]) + 1
  const areFolders = apart < a.length && apart < b.length
  return areFolders ? { from: a.slice(0, apart).join('/'), to: b.slice(0, apart).join('/') } : []
}

/** One line for each way back to where it started. */
function circles(edges) {
  const next = new Map(edges.map(({ from }) => [from, new Set()]))
  for (const { from, to } of edges) if (from !== to) next.get(from).add(to)
  const done = new Set()
  const found = []
  const walk = (node, path) => {
    if (path.includes(node)) {
      found.push(`${[...path.slice(path.indexOf(node)), node].join(' → ')}: a circle`)
    } else if (!done.has(node)) {
      for (const to of next.get(node) ?? []) walk(to, [...path, node])
      done.add(node)
    }
  }
  for (const node of next.keys()) walk(node, [])
  return found
}

function importsOf(from) {
  return [...readFileSync(join(root, from), 'utf8').matchAll(IMPORT)].flatMap(([, , target]) => {
    const path = join(dirname(from), target).replaceAll('\\', '/')
    const ending = ENDINGS.find((end) => existsSync(join(root, path + end)))
    return ending ? [{ from, to: path + ending }] : []
  })
}

function sourcesIn(folder) {
  return readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter(({ name }) => /\.tsx?$/.test(name) && !/\.test\.tsx?$/.test(name))
    .map((entry) => relative(root, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
}
