import { isAbsolute, normalize } from 'node:path'
import { type Child, startChild } from './children'
import { MAX_CAMINHO } from './containment'
import { owing, SHORT_PATIENCE_MS, shareOf } from './mounts'
import { workspaceDir } from './paths'
import { Refusal } from './refusal'
import { t } from './translation'

/** A disk that sleeps needs a while to wake up. */
const PATIENCE_MS = 10_000

/** By the folder where each network share is mounted. */
const shares = new Map<string, Share>()

let chosenPlaces: () => unknown[] = () => []

/** Handed over at start-up: the places that people work with besides the workspace. */
export function useChosenPlaces(places: () => unknown[]): void {
  chosenPlaces = places
}

/**
 * A network share whose server is gone lets everybody wait who asks it anything, perhaps for ever. So before a request
 * touches one, a small program asks it: that can be left waiting, while a file operation of ours would hold one of the
 * few threads for them, and keep the back end from ending. The request is refused when no answer comes.
 */
export async function requireAnswers(request: unknown): Promise<void> {
  /** One path on each share. */
  const asked = (value: unknown, patienceMs: number) =>
    [...new Map(pathsIn(value).map((path) => [shareOf(path), path]))].map(async ([share, path]) => {
      const isSilent = share !== null && !(await answers(share, path, patienceMs))
      return isSilent ? share : null
    })
  // Whether a path lies in one of these is often asked; see `isSilent`.
  const others = asked([workspaceDir(), ...chosenPlaces()], SHORT_PATIENCE_MS)
  const silent = (await Promise.all(asked(request, PATIENCE_MS))).find((share) => share !== null)
  if (silent) throw new Refusal('no-answer', t('erro.disco.sem_resposta', { pasta: silent }))
  await Promise.all(others)
}

function answers(folder: string, path: string, patienceMs: number): Promise<boolean> {
  const share = shares.get(folder) ?? new Share(folder)
  shares.set(folder, share)
  return share.answers(path, patienceMs)
}

/** Asks one share, and never a second time before it has answered. */
class Share {
  private asker: Child | null = null
  private question: { answer: Promise<true>; settle: () => void } | null = null

  constructor(private readonly folder: string) {}

  async answers(path: string, patienceMs: number): Promise<boolean> {
    this.question ??= this.ask(path)
    const { answer } = this.question
    const left = (owing.get(this.folder) ?? 0) + patienceMs - Date.now()
    if (left <= 0) return false
    const late = new Promise<false>((resolve) => {
      setTimeout(resolve, left, false).unref()
    })
    return Promise.race([answer, late])
  }

  private ask(path: string) {
    let settle = () => {}
    const answer = new Promise<true>((resolve) => {
      settle = () => resolve(true)
    })
    this.asker ??= this.startAsker()
    this.asker.input?.write(`${path.replaceAll('\n', '?')}\n`)
    owing.set(this.folder, Date.now())
    return { answer, settle }
  }

  private startAsker(): Child {
    const settled = () => {
      owing.delete(this.folder)
      this.question?.settle()
      this.question = null
    }
    // What a share is asked about its space it never answers from memory.
    const loop = 'while IFS= read -r path; do stat -f "$path" || stat -f "$0"; echo >&3; done 3>&1 >&2'
    const asker = startChild('/bin/sh', ['-c', loop, this.folder], { input: true, onStdoutLine: settled })
    void asker.end.then(() => {
      this.asker = null
      settled()
    })
    return asker
  }
}

/** The paths that a request names, also in its lists and records. */
function pathsIn(value: unknown, depth = 4): string[] {
  if (typeof value === 'string') {
    // Texts can be as long as the files that they are written to.
    const path = value.length <= MAX_CAMINHO ? value.trim() : ''
    return isAbsolute(path) ? [normalize(path)] : []
  }
  if (depth === 0 || typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return []
  return Object.values(value).flatMap((item) => pathsIn(item, depth - 1))
}
