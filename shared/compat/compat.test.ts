import { describe, expect, test } from 'vitest'
import { type TextKey, type TextValues, traduzir } from '../i18n'
import type { ModelCompatibilityInput, ModelRequirements } from '../models'
import { avaliar, canonizar } from '.'

/**
 * Twelve numbers, a 3 × 4 affine row by row: the axes are the identity and the translations -90,
 * -126 and -72 stand at indexes 3, 7 and 11.
 */
const SAME = [1, 0, 0, -90, 0, 1, 0, -126, 0, 0, 1, -72]

/** The key's end and what it was given, once its sentence has a place for each of the values. */
function t(chave: TextKey, valores: TextValues = {}): string {
  // `match` answers null for a sentence without places, and a set made of null is empty, so such
  // sentences need no special case.
  const places = new Set(traduzir('pt', chave).match(/(?<=\{)\w+(?=\})/g))
  // Fails both for a place without a value and for a value without a place. The key stands in both
  // lists so that a failure shows which sentence it was. Since `avaliar` calls this for each text,
  // the `exigido` sentences are checked too, though no row expects them.
  expect([chave, ...places].sort()).toEqual([chave, ...Object.keys(valores)].sort())
  // Values come in the order in which the caller wrote them: `{ lista: 't1c', sobrando: 't2' }`
  // under `combinacao_sobrando` gives "combinacao_sobrando|t1c|t2". Swapping two properties in a
  // check therefore breaks the rows here.
  return [chave.split('.').at(-1), ...Object.values(valores)].join('|')
}

/**
 * `found` is spread last, so a case can replace even the kind, as the row with a `tract` file
 * does.
 */
const volume = (nome: string, found: Partial<ModelCompatibilityInput> = {}): ModelCompatibilityInput => ({
  path: `/dados/${nome}.nii`,
  nome,
  kind: 'nifti',
  ...found,
})
/**
 * The label is also the file's name, which is why the rows expect "T1 pós-contraste.nii". An
 * origin other than `desconhecida` makes `sequenciaConfiavel` accept the label.
 */
const sequence = (sequencia: string) => volume(sequencia, { sequencia, origemSequencia: 'manual' })
/**
 * A file that is no volume: it can fill no role, even when it carries a sequence.
 */
const recording = (nome: string, found: Partial<ModelCompatibilityInput> = {}): ModelCompatibilityInput => ({
  path: `/dados/${nome}.edf`,
  nome,
  kind: 'eeg',
  ...found,
})

/**
 * What is left out at the end is expected to be undefined. A null `detectado` is expected as null,
 * and an undefined `motivo` only holds the place before `preparaCom`.
 */
type Line = [estado: string, detectado: string | null, motivo?: string, preparaCom?: string]
type Case = [ModelRequirements, ModelCompatibilityInput[], Line]

const A = volume('a')
const B = volume('b')
/**
 * Has the size, voxel size and affine that two volumes need to be compared; a row that takes one
 * of them away expects `sem_afim`.
 */
const placed = (nome: string, found: Partial<ModelCompatibilityInput> = {}) =>
  volume(nome, { dims: [256, 256, 170], pixdim: [1, 1, 1], affine: SAME, ...found })
/**
 * Shifts along the first axis and scales that axis only: `moved(0.6)` has -89.4 at index 3 and 1
 * at index 0. The other two rows are kept, so a difference comes from one number alone.
 */
const moved = (translationMm: number, linear = 1) =>
  placed('b', { affine: [linear, 0, 0, -90 + translationMm, ...SAME.slice(4)] })

/**
 * Order matters, as the first combination that fits is taken. FLAIR with T1ce fails the first for
 * want of T1 and fits the second; T1ce alone reaches the third.
 */
const TUMOR = [['T1c', 'T1', 'FLAIR'], ['T1c', 'FLAIR'], ['T1c']]
/**
 * Here a spare sequence counts against the files: T2 beside T1ce fails, while the same files pass
 * with `TUMOR` alone.
 */
const ONE_WEIGHT_EACH = { combinacoes: TUMOR, pesoPorCombinacao: true }

/**
 * For a model that reads volumes. `canais` counts volumes here, so two of them and a recording
 * make 2. Neighbouring rows mark the tolerances: a shift of 0.5 passes and 0.6 fails, a voxel of
 * 1.01 passes for 1 mm and 1.02 fails.
 */
