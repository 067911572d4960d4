import { basename, dirname, extname, sep } from 'node:path'
import type { JobRecord } from '../../shared/jobs'
import type { InputsRecord } from '../../shared/rigor'
import { secretParameter } from '../../shared/scripts'
import { isRecord } from '../../shared/values'
import { pause } from '../app'
import { takesIdentitiesOut } from '../jobs'
import { toRLiteral } from '../r'
import { lerEntradas, shortDigest } from './inputs'
import { filesOf, runFolderOf } from './origins'

const START = 3

/**
 * The files from which copies without identities were made. Beside those copies, their paths would tell whose they are:
 * what leaves names them by a number and a digest.
 */
export class SourceNames {
  /** The places in a text where one may begin: there can be thousands of them. */
  private readonly starts: RegExp
  private readonly lengths: number[]

  private constructor(private readonly names: Map<string, string>) {
    const starts = new Set(Array.from(names.keys(), (name) => name.slice(0, START)))
    const escaped = Array.from(starts, (start) => start.replace(/[^\p{L}\p{N}]/gu, '\\$&'))
    this.starts = new RegExp(`(?=${escaped.join('|')})`, 'g')
    this.lengths = [...new Set(Array.from(names.keys(), ({ length }) => length))].sort((a, b) => b - a)
  }

  /** Of what a run has read, or what lies behind that. */
  static async of(job: JobRecord, known?: InputsRecord): Promise<SourceNames> {
    const read = known ?? (await lerEntradas(job.id))
    const sources = new Set<string>()
    const files = [...job.inputFiles, ...(read ? filesOf(read) : []).map(({ arquivo }) => arquivo)]
    if (await takesIdentitiesOut(job)) for (const path of files) sources.add(path)
    const made = new Set([...sources].flatMap((path) => [path, placeOf(path)]))
    // Each step stands before those that lie behind it.
    for (const { made: here, from, run, deidentified } of read?.origins?.steps ?? []) {
      if (!deidentified && !secretParameter({ id: run?.scriptId ?? '' }) && !made.has(here)) continue
      for (const path of from) {
        sources.add(path)
        made.add(path).add(placeOf(path))
      }
    }
    if (!sources.size) return new SourceNames(new Map())
    const recorded = [...(read?.arquivos ?? []), ...(read?.origins?.files ?? [])]
    const digests = new Map(recorded.map(({ arquivo, sha256 }) => [arquivo, sha256]))
    const others = [job.jobDir, ...files, ...digests.keys()].filter((path) => !sources.has(path))
    return new SourceNames(await namesOf([...sources], digests, others))
  }

  get areAny(): boolean {
    return this.names.size > 0
  }

  /** The same value with other texts. */
  hideIn<T>(value: T): T {
    if (!this.areAny) return value
    if (typeof value === 'string') return this.hideInText(value) as T
    if (Array.isArray(value)) return value.map((one) => this.hideIn(one)) as T
    if (!isRecord(value)) return value
    return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, this.hideIn(one)])) as T
  }

  private hideInText(text: string): string {
    let hidden = ''
    let end = 0
    for (const { index } of text.matchAll(this.starts)) {
      if (index < end) continue
      const length = this.lengths.find((length) => this.names.has(text.slice(index, index + length)))
      if (!length) continue
      hidden += text.slice(end, index) + this.names.get(text.slice(index, index + length))
      end = index + length
    }
    return hidden + text.slice(end)
  }
}

/** For what a run's report shows. */
export async function hiderOfSources(job: JobRecord): Promise<<T>(value: T) => T> {
  const names = await SourceNames.of(job)
  return (value) => names.hideIn(value)
}

/** What a step says that it has made: a run's folder, or a converted file. */
function placeOf(path: string): string {
  return runFolderOf(path) ?? path
}

/** What stands for each source, and for their folders: in texts, in JSON and in R. */
async function namesOf(
  sources: string[],
  digests: Map<string, string>,
  others: string[],
): Promise<Map<string, string>> {
  const names = new Map<string, string>()
  for (const [i, path] of sources.entries()) {
    const digest = digests.get(path)
    const name = [`entrada-${i + 1}`, ...(digest ? [shortDigest(digest)] : [])].join('-')
    names.set(path, name)
    const file = basename(path)
    const stem = basename(file, extname(file))
    // The copies are called by their number, and without an ending other numbers may look alike.
    const isTelling = /\p{L}{3}/u.test(stem) || (/\d{5}/.test(stem) && file !== stem)
    if (isTelling && !(Number(stem) <= sources.length)) names.set(file, name)
    await pause.ifDue()
  }
  // Folders are called after people, too.
  for (const path of sources) {
    let folder = dirname(path)
    while (
      !names.has(folder) &&
      !others.some((other) => other.startsWith(folder + sep)) &&
      folder !== dirname(folder)
    ) {
      names.set(folder, 'entradas')
      folder = dirname(folder)
    }
  }
  for (const [found, instead] of [...names]) {
    await pause.ifDue()
    names.set(JSON.stringify(found).slice(1, -1), instead).set(toRLiteral(found).slice(1, -1), instead)
  }
  return names
}
