/*
 * Checks the filters and the grouping against a catalogue of four small models. Each row of the
 * first test lays a few filters over `NO_FILTERS` and names the ids that must remain, in the order
 * of the catalogue. The second test looks at the order of the families and of the models in them.
 */
import { expect, test } from 'vitest'
import type { ModelCatalogEntry } from '../../shared/models'
import {
  agruparPorFamilia,
  filtersOf,
  filtrarModelos,
  type GalleryFilters,
  NO_FILTERS,
  termosDoModelo,
} from './catalog'

/**
 * Fills in just a few fields and casts the rest away; the id also serves as the title, which the
 * sorting goes by.
 */
const model = (id: string, more: Partial<ModelCatalogEntry> = {}) =>
  ({ id, titulo: id, tarefa: 'segmentacao', modalidades: ['nifti'], ...more }) as ModelCatalogEntry
/**
 * The last model has neither a family nor a kind. It counts as "outros", and the row for "eeg"
 * expects it too.
 */
const CATALOGUE = [
  model('synthstroke', { familia: 'lesao' }),
  model('brats-glioma', { familia: 'tumor', requisitos: { sequencias: ['T1ce', 'FLAIR'] } }),
  model('sleepfm-stager', { familia: 'sinal', modalidades: ['eeg'] }),
  model('new', { modalidades: [] }),
]

test.each<[Partial<GalleryFilters>, string[]]>([
  [{}, ['synthstroke', 'brats-glioma', 'sleepfm-stager', 'new']],
  [{ familias: ['sinal', 'tumor'] }, ['brats-glioma', 'sleepfm-stager']],
  [{ familias: ['sinal', 'tumor'], modalidades: ['nifti'] }, ['brats-glioma']],
  [{ familias: ['outros'] }, ['new']],
  [filtersOf({ tipo: 'eeg' }), ['sleepfm-stager', 'new']],
  [filtersOf({ familia: 'lesao,preparo' }), ['synthstroke']],
  [filtersOf({ sequencia: 't1c' }), ['brats-glioma']],
  [{ instalados: true }, ['new']],
  [{ serve: true }, ['sleepfm-stager']],
  // Found in Portuguese, English and Spanish, without accents.
  [{ busca: ' LESAO  stroke ' }, ['synthstroke']],
  [{ busca: 'sueño' }, ['sleepfm-stager']],
  [{ busca: 'stroke glioma' }, []],
])('%o shows %o', (filters, ids) => {
  const termos = new Map(CATALOGUE.map((entry) => [entry.id, termosDoModelo(entry)]))
  // Fixed answers that name one model each, so the rows for `instalados` and `serve` show exactly
  // which answer was used.
  const known = { termos, ready: ['new'], serve: ({ id }: ModelCatalogEntry) => id === 'sleepfm-stager' }
  expect(filtrarModelos(CATALOGUE, { ...NO_FILTERS, ...filters }, known).map(({ id }) => id)).toEqual(ids)
})

test('families stand in their order, those without one last, and models by title', () => {
  // Comparing bare character codes would put "ângulo" after "synthstroke"; the order of the
  // language puts it first.
  const more = [...CATALOGUE, model('ângulo', { familia: 'lesao' })]
  expect(
    agruparPorFamilia(more, 'pt-BR').map(({ familia, modelos }) => [familia, ...modelos.map(({ id }) => id)]),
  ).toEqual([
    ['tumor', 'brats-glioma'],
    ['lesao', 'ângulo', 'synthstroke'],
    ['sinal', 'sleepfm-stager'],
    ['outros', 'new'],
  ])
})
