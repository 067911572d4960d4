import { expect, test } from 'vitest'
import cases from '../../r-library/tests/same-person.tsv?raw'
import { personOf, tellApart } from './people'

const folders = new Map<string, string[][]>()
for (const line of cases.trimEnd().split('\n').slice(1)) {
  const [folder = '', ...told] = line.split('\t')
  folders.set(folder, [...(folders.get(folder) ?? []), told])
}

/** The card that takes identities out of DICOM files judges by the same cases. */
test.each([...folders])('files are told apart: %s', (_, files) => {
  const people = files.map(([name, number, birthDate, sex]) =>
    personOf({ name: name!, number: number!, birthDate: birthDate!, sex: sex! }),
  )
  const letters = files.map(([, , , , person]) => person!)
  const expected = letters.map((letter) => (letter === '?' ? null : letters.indexOf(letter)))
  for (const order of [people, people.toReversed()]) {
    const who = tellApart(order)
    const found = people.map((one) => who[order.indexOf(one)]!)
    expect(found.map((k) => (k === null ? null : found.indexOf(k)))).toEqual(expected)
  }
})
