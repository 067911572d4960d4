import { expect, test } from 'vitest'
import { chaveDaMetrica } from '../models'
import { connectBridge } from '../shell/api'
import { caminhoDaTabelaDePares, chaveDeEmparelhamento, emparelhar, tabelaDePares } from './pairs'
import { lerProcedencia, lerReferencia, nomes, type ReferenceProvenance } from './provenance'
import { lerResumoDaValidacao, metricasDeArtefatos } from './summary'

test.each([
  ['/a/sub-01_T1w_seg.nii.gz', 'sub-01_t1w'],
  ['C:\\a\\sub-01_T1w_MASK.nii', 'sub-01_t1w'],
  ['caso07-mask-revisada.nii', 'caso07'],
  ['caso07_revisada-2.nii.gz', 'caso07'],
  ['caso07_seg-2.nii.gz', 'caso07_seg-2'],
  ['_seg.nii', ''],
  ['.oculto', '.oculto'],
])('the case of %s is “%s”', (path, key) => expect(chaveDeEmparelhamento(path)).toBe(key))

test.each<[string, string[], string[], string[], string[]]>([
  ['their names', ['a_seg.nii', 'b_seg.nii'], ['b_mask.nii', 'a_mask.nii'], ['a=a', 'b=b'], []],
  [
    'names, though one lacks its partner',
    ['x.nii', 'y.nii', 'z.nii'],
    ['y.nii', 'x.nii'],
    ['x=x', 'y=y'],
    ['z'],
  ],
  [
    'names, and the rest by order',
    ['x.nii', 'p.nii', 'y.nii'],
    ['y.nii', 'q.nii', 'x.nii'],
    ['x=x', 'p?q', 'y=y'],
    [],
  ],
  [
    'order among those of one name',
    ['1/a.nii', 'b.nii', '2/a.nii'],
    ['3/a.nii', '4/a.nii', 'b.nii'],
    ['a?a', 'b=b', 'a?a'],
    [],
  ],
  ['order, for names that say nothing', ['_seg.nii'], ['_mask.nii'], ['_seg?_mask'], []],
])('files are paired by %s', (_, predictions, references, pairs, alone) => {
  const { pares, predicoesSozinhas, referenciasSozinhas } = emparelhar(predictions, references)
  const short = (path: string) => path.replace(/^.*\/|\.nii$/g, '')
  const word = (path: string) => (path.startsWith('_') ? short(path) : short(path).replace(/_.*/, ''))
  expect(
    pares.map(
      ({ predicao, referencia, porNome }) => word(predicao) + (porNome ? '=' : '?') + word(referencia),
    ),
  ).toEqual(pairs)
  expect([...predicoesSozinhas, ...referenciasSozinhas].map(short)).toEqual(alone)
})

