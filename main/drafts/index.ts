/** Unsaved work, each piece in a file of its own: of its person, and of the volume or card that it belongs to. */

import { mkdir, open, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import {
  DRAFT_KINDS,
  type Draft,
  type DraftContent,
  type DraftKind,
  type DraftToKeep,
} from '../../shared/drafts'
import { messageOf } from '../../shared/result'
import {
  createTurns,
  diskReason,
  log,
  paths,
  perHost,
  Refusal,
  readAt,
  t,
  writeLargeFileAtomic,
} from '../app'
import { convertedFrom } from '../convert'
import { getStatus, hasBeenSignedIn } from '../portal'

const ENDING = '.draft'
const LINE_END = 10
/** Each of two paths has at most 4,096 characters, of up to six bytes in JSON. */
const MAX_HEAD_BYTES = 64 * 1024

type Head = Omit<Draft, 'id'> & { person: number }

const VOLUME_KINDS: readonly DraftKind[] = ['mask', 'annotations']

const state = perHost(() => ({ heads: null as Promise<Map<string, Head>> | null, inTurn: createTurns() }))

/** The paths of all volumes, and of the models' proposals, for which anybody's unsaved work is kept. */
export async function volumesWithDrafts(): Promise<string[]> {
  const heads = [...(await readHeads()).values()].filter(({ kind }) => VOLUME_KINDS.includes(kind))
  return [...new Set(heads.flatMap(({ of, proposal }) => (proposal ? [of, proposal] : [of])))]
}

/** The signed-in person's, the newest first. */
export function listDrafts(kinds: readonly DraftKind[], of: string | null): Promise<Draft[]> {
  // What is being written now is one of them.
  return state().inTurn(async () => {
    const wanted = of === null ? null : new Set(await sourcesOf(of))
    const found: Draft[] = []
    for (const [id, head] of await readHeads()) {
      if (!isOwn(head) || !kinds.includes(head.kind)) continue
      const { person, ...draft } = head
      const isWanted = !wanted || (await sourcesOf(head.of)).some((source) => wanted.has(source))
      if (isWanted) found.push({ id, ...draft })
    }
    return found.sort((a, b) => b.savedAt.localeCompare(a.savedAt))
  })
}

/** Work may have begun on a conversion, which lies elsewhere once it is made anew. */
async function sourcesOf(path: string): Promise<string[]> {
  return (await convertedFrom(path))?.files ?? [path]
}

/** Also when the session of whoever did the work has ended meanwhile. */
export function keepDraft({ id, text, bytes, ...draft }: DraftToKeep): Promise<null> {
  return state().inTurn(async () => {
    const heads = await readHeads()
    const person = heads.get(id)?.person ?? draft.person
    if (person !== draft.person || !hasBeenSignedIn(person)) {
      throw new Refusal('unauthenticated', t('erro.ipc.sem_sessao'))
    }
    const head: Head = { ...draft, savedAt: new Date().toISOString() }
    try {
      const lines = [head, text].map((line) => `${JSON.stringify(line)}\n`).join('')
      await writeLargeFileAtomic(placeOf(id), [Buffer.from(lines), bytes])
    } catch (error) {
      throw new Refusal('write-failed', t('erro.gravar.falhou', { detalhe: diskReason(error) }))
    }
    heads.set(id, head)
    return null
  })
}

export async function readDraft(id: string): Promise<DraftContent> {
  const head = (await readHeads()).get(id)
  if (!head || !isOwn(head)) throw new Refusal('not-found', t('erro.disco.rascunho'))
  const file = await readFile(placeOf(id))
  const headEnd = file.indexOf(LINE_END) + 1
  const textEnd = file.indexOf(LINE_END, headEnd) + 1
  return {
    text: JSON.parse(file.toString('utf8', headEnd, textEnd)),
    bytes: new Uint8Array(file.subarray(textEnd)),
  }
}

export function dropDraft(id: string): Promise<null> {
  return state().inTurn(async () => {
    const heads = await readHeads()
    const head = heads.get(id)
    if (!head || !isOwn(head)) return null
    await rm(placeOf(id), { force: true })
    heads.delete(id)
    return null
  })
}

function readHeads(): Promise<Map<string, Head>> {
  state().heads ??= readFolder()
  return state().heads!
}

async function readFolder(): Promise<Map<string, Head>> {
  const heads = new Map<string, Head>()
  await mkdir(folder(), { recursive: true }).catch(() => {})
  for (const name of await readdir(folder()).catch(() => [])) {
    if (!name.endsWith(ENDING)) {
      // The application died while it wrote this one.
      await rm(join(folder(), name), { force: true }).catch(() => {})
      continue
    }
    try {
      heads.set(name.slice(0, -ENDING.length), await readHead(join(folder(), name)))
    } catch (error) {
      log.warn(`[drafts] ${name}: ${messageOf(error)}`)
    }
  }
  return heads
}

async function readHead(path: string): Promise<Head> {
  const file = await open(path)
  try {
    const start = await readAt(file, 0, Buffer.alloc(MAX_HEAD_BYTES))
    const head: Head = JSON.parse(start.toString('utf8', 0, start.indexOf(LINE_END)))
    const isWhole =
      DRAFT_KINDS.includes(head.kind) && [head.of, head.savedAt].every((text) => typeof text === 'string')
    if (!isWhole) throw new Error('not a draft')
    return head
  } finally {
    await file.close()
  }
}

function folder(): string {
  return join(paths.userDataDir(), 'drafts')
}

function placeOf(id: string): string {
  return join(folder(), id + ENDING)
}

function isOwn(head: Head): boolean {
  return head.person === person()
}

/** People who share a machine don't get each other's. */
function person(): number {
  const status = getStatus()
  if (status.state !== 'signed-in') throw new Refusal('unauthenticated', t('erro.ipc.sem_sessao'))
  return status.session.user.id
}
