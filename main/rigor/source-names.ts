import { isUtf8 } from 'node:buffer'
import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { withoutEnding } from '../../shared/files'
import type { JobRecord } from '../../shared/jobs'
import type { InputsRecord } from '../../shared/rigor'
import { isRecord } from '../../shared/values'
import { pause } from '../app'
import { JOB_SCRIPT_FILE, type LeftFile } from '../jobs'
import { mayNameSomebody } from '../privacy'
import { toRLiteral } from '../r'
import { findMeta } from '../scripts'
import { shortDigest } from './inputs'
import { runFolderOf } from './origins'
import { replacerOf } from './replacements'
import { isReview } from './review'
import { inputsOf } from './run-record'
import { type TellingFiles, tellingFiles } from './telling-files'

const LINE_END = 10

/** Beside copies without identities, what leaves names the files that may tell whose they are by a number and a digest. */
export class SourceNames {
  /** For the name of a result: it may be called after what was read. */
  readonly hideInName: (name: string) => string
  private readonly hideInText: (text: string) => string

  private constructor({ inTexts, inNames }: Names) {
    this.hideInName = replacerOf(inNames)
    this.hideInText = replacerOf(inTexts)
  }

  /**
   * null for a run that neither made nor read such copies.
   * @param left What lies among its results, if that leaves, too.
   */
  static async of(job: JobRecord, read: InputsRecord, left: LeftFile[] = []): Promise<SourceNames | null> {
    const telling = await tellingFiles(job, read)
    if (!telling) return null
    const names: Names = { inTexts: new Map(), inNames: new Map() }
    const { files, copies } = telling
    // These folders, such as the pseudonym's, keep their names.
    const kept = foldersAround([job.jobDir, ...copies])
    const keptWords = new Set(Array.from(kept, (folder) => basename(folder)))
    await nameFiles(files, keptWords, await libraryCode(job), names)
    await nameFolders(files, kept, keptWords, names)
    nameAdded(left, names)
    const reviews = read.origins?.steps.flatMap(({ review }) => review ?? []) ?? []
    const results = [
      ...job.artifacts.flatMap(({ path }) => path ?? []),
      ...left.map(({ caminho }) => caminho),
    ]
    nameResults([...results, ...reviews], names)
    for (const [found, name] of [...names.inTexts]) {
      for (const written of spellingsOf(found)) names.inTexts.set(written, name)
      await pause.ifDue()
    }
    return new SourceNames(names)
  }

  /** The same value with other texts. */
  hideIn<T>(value: T): T {
    if (typeof value === 'string') return this.hideInText(value) as T
    if (Array.isArray(value)) return value.map((one) => this.hideIn(one)) as T
    if (!isRecord(value)) return value
    return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, this.hideIn(one)])) as T
  }

  /** The same file, cut between lines. What holds a zero byte is no text and stays as it is. */
  async *hideInPieces(pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
    let held: Uint8Array[] = []
    let isText: boolean | undefined
    const release = () => {
      const lines = Buffer.concat(held)
      held = []
      // As Latin 1 every other byte comes out as it was.
      const encoding = isUtf8(lines) ? 'utf8' : 'latin1'
      return Buffer.from(this.hideInText(lines.toString(encoding)), encoding)
    }
    for await (const piece of pieces) {
      isText ??= !piece.includes(0)
      if (!isText) {
        yield piece
        continue
      }
      const end = piece.lastIndexOf(LINE_END) + 1
      held.push(piece.subarray(0, end))
      if (end > 0) yield release()
      held.push(piece.subarray(end))
    }
    yield release()
  }
}

/** For what a run's report shows. */
export async function hiderOfSources(job: JobRecord): Promise<<T>(value: T) => T> {
  const names = await SourceNames.of(job, await inputsOf(job))
  return (value) => names?.hideIn(value) ?? value
}

/** What stands for what. */
interface Names {
  inTexts: Map<string, string>
  inNames: Map<string, string>
}

/** All folders in which they lie, near and far. */
function foldersAround(paths: string[]): Set<string> {
  const folders = new Set<string>()
  for (const path of paths) {
    for (let folder = dirname(path); !folders.has(folder); folder = dirname(folder)) folders.add(folder)
  }
  return folders
}

