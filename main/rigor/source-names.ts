import { isUtf8 } from 'node:buffer'
import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { withoutEnding } from '../../shared/files'
import type { JobRecord } from '../../shared/jobs'
import type { InputsRecord } from '../../shared/rigor'
import { isRecord } from '../../shared/values'
import { pause } from '../app'
import { peopleInDicom } from '../imaging'
import { JOB_SCRIPT_FILE, type LeftFile } from '../jobs'
import { hasUsualName, isMadeOfNames, isOwnWord, personOf, spellingsOf } from '../privacy'
import { toRLiteral } from '../r'
import { findMeta } from '../scripts'
import { shortDigest } from './inputs'
import { runFolderOf } from './origins'
import { replacerOf } from './replacements'
import { isReview } from './review'
import { inputsOf } from './run-record'
import { type TellingFiles, tellingFiles } from './telling-files'

const LINE_END = 10

/**
 * Beside copies without identities, what leaves names files and folders that may tell whose they are by a number and a digest, wherever
 * their names stand as whole words. Short codes and words that this application's own texts use tell nobody: "sub-01", "T1_scan".
 */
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
    const { files, copies } = telling
    const kept = foldersAround([job.jobDir, ...copies])
    const keptWords = new Set(Array.from(kept, (folder) => basename(folder)))
    const people = await peopleInDicom([...files.keys()])
    const patients = [...new Set(people.flatMap((person) => personOf(person).names))]
    const names: Names = { inTexts: new Map(), inNames: new Map(), keptWords, patients }
    await nameFiles(files, await libraryCode(job), names)
    await nameFolders(files, kept, names)
    nameAdded(left, names)
    namePatients(names)
    const reviews = read.origins?.steps.flatMap(({ review }) => review ?? []) ?? []
    const results = [
      ...job.artifacts.flatMap(({ path }) => path ?? []),
      ...left.map(({ caminho }) => caminho),
    ]
    nameResults([...results, ...reviews], names)
    for (const [found, name] of [...names.inTexts]) {
      for (const written of escapedFormsOf(found)) names.inTexts.set(written, name)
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
  /** What the folders around the copies are called, such as the pseudonym. */
  keptWords: Set<string>
  /** The words of their names, as the images that were read tell them. */
  patients: string[]
}

/** All folders in which they lie, near and far. */
function foldersAround(paths: string[]): Set<string> {
  const folders = new Set<string>()
  for (const path of paths) {
    for (let folder = dirname(path); !folders.has(folder); folder = dirname(folder)) folders.add(folder)
  }
  return folders
}

async function nameFiles(files: TellingFiles['files'], code: string, names: Names): Promise<void> {
  let count = 0
  for (const [path, digest] of files) {
    const name = [`entrada-${++count}`, ...(digest ? [shortDigest(digest)] : [])].join('-')
    const run = runFolderOf(path)
    names.inTexts.set(path, run ? join(run, name) : name)
    await pause.ifDue()
    const file = basename(path)
    const stem = withoutEnding(file)
    // The copies are called by their number.
    if (Number(stem) <= files.size) continue
    // "301.5" may be any number.
    if (file !== stem && Number.isNaN(Number(file)) && !code.includes(file)) {
      // R's own function makes "a.nii" of "a.nii.gz".
      for (const written of [file, file.replace(/\.gz$/i, '')]) names.inTexts.set(written, name)
    }
    nameWord(stem, name, names)
  }
}

/** Folders are called after people, too. */
async function nameFolders(files: TellingFiles['files'], kept: Set<string>, names: Names): Promise<void> {
  let count = 0
  for (const path of files.keys()) {
    await pause.ifDue()
    // Those of runs are not.
    if (runFolderOf(path)) continue
    let folder = dirname(path)
    while (!names.inTexts.has(folder) && !kept.has(folder) && folder !== dirname(folder)) {
      const name = `entradas-${++count}`
      names.inTexts.set(folder, name)
      // Results of files without a code of their own bear that of the person's folder, without its blanks.
      const called = basename(folder)
      for (const word of [called, called.replaceAll(' ', '')]) nameWord(word, name, names)
      folder = dirname(folder)
    }
  }
}