test('files that name different people are never paired, and one person may be written in several ways', () => {
  const pairsOf = (predictions: string[], references: string[]) => {
    const { pares, predicoesSozinhas, referenciasSozinhas } = emparelhar(predictions, references)
    const pairs = pares.map(
      ({ predicao, referencia, porNome }) => predicao + (porNome ? ' = ' : ' ? ') + referencia,
    )
    return [...pairs, ...predicoesSozinhas, ...referenciasSozinhas]
  }
  // The reference of the second is missing.
  const people = ['01', '02', '03']
  expect(
    pairsOf(
      people.map((id) => `sub-${id}_T1w-avc-lesoes.nii.gz`),
      ['sub-01_T1w_manual.nii', 'sub-03_T1w_manual.nii', 'sub-04_T1w_manual.nii'],
    ),
  ).toEqual([
    'sub-01_T1w-avc-lesoes.nii.gz = sub-01_T1w_manual.nii',
    'sub-03_T1w-avc-lesoes.nii.gz = sub-03_T1w_manual.nii',
    'sub-02_T1w-avc-lesoes.nii.gz',
    'sub-04_T1w_manual.nii',
  ])
  expect(pairsOf(['P04_FLAIR-em-lesoes.nii'], ['C04_gt.nii'])).toHaveLength(2)
  expect(pairsOf(['LMC 017_FLAIR-wmh-lesoes.nii', 'LMC 018_V1.nii'], ['18_V2.nii', '17_manual.nii'])).toEqual(
    ['LMC 017_FLAIR-wmh-lesoes.nii = 17_manual.nii', 'LMC 018_V1.nii ? 18_V2.nii'],
  )
  // The other visit keeps its own reference, and a word for the file doesn't hide its number.
  expect(
    pairsOf(['sub-01_ses-1_FLAIR.nii', 'sub-01_ses-2_FLAIR.nii'], ['sub-01_ses-2_desc-manual_mask.nii']),
  ).toEqual(['sub-01_ses-2_FLAIR.nii = sub-01_ses-2_desc-manual_mask.nii', 'sub-01_ses-1_FLAIR.nii'])
  expect(pairsOf(['img12.nii', 'img13.nii', 'img14.nii'], ['label12.nii', 'label14.nii'])).toEqual([
    'img12.nii = label12.nii',
    'img14.nii = label14.nii',
    'img13.nii',
  ])
  expect(pairsOf(['ana-synthstrip-mascara.nii', 'bia-glioma-mascara-nucleo.nii'], ['bia_gt.nii'])).toEqual([
    'bia-glioma-mascara-nucleo.nii = bia_gt.nii',
    'ana-synthstrip-mascara.nii',
  ])
  // Each group numbers its people, and only one list parts the number from the letters.
  expect(
    pairsOf(['HC01.nii', 'HC02.nii', 'PAC01.nii'], ['HC_01.nii', 'PAC_01.nii', 'PAC_02.nii']).slice(0, 2),
  ).toEqual(['HC01.nii = HC_01.nii', 'PAC01.nii = PAC_01.nii'])
  expect(pairsOf(['/p/P05/a.nii'], ['/r/C05/b.nii'])).toEqual(['/p/P05/a.nii ? /r/C05/b.nii'])
  const inFolders = pairsOf(['/p/P05/a.nii', '/p/P06/a.nii'], ['/r/P06/a.nii', '/r/P07/a.nii'])
  expect(inFolders).toEqual(['/p/P06/a.nii = /r/P06/a.nii', '/p/P05/a.nii', '/r/P07/a.nii'])
  const visits = pairsOf(
    ['/1/P05_V01_T1-wmh-lesoes.nii', '/2/P05_V02_T1-wmh-lesoes.nii'],
    ['/r/P05/V02/T1-mask.nii', '/r/P05/V01/T1-mask.nii'],
  )
  expect(visits).toEqual([
    '/1/P05_V01_T1-wmh-lesoes.nii = /r/P05/V01/T1-mask.nii',
    '/2/P05_V02_T1-wmh-lesoes.nii = /r/P05/V02/T1-mask.nii',
  ])
  expect(
    pairsOf(
      ['/1/P05_depois_T1-em-lesoes.nii', '/2/P05_antes_T1-em-lesoes.nii'],
      ['/r/P05/antes/contorno.nii', '/r/P05/depois/contorno.nii'],
    ),
  ).toEqual([
    '/1/P05_depois_T1-em-lesoes.nii = /r/P05/depois/contorno.nii',
    '/2/P05_antes_T1-em-lesoes.nii = /r/P05/antes/contorno.nii',
  ])
})

const counted = (of: (n: number) => string) => Array.from({ length: 12 }, (_, i) => of(i + 1))
const two = (n: number) => String(n).padStart(2, '0')
test.each([
  ['#/pred.nii.gz', '#/gt.nii.gz', counted((n) => `0${two(n)}`)],
  ['#/unet/lesions.nii', '#/rater/outline.nii', counted(String)],
  ['#_pred.nii', '#_gt.nii', counted((n) => `00${n % 3}_S_0${two(n * 7)}5`)],
  ['pred/#/mask.nii', 'ref/#/mask.nii', counted((n) => `00${n % 3}_S_0${two(n * 7)}5`)],
  ['pred/OAS1_00#_MR1.nii', 'ref/OAS1_00#_MR1/T1.nii', counted(two)],
  ['BraTS20_Training_0#_seg.nii', 'labels/BraTS20_Training_0#.nii', counted(two)],
  ['pred_#.nii', 'gt_#.nii', counted((n) => `0${n % 3}-0${two(n)}`)],
  [
    'pred/#.nii',
    'ref/#.nii',
    counted((n) => `${n % 2 ? 'controles' : 'pacientes'}/${two(Math.ceil(n / 2))}`),
  ],
  ['#/pred.nii', '#/gt.nii', ['ana', 'bia', 'caio', 'davi', 'eva']],
  ['#_pred.nii', '#_gt.nii', ['ana', 'bia', 'caio', 'davi', 'eva']],
  ['pred/#.nii', 'ref/#.nii', counted((n) => two(Math.ceil(n / 2)) + (n % 2 ? 'A' : 'B'))],
])(
  'of %s and %s, who lacks a mask is left out, and nobody gets another one',
  (prediction, reference, ids) => {
    const named = (form: string, some: string[]) => some.map((id) => `/d/${form.replace('#', id)}`)
    const [first = '', second = '', ...both] = ids
    const found = emparelhar(
      named(prediction, [first, ...both]),
      named(reference, [...both, second].reverse()),
    )
    expect(found).toEqual({
      pares: named(prediction, both).map((predicao, i) => ({
        predicao,
        referencia: named(reference, both)[i],
        porNome: true,
      })),
      predicoesSozinhas: named(prediction, [first]),
      referenciasSozinhas: named(reference, [second]),
    })
  },
)

