import type { FAMILIAS } from './familias'

type KeysOf<Family> = Family extends unknown ? keyof Family & string : never

/** Every key of the catalogues. */
export type Chave = KeysOf<(typeof FAMILIAS)[number]>

/** The base of every pair of keys ending in ".um" and ".outros". */
export type ChavePlural = Chave extends infer K ? (K extends `${infer Base}.outros` ? Base : never) : never
