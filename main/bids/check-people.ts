/*
 * Compares the people who share a participant label and reports the labels that would stand for
 * more than one. Confirmed series are grouped by label regardless of letter case; the people in a
 * group are compared with one another, then with those recorded for the dataset and those in the
 * pseudonym map. A label yields at most one finding, the gravest that applies, and nothing is
 * returned: the results go into the shared findings.
 */
import { t } from '../app'
import type { SourcedSeries } from '../imaging'
import { comparavel, disguise, haveOtherNames, isSamePerson, type Person, readMap } from '../privacy'
import { PeopleOfDataset } from './dataset-people'
import type { Findings } from './findings'
import { isParticipant } from './participants-table'
import type { RequestedSeries } from './records'
import { chaveDoParticipante, personIn } from './series'

interface Labelled {
  label: string
  id: string
  person: Person
}

/** Says which labels would stand for more than one person: in the request, in the dataset or among the pseudonyms. */
export async function checkPeople(
  destino: string,
  confirmed: RequestedSeries[],
  scanned: Map<string, SourcedSeries>,
  findings: Findings,
): Promise<void> {
  // Rows without a label, a scanned series or a single person drop out quietly here; checkRow
  // reports the missing and mixed series.
  const people = confirmed.flatMap(({ sub, seriesInstanceUid }): Labelled[] => {
    const series = scanned.get(seriesInstanceUid)
    const person = series && personIn(series)
    return person && sub ? [{ label: sub, id: chaveDoParticipante(series), person }] : []
  })
  // Keyed in lower case, so rows labelled A1 and a1 make one group, shown in the messages with the
  // last spelling, a1.
  const labels = new Map(people.map(({ label }) => [label.toLowerCase(), label]))
  for (const [key, label] of labels) {
    const own = people.filter((one) => one.label.toLowerCase() === key)
    const [first, ...others] = own
    const within = others.map(({ person }) => difference(first!.person, person))
    const { known, differences } = await earlier(destino, label, own)
    const all = [...within, ...differences]
    // The order ranks the findings: a clash of names inside the request hides one with earlier
    // holders, and either hides mere differences in details. The last branch is for a participant
    // in the table of whom no person is known, so there was nobody to compare.
    if (within.includes('names')) {
      findings.erro('rotulo-de-duas-pessoas', t('dicombids.erro.rotulo_de_duas_pessoas', { rotulo: label }))
    } else if (all.includes('names')) {
      findings.erro('rotulo-de-outra-pessoa', t('dicombids.erro.rotulo_de_outra_pessoa', { rotulo: label }))
    } else if (all.includes('details')) {
      findings.aviso(
        'rotulo-com-dados-diferentes',
        t('dicombids.aviso.rotulo_com_dados_diferentes', { rotulo: label }),
      )
    } else if (!known && (await isParticipant(destino, label))) {
      findings.aviso('participante-ja-existe', t('dicombids.aviso.participante_ja_existe', { rotulo: label }))
    }
  }
}

type Difference = 'names' | 'details' | 'none'

function difference(one: Person, other: Person): Difference {
  if (haveOtherNames(one, other)) return 'names'
  return isSamePerson(one, other) ? 'none' : 'details'
}

/** How those who had the label before differ from those who would have it now. */
async function earlier(
  destino: string,
  label: string,
  own: Labelled[],
): Promise<{ known: boolean; differences: Difference[] }> {
  // Recorded people are kept disguised, so the newcomers must be disguised with the same secret
  // before comparing; the map below needs each study's own semente instead.
  const dataset = new PeopleOfDataset(destino)
  const inDataset = (await isParticipant(destino, label)) ? dataset.of(label) : []
  const differences = inDataset.flatMap((other) =>
    own.map(({ person }) => difference(other, dataset.disguise(person))),
  )
  let known = inDataset.length > 0
  for (const { semente, participantes } of Object.values(readMap().estudos)) {
    for (const { pseudonimo, person: other, origem } of Object.values(participantes)) {
      if (comparavel(pseudonimo) !== comparavel(label)) continue
      known = true
      for (const { id, person } of own) {
        if (other) differences.push(difference(other, disguise(person, semente)))
        else if (id.toLowerCase() !== origem.toLowerCase()) differences.push('details')
      }
    }
  }
  return { known, differences }
}