/** Masks that somebody has drawn beside the results, for example. Their reviews are called after them. */
function nameAdded(left: LeftFile[], names: Names): void {
  let count = 0
  for (const { caminho, state } of left) {
    if (state !== 'later' || isReview(caminho)) continue
    nameWord(withoutEnding(basename(caminho)), `acrescentado-${++count}`, names)
  }
}

/** Results may be called after people after whom no file is. "TSE" is a name, and a sequence. */
function namePatients(names: Names): void {
  const { patients, inNames, keptWords } = names
  const words = patients.filter((word) => word.length > 3 && !inNames.has(word) && !keptWords.has(word))
  for (const [i, word] of words.entries()) {
    nameWord(word, `nome-${i + 1}`, names)
    inNames.set(word, `nome-${i + 1}`)
  }
}

/**
 * What a file or folder is called is hidden in the names of results, unless it is a short code. In texts it is only where it holds somebody's
 * name or a long number: any other word may mean something else there.
 */
function nameWord(word: string, name: string, { inTexts, inNames, keptWords, patients }: Names): void {
  if (keptWords.has(word)) return
  const people = peopleIn(word, patients)
  const others = word.match(BEYOND_CODES)?.filter((part) => !isOwnWord(part)) ?? []
  const isNumbered = /\p{L}/u.test(word) && others.some((part) => /\d/.test(part))
  if (people.length > 0 || others.length > 0) inNames.set(word, name)
  if (people.length > 0 || isNumbered) inTexts.set(word, name)
  for (const person of people) {
    for (const names of [inTexts, inNames]) {
      if (!names.has(person) && !keptWords.has(person)) names.set(person, name)
    }
  }
}

/** Short codes such as "sub-01", "T1w" and "IM00012" tell nobody. */
const BEYOND_CODES = /\p{L}{4,}|\p{Lo}|[1-9]\d{4}/gu

/**
 * "Ana_Souza" and "Souza" for "sub-01_Ana_Souza_T1w", with that itself: words that are made of usual names, or begin or end with one of a
 * patient's. One that our own texts use, too, counts only beside others, as in "campos_1951".
 */
function peopleIn(name: string, patients: string[]): string[] {
  const isPatients = (word: string) =>
    spellingsOf(word).some((one) => patients.some((patient) => isCalledAfter(one, patient)))
  const found = [...name.matchAll(/[\p{L}\p{M}]+/gu)].filter(
    ([word]) => isMadeOfNames(word) || isPatients(word),
  )
  const [first, last] = [found[0], found.at(-1)]
  if (!first || !last) return hasUsualName(name.replaceAll('_', ' ')) ? [name] : []
  const parts = [name.slice(first.index, last.index + last[0].length), ...found.map(([word]) => word)]
  // "TSE" is a name, and a sequence.
  const long = [name, ...parts.filter((part) => part.length > 3)]
  return long.filter((part) => isMadeOfNames(part) || !isOwnWord(part))
}

function isCalledAfter(word: string, patient: string): boolean {
  // "ana" begins "analysis".
  const isShort = /^[a-z]{1,3}$/.test(patient)
  return word === patient || (!isShort && (word.startsWith(patient) || word.endsWith(patient)))
}

/** As the package calls them, also where part of that is what an input is called. */
function nameResults(paths: string[], { inTexts, inNames }: Names): void {
  const hide = replacerOf(inNames)
  for (const file of paths.map((path) => basename(path))) inTexts.set(file, hide(file))
}

/** In JSON, as this application writes it, as Python does and as our R library does, in R's code, and in addresses. */
function escapedFormsOf(text: string): string[] {
  const escaped = (one: string) => `\\u${one.charCodeAt(0).toString(16).padStart(4, '0')}`
  const json = JSON.stringify(text).slice(1, -1)
  return [
    json,
    json.replace(/[^ -~]/g, escaped),
    text.replace(/["\\]|[^ -~]/g, escaped),
    toRLiteral(text).slice(1, -1),
    // It refuses half a character, which the buffer replaces.
    encodeURI(Buffer.from(text).toString()),
  ]
}

/** What the library's own cards mention is called after nobody. Empty when somebody else wrote the code. */
async function libraryCode({ scriptId, codeEdited, jobDir }: JobRecord): Promise<string> {
  if (codeEdited || !findMeta(scriptId)?.builtin) return ''
  return readFile(join(jobDir, JOB_SCRIPT_FILE), 'utf8').catch(() => '')
}
