import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import type { Socket } from 'node:net'
import { systemTool } from './executables'
import { log } from './logger'

/**
 * A child of ours and all that it starts. Outside Windows each child leads a session and a process group of
 * its own, which the programs it starts belong to; on Windows the system's tool follows parent numbers.
 */

export function signalFamily(leader: number, signal: 'SIGINT' | 'SIGTERM'): void {
  signalOne(-leader, signal)
}

/** Also reaches programs that opened a process group of their own, as those of R's `system(timeout = )` do. */
export function killFamily(leader: number): void {
  if (process.platform === 'win32') {
    spawn(systemTool('taskkill'), killTree(leader), { windowsHide: true, stdio: 'ignore' }).on(
      'error',
      (error) => log.warn('[processos] taskkill falhou:', error.message),
    )
    return
  }
  // So that it starts nothing more while we look who belongs to it.
  signalOne(-leader, 'SIGSTOP')
  const members = membersOf(leader)
  signalOne(-leader, 'SIGKILL')
  for (const member of members) signalOne(member, 'SIGKILL')
}

/** From now until `forgetFamily`, the family ends when the back end does, whichever way that goes. */
export function watchFamily(leader: number): void {
  if (watched.size === 0) process.on('exit', killWatched)
  watched.add(leader)
  if (process.platform === 'win32') return
  if (guard) guard.stdin?.write(`+ ${leader}\n`)
  else startGuard()
}

export function forgetFamily(leader: number): void {
  watched.delete(leader)
  if (watched.size === 0) process.off('exit', killWatched)
  guard?.stdin?.write(`- ${leader}\n`)
}

const watched = new Set<number>()
let guard: ChildProcess | null = null

function killWatched(): void {
  for (const leader of watched) {
    if (process.platform === 'win32') {
      spawnSync(systemTool('taskkill'), killTree(leader), { windowsHide: true, stdio: 'ignore' })
    } else killFamily(leader)
  }
}

function killTree(leader: number): string[] {
  return ['/pid', String(leader), '/T', '/F']
}

// A killed back end can't end its children. This little program learns of its death by the closing of their
// pipe. Fields of a line of /proc/N/stat after the name: state, parent, group, session.
const GUARD = `
families=' '
while read -r sign family; do
  case $sign in
    +) families="$families$family " ;;
    -) families="\${families%% $family *} \${families#* $family }" ;;
  esac
done
for family in $families; do
  members=
  for stat in /proc/[0-9]*/stat; do
    { read -r line < "$stat"; } 2>/dev/null || continue
    set -- \${line##*) }
    [ "$4" = "$family" ] && stat=\${stat#/proc/} && members="$members \${stat%/stat}"
  done
  kill -9 "-$family" $members
done 2>/dev/null
`

function startGuard(): void {
  const started = spawn('/bin/sh', ['-c', GUARD], {
    cwd: '/',
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  const gone = () => {
    if (guard === started) guard = null
  }
  started.on('error', gone).on('exit', gone).unref()
  // There is none when the system has no file left to open.
  const pipe = started.stdin as Socket | null
  pipe?.on('error', gone).unref()
  pipe?.write([...watched].map((leader) => `+ ${leader}\n`).join(''))
  guard = started
}

function signalOne(target: number, signal: NodeJS.Signals): void {
  try {
    process.kill(target, signal)
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    if (code !== 'ESRCH') log.warn(`[processos] Não foi possível encerrar o processo ${target}:`, message)
  }
}

interface ProcessEntry {
  id: number
  parent: number
  /** 0 when the system doesn't tell. */
  session: number
}

function membersOf(leader: number): Set<number> {
  const processes = process.platform === 'linux' ? fromProcFolder() : fromProcessList()
  const members = new Set<number>()
  let known = -1
  while (known !== members.size) {
    known = members.size
    for (const { id, parent, session } of processes) {
      if (session === leader || parent === leader || members.has(parent)) members.add(id)
    }
  }
  return members
}

function fromProcFolder(): ProcessEntry[] {
  return readdirSync('/proc').flatMap((name) => {
    const id = Number(name)
    if (!id) return []
    try {
      const stat = readFileSync(`/proc/${id}/stat`, 'latin1')
      const [, parent, , session] = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
      return [{ id, parent: Number(parent), session: Number(session) }]
    } catch {
      return [] // it has just ended
    }
  })
}

function fromProcessList(): ProcessEntry[] {
  const list = spawnSync(systemTool('ps'), ['-A', '-o', 'pid=,ppid='], { encoding: 'utf8' }).stdout ?? ''
  return list.split('\n').flatMap((line) => {
    const [id, parent] = line.trim().split(/\s+/).map(Number)
    return id ? [{ id, parent: parent ?? 0, session: 0 }] : []
  })
}