const cases: Record<string, Case[]> = {
  modalidades: [
    [{ modalidades: ['nifti'] }, [A], ['ok', 'modalidades|nifti']],
    [{ modalidades: ['nifti'] }, [], ['indeterminado', null, 'sem_arquivo']],
    [{ modalidades: ['nifti'] }, [{ ...A, kind: 'dicom' }], ['falha', 'precisa_converter|a']],
    [
      { modalidades: ['nifti'] },
      [{ ...A, kind: 'dicom' }, recording('r'), volume('fibras', { kind: 'tract' })],
      ['falha', 'modalidade_fora|a (dicom), r (eeg), fibras (desconhecido)'],
    ],
  ],
  sequencias: [
    [
      { sequencias: ['T1c', 'FLAIR'] },
      [sequence('T2-FLAIR'), sequence('T1 pós-contraste'), sequence('t1-Gd')],
      ['ok', 'sequencias_todas|t1c = T1 pós-contraste.nii · flair = T2-FLAIR.nii'],
    ],
    [
      { sequencias: ['T1'] },
      [sequence('T1w'), B],
      ['indeterminado', 'sequencias_todas|t1 = T1w.nii', 'sequencia_sobrando|b'],
    ],
    [
      { sequencias: ['T1', 'T2'] },
      [sequence('T1'), volume('b', { sequencia: 'T2', origemSequencia: 'desconhecida' })],
      ['indeterminado', 'sequencias_faltam|t2', 'sequencia_desconhecida|b|t2'],
    ],
    [
      { sequencias: ['T1', 'MP2RAGE'] },
      [A, recording('r', { sequencia: 'T1' })],
      ['falha', 'sequencias_faltam|t1 · MP2RAGE', 'sequencia_falta|t1 · MP2RAGE'],
    ],
  ],
  combinacoes: [
    [ONE_WEIGHT_EACH, [sequence('FLAIR'), sequence('T1ce')], ['ok', 'combinacao_ok|t1c · flair']],
    [
      ONE_WEIGHT_EACH,
      [sequence('T2'), sequence('T1ce')],
      ['falha', 'combinacao_sobrando|t1c|t2', 'sem_peso_para_o_conjunto|t2'],
    ],
    [{ combinacoes: TUMOR }, [sequence('T2'), sequence('T1ce')], ['ok', 'combinacao_ok|t1c']],
    [ONE_WEIGHT_EACH, [A], ['indeterminado', 'combinacao_perto|t1c|t1c', 'sequencia_desconhecida|a|t1c']],
    [ONE_WEIGHT_EACH, [sequence('T2')], ['falha', 'combinacao_perto|t1c|t1c', 'sequencia_falta|t1c']],
  ],
  mesmo_espaco: [
    [{ mesmoEspaco: true }, [A], ['ok', 'um_volume']],
    [{ mesmoEspaco: true }, [placed('a'), moved(0.5)], ['ok', 'mesmo_espaco|256 × 256 × 170|1 × 1 × 1']],
    [{ mesmoEspaco: true }, [], ['indeterminado', 'nenhum_volume', 'sem_arquivo']],
    [
      { mesmoEspaco: true },
      [{ ...placed('a'), dims: undefined }, placed('b', { affine: [Number.NaN, ...SAME.slice(1)] })],
      ['indeterminado', null, 'sem_afim|b, a', 'registro-rigido'],
    ],
    [
      { mesmoEspaco: true },
      [placed('a'), placed('b', { dims: [256, 256, 176] })],
      ['falha', 'grade_diferente|a|b|256 × 256 × 170|256 × 256 × 176', undefined, 'registro-rigido'],
    ],
    [
      { mesmoEspaco: true },
      [placed('a'), placed('b', { pixdim: [1, 1, 1.002] })],
      ['falha', 'voxel_diferente|a|b|1 × 1 × 1|1 × 1 × 1.002', undefined, 'registro-rigido'],
    ],
    [
      { mesmoEspaco: true },
      [placed('a'), moved(0.6)],
      ['falha', 'afim_diferente|a|b|0|0.6', undefined, 'registro-rigido'],
    ],
    [
      { mesmoEspaco: true },
      [placed('a'), moved(0, 1.01)],
      ['falha', 'afim_diferente|a|b|0.01|0', undefined, 'registro-rigido'],
    ],
  ],
  sem_cranio: [
    [
      { semCranio: true },
      [volume('a', { procedencia: { cardId: 'hd-bet' }, heuristica: { fracaoNaoNula: 0.9 } })],
      ['ok', 'sem_cranio_card|a|hd-bet'],
    ],
    [{ semCranio: true }, [], ['indeterminado', null, 'sem_arquivo', 'extrair-encefalo']],
    [
      { semCranio: true },
      [volume('a', { procedencia: { semCranio: true } })],
      ['indeterminado', null, 'sem_cranio_sem_card|a', 'extrair-encefalo'],
    ],
    [
      { semCranio: true },
      [volume('a', { heuristica: { fundoRuidoso: true, fracaoNaoNula: 0.9 } })],
      ['indeterminado', null, 'sem_cranio_fundo_ruidoso|a', 'extrair-encefalo'],
    ],
    [
      { semCranio: true },
      [volume('a', { heuristica: { fracaoNaoNula: 0.6 } })],
      ['indeterminado', 'fracao_nao_nula|a|60', 'sem_cranio_fundo|a|60', 'extrair-encefalo'],
    ],
    [
      { semCranio: true },
      [
        volume('a', { procedencia: { semCranio: false, cardId: 'hd-bet' } }),
        volume('b', { heuristica: { fracaoNaoNula: 0.55 } }),
      ],
      ['falha', 'com_cranio|a', 'sem_cranio_sem_procedencia|b', 'extrair-encefalo'],
    ],
  ],
  resolucao_mm: [
    [{ resolucaoMm: 1 }, [volume('a', { pixdim: [1, 1, 1.01] })], ['ok', 'resolucao|a: 1 × 1 × 1.01']],
    [{ resolucaoMm: 1 }, [A], ['indeterminado', null, 'sem_medida', 'reamostrar-volume']],
    [
      { resolucaoMm: 1 },
      [volume('a', { pixdim: [1, 1, 1] }), B],
      ['indeterminado', 'resolucao|a: 1 × 1 × 1', 'sem_medida', 'reamostrar-volume'],
    ],
    [
      { resolucaoMm: 1 },
      [volume('a', { pixdim: [1, 1, 1.02] }), B],
      ['falha', 'resolucao|a: 1 × 1 × 1.02', undefined, 'reamostrar-volume'],
    ],
  ],
  matriz: [
    [{ matriz: '96 × 96X96' }, [volume('a', { dims: [96, 96, 96] })], ['ok', 'matriz|a: 96 × 96 × 96']],
    [{ matriz: '96x96x' }, [A], ['indeterminado', null, 'matriz_ilegivel|96x96x']],
    [{ matriz: '96x96x96' }, [A], ['indeterminado', null, 'sem_medida', 'reamostrar-volume']],
    [
      { matriz: '96*96*96' },
      [volume('a', { dims: [96, 96, 97] })],
      ['falha', 'matriz|a: 96 × 96 × 97', undefined, 'reamostrar-volume'],
    ],
  ],
  espaco: [
    [{ espaco: 'MNI152' }, [volume('a', { espaco: 'mni152nlin6asym' })], ['ok', 'espaco|a: mni152nlin6asym']],
    [{ espaco: 'MNI152' }, [volume('a', { espaco: ' ' })], ['indeterminado', null, 'espaco_ausente']],
    [{ espaco: 'MNI152' }, [volume('a', { espaco: 'MNI305' })], ['falha', 'espaco|a: MNI305']],
  ],
  canais: [
    [{ canais: 2 }, [A, B, recording('r')], ['ok', 'canais_volume|2']],
    [{ canais: 4 }, [A, B], ['falha', 'canais_volume|2']],
  ],
  entradas: [[{}, [], ['falha', 'nenhum_arquivo']]],
}

