/*
 * Turns the state of a surface view into the words and numbers shown to the reader. `readingOf`
 * gathers what is known of the selected vertex, and `placeText` and `valueText` format parts of
 * such a reading. The rest names maps, counts, file formats and drawing engines. Nothing here
 * changes the state.
 */
import type { TextKey } from '../../../shared/i18n'
import type { SurfaceMesh, Triple } from '../../../shared/imaging'
import { number, tn } from '../../shell'
import { sample } from '../kit'
import { nomeDaRegiao } from './overlay'
import type { SurfaceState } from './state'

/** What is known of a vertex. */
export interface VertexReading {
  indice: number
  place: Triple
  /** Null without a map that fits. */
  valor: number | null
  /** Of an atlas. */
  regiao: string | null
}

export function readingOf({ malha, sobreposicao, verticeSel }: SurfaceState): VertexReading | null {
  // Compared with null because vertex 0 is a valid selection.
  if (!malha || verticeSel === null) return null
  // Coordinates lie three by three in one flat array. The view runs on to the end of the array,
  // but the destructuring takes its first three numbers: vertex 5 starts at 15.
  const [x, y, z] = malha.vertices.subarray(3 * verticeSel) as unknown as Triple
  const valor = sobreposicao?.compativel ? sobreposicao.fonte.data[verticeSel]! : null
  // A missing value stored as NaN equals nothing, itself included, so it finds no region.
  const region = sobreposicao?.legenda.find((item) => item.valor === valor)
  return { indice: verticeSel, place: [x, y, z], valor, regiao: region ? nomeDaRegiao(region) : null }
}

/** "lh.thickness" and "rh.thickness" both call their map "thickness": such maps get the names of their files. */
export function overlayNames({ overlays, added }: Pick<SurfaceState, 'overlays' | 'added'>): string[] {
  // Looked up by the overlay object itself, so `overlays` and `added` must hold the same objects,
  // not copies.
  const paths = new Map(Object.entries(added).map(([path, overlay]) => [overlay, path]))
  let names = overlays.map(({ name }) => name)
  // First the file name, then folder and file name, for names still shared: "thickness" becomes
  // "rh.thickness", then "a/rh.thickness". `names` is replaced after a pass has ended, so
  // uniqueness is judged on the names from before that pass.
  for (const parts of [1, 2]) {
    names = names.map((name, i) => {
      const path = paths.get(overlays[i]!)
      const isUnique = names.indexOf(name) === names.lastIndexOf(name)
      return isUnique || !path ? name : path.split(/[/\\]/).slice(-parts).join('/')
    })
  }
  return names
}

/** "−60,7, 3,4, 20,0" */
export function placeText(place: readonly number[]): string {
  return place.map((part) => number(part, 1)).join(', ')
}

/** "precentral (1.024)", or the value alone. */
export function valueText({ valor, regiao }: VertexReading): string {
  return regiao ? `${regiao} (${sample(valor)})` : sample(valor)
}

export function verticesText(count: number): string {
  return tn('superficie.vertices', count, { n: number(count) })
}

export function facesText(count: number): string {
  return tn('superficie.faces', count, { n: number(count) })
}

/**
 * The unknown format has no name here, so callers must deal with it before looking one up.
 */
export const FORMAT_NAMES: Record<Exclude<SurfaceMesh['format'], 'desconhecido'>, string> = {
  gifti: 'GIFTI',
  freesurfer: 'FreeSurfer',
  cifti: 'CIFTI',
  obj: 'OBJ',
}

export const MOTOR_LABEL = {
  gpu: 'superficie.motor.webgl',
  canvas: 'superficie.motor.canvas',
  indefinido: 'superficie.motor.canvas',
} as const satisfies Record<SurfaceState['motor'], TextKey>
