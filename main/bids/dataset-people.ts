import { randomBytes } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { createStore, realPlace } from '../app'
import { disguise, type Person } from '../privacy'
import { isParticipant } from './participants-table'

interface DatasetPeople {
  secret: string
  /** By the dataset's place and the participant's label in lower case. Disguised: the datasets are made to be shared. */
  datasets: Record<string, Record<string, Person[]>>
}

const store = createStore<DatasetPeople>(
  'dataset-people.json',
  { secret: '', datasets: {} },
  { irreplaceable: true },
)

/** Who the participants of a dataset are, as far as they were written here. */
export class PeopleOfDataset {
  private readonly place: string

  constructor(dataset: string) {
    this.place = realPlace(dataset) ?? dataset
  }

  of(label: string): Person[] {
    return store.get().datasets[this.place]?.[label.toLowerCase()] ?? []
  }

  /** To be compared with those that are known. */
  disguise(person: Person): Person {
    return disguise(person, secret())
  }

  /** Before their images are written: whoever had a label that is free now is forgotten. */
  async remember(people: { label: string; person: Person }[]): Promise<void> {
    const known = { ...store.get().datasets[this.place] }
    for (const label of new Set(people.map(({ label }) => label))) {
      if (!(await isParticipant(this.place, label))) delete known[label.toLowerCase()]
    }
    for (const { label, person } of people) {
      const disguised = this.disguise(person)
      const others = known[label.toLowerCase()] ?? []
      if (others.some((one) => isDeepStrictEqual(one, disguised))) continue
      known[label.toLowerCase()] = [...others, disguised]
    }
    store.update((all) => ({ ...all, datasets: { ...all.datasets, [this.place]: known } }))
  }
}

function secret(): string {
  const known = store.get().secret
  if (known) return known
  return store.update((all) => ({ ...all, secret: randomBytes(32).toString('hex') })).secret
}
