/** Numbers in the machine's byte order, in rows; an array of the width and kind that the file stores. */
export type H5Numbers =
  | Int8Array
  | Uint8Array
  | Int16Array
  | Uint16Array
  | Int32Array
  | Uint32Array
  | BigInt64Array
  | BigUint64Array
  | Float32Array
  | Float64Array

export type H5Values = H5Numbers | string[]

/** A single value by itself, several in a list. */
export type H5Attribute = number | string | number[] | string[]

export type H5ElementType =
  `${'int' | 'uint'}${8 | 16 | 32 | 64}` | 'float32' | 'float64' | 'string' | 'string-vlen' | 'nao-suportado'

/** What fails throws an error whose message is a sentence for the user. */
export interface H5DatasetImpl {
  /** Absolute, like "/nirs/data1/time". */
  readonly path: string
  readonly dtype: H5ElementType
  /** The slowest-varying first; a scalar has none. */
  readonly dims: number[]
  /** Everything, up to 300 million numbers: see `dims` first where only a few belong. */
  read(): Promise<H5Values>
  /** Rows along the first dimension, one after the other; fewer where the dataset ends. */
  readRows(start: number, count: number): Promise<H5Values>
}

export interface H5FileImpl {
  /** The names in a group; none when the path names no group. */
  list(path?: string): Promise<string[]>
  /** Null when the path names no dataset. */
  dataset(path: string): Promise<H5DatasetImpl | null>
  attribute(path: string, name: string): Promise<H5Attribute | null>
  /** Waits for what is being read from the disk; whatever asks for more then fails. */
  close(): Promise<void>
}
