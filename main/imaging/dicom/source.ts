import { type DataElement, type DataSet, findElement, isSequence, itemsOf, type TagKey } from './data-set'
import { tagText } from './elements'

/** Whose images a file holds, as it writes it. */
export interface DicomPerson {
  number: string
  name: string
  birthDate: string
  sex: string
}

export interface DicomText {
  tag: TagKey
  /** Two letters; empty where the file leaves them out. */
  vr: string
  text: string
}

/** Whether a text is asked for. With `within`, it stands in a sequence that is. */
export type WantedText = (tag: TagKey, vr: string, within: boolean) => boolean

const FRAME_GROUPS = 0x5200

/** What all files of a series say of where they come from, each thing once. */
export class SeriesSource {
  readonly people: DicomPerson[] = []
  readonly texts: DicomText[] = []
  /** Whether an image says of itself that it shows text. */
  showsText = false
  private readonly seen = new Set<string>()

  constructor(private readonly wanted: WantedText) {}

  async add(dataSet: DataSet): Promise<void> {
    const person = {
      number: tagText(dataSet, 'x00100020'),
      name: tagText(dataSet, 'x00100010'),
      birthDate: tagText(dataSet, 'x00100030'),
      sex: tagText(dataSet, 'x00100040'),
    }
    if (this.isNew(Object.values(person).join('\0'))) this.people.push(person)
    if (tagText(dataSet, 'x00280301').toUpperCase() === 'YES') this.showsText = true
    await this.addTexts(dataSet, false)
  }

  private async addTexts(dataSet: DataSet, within: boolean): Promise<void> {
    for (const element of dataSet.elements.values()) {
      // Thousands of frames, of which each only tells how it was acquired.
      if (element.tag >>> 16 === FRAME_GROUPS) continue
      const tag = keyOf(element)
      const wanted = this.wanted(tag, element.vr, within)
      if (isSequence(dataSet, element)) {
        for await (const item of itemsOf(dataSet, element)) {
          await this.addTexts(inheriting(item, dataSet), wanted)
        }
      } else if (wanted) {
        const text = tagText(dataSet, tag)
        if (text && this.isNew(`${tag}${text}`)) this.texts.push({ tag, vr: element.vr, text })
      }
    }
  }

  private isNew(key: string): boolean {
    if (this.seen.has(key)) return false
    this.seen.add(key)
    return true
  }
}

function keyOf({ tag }: DataElement): TagKey {
  return `x${(tag >>> 0).toString(16).padStart(8, '0')}`
}

/** An item's texts are written as those of the file, unless it says otherwise. */
function inheriting(item: DataSet, outer: DataSet): DataSet {
  const characters = findElement(item, 'x00080005') ?? findElement(outer, 'x00080005')
  if (characters) item.elements.set(characters.tag, characters)
  return item
}
