/*
 * Tests the logic behind applying a model, from grouping open documents by participant to choosing
 * a model's files, judging its demands, preparing what fails them and reading details from disk.
 * Most tests pass plain objects to the functions; the last one puts a fake bridge under the
 * shell's api and counts the calls that reach it. Documents are built from their paths alone, so
 * the names in the tables carry the meaning: sequence, participant and dataset.
 */
import { expect, test } from 'vitest'
import { CHANNELS } from '../../bridge/channels'
import { createBridge } from '../../bridge/lumacrest'
import type { ModelCatalogEntry, ModelRequirements } from '../../shared/models'
import { connectBridge, t } from '../shell'
import { readDetails } from './details'
import { deliveryOrder, preparationFor } from './handover'
import { type ApplyAiDocument, conjuntoDoParticipante } from './participants'
import { byPreference, classificar, conferir, entradaDe } from './ranking'

/** Named as the Viewer knows it: by the entities of its name. */
function documentAt(path: string, kind: ApplyAiDocument['kind'] = 'nifti'): ApplyAiDocument {
  // The lazy group stops at the first underscore of the file name, and [^/]*$ keeps folders out:
  // '/a/sub-01/anat/sub-01_T1w.nii' gives '01', '/a/sub-01/T1w.nii' gives null.
  const sub = /sub-(\w+?)_[^/]*$/.exec(path)?.[1]
  return { path, kind, bids: sub ? { sub } : null }
}

/**
 * Run 2 takes the output of run 1, so its results must be traced back twice to reach
 * /a/sub-01/anat. Run 3 mixes two people, so its results belong to neither. The input of run 4
 * tells its participant by its folder only.
 */
const RUNS = [
  { jobDir: '/jobs/1', inputFiles: ['/a/sub-01/anat/sub-01_T1w.nii'] },
  { jobDir: '/jobs/2', inputFiles: ['/jobs/1/out/sub-01_desc-x_T1w.nii'] },
  { jobDir: '/jobs/3', inputFiles: ['/a/sub-01/T1w.nii', '/a/sub-02/T1w.nii'] },
  { jobDir: '/jobs/4', inputFiles: ['/a/sub-01/T1w.nii'] },
]

// Datasets separate two files only where both are known: '/desk/sub-01_FLAIR.nii' has no
// participant folder and still joins, while the result of run 2 leads back to /a and stays apart
// from /b. Files that name nobody are not grouped, even side by side in /desk.
test.each<[active: string, other: string, isSame: boolean]>([
  ['/a/sub-01/anat/sub-01_T1w.nii', '/a/sub-01/anat/sub-01_FLAIR.nii', true],
  ['/a/sub-01/anat/sub-01_T1w.nii', '/a/sub-02/anat/sub-02_T1w.nii', false],
  ['/a/sub-01/anat/sub-01_T1w.nii', '/b/sub-01/anat/sub-01_T1w.nii', false],
  ['/a/sub-01/anat/sub-01_T1w.nii', '/desk/sub-01_FLAIR.nii', true],
  ['/a/sub-01/anat/sub-01_FLAIR.nii', '/jobs/1/out/sub-01_desc-x_T1w.nii', true],
  ['/b/sub-01/anat/sub-01_FLAIR.nii', '/jobs/1/out/sub-01_desc-x_T1w.nii', false],
  ['/b/sub-01/anat/sub-01_FLAIR.nii', '/jobs/2/out/sub-01_desc-y_T1w.nii', false],
  ['/jobs/4/out/a.nii', '/jobs/4/out/b.nii', true],
  ['/jobs/3/out/mean.nii', '/jobs/3/out/difference.nii', false],
  ['/desk/T1w.nii', '/desk/FLAIR.nii', false],
])('whether %s and %s are of one participant', (active, other, isSame) => {
  // The active document comes second, so the expected set also shows that the order of opening is
  // kept.
  const documents = [documentAt(other), documentAt(active)]
  const { conjunto } = conjuntoDoParticipante(documents, documents[1]!, RUNS)
  expect(conjunto).toEqual(isSame ? documents : [documents[1]])
})

