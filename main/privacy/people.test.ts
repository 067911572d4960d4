import { expect, test } from 'vitest'
import cases from '../../r-library/tests/same-person.tsv?raw'
import { isSamePerson, personOf } from './people'

/** The card that takes identities out of DICOM files judges by the same cases. */
test('files are of one person whatever way the name is written', () => {
  const [, ...rows] = cases.trimEnd().split('\n')
  for (const row of rows) {
    const [name, number, otherName, otherNumber, same] = row.split('\t') as [
      string,
      string,
      string,
      string,
      string,
    ]
    const one = personOf([{ name, number, birthDate: '' }])
    const other = personOf([{ name: otherName, number: otherNumber, birthDate: '' }])
    expect(isSamePerson(one, other), row).toBe(same === 'yes')
  }
})
