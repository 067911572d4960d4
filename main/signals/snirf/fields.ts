import { messageOf } from '../../../shared/result'
import { log } from '../../app'
import type { H5DatasetImpl, H5FileImpl, H5Values } from '../hdf5'

/** Of all but samples and times; a damaged file may announce any number. */
const MAX_VALUES = 200_000
const MAX_TIMES = 20_000_000

/** The datasets that describe a recording. One that can't be read counts as missing. */
export class Fields {
  constructor(readonly file: H5FileImpl) {}

  /** The groups named so, with a number behind it or without, in the order of their numbers. */
  async groups(parent: string, prefix: string): Promise<string[]> {
    const numbered = new RegExp(`^${prefix}\\d*$`)
    const names = (await this.file.list(parent)).filter((name) => numbered.test(name))
    const numberOf = (name: string) => Number(name.slice(prefix.length))
    return names.sort((a, b) => numberOf(a) - numberOf(b) || a.localeCompare(b, 'pt-BR'))
  }

  async numbers(path: string): Promise<number[]> {
    return Array.from((await this.read(path))?.values ?? [], Number)
  }

  async times(path: string): Promise<Float64Array | null> {
    const found = await this.read(path, MAX_TIMES)
    return found && Float64Array.from(found.values as ArrayLike<number>, Number)
  }

  /** One list for each optode, stimulus or the like; a dataset without rows is one. */
  async rows(path: string, columnsOfOneRow = Infinity): Promise<number[][]> {
    const found = await this.read(path)
    if (!found) return []
    const values = Array.from(found.values, Number)
    const columns = found.dims.length === 2 ? found.dims[1]! : Math.min(values.length, columnsOfOneRow)
    const count = columns > 0 ? Math.floor(values.length / columns) : 0
    return Array.from({ length: count }, (_, row) => values.slice(row * columns, (row + 1) * columns))
  }

  async texts(path: string): Promise<string[]> {
    const values = (await this.read(path))?.values ?? []
    if (Array.isArray(values)) return values.map((text) => text.trim())
    // Some writers store a text as its bytes.
    const text = Buffer.from(Array.from(values, Number)).toString('utf8')
    return [text.split('\0')[0]!.trim()]
  }

  /** One list for each row; a dataset without columns has one text in each. */
  async textRows(path: string): Promise<string[][]> {
    const texts = await this.texts(path)
    const columns = (await this.file.dataset(path))?.dims[1] ?? 1
    return Array.from({ length: Math.ceil(texts.length / Math.max(1, columns)) }, (_, row) =>
      texts.slice(row * columns, (row + 1) * columns),
    )
  }

  async firstNumber(path: string): Promise<number> {
    return finite((await this.numbers(path))[0])
  }

  async firstText(path: string): Promise<string> {
    return (await this.texts(path))[0] ?? ''
  }

  private async read(path: string, most = MAX_VALUES): Promise<{ values: H5Values; dims: number[] } | null> {
    try {
      const dataset: H5DatasetImpl | null = await this.file.dataset(path)
      if (!dataset) return null
      const count = countOf(dataset)
      if (count > most) throw new Error(`${count} valores`)
      return { values: await dataset.read(), dims: dataset.dims }
    } catch (error) {
      log.warn(`[snirf] "${path}" não pôde ser lido:`, messageOf(error))
      return null
    }
  }
}

function countOf({ dims }: H5DatasetImpl): number {
  return dims.reduce((product, size) => product * size, 1)
}

export function finite(value: number | undefined): number {
  return value !== undefined && Number.isFinite(value) ? value : 0
}
