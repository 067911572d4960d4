// Puts on the machine and into this folder whatever is missing. Runs before any package is installed, so
// it uses none.
import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, readFileSync, realpathSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

/** Ends the process with a sentence when something can't be had without the user. */
export function setUp({ tests = false } = {}) {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 15)) {
    stop(`Trevalion Lumacrest needs Node.js 20.15 or newer. This is ${process.versions.node}.`)
  }
  installSystemPackages(tests)
  if (!nodePackagesComplete()) {
    console.log('Installing the Node packages of package-lock.json …')
    npm('ci', '--include=dev')
  }
}

export function npm(...args) {
  // Under npm, npm_execpath is the very npm that was called.
  const script = process.env.npm_execpath
  const viaNode = script && /\.c?js$/.test(script)
  const [command, before] = viaNode ? [process.execPath, [script]] : ['npm', []]
  run(command, [...before, ...args], { shell: !viaNode && process.platform === 'win32' })
}

/** Shows the command's own output, and ends this process as the command ended when it fails. */
export function run(command, args, options = {}) {
  const { status, signal, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', ...options })
  if (error) stop(`${command} could not be started: ${error.message}`)
  if (status !== 0) process.exit(signal ? 130 : status)
}

export function stop(sentence) {
  console.error(sentence)
  process.exit(1)
}

/** Whether what is in node_modules has the versions of the lock file. */
function nodePackagesComplete() {
  const packages = (path) => JSON.parse(readFileSync(join(root, path), 'utf8')).packages
  const wanted = packages('package-lock.json')
  try {
    const installed = packages('node_modules/.package-lock.json')
    return Object.entries(wanted).every(
      // Optional ones are for other systems; the packages that bring them are not optional.
      ([path, { version, optional }]) => !path || optional || installed[path]?.version === version,
    )
  } catch {
    return false
  }
}

function installSystemPackages(tests) {
  const { use, r, test } = debianPackages()
  const wanted = use.filter(({ commands }) => !commands.some(placeOf)).flatMap(({ packages }) => packages)
  if (!existsSync('/usr/bin/apt-get')) {
    if (wanted.length && process.platform === 'linux') {
      console.log(`Please install these with your system's package manager: ${wanted.join(', ')}`)
    }
    return
  }
  const besides = [...(wanted.includes('r-base-core') || hasSystemR() ? r : []), ...(tests ? test : [])]
  const missing = notInstalled([...wanted, ...besides.flatMap(({ packages }) => packages)])
  if (!missing.length) return

  const install = ['install', '--yes', '--no-install-recommends', ...missing]
  if (process.getuid() !== 0 && !placeOf('sudo')) {
    return tellCommand(missing, `su -c "apt-get update && apt-get ${install.join(' ')}"`, tests)
  }
  console.log(`Installing with the system's package manager: ${missing.join(', ')}`)
  const asRoot = (...args) => {
    const all = ['env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', '-qq', '-o', 'DPkg::Lock::Timeout=600']
    const [command, ...rest] = [...(process.getuid() === 0 ? [] : ['sudo']), ...all, ...args]
    return spawnSync(command, rest, { stdio: ['inherit', process.stderr, 'inherit'] }).status === 0
  }
  asRoot('update')
  if (!asRoot(...install)) tellCommand(missing, `sudo apt-get ${install.join(' ')}`, tests)
}

/** To use it, only the browser is indispensable: R can follow later, and there are dialogs without zenity. */
function tellCommand(missing, command, tests) {
  const indispensable = tests || missing.includes('chromium')
  console.error(`These are missing, and only an administrator can install them: ${missing.join(', ')}.`)
  console.error(`${indispensable ? 'First run' : 'For all functions, run'} this command:\n\n    ${command}\n`)
  if (indispensable) process.exit(1)
}

function debianPackages() {
  const groups = { use: [], r: [], test: [] }
  let group
  for (const line of readFileSync(join(root, 'tools/debian-packages.txt'), 'utf8').split('\n')) {
    const [first, ...commands] = line.replace(/#.*/, '').trim().split(/\s+/)
    if (first.startsWith('[')) group = groups[first.slice(1, -1)]
    else if (first) group.push({ packages: first.split('+'), commands })
  }
  return groups
}

function notInstalled(packages) {
  const { stdout } = spawnSync('dpkg', ['--get-selections', ...packages], { encoding: 'utf8' })
  // Lines like "libc6:amd64 <tabs> install".
  const installed = new Set(
    stdout.split('\n').flatMap((line) => /^([^\s:]+)\S*\s+install$/.exec(line)?.[1] ?? []),
  )
  return packages.filter((name) => !installed.has(name))
}

/** Whether the first R that is found came with the system's package manager. Asked for it, that reads all its lists. */
function hasSystemR() {
  const files = '/var/lib/dpkg/info/r-base-core.list'
  const place = placeOf('Rscript')
  return (
    Boolean(place) &&
    existsSync(files) &&
    readFileSync(files, 'utf8').split('\n').includes(realpathSync(place))
  )
}

/** Where on the search path a program lies. */
function placeOf(command) {
  const places = (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, command))
  return places.find((place) => {
    try {
      accessSync(place, constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}