/**
 * For a model that reads recordings, where `canais` is the number within a file and volumes are
 * passed over. A measured mismatch outranks a missing measure: with one recording unmeasured and
 * another at 21 instead of 19, the line fails and names the latter.
 */
const signalCases: Record<string, Case[]> = {
  canais: [
    [{ canais: 19 }, [recording('r', { canais: 19 }), A], ['ok', 'canais_sinal|r|19']],
    [{ canais: 19 }, [A], ['indeterminado', null, 'sem_medida']],
    [
      { canais: 19 },
      [recording('r', { canais: 19 }), recording('s')],
      ['indeterminado', 'canais_sinal|r|19', 'sem_medida'],
    ],
    [
      { canais: 19 },
      [recording('r'), recording('s', { canais: 19 }), recording('u', { canais: 21 })],
      ['falha', 'canais_sinal|u|21', 'canais|u|19|21'],
    ],
  ],
  taxa_hz: [
    [{ taxaHz: 256 }, [recording('r', { taxaHz: 255.999 })], ['ok', 'taxa_hz|r|255.999']],
    [{ taxaHz: 256 }, [recording('r')], ['indeterminado', null, 'sem_medida']],
    [{ taxaHz: 256 }, [recording('r', { taxaHz: 255.99 })], ['falha', 'taxa_hz|r|255.99']],
  ],
  janela_s: [
    [{ janelaS: 30 }, [recording('r', { duracaoS: 29.9995 })], ['ok', 'duracao_s|r|30']],
    [{ janelaS: 30 }, [recording('r')], ['indeterminado', null, 'sem_medida']],
    [{ janelaS: 30 }, [recording('r', { duracaoS: 29.99 })], ['falha', 'duracao_s|r|29.99']],
  ],
  montagem: [[{ montagem: true }, [recording('r')], ['indeterminado', null, 'montagem']]],
  ica: [[{ ica: true }, [recording('r')], ['indeterminado', null, 'ica']]],
}

