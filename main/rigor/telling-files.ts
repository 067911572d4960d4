import type { JobRecord } from '../../shared/jobs'
import type { InputsRecord, OriginStep } from '../../shared/rigor'
import { secretParameter } from '../../shared/scripts'
import { takesIdentitiesOut } from '../jobs'
import { inputMarks } from './inputs'
import { filesOf, runFolderOf, traceOrigins } from './origins'

export interface TellingFiles {
  /** With the digests of what they held, as far as anybody recorded them. */
  files: Map<string, string>
  /** The copies that it made or read, and what runs have made from nothing else. */
  copies: string[]
}

/**
 * The files whose names may tell whose the copies without identities are that a run made or read: those from which they were
 * made, and whatever else was read beside them. null when there are no such copies.
 */
export async function tellingFiles(job: JobRecord, read: InputsRecord): Promise<TellingFiles | null> {
  const recorded = filesOf(read)
  const opened = new Set(recorded.map(({ arquivo }) => arquivo))
  // A run that soon failed names files that it never opened, of which its record tells nothing.
  const unopened = [...(await inputMarks(job)).keys()].filter((path) => !opened.has(path))
  const origins = [
    read.origins,
    await traceOrigins({ ...read, arquivos: [], ausentes: unopened, alterados: [] }),
  ]
  const first = origins.flatMap((each) => each?.files ?? [])
  const steps = origins.flatMap((each) => each?.steps ?? [])
  const makesCopies = await takesIdentitiesOut(job)
  if (!makesCopies && !steps.some(madeCopies)) return null
  const given = [...opened, ...unopened]
  const digests = new Map([...recorded, ...first].map(({ arquivo, sha256 }) => [arquivo, sha256]))
  const all = new Set([...given, ...steps.flatMap(({ from }) => from), ...digests.keys()])
  const copies = makesCopies
    ? new Set(job.artifacts.flatMap(({ path }) => path ?? []))
    : copiesAmong(given, steps)
  const files = [...all].filter((path) => !copies.has(path))
  // Whoever has put a file beside copies has also given it its name.
  for (const { made, byHand } of steps) if (byHand) copies.delete(made)
  return { files: new Map(files.map((path) => [path, digests.get(path) ?? ''])), copies: [...copies] }
}

function copiesAmong(given: string[], steps: OriginStep[]): Set<string> {
  const makers = new Map(steps.map((step) => [step.made, step]))
  const makerOf = (path: string) => makers.get(path) ?? makers.get(runFolderOf(path) ?? '')
  const known = new Map<string, boolean>()
  const isCopy = (path: string): boolean => {
    const answer = known.get(path)
    if (answer !== undefined) return answer
    known.set(path, false)
    const maker = makerOf(path)
    const isOne = maker !== undefined && (madeCopies(maker) || maker.from.every(isCopy))
    known.set(path, isOne)
    return isOne
  }
  const copies = new Set<string>()
  // It grows on the way.
  const passed = new Set(given)
  for (const path of passed) {
    if (isCopy(path)) copies.add(path)
    const maker = makerOf(path)
    // Copies of copies were to hide what these are called, too.
    if (maker && !madeCopies(maker)) for (const from of maker.from) passed.add(from)
  }
  return copies
}

/** Runs of earlier versions have noted only which card they were of. */
function madeCopies({ deidentified, run }: OriginStep): boolean {
  return deidentified === true || secretParameter({ id: run?.scriptId ?? '' }) !== null
}
