import { expect, test } from 'vitest'
import { codeWithoutPeople, promptWithoutPeople, tellPaths, withPeople } from './file-names'

const paths = [
  'Ackroyd-Lima.csv',
  'Lima.csv',
  'Ackroyd_2024-01-05.csv',
  'ECG_2024-01-05.csv',
  'Friedman/idade.csv',
]
const { told, ocultos } = tellPaths(paths, [])
const names = [...told.values()]

test('files are told by numbers', () => {
  expect(names).toEqual(['‹1›-‹2›.csv', '‹2›.csv', '‹1›_‹3›.csv', 'ECG_2024-01-05.csv', '‹4›/idade.csv'])
})

test.each([
  ['Compare Ackroyd-Lima.csv com Lima.csv', 'Compare ‹1›-‹2›.csv com ‹2›.csv'],
  ['Abra "Friedman/idade.csv"', 'Abra "‹4›/idade.csv"'],
  // The person may mean the file or the test.
  ['Teste de Friedman em ECG_2024-01-05.csv', 'Teste de Friedman (‹4›) em ECG_2024-01-05.csv'],
  ['só ackroyd?', 'só ackroyd (‹1›)?'],
  [`ackroyd ${'x'.repeat(3990)}`, `ackroyd ${'x'.repeat(3990)}`],
])('a request names them so: %.40s', (typed, sent) => {
  expect(promptWithoutPeople(typed, names, ocultos)).toBe(sent)
})

test.each([
  ['read.csv("Ackroyd-Lima.csv") # Ackroyd', 'read.csv("‹1›-‹2›.csv") # ‹1›'],
  ["paste0('Lima', 1:2, '.csv')", "paste0('‹2›', 1:2, '.csv')"],
  ['read.csv("ECG_2024-01-05.csv")', 'read.csv("ECG_2024-01-05.csv")'],
  ['x <- Friedman("it\'s \\"Lima\\"")', 'x <- Friedman("it\'s \\"‹2›\\"")'],
])('code goes and comes back: %s', (code, sent) => {
  expect(codeWithoutPeople(code, names, ocultos)).toBe(sent)
  expect(withPeople(sent, ocultos)).toBe(code)
})