// Two tables, because `canais` is a key in both and means something else in each. The modality
// goes to the model itself, not to its demands, so no `modalidades` line appears unless a row asks
// for it.
for (const [modality, table] of [
  ['nifti', cases],
  ['eeg', signalCases],
] as const) {
  for (const [chave, rows] of Object.entries(table)) {
    describe(`${chave}, of a model that reads ${modality}`, () => {
      for (const [requisitos, entradas, line] of rows) {
        // Null and undefined parts are dropped from the test's name.
        test(line.filter(Boolean).join(', '), () => {
          // This model has no `prepara`, so the tables expect the preparation that a check names
          // by itself.
          const report = avaliar({ id: 'm', modalidades: [modality], requisitos }, entradas, t)
          // If the demand gave no line, taking it apart below throws, and the test fails there.
          const found = report.verificacoes.find((check) => check.chave === chave)!
          const { estado, detectado, motivo, preparaCom } = found
          // Padding and cutting bring each expected line to four entries, since `toEqual` compares
          // the length of arrays even where the entries are undefined.
          expect([estado, detectado, motivo, preparaCom]).toEqual([...line, undefined, undefined].slice(0, 4))
          // Taken from all lines, as the one looked for may not decide. Without files,
          // `modalidades` is only `indeterminado`, but the `entradas` line beside it fails, so the
          // run is barred and confirmation is asked for as well.
          const states = report.verificacoes.map((check) => check.estado)
          expect(report.podeRodar).toBe(!states.includes('falha'))
          expect(report.exigeConfirmacao).toBe(states.includes('indeterminado'))
        })
      }
    })
  }
}

// With no lines at all, `every` is true and `some` is false, which gives these flags. One file is
// needed, as an empty list would add a failing line.
test('a model without demands takes any file', () => {
  expect(avaliar({ id: 'm', modalidades: [] }, [A], t)).toEqual({
    modelId: 'm',
    podeRodar: true,
    exigeConfirmacao: false,
    verificacoes: [],
  })
})

// `outro` comes first but fills no role, so its 3 mm must not show up in the resolution line.
test('the roles that were filled name their files and decide which volumes are compared', () => {
  const requisitos: ModelRequirements = { sequencias: ['FLAIR', 'T1'], resolucaoMm: 1, espaco: 'SRI24' }
  // The first of these is expected for both lines below, instead of the `reamostrar-volume` that
  // the tables expect for a resolution.
  const prepara = ['preparo-brats', 'registro-afim', 'reamostrar-volume']
  const entradas = [
    volume('outro', { pixdim: [3, 3, 3] }),
    { ...sequence('t1w'), pixdim: [1, 1, 1] },
    { ...sequence('flair'), pixdim: [2, 1, 1], espaco: 'MNI152' },
  ]
  const report = avaliar({ id: 'm', modalidades: ['nifti'], requisitos, prepara }, entradas, t)
  // Compared as a list because `toEqual` ignores the order of an object's keys. FLAIR leads since
  // it is the first role, although its file comes last.
  expect(Object.entries(report.mapeamento!)).toEqual([
    ['FLAIR', '/dados/flair.nii'],
    ['T1', '/dados/t1w.nii'],
  ])
  // Leaves out the `sequencias` line. The lengths must match too, so these two lines are all that
  // follow it. Only the file with a known space is named in the second.
  expect(report.verificacoes.slice(1)).toMatchObject([
    { detectado: 'resolucao|flair: 2 × 1 × 1 · t1w: 1 × 1 × 1', preparaCom: 'preparo-brats' },
    { detectado: 'espaco|flair: MNI152', preparaCom: 'preparo-brats' },
  ])
})

// Case, blanks and signs go before the lookup: "t1-weighted" becomes "t1weighted", an alias of t1.
// A name without an entry, such as MP2RAGE, comes back cleaned.
test.each([
  ['t1-weighted', 't1'],
  ['T1CE', 't1c'],
  ['t2f', 'flair'],
  ['T2 star', 't2star'],
  ['T2*', 't2'],
  ['fMRI', 'bold'],
  [' MP2RAGE ', 'mp2rage'],
])('the label %j means %s', (label, sequence) => expect(canonizar(label)).toBe(sequence))