test.each([
  ['sub-#_@.nii', '@_sub-#.nii', ['baseline', '12m'], ['baseline', '12m']],
  ['sub-#_@_pred.nii', '@/sub-#.nii', ['pre', 'pos-op'], ['pre', 'pos-op']],
  ['sub-#_@.nii', 'sub-#_@_gt.nii', ['12m'], ['12m', 'baseline']],
  ['@_sub-#_pred.nii', '@_sub-#.nii', ['basal', '6meses'], ['basal', '6meses']],
  // One moment, but two visits.
  ['@/sub-#.nii', 'sub-#_@.nii', ['baseline', 'preop'], ['baseline', 'preop']],
  // Two sequences, drawn at one visit.
  ['P#_@_seg.nii', 'P#_@_gt.nii', ['V1_FLAIR', 'V1_T1w', 'V2_FLAIR', 'V2_T1w'], ['V2_FLAIR', 'V2_T1w']],
])('of %s and %s each visit gets its own mask', (prediction, reference, predicted, drawn) => {
  const named = (form: string, visits: string[]) =>
    counted(two).flatMap((id) => visits.map((visit) => `/${form.replace('#', id).replace('@', visit)}`))
  const { pares } = emparelhar(named(prediction, predicted), named(reference, drawn))
  const both = predicted.filter((visit) => drawn.includes(visit))
  const own = named(reference, both)
  expect(pares).toEqual(
    named(prediction, both).map((predicao, i) => ({ predicao, referencia: own[i], porNome: true })),
  )
})

test('a mask is paired with the one that has most words in common with it', () => {
  const references = ['01', '02', '03'].flatMap((id) => [`sub-${id}_basal.nii`, `sub-${id}_6 meses.nii`])
  const later = references.filter((path) => path.includes('6 meses'))
  const { pares } = emparelhar(later, references)
  expect(pares).toEqual(later.map((path) => ({ predicao: path, referencia: path, porNome: true })))
  // What other people's masks are called, such as who drew them, is no doubt.
  const drawn = emparelhar(
    ['sub-01_ana.nii', 'sub-02_rui.nii', 'sub-03_ana.nii'],
    ['sub-01_rui.nii', 'sub-02_ana.nii', 'sub-03_rui.nii'],
  )
  expect(drawn.pares.filter(({ porNome }) => porNome)).toHaveLength(3)
})

