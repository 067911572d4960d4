/*
 * Tests the cohort store, the filter of participants and the reading of recoding maps. Calls to
 * the back end are held and pile up in a shared list in the order they were made, so a test
 * decides when each one is answered and can let an early call finish last. The index of an answer
 * is therefore the position of its call. The cases for the filter and the maps are tables that
 * yield one test per entry.
 */
import { beforeEach, expect, test } from 'vitest'
import { CHANNELS } from '../../bridge/channels'
import type { Cohort, CohortExclusion, CohortParticipant } from '../../shared/cohorts'
import { t, useStore } from '../shell'
import { type Asked, answerTo, holdAnswers } from '../shell/dev/heldAnswers'
import { abrir, forget, gravar, remover, useCohorts } from './cohorts'
import { interpretarMapa } from './recodings'
import { filterUnits, MAX_LINHAS_TELA, type UnitFilter, unitsOf } from './units'

let asked: Asked[]

// The stores outlive a single test: without this reset the cohort and the toasts of one would be
// seen by the next.
beforeEach(() => {
  asked = holdAnswers()
  forget()
  useStore.setState({ toasts: [] })
})

const answer = (index: number, value: unknown) => answerTo(asked[index], value)

/**
 * Holds just the fields these tests need. The cast hides the others, so code that starts to read
 * one of them finds undefined here.
 */
const cohort = (id: string, more: Partial<Cohort> = {}) =>
  ({
    id,
    colunaSitio: 'site',
    participantes: [],
    exclusoes: [],
    pseudonimos: {},
    ...more,
  }) as unknown as Cohort
const good = (data: unknown) => ({ ok: true, data })
/** As the back end answers it. */
const packed = (id: string, exclusoes: unknown[] = []) => {
  // Participants and rows arrive as encoded JSON, not as arrays; these are the bytes of an empty
  // list.
  const none = new TextEncoder().encode('[]')
  return good({ id, exclusoes, participantes: none, largo: { linhas: none } })
}
/**
 * Gives the id once the cohort is read, otherwise the state of the reading, or undefined when
 * nothing is open.
 */
const open = () => {
  const { coorte } = useCohorts.getState()
  return coorte?.state === 'read' ? coorte.data.id : coorte?.state
}
/**
 * A failure is compared by its message, and a toast without one, such as the notice of a save, by
 * its title.
 */
const toasts = () => useStore.getState().toasts.map(({ title, message }) => message ?? title)

test('the cohort chosen last is the one that opens, whatever comes late', async () => {
  abrir('a')
  abrir('b')
  await answer(1, packed('b'))
  // Asked first but answered last: abrir('b') has raised the counter since, so read drops this
  // answer.
  await answer(0, packed('a'))
  expect(open()).toBe('b')
})

test('an edit sends what changes, keeps the site column, and shows the cohort as it is afterwards', async () => {
  abrir('a')
  await answer(0, packed('a'))
  const exclusoes = [{ participanteId: 'sub-01', motivo: 'sem imagem' }]
  const saved = gravar(cohort('a'), { exclusoes })
  // Call 0 was the reading by abrir, so call 1 is the save. The change names only exclusoes;
  // gravar adds the id and the site column from the cohort.
  expect(asked[1]!.args).toEqual([expect.objectContaining({ id: 'a', colunaSitio: 'site', exclusoes })])
  await answer(1, good({}))
  // Nobody loses their place in a list while it is read again.
  expect(open()).toBe('a')
  // gravar starts both readings together after the save, the list first, which is why answer 2 is
  // a list and answer 3 a cohort.
  expect(asked.slice(2).map(({ channel }) => channel)).toEqual([CHANNELS.cohortList, CHANNELS.cohortGet])
  await answer(2, good([]))
  await answer(3, packed('a', [{}]))
  // gravar resolves after both readings have ended, so this would wait forever if one of them were
  // left unanswered.
  expect(await saved).toBe(true)
  expect(useCohorts.getState().coorte).toMatchObject({ data: { exclusoes: [{}] } })
  expect(toasts()).toEqual([t('coorte.aviso.salvo')])
})

test('what the back end refuses changes nothing on the screen', async () => {
  abrir('a')
  await answer(0, packed('a'))
  const saved = gravar(cohort('a'), {})
  await answer(1, { ok: false, error: 'Disco cheio.' })
  expect(await saved).toBe(false)
  remover('a')
  await answer(2, { ok: false, error: 'Não existe mais.' })
  expect(toasts()).toEqual(['Disco cheio.', 'Não existe mais.'])
  // The three calls are the reading, the save and the removal: after a refusal nothing is read
  // again.
  expect([open(), asked.length]).toEqual(['a', 3])
})

