/*
 * Checks the lab's search against the real card catalogue: a method's usual names must lead to its
 * card in three languages, and loosely typed words must put the right card first. Both tests build
 * the items with catalogo and narrow them with filtrar, as the screen does, but without React or
 * the stores.
 */
import { expect, test } from 'vitest'
import { scripts } from '../../r-library/catalog.json'
import { IDIOMAS, traduzir } from '../../shared/i18n'
import type { RScriptMeta } from '../../shared/scripts'
import { catalogo, filtrar } from './catalog'

// People type the name of a method, which the card's title need not hold. In Portuguese, English and Spanish.
test.each([
  ['comparacao-grupos', 'teste t', 't-test', 'prueba t'],
  ['comparacao-grupos', 'Wilcoxon', 'Wilcoxon', 'Wilcoxon'],
  ['analise-multiverso', 'ANCOVA', 'ANCOVA', 'ANCOVA'],
  ['glm-voxelwise', 'GLM', 'general linear model', 'modelo lineal general'],
  ['glmm-e-sobrevida', 'sobrevida', 'survival', 'supervivencia'],
  ['modelo-misto-longitudinal', 'modelo linear misto', 'mixed model', 'modelo lineal mixto'],
  ['agrupamento-subtipos', 'PCA', 'principal components', 'componentes principales'],
  ['concordancia-e-erro-de-medida', 'Bland-Altman', 'inter-rater', 'correlación intraclase'],
  ['classificacao-diagnostico', 'curva ROC', 'machine learning', 'aprendizaje automático'],
  ['extrair-encefalo', 'skull stripping', 'brain extraction', 'extracción cerebral'],
  ['registro-espaco-comum', 'normalização espacial', 'spatial normalisation', 'normalización espacial'],
  ['fmri-preparo', 'correção de movimento', 'motion correction', 'corrección de movimiento'],
  ['eeg-higiene', 'pré-processamento', 'preprocessing', 'preprocesamiento'],
  ['sono-estagiamento', 'estagiamento do sono', 'sleep staging', 'estadificación del sueño'],
])('%s is found by the names of its method: %s, %s, %s', (id, ...names) => {
  // The position of a name in its row picks the language from IDIOMAS, so the columns of the table
  // must keep that order.
  const found = names.map((busca, i) => {
    // An empty model map will do, because somenteComIa is false and the filter then ignores
    // models.
    const cards = catalogo((key) => traduzir(IDIOMAS[i]!, key), CARDS, new Map())
    return filtrar(cards, { busca, categoria: '', somenteComIa: false }).map(({ meta }) => meta.id)
  })
  // Being among the results is enough here; the next test asks for first place.
  for (const ids of found) expect(ids).toContain(id)
})

test.each([
  ['comparacao de grupos', 'comparacao-grupos'],
  ['bandas potência', 'eeg-espectro-bandas'],
])('"%s" finds what it means, without accents and in any order', (busca, id) => {
  const cards = catalogo((key) => traduzir('pt', key), CARDS, new Map())
  expect(filtrar(cards, { busca, categoria: '', somenteComIa: false })[0]?.meta.id).toBe(id)
})

/**
 * The empty list comes before the spread, so a card's own packages win and a card without them
 * still has a list to search. The tests can use this constant although it stands below them,
 * because their callbacks run after the module has been evaluated.
 */
const CARDS = scripts.map((card) => ({ packages: [], ...card })) as unknown as RScriptMeta[]