test.each([
  // Only a few exams of one list.
  [
    'sub-02_ses-2_pred',
    'sub-01_ses-1 sub-01_ses-2 sub-02_ses-1 sub-02_ses-2',
    'sub-02_ses-2_pred = sub-02_ses-2',
  ],
  ['037_basal', '037_6meses_rui 037_baseline_ana', '037_basal = 037_baseline_ana'],
  // Visits in other words, and folders whose numbers are no visits.
  ['12m/AB7 0m/AB7', 'AB7-baseline AB7-M12', '12m/AB7 = AB7-M12, 0m/AB7 = AB7-baseline'],
  ['v2/tp1/P7 v2/tp2/P7', 'm_2/P7/tp2 m_2/P7/tp1', 'v2/tp1/P7 = m_2/P7/tp1, v2/tp2/P7 = m_2/P7/tp2'],
  [
    'ana/ses-M00/seg ana/ses-M12/seg eva/ses-M00/seg eva/ses-M12/seg',
    'baseline/ses-M12/ana baseline/ses-M12/eva',
    'ana/ses-M12/seg = baseline/ses-M12/ana, eva/ses-M12/seg = baseline/ses-M12/eva',
  ],
  // Each list has one visit, and not the same.
  ['031_12m', '031_6m', '031_12m ? 031_6m'],
  ['sub-031_ses-postop', 'sub-031_ses-preop', 'sub-031_ses-postop ? sub-031_ses-preop'],
  // The number of the session isn't the person's.
  ['S1/001 S1/002 S2/001 S2/002', '001_session2', 'S1/001 ? 001_session2'],
  // Letters and numbers without marks between them.
  ['HC13 PT12', '007PT12CT 008HC13CT', 'HC13 = 008HC13CT, PT12 = 007PT12CT'],
  ['P01V1 P01V2', 'P01/V2/seg P01/V1/seg', 'P01V1 = P01/V1/seg, P01V2 = P01/V2/seg'],
])('of %s and %s the pairs are %s', (predictions, references, pairs) => {
  const { pares } = emparelhar(predictions.split(' '), references.split(' '))
  const told = pares.map(({ predicao, referencia, porNome }) => [predicao, porNome ? '=' : '?', referencia])
  expect(told.map((pair) => pair.join(' ')).join(', ')).toBe(pairs)
})

test('a visit above the person tells the scan, but no other person', () => {
  const pairsOf = (...references: string[]) =>
    emparelhar(['/p/antes/01.nii', '/p/depois/01.nii'], references).pares.map(Object.values)
  expect(pairsOf('/r/depois/01.nii')).toEqual([['/p/depois/01.nii', '/r/depois/01.nii', true]])
  expect(pairsOf('/r/depois/01.nii', '/r/durante/01.nii')).toContainEqual([
    '/p/antes/01.nii',
    '/r/durante/01.nii',
    false,
  ])
})

test('files of one name keep their order', () => {
  const { pares } = emparelhar(['/m/1/a.nii', '/m/2/a.nii'], ['/r/1/a.nii', '/r/2/a.nii'])
  expect(pares.map(({ predicao, referencia }) => [predicao[3], referencia[3]])).toEqual([
    ['1', '1'],
    ['2', '2'],
  ])
})

test('the table of pairs stands beside the first reference', () => {
  const { pares } = emparelhar(['/p/a, "1"_seg.nii'], ['/r/a, "1"_mask.nii'])
  expect(tabelaDePares(pares)).toBe(
    'exame,referencia,predicao\n"a, ""1""","/r/a, ""1""_mask.nii","/p/a, ""1""_seg.nii"\n',
  )
  const inFolders = emparelhar(['/d/01/p.nii', '/d/02/p.nii'], ['/d/01/gt.nii', '/d/02/gt.nii'])
  expect(tabelaDePares(inFolders.pares, [{ predicao: '/d/03/p.nii' }])).toMatch(/\n03\/p,,\/d\/03\/p.nii\n$/)
  expect(tabelaDePares(inFolders.pares)).toContain('\n02/gt,/d/02/gt.nii,/d/02/p.nii\n')
  const time = new Date('2026-12-31T07:08:09.123Z')
  expect(caminhoDaTabelaDePares(pares, 'lst-ai', time)).toBe('/r/lst-ai-20261231T070809-pares-validacao.csv')
})

const run = { jobId: '1', scriptId: 'card' }
test.each<[string, Partial<ReferenceProvenance>[], string, string]>([
  ['nothing known', [{}], 'externa', 'limpa'],
  ['an output of the model', [{}, { execucao: run }], 'saida-do-modelo', 'circular_saida'],
  ['an output of something else', [{ execucao: { ...run, scriptId: 'other' } }], 'externa', 'limpa'],
  [
    'one corrected, one not',
    [{ execucao: run, revisao: 'm' }, { execucao: run }],
    'saida-do-modelo',
    'circular_saida',
  ],
  ['its output, corrected', [{ execucao: run, revisao: 'm' }], 'revisada', 'inflada_texto'],
  ["another model's, corrected", [{ revisao: 'other' }], 'revisada', 'inflada_outro'],
])('references: %s', (_, found, origem, chave) => {
  const itens = found.map((item, i) => ({ caminho: `/r/${i}.nii`, ...item }))
  const paths = itens.map(({ caminho }) => caminho)
  const verdict = lerReferencia('m', ['card'], 'externa', itens, paths, ['/p/1.nii'])
  expect(verdict).toMatchObject({ origem, chave: `validar.referencia.${chave}` })
  expect(verdict.circular).toBe(origem === 'saida-do-modelo')
  expect(verdict.inflada).toBe(origem === 'revisada')
})

