import { expect, test } from 'vitest'
import type { ImageKind } from '../../shared/files'
import type { ModelCatalogEntry, ModelRequirements } from '../../shared/models'
import { modelosQueLeem, modelosQuePedem } from './suggestions'

const model = (id: string, modalidades: ImageKind[], requisitos?: ModelRequirements) =>
  ({ id, modalidades, requisitos }) as ModelCatalogEntry

const CATALOGUE = [
  model('one role', ['nifti'], { sequencias: ['T1 pós-contraste', 'T2'] }),
  model('one of its combinations', ['nifti'], { combinacoes: [['T1'], ['FLAIR', 'T1ce']] }),
  model('any image', ['nifti'], {}),
  model('any file', []),
  model('recordings', ['eeg', 'meg']),
]
const ids = (models: ModelCatalogEntry[]) => models.map(({ id }) => id)

test('a model is suggested for the sequences that it names, however it writes them', () => {
  expect(ids(modelosQuePedem(CATALOGUE, 't1c'))).toEqual(['one role', 'one of its combinations'])
  expect(ids(modelosQuePedem(CATALOGUE, 'bold'))).toEqual([])
})

test('a model that names no kind of file reads any', () => {
  expect(ids(modelosQueLeem(CATALOGUE, 'meg'))).toEqual(['any file', 'recordings'])
})
