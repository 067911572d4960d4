/*
 * Checks how runs, scripts and models are selected and ordered for the dashboard. The records are
 * cast from the few fields each test needs.
 */
import { expect, test } from 'vitest'
import type { JobRecord } from '../../shared/jobs'
import type { ModelCatalogEntry } from '../../shared/models'
import type { RScriptMeta } from '../../shared/scripts'
import { familyRows, latestRuns, suggestedCards } from './summary'

test('the latest runs are those started last, though the list follows their changes', () => {
  // Seven days out of order: the five latest come back, newest first, and days 2 and 1 drop out.
  const started = [3, 7, 1, 6, 2, 5, 4]
  const jobs = started.map((day) => ({ startedAt: `2026-12-0${day}` }) as JobRecord)
  expect(latestRuns(jobs).map(({ startedAt }) => Number(startedAt.slice(-1)))).toEqual([7, 6, 5, 4, 3])
})

test('machine learning is suggested first, then quality, each in the order of its titles', () => {
  const card = (title: string, category: string) => ({ title, category }) as RScriptMeta
  // "Atlas" belongs to neither suggested category and is left out. "Árvore" before "Zona" needs a
  // comparison by language, since by character code Á comes after Z.
  const scripts = [
    card('Atlas', 'imagem'),
    card('Zona', 'machine-learning'),
    card('Árvore', 'machine-learning'),
    card('Ruído', 'qualidade'),
  ]
  expect(suggestedCards(scripts, 'pt-BR').map(({ title }) => title)).toEqual(['Árvore', 'Zona', 'Ruído'])
})

test('each model stands in one family row; those without a family come last, if there are any', () => {
  const catalogo = (...familias: (string | undefined)[]) =>
    familias.map((familia) => ({ familia }) as ModelCatalogEntry)
  const counts = (rows: ReturnType<typeof familyRows>) =>
    rows.map(({ familia, entries }) => [familia, entries.length])
  // One row can gather several families, as "anatomia,preparo" does with 2 models here, and rows
  // without models stay with 0.
  const none = [
    ['tumor', 0],
    ['lesao', 0],
    ['anatomia,preparo', 2],
    ['sinal', 0],
    ['biomarcador', 0],
  ]
  expect(counts(familyRows(catalogo('preparo', 'anatomia')))).toEqual(none)
  // A missing family and the unknown "outra" both count in "outros", a row that the catalogue
  // above doesn't get.
  expect(counts(familyRows(catalogo('preparo', undefined, 'anatomia', 'outra')))).toEqual([
    ...none,
    ['outros', 2],
  ])
})