test('a reference that is its own prediction needs no history', () => {
  const verdict = lerReferencia('m', [], 'manual', [], ['C:/a/b.nii', '/x'], ['C:\\a\\b.nii'])
  expect(verdict).toMatchObject({ circular: true, arquivos: ['C:/a/b.nii'] })
  expect(lerReferencia('m', [], 'revisada', [], ['/x'], [])).toMatchObject({ inflada: true, arquivos: [] })
  expect(nomes(['/a/1', '/a/2', '/a/3', '/a/4'])).toBe('1, 2, 3…')
})

test('a summary is read as cards and people write it, and nothing missing becomes 0', () => {
  const metricas = {
    Dice: { median: '0,81', mean: null, iqr: [0.7, '0,9'], ci95: [0.6, null] },
    HD95: { mediana: null, media: ' ' },
    auc: 0.9,
  }
  const summary = { metricas: { Dice: { mediana: 0.81, iqr: [0.7, 0.9] } }, n: 12, pesoSha256: 'ab' }
  const given = { metricas, n: 12.7, pesoSha256: ' ab ' }
  expect(lerResumoDaValidacao(given)).toEqual(summary)
  expect(lerResumoDaValidacao({ registros: [{ n: 1 }, given] })).toEqual(summary)
  for (const nothing of [null, [], {}, { registros: [] }, { n: null, metricas: { a: {} } }])
    expect(lerResumoDaValidacao(nothing)).toBeNull()
})

test('metrics among the outputs, and what people call them', () => {
  const metric = (title: string, value: number | string) => ({ type: 'metric' as const, title, value })
  const outputs = [metric('Dice (mediana)', 0.81), metric('Dice (Média) ', '0,79'), metric('Dice', 1)]
  expect(metricasDeArtefatos(outputs)).toEqual({ Dice: { mediana: 0.81, media: 0.79 } })
  expect(['Jaccard', 'Erro-Volume', 'viés', 'x'].map(chaveDaMetrica)).toEqual([
    'metricas.iou.nome',
    'metricas.erro_volume.nome',
    'validar.metrica.vies',
    null,
  ])
})

test('what is found out about references, also where the history is silent', async () => {
  const jobs = [{ id: 'a', scriptId: 'card', jobDir: '/data/jobs/a' }]
  const beside = new Map([['/study/x.revisao.json', '{"modelId": "m"}']])
  connectBridge({
    app: { info: async () => ({ userDataPath: '/data' }) },
    jobs: { list: async () => jobs },
    mask: {
      readReview: async (path: string) =>
        path.startsWith('/data/') ? { ok: true, data: null } : { ok: false, code: 'path-forbidden' },
    },
    fs: { readText: async (path: string) => ({ ok: beside.has(path), data: beside.get(path) }) },
  } as never)
  const read = (...paths: string[]) => lerProcedencia(paths)
  expect(await read('/data/jobs/a/out/1.nii', '/study/x.nii.gz', '/study/y.nii')).toEqual({
    itens: [
      { caminho: '/data/jobs/a/out/1.nii', execucao: { jobId: 'a', scriptId: 'card' } },
      { caminho: '/study/x.nii.gz', revisao: 'm' },
      { caminho: '/study/y.nii' },
    ],
    lacksHistory: false,
  })
  // A run of which nothing is known any more, though its folder begins like another one's.
  expect(await read('/data/jobs/ab/out/1.nii')).toMatchObject({ lacksHistory: true })
  const many = Array.from({ length: 201 }, (_, i) => `/study/${i}.nii`)
  expect((await read(...many)).itens.at(-1)!.caminho).toBe('/study/199.nii')
})
