import { mkdirSync, mkdtempSync, readdirSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createFakeHost } from '../../host/fake'
import { useHost } from '../app'
import { dropDraft, keepDraft, listDrafts, readDraft, volumesWithDrafts } from '.'

let person = 1
vi.mock('../portal', () => ({
  getStatus: () => ({ state: 'signed-in', session: { user: { id: person } } }),
  hasBeenSignedIn: (id: number) => id <= 2,
}))

let userData: string
beforeEach(() => {
  person = 1
  userData = mkdtempSync(join(tmpdir(), 'drafts-'))
  restart()
})

const restart = () => useHost(createFakeHost({ folders: { userData } }))
const VOLUME = '/dados/ação "1"/t1.nii.gz'
const draft = {
  id: 'a',
  kind: 'mask' as const,
  of: VOLUME,
  person: 1,
  text: 'Lesão\n2',
  bytes: Uint8Array.of(10, 0, 7),
}

test('what is kept outlives the process, for its person, until it is dropped', async () => {
  await keepDraft(draft)
  await keepDraft({ ...draft, bytes: Uint8Array.of(10, 9) })
  await keepDraft({ ...draft, id: 'b', kind: 'code', of: 'card' })
  await keepDraft({ ...draft, id: 'c', of: '/t2.nii', proposal: '/jobs/1/out/lesao.nii' })
  restart()
  expect(await listDrafts(['mask'], VOLUME)).toEqual([expect.objectContaining({ id: 'a', of: VOLUME })])
  expect(await readDraft('a')).toEqual({ text: 'Lesão\n2', bytes: Uint8Array.of(10, 9) })

  person = 2
  expect(await listDrafts(['mask', 'code'], null)).toEqual([])
  await expect(readDraft('a')).rejects.toThrow('não existe mais')
  await dropDraft('a')
  // The first one's work goes on being kept, and stays theirs.
  await keepDraft({ ...draft, bytes: Uint8Array.of(10, 11) })
  await expect(keepDraft({ ...draft, person: 2 })).rejects.toThrow()
  await expect(keepDraft({ ...draft, id: 'd', person: 3 })).rejects.toThrow()
  expect((await volumesWithDrafts()).toSorted()).toEqual(
    [VOLUME, '/jobs/1/out/lesao.nii', '/t2.nii'].toSorted(),
  )

  person = 1
  await Promise.all([keepDraft(draft), dropDraft('a')])
  await dropDraft('c')
  expect(await volumesWithDrafts()).toEqual([])
  expect(readdirSync(join(userData, 'drafts'))).toEqual(['b.draft'])
})

test('work on a conversion is found again once that was made anew', async () => {
  const conversion = (key: string) => join(userData, 'cache', 'convertidos', key)
  for (const key of ['old', 'new']) {
    mkdirSync(conversion(key), { recursive: true })
    writeFileSync(join(conversion(key), 'origem.json'), '"/d/T1.mgz"')
  }
  await keepDraft({ ...draft, of: join(conversion('old'), 'T1.nii.gz') })
  await keepDraft({ ...draft, id: 'b', of: '/d/T1.mgz' })
  for (const of of ['/d/T1.mgz', join(conversion('new'), 'T1.nii.gz')]) {
    expect((await listDrafts(['mask'], of)).map(({ id }) => id).sort()).toEqual(['a', 'b'])
  }
  expect(await listDrafts(['mask'], '/d/T2.mgz')).toEqual([])
})

test('a damaged file hides no other, and half a one is removed', async () => {
  await keepDraft(draft)
  await keepDraft({ ...draft, id: 'b' })
  truncateSync(join(userData, 'drafts', 'a.draft'), 20)
  writeFileSync(join(userData, 'drafts', 'c.draft.part'), '{')
  restart()
  expect((await listDrafts(['mask'], null)).map(({ id }) => id)).toEqual(['b'])
  expect(readdirSync(join(userData, 'drafts'))).toEqual(['a.draft', 'b.draft'])
})
