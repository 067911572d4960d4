import { readFileSync } from 'node:fs'
import { join, normalize } from 'node:path'
import { currentHost, isExecutableFile } from '../app'

/**
 * The R that an installed application may bring along: a whole Rscript on Windows; on macOS R's inner
 * executable, which needs to be told its home and takes other arguments.
 */

const MAC_MANIFEST = 'LUMACREST-R-MAC.json'
const INLINE_CODE_FLAGS = ['--no-echo', '--no-restore', '--no-save']

export interface EmbeddedRManifest {
  versaoR: string
  arquitetura: string
  raiz: string
  executavel: string
}

export interface EmbeddedRInspection {
  estado: 'ok' | 'ausente' | 'sem-manifesto' | 'outra-arquitetura'
  manifesto: EmbeddedRManifest | null
  presente: boolean
  arquiteturaDoPacote: string | null
  arquiteturaDaMaquina: string
}

export interface MachineFacts {
  plataforma?: NodeJS.Platform
  arquitetura?: string
  recursos?: string | null
}

export function rscriptEmbarcado(facts: MachineFacts = {}): string | null {
  const resources = resourcesFolder(facts)
  if ((facts.plataforma ?? process.platform) !== 'win32' || !resources) return null
  return join(resources, 'R', 'bin', 'x64', 'Rscript.exe')
}

/** Looks at the disk at every call: an update may have replaced it. */
export function inspecionarREmbarcadoMac(facts: MachineFacts = {}): EmbeddedRInspection {
  const answer: EmbeddedRInspection = {
    estado: 'ausente',
    manifesto: null,
    presente: false,
    arquiteturaDoPacote: null,
    arquiteturaDaMaquina: facts.arquitetura ?? process.arch,
  }
  const resources = resourcesFolder(facts)
  if ((facts.plataforma ?? process.platform) !== 'darwin' || !resources) return answer
  const raiz = join(resources, 'R')
  const executavel = join(raiz, 'bin', 'exec', 'R')
  if (!isExecutableFile(executavel)) return answer
  answer.presente = true
  const declared = readManifest(join(raiz, MAC_MANIFEST))
  if (!declared) return { ...answer, estado: 'sem-manifesto' }
  answer.arquiteturaDoPacote = declared.arquitetura
  const runsOn = declared.arquitetura.split(',').map(architectureName)
  if (!runsOn.includes(architectureName(answer.arquiteturaDaMaquina))) {
    return { ...answer, estado: 'outra-arquitetura' }
  }
  return { ...answer, estado: 'ok', manifesto: { ...declared, raiz, executavel } }
}

export function rEmbarcadoDoMac(facts?: MachineFacts): EmbeddedRManifest | null {
  return inspecionarREmbarcadoMac(facts).manifesto
}

export function execREmbarcadoMac(): string | null {
  return rEmbarcadoDoMac()?.executavel ?? null
}

/** What an R of ours must find in its environment; nothing for any other. */
export function ambienteDoRscript(executable: string, facts?: MachineFacts): { R_HOME?: string } {
  const mac = rEmbarcadoDoMac(facts)
  if (mac && samePath(executable, mac.executavel)) return { R_HOME: mac.raiz }
  const windows = rscriptEmbarcado(facts)
  if (windows && samePath(executable, windows)) return { R_HOME: join(windows, '..', '..', '..') }
  return {}
}

export function ehREmbarcado(executable: string): boolean {
  return ambienteDoRscript(executable).R_HOME !== undefined
}

/** The arguments in the form that the executable takes; code may stand among them, after `-e`. */
export function argumentosDoRscript(executable: string, args: string[], facts?: MachineFacts): string[] {
  const bundled = rEmbarcadoDoMac(facts)
  if (!bundled || !samePath(executable, bundled.executavel)) return args
  if (args.includes('-e')) return [...INLINE_CODE_FLAGS.filter((flag) => !args.includes(flag)), ...args]
  return traduzirArgumentosParaExecR(args) ?? args
}

/** From "flags, script, its arguments" to what R itself takes; null when there is no script. */
export function traduzirArgumentosParaExecR(args: string[]): string[] | null {
  const position = args.findIndex((argument) => !argument.startsWith('-'))
  if (position < 0) return null
  const flags = args.slice(0, position).filter((flag) => flag !== '--no-echo')
  if (!flags.includes('--no-save')) flags.push('--no-save')
  const rest = args.slice(position + 1)
  return ['--no-echo', ...flags, `--file=${args[position]}`, ...(rest.length ? ['--args', ...rest] : [])]
}

export function samePath(a: string, b: string): boolean {
  return normalize(a).toLowerCase() === normalize(b).toLowerCase()
}

function resourcesFolder({ recursos }: MachineFacts): string | null {
  if (recursos !== undefined) return recursos
  try {
    return currentHost().folder('resources')
  } catch {
    return null
  }
}

function readManifest(path: string): Pick<EmbeddedRManifest, 'versaoR' | 'arquitetura'> | null {
  try {
    const { versaoR, arquitetura } = JSON.parse(readFileSync(path, 'utf8')) as Record<string, unknown>
    if (typeof versaoR !== 'string' || typeof arquitetura !== 'string') return null
    return versaoR && arquitetura ? { versaoR, arquitetura } : null
  } catch {
    return null
  }
}

function architectureName(text: string): string {
  const name = text.trim().toLowerCase()
  return name === 'x86_64' ? 'x64' : name
}