async function nameFiles(
  files: TellingFiles['files'],
  keptWords: Set<string>,
  code: string,
  { inTexts, inNames }: Names,
): Promise<void> {
  let count = 0
  for (const [path, digest] of files) {
    const name = [`entrada-${++count}`, ...(digest ? [shortDigest(digest)] : [])].join('-')
    const run = runFolderOf(path)
    inTexts.set(path, run ? join(run, name) : name)
    await pause.ifDue()
    const file = basename(path)
    const stem = withoutEnding(file)
    // The copies are called by their number.
    if (Number(stem) <= files.size) continue
    // Without an ending it may be any word, and "301.5" any number.
    const isFileName = file === stem ? tellsOfPeople(file) : Number.isNaN(Number(file))
    if (isFileName && !code.includes(file)) {
      // R's own function makes "a.nii" of "a.nii.gz".
      for (const written of [file, file.replace(/\.gz$/i, '')]) inTexts.set(written, name)
    }
    if (keptWords.has(stem)) continue
    if (/\p{L}{3}|\P{ASCII}|\d{5}/u.test(stem)) inNames.set(stem, name)
    if (tellsOfPeople(stem)) inTexts.set(stem, name)
  }
}

/** Folders are called after people, too. */
async function nameFolders(
  files: TellingFiles['files'],
  kept: Set<string>,
  keptWords: Set<string>,
  { inTexts, inNames }: Names,
): Promise<void> {
  let count = 0
  for (const path of files.keys()) {
    await pause.ifDue()
    // Those of runs are not.
    if (runFolderOf(path)) continue
    let folder = dirname(path)
    while (!inTexts.has(folder) && !kept.has(folder) && folder !== dirname(folder)) {
      const name = `entradas-${++count}`
      inTexts.set(folder, name)
      // Results of files without a code of their own bear that of the person's folder, without its blanks.
      const called = basename(folder)
      for (const word of [called, called.replaceAll(' ', '')]) {
        if (!tellsOfPeople(word) || keptWords.has(word)) continue
        for (const names of [inTexts, inNames]) names.set(word, name)
      }
      folder = dirname(folder)
    }
  }
}

/** Masks that somebody has drawn beside the results, for example. Their reviews are called after them. */
function nameAdded(left: LeftFile[], { inNames }: Names): void {
  let count = 0
  for (const { caminho, state } of left) {
    const stem = withoutEnding(basename(caminho))
    if (state === 'later' && !isReview(caminho) && tellsOfPeople(stem)) {
      inNames.set(stem, `acrescentado-${++count}`)
    }
  }
}

/** By a name, or by a long number beside letters. "ana" alone would be found in "semana". */
function tellsOfPeople(word: string): boolean {
  if (!/\p{L}/u.test(word)) return false
  return /\d{5}/.test(word) || (/.{5}|\p{Lo}/u.test(word) && mayNameSomebody(word.replace(/^sub-/, '')))
}

/** As the package calls them, also where part of that is what an input is called. */
function nameResults(paths: string[], { inTexts, inNames }: Names): void {
  const hide = replacerOf(inNames)
  for (const file of paths.map((path) => basename(path))) inTexts.set(file, hide(file))
}

/** In JSON, as this application writes it, as Python does and as our R library does, and in R's code. */
function spellingsOf(text: string): string[] {
  const escaped = (one: string) => `\\u${one.charCodeAt(0).toString(16).padStart(4, '0')}`
  const json = JSON.stringify(text).slice(1, -1)
  return [
    json,
    json.replace(/[^ -~]/g, escaped),
    text.replace(/["\\]|[^ -~]/g, escaped),
    toRLiteral(text).slice(1, -1),
  ]
}

/** What the library's own cards mention is called after nobody. Empty when somebody else wrote the code. */
async function libraryCode({ scriptId, codeEdited, jobDir }: JobRecord): Promise<string> {
  if (codeEdited || !findMeta(scriptId)?.builtin) return ''
  return readFile(join(jobDir, JOB_SCRIPT_FILE), 'utf8').catch(() => '')
}
