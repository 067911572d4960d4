import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildSchema, parse, validate } from 'graphql'
import { expect, test } from 'vitest'
import * as queries from './queries'

test('the service understands each question and each order', () => {
  const schema = buildSchema(
    readFileSync(join(import.meta.dirname, '../../e2e/stand-in/schema.graphql'), 'utf8'),
  )
  // Enumerations are checked where they stand in a question.
  const orders = ['relevance', 'newest', 'oldest', 'activity'].map(
    (order) => `{ advancedSearch(query: { sortBy: ${order} }) { pageInfo { count } } }`,
  )
  const faults = [...Object.values(queries), ...orders].flatMap((query) => validate(schema, parse(query)))
  expect(faults.map(({ message }) => message)).toEqual([])
})
