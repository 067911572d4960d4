import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { parseScriptHeader } from '../main/scripts/header'
import { differences, headerOf, parseCard, readCards, textsOf } from './cards.mjs'

test('the application reads of every card what its text file says', () => {
  for (const card of readCards('r-library')) {
    const code = readFileSync(`r-library/scripts/${card.id}.R`, 'utf8')
    expect({ [card.id]: differences(card, parseScriptHeader(code)) }).toEqual({ [card.id]: [] })
    expect(code.indexOf('\n\n')).toBeLessThan(16_384)
  }
})

const CARD = `
category: sinais
tags: eeg, espectro
packages: MASS, car
models: wmh-synthseg
title
  pt Um
  en One
  es Uno
summary
  pt Resumo
  en Summary
  es Resumen
description
  Primeiro parágrafo,
  em duas linhas.

  Segundo.
inputs: nifti, table 1..*
  pt Um volume
    e uma tabela
  en In
  es En
param n: integer 1..9 step 2 required = 3
  pt Número
    Quantos.
  en Number
    How
    many.
  es Número
    Cuántos.
  source: Silva (2001)
param tipo: select = Ward.D
  pt Tipo
    Qual, com vírgula.
  en Kind
    Which.
  es Tipo
    Cuál.
  - Ward.D: Ward
  - b: Bê, ou outro | Bee | Be
param colunas: columns = a, b
  pt Colunas
    ${'Uma frase comprida que enche a ajuda. '.repeat(20)}
  en Columns
    Some.
  es Columnas
    Unas.
references
  doi: 10.1/x
  Silva 2001.
`

test('a text file gives the header, and the texts in three languages', () => {
  const card = parseCard('um-dois', CARD)
  const header = parseScriptHeader(headerOf(card))
  expect(differences(card, header)).toEqual([])
  expect(header).toMatchObject({
    description: 'Primeiro parágrafo, em duas linhas.\nSegundo.',
    inputs: { kinds: ['nifti', 'table'], min: 1, max: null, label: 'Um volume e uma tabela' },
    tags: ['wmh-synthseg', 'eeg', 'espectro'],
    references: ['doi: 10.1/x', 'Silva 2001.'],
  })
  const bare = parseCard('um-dois', CARD.replace(/^(tags|models):.*\n/gm, ''))
  expect(differences(bare, parseScriptHeader(headerOf(bare)))).toEqual([])
  expect(header.params![0]).toMatchObject({ min: 1, max: 9, step: 2, required: true, default: 3 })
  expect(header.params![1]!.options).toContainEqual({ value: 'b', label: 'Bê, ou outro' })
  expect(header.params![2]!.help!.length).toBeLessThanOrEqual(400)

  const texts = textsOf(card)
  expect(texts['catalogo.um-dois.param.n.help']).toEqual([
    'Quantos. Fonte: Silva (2001).',
    'How many. Source: Silva (2001).',
    'Cuántos. Fuente: Silva (2001).',
  ])
  expect(texts['catalogo.um-dois.param.tipo.opcao.ward.d']).toEqual(['Ward', 'Ward', 'Ward'])
  expect(texts['catalogo.um-dois.param.colunas.help']![0].length).toBeGreaterThan(700)
})

test.each([
  ['a comma before a word and a colon ends an option', CARD.replace('Bê, ou outro', 'Bê, c: outro')],
  ['a help may not look like a limit', CARD.replace('Qual, com', 'Qual, max=3, com')],
])('reading back finds that %s', (_, text) => {
  const card = parseCard('um-dois', text)
  expect(differences(card, parseScriptHeader(headerOf(card)))).toHaveLength(1)
})

test.each([
  [CARD.replace('  es Cuántos.', '').replace('  es Número\n', ''), /"es" is missing/],
  [CARD.replace('integer', 'whole'), /:24: "whole" is no type/],
  [CARD.replace('tags:', 'tag:'), /"tag" is none/],
])('a mistake in a text file is named with its line', (text, message) => {
  expect(() => parseCard('um-dois', text)).toThrow(message)
})

test('every card has its examples in place', () => {
  const examples = new Set(readdirSync('examples', { recursive: true }).map(String))
  for (const card of readCards('r-library')) {
    for (const { files } of card.samples) for (const file of files) expect(examples).toContain(file)
  }
})