test('recordings of one participant belong together, whatever they recorded', () => {
  // EEG and MEG count as one class of signal; the volume of the same participant is left out
  // because of its kind alone.
  const documents = (['eeg', 'meg', 'nifti'] as const).map((kind) => documentAt(`/sub-01_${kind}.x`, kind))
  const { conjunto } = conjuntoDoParticipante(documents, documents[0]!, [])
  expect(conjunto.map(({ kind }) => kind)).toEqual(['eeg', 'meg'])
})

/**
 * The cast lets a test give just the fields that matter to it. The kinds of file go both on the
 * entry, where classificar looks first, and among the requirements.
 */
const model = (requisitos: ModelRequirements, modalidades: ModelCatalogEntry['modalidades'] = ['nifti']) =>
  ({ id: 'm', modalidades, requisitos: { modalidades, ...requisitos } }) as ModelCatalogEntry

const PAIR = model({ sequencias: ['T1', 'FLAIR'], mesmoEspaco: true })
/**
 * T1 alone fills the last combination, so this model can run on one file and yet gain from more:
 * three filled roles beat one when the set is compared with the active file.
 */
const ANY_OF = model({
  combinacoes: [['T1c', 'T1', 'FLAIR'], ['T1c', 'FLAIR'], ['T1']],
  pesoPorCombinacao: true,
})
const FOUR = model({ sequencias: ['T1c', 'T1', 'T2', 'FLAIR'] })

/** Open documents, the active one first; the others in the order in which they were opened. */
test.each<[string, ModelCatalogEntry, open: string[], group: string, given: string[]]>([
  ['the set does what one file cannot', PAIR, ['T1w', 'FLAIR'], 'serveAgora', ['T1w', 'FLAIR']],
  ['one is missing', PAIR, ['T1w', 'T2w'], 'preparo', ['T1w']],
  ['the one opened last', PAIR, ['T1w', 'a_FLAIR', 'b_FLAIR'], 'serveAgora', ['T1w', 'b_FLAIR']],
  ['the active one', PAIR, ['a_T1w', 'FLAIR', 'b_T1w'], 'serveAgora', ['a_T1w', 'FLAIR']],
  [
    'the odd one may be it',
    FOUR,
    ['T1w', 'x3', 'FLAIR', 'ce-gd_T1w'],
    'serveAgora',
    ['ce-gd_T1w', 'T1w', 'FLAIR', 'x3'],
  ],
  ['more sequences', ANY_OF, ['T1w', 'FLAIR', 'ce-gd_T1w'], 'serveAgora', ['ce-gd_T1w', 'T1w', 'FLAIR']],
  ['no weights for this set', ANY_OF, ['T1w', 'T2w'], 'serveAgora', ['T1w']],
  ['no roles: the active one alone', model({}), ['T1w', 'FLAIR'], 'serveAgora', ['T1w']],
  ['another kind of file', model({}, ['eeg']), ['T1w', 'FLAIR'], 'outros', ['T1w']],
])('which files a model gets: %s', (_, modelo, open, group, given) => {
  const pathOf = (name: string) => `/sub-01_${name}.nii`
  const documents = open.map((name) => documentAt(pathOf(name)))
  // The active file goes first and the rest in reverse, so T1w, a_FLAIR, b_FLAIR become T1w,
  // b_FLAIR, a_FLAIR, and b_FLAIR gets the role.
  const offered = byPreference(documents, documents[0]!).map(entradaDe)
  const ranking = classificar([modelo], offered[0]!, offered, t)
  // With one model in the catalogue, just one group has an item; a model in the wrong group leaves
  // this undefined and the next line throws.
  const [item] = ranking[group as keyof typeof ranking]
  // Delivery follows the roles, not the order of opening. For FOUR nothing fills T2, so x3, whose
  // sequence is unknown, is kept as a candidate and put last.
  expect(deliveryOrder(item!.relatorio, item!.chosen)).toEqual(given.map(pathOf))
})

test('a DICOM series can become a volume', () => {
  const series = entradaDe(documentAt('/sub-01_T1w.dcm', 'dicom'))
  // Landing in preparo rather than outros is part of the test: a DICOM series passes the check on
  // kind when the model reads NIfTI.
  const { preparo } = classificar([model({})], series, [series], t)
  expect(preparo[0]!.faltas).toEqual([expect.stringContaining('a converter em NIfTI')])
})