/**
 * A session called ses-02 alone gets a bold file and a site of its own, so that a role and a value
 * can be found in one session and not in its sibling.
 */
const person = (id: string, site: string, ...sessions: string[]): CohortParticipant => ({
  id,
  atributos: { site, idade: null },
  sessoes: sessions.map((session) => ({
    id: session,
    arquivos: { T1w: '/t1', ...(session === 'ses-02' && { bold: '/b' }) },
    ...(session === 'ses-02' && { atributos: { site: 'Natal' } }),
  })),
})
/**
 * A null session puts the whole participant out; ativa false stands for an exclusion that was
 * revoked and no longer counts.
 */
const exclusion = (participanteId: string, sessaoId: string | null, ativa = true) =>
  ({ participanteId, sessaoId, ativa }) as CohortExclusion

/**
 * In the cohort built below, ses-02 of sub-01 and all of sub-02 are out, while the exclusion of
 * sub-03 is revoked. That leaves two units by default and four with soIncluidos false.
 */
const searches: { name: string; filter: Partial<UnitFilter>; found: string[] }[] = [
  { name: 'those who are left out are not there', filter: {}, found: ['sub-01 ses-01', 'sub-03 ses-01'] },
  {
    name: 'nor are they missing when asked for',
    filter: { soIncluidos: false },
    found: ['sub-01 ses-01', 'sub-01 ses-02', 'sub-02 ses-01', 'sub-03 ses-01'],
  },
  { name: 'by a role', filter: { papel: 'bold', soIncluidos: false }, found: ['sub-01 ses-02'] },
  { name: 'by the site, in any case', filter: { busca: ' SÃO ' }, found: ['sub-03 ses-01'] },
  {
    name: 'by a value of one session',
    filter: { busca: 'natal', soIncluidos: false },
    found: ['sub-01 ses-02'],
  },
  { name: 'by a pseudonym', filter: { busca: 'pabc' }, found: ['sub-01 ses-01'] },
]
for (const { name, filter, found } of searches) {
  test(`participants: ${name}`, () => {
    const units = unitsOf(
      cohort('a', {
        participantes: [
          person('sub-01', 'Recife', 'ses-01', 'ses-02'),
          person('sub-02', 'Recife', 'ses-01'),
          person('sub-03', 'São Paulo', 'ses-01'),
        ],
        pseudonimos: { 'sub-01': 'PABC' },
        exclusoes: [
          exclusion('sub-01', 'ses-02'),
          exclusion('sub-02', null),
          exclusion('sub-03', null, false),
        ],
      }),
      t,
    )
    const shown = filterUnits(units, { busca: '', papel: '', soIncluidos: true, ...filter })
    // Cells 0 and 2 of a row hold the participant and the session.
    expect(shown.map(({ row }) => `${row[0]} ${row[2]}`)).toEqual(found)
  })
}

test('only the first of many participants are shown', () => {
  // One session each makes 500 units, so the test can only pass while MAX_LINHAS_TELA is no more
  // than that.
  const participantes = Array.from({ length: 500 }, (_, i) => person(`sub-${i}`, 'Recife', 'ses-01'))
  const shown = filterUnits(unitsOf(cohort('a', { participantes }), t), {
    busca: '',
    papel: '',
    soIncluidos: true,
  })
  expect(shown).toHaveLength(MAX_LINHAS_TELA)
})

/**
 * In '10:30 -> manhã' the colon comes before the arrow, so the line is split there. '-9 ->' keeps
 * its empty value, whereas '-> 1' has nothing before the separator and is dropped, as is a line
 * without one.
 */
const maps: [text: string, map: Record<string, string>][] = [
  ['M -> 0\n F=>1 \nx=2\ny : 3', { M: '0', F: '1', x: '2', y: '3' }],
  ['10:30 -> manhã', { 10: '30 -> manhã' }],
  ['-9 ->\n\n-> 1\nsem par', { '-9': '' }],
  ['a -> 1\na -> 2', { a: '2' }],
]
for (const [text, map] of maps) {
  test(`values are recoded as written: ${JSON.stringify(text)}`, () => {
    expect(interpretarMapa(text)).toEqual(map)
  })
}
