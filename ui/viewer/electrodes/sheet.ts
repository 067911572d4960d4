/*
 * Turns parsed JSON of unknown shape into a typed sheet, so that the bench need not check it
 * again. Positions are gathered first, and without one there is no sheet; any other value that
 * doesn't fit becomes null or false and leaves the rest usable.
 */
import type { Triple } from '../../../shared/imaging'
import { isRecord, numeroOuNulo as number } from '../../../shared/values'

/** Where the head's positions came to lie, and how well they fit: what the analysis writes beside the mesh. */
export interface ElectrodeSheet {
  posicoes: ElectrodePosition[]
  correregistrado: boolean
  refinoIcp: boolean
  residuoRms: number | null
  rotacaoGraus: number | null
  escala: number | null
  distanciaAntesMediana: number | null
  distanciaDepoisMediana: number | null
  formato: string | null
  unidadeLida: string | null
  unidadeInferida: boolean
  /**
   * When null, the bench takes the centre of the mesh instead.
   */
  centro: Triple | null
}

/** In mm. */
export interface ElectrodePosition {
  nome: string
  /** "eletrodo", or which landmark it is. */
  papel: string
  x: number
  y: number
  z: number
  distanciaEscalpo: number | null
  distanciaAntes: number | null
  assentamento: number | null
  residuoFiducial: number | null
}

/** Null without a single position. */
export function lerFichaDeEletrodos(parsed: unknown): ElectrodeSheet | null {
  if (!isRecord(parsed)) return null
  const posicoes: ElectrodePosition[] = []
  // Anything but a list counts as an empty one, which ends in null below.
  for (const entry of Array.isArray(parsed.eletrodos) ? parsed.eletrodos.filter(isRecord) : []) {
    const [x, y, z] = [number(entry.x), number(entry.y), number(entry.z)]
    // Compared with null because 0 is a valid coordinate. One missing axis drops the whole entry.
    if (x === null || y === null || z === null) continue
    // A nameless entry is numbered among those kept: after two kept and one dropped it becomes #3.
    // Without a role it counts as an electrode.
    posicoes.push({
      nome: text(entry.nome) ?? `#${posicoes.length + 1}`,
      papel: text(entry.papel) ?? 'eletrodo',
      x,
      y,
      z,
      distanciaEscalpo: number(entry.distancia_escalpo_mm),
      distanciaAntes: number(entry.distancia_antes_mm),
      assentamento: number(entry.assentamento_mm),
      residuoFiducial: number(entry.residuo_fiducial_mm),
    })
  }
  if (posicoes.length === 0) return null
  // Parts beyond the third are cut off. A list of two stays at two and fails the length check
  // below, as does the empty one.
  const centre = Array.isArray(parsed.centro_cabeca) ? parsed.centro_cabeca.slice(0, 3).map(number) : []
  return {
    posicoes,
    correregistrado: parsed.correregistrado === true,
    refinoIcp: parsed.refino_icp === true,
    residuoRms: number(parsed.residuo_fiducial_rms_mm),
    rotacaoGraus: number(parsed.rotacao_graus),
    escala: number(parsed.escala),
    distanciaAntesMediana: number(parsed.distancia_antes_mediana_mm),
    distanciaDepoisMediana: number(parsed.distancia_depois_mediana_mm),
    formato: text(parsed.formato_lido),
    unidadeLida: text(parsed.unidade_lida),
    unidadeInferida: parsed.unidade_inferida === true,
    centro: centre.length === 3 && centre.every((part) => part !== null) ? (centre as Triple) : null,
  }
}

function text(value: unknown): string | null {
  // An empty string counts as absent, so that the fallbacks for name and role apply to it too.
  return typeof value === 'string' && value !== '' ? value : null
}