test.each([
  [20, 200, ['indeterminado', 'ok'], true],
  [1, 128, ['ok', 'ok'], true],
  [20, 100, ['indeterminado', 'falha'], false],
])(
  'a recording of %i channels at %i Hz for a network of one channel at 128',
  (canais, taxaHz, states, runs) => {
    const sleep = model({ canais: 1, taxaHz: 128 }, ['eeg'])
    const { verificacoes, podeRodar } = conferir(sleep, [{ path: '/a.edf', kind: 'eeg', canais, taxaHz }], t)
    // The first check is left aside; channels and rate remain. Surplus channels, 20 for 1, turn a
    // failure into 'indeterminado', and 200 Hz for 128 turns it into 'ok'. At 100 Hz the failure
    // stands, and that alone keeps the model from running.
    expect(verificacoes.slice(1).map(({ estado }) => estado)).toEqual(states)
    expect(podeRodar).toBe(runs)
  },
)

test.each([
  ['m', 'ok', true],
  ['lst-ai', 'falha', false],
])('a raw head for the networks of %s, whose grid is another', (id, grid, runs) => {
  const brain = { ...model({ matriz: '96x96x96', resolucaoMm: 1 }), id }
  // Differs from the demand in both matrix and voxel size, so both checks fail before conferir
  // softens them. It does so for any id but 'lst-ai'.
  const head = { ...entradaDe(documentAt('/sub-01_T1w.nii')), dims: [176, 256, 256], pixdim: [1.2, 1, 1] }
  const { verificacoes, podeRodar } = conferir(brain, [head], t)
  expect(verificacoes.slice(1).map(({ estado }) => estado)).toEqual([grid, grid])
  expect(podeRodar).toBe(runs)
})

test('what prepares files for a demand gets as many as it takes, and what is demanded', () => {
  const check = { chave: 'resolucao_mm', exigido: '', detectado: null, estado: 'falha' } as const
  const demanding = model({ resolucaoMm: 0.8, matriz: '96x96x96', espaco: 'MNI152' })
  // Leaving out preparaCom stands for a check that no card can mend, which gives null whatever the
  // files.
  const asked = (chave: 'resolucao_mm' | 'matriz', files: string[], preparaCom?: string) =>
    preparationFor({ ...check, chave, preparaCom }, demanding, files)
  expect(asked('matriz', ['a'])).toBeNull()
  expect(asked('resolucao_mm', ['a'], 'r')).toEqual({
    card: 'r',
    files: ['a'],
    params: { tamanho_voxel: '0.8' },
  })
  expect(asked('matriz', ['a'], 'r')).toMatchObject({ params: { matriz: '96x96x96' } })
  // Two files go to the card for whole sets: neither 'r' nor the failed matrix counts any more,
  // and the model's space is the one parameter handed over.
  expect(asked('matriz', ['a', 'b'], 'r')).toEqual({
    card: 'preparo-brats',
    files: ['a', 'b'],
    params: { espaco: 'MNI152' },
  })
})

test('a file that has changed is read again, and one that cannot be read is tried again', async () => {
  // size also serves as the duration, so a fresh reading can be told from a cached one by its
  // result; asked counts how often the signal was opened.
  let [size, asked, isReadable] = [1, 0, true]
  const answers: Record<string, () => unknown> = {
    // modifiedAt stays the same throughout, so the change of size alone has to make the cached
    // entry stale.
    [CHANNELS.fsStat]: () => ({ size, modifiedAt: 'then' }),
    [CHANNELS.imgSignalOpen]() {
      asked++
      return isReadable
        ? { channels: [{ samplingRate: 100 }, { samplingRate: 200 }], durationSeconds: size }
        : null
    },
  }
  const invoke = async (channel: string) => {
    const data = answers[channel]!()
    return data ? { ok: true, data } : { ok: false, error: '' }
  }
  connectBridge(createBridge({ invoke, on: () => () => {} }))
  const read = () => readDetails([{ path: '/a.edf', kind: 'eeg' }])
  isReadable = false
  // The failed reading leaves no cache entry; otherwise the next call would not open the file
  // again.
  expect((await read()).size).toBe(0)
  isReadable = true
  expect((await read()).get('/a.edf')).toEqual({ canais: 2, taxaHz: 200, duracaoS: 1 })
  await read()
  // One failed and one successful opening; the third call was answered from the cache, with
  // nothing but a stat.
  expect(asked).toBe(2)
  size = 2
  expect((await read()).get('/a.edf')).toMatchObject({ duracaoS: 2 })
})
