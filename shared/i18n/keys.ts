import type { Familia } from './familias'

type KeysOf<Family> = Family extends unknown ? keyof Family & string : never

/** Every key of the texts, but for those of the analysis cards. */
export type TextKey = KeysOf<Familia>

/** The base of every pair of keys ending in ".um" and ".outros". */
export type PluralKey = TextKey extends infer K ? (K extends `${infer Base}.outros` ? Base : never) : never
