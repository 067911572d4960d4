import type { DicomSeries } from '../../shared/imaging'
import { t } from '../app'
import { comparavel, isPlaceholder } from '../privacy'
import { textOf } from './request'

const MIN_IDENTIFIER = 3
const PARTICLES = new Set(['das', 'del', 'der', 'des', 'dos', 'van', 'von'])
const PHYSICIAN = 'x00080090'

/** Whether a text of the scan tells one person from others. */
export function ehIdentificadorDeVerdade(text: string): boolean {
  const id = textOf(text)
  const missing = [t('dicom.meta.nao_informado'), t('dicom.meta.nao_informada')]
  return id !== '' && !missing.includes(id) && !isPlaceholder(id)
}

/** Names, ids and dates of DICOM files, which a dataset made to be shared must not hold. */
export class SourceIdentifiers {
  /** Without blanks, accents and punctuation. */
  private readonly whole = new Set<string>()
  private readonly names = new Set<string>()

  constructor(series: DicomSeries[]) {
    for (const { patient, study, tags } of series) {
      this.add(patient.id)
      this.addName(patient.name)
      this.addDate(patient.birthDate)
      this.addDate(study.date)
      const physician = tags.find(({ tag }) => tag === PHYSICIAN)?.value ?? ''
      for (const word of namesIn(physician)) this.names.add(word)
    }
  }

  /** For what may well hold a word of a name: an author can be of the same family, a task be called as a pilot was. */
  areIn(text: string): boolean {
    const found = comparavel(text)
    return [...this.whole].some((identifier) => found.includes(identifier))
  }

  /** For what stands for a person or a visit. */
  areInLabel(label: string): boolean {
    return this.areIn(label) || this.nameIsIn(label)
  }

  private nameIsIn(text: string): boolean {
    return namesIn(text).some((word) => this.names.has(word))
  }

  private add(identifier: string): void {
    const text = comparavel(identifier)
    if (ehIdentificadorDeVerdade(identifier) && text.length >= MIN_IDENTIFIER) this.whole.add(text)
  }

  private addName(name: string): void {
    if (!ehIdentificadorDeVerdade(name)) return
    const words = name.split(/\s+/)
    this.add(name)
    this.add([words.at(-1), ...words.slice(0, -1)].join(' '))
    for (const word of namesIn(name)) this.names.add(word)
  }

  /** As the scan shows it, 22/08/1993, and as files and many people write it. */
  private addDate(date: string): void {
    this.add(date)
    this.add(date.split('/').reverse().join('/'))
  }
}

/** The words that can be names; "SouzaAna" holds two. */
function namesIn(text: string): string[] {
  return text
    .replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ')
    .split(/[^\p{L}\p{M}]+/u)
    .map(comparavel)
    .filter((word) => word.length >= MIN_IDENTIFIER && !PARTICLES.has(word) && !isPlaceholder(word))
}
