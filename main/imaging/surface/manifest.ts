import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import type { SurfaceLabel, SurfaceMesh, Triple } from '../../../shared/imaging'
import { isRecord, textoDe, trimmed } from '../../../shared/values'
import { fileReasonOf, numero, Refusal, readJson, t } from '../../app'

export const ARQUIVO_MALHA = 'malha.json'
const ARQUIVO_VERTICES = 'vertices.f32'
const ARQUIVO_FACES = 'faces.u32'
const MAX_MANIFESTO_BYTES = 8 * 1024 * 1024
export const MAX_VERTICES = 5_000_000
const MAX_FACES = 12_000_000
const MAX_OVERLAYS = 64
/** That of a surface without a map. */
const UNLABELLED_COLOUR: Triple = [0.72, 0.72, 0.75]

export interface OverlayDeclaration {
  file: string
  name: string
  kind: 'rotulos' | 'continuo'
  min?: number
  max?: number
  labels: SurfaceLabel[]
}

/** A "malha.json", checked. */
export interface SurfaceManifest {
  vertexCount: number
  faceCount: number
  format: SurfaceMesh['format']
  hemisphere: SurfaceMesh['hemisphere']
  structure: string
  bounds?: SurfaceMesh['bounds']
  overlays: OverlayDeclaration[]
  files: { vertices: string; faces: string; normals?: string }
}

type Fields = Record<string, unknown>

export async function lerManifesto(path: string): Promise<SurfaceManifest> {
  const file = await stat(path).catch(() => null)
  if (!file?.isFile()) throw new Refusal('manifesto-ausente', t('erro.superficie.manifesto_ausente'))
  if (file.size > MAX_MANIFESTO_BYTES) {
    throw new Refusal('manifesto-invalido', t('erro.superficie.manifesto_grande'))
  }
  let parsed: unknown
  try {
    parsed = await readJson(path)
  } catch (error) {
    const detalhe = fileReasonOf(error)
    throw new Refusal('manifesto-invalido', t('erro.superficie.manifesto_ilegivel', { detalhe }))
  }
  if (!isRecord(parsed)) throw new Refusal('manifesto-invalido', t('erro.superficie.manifesto_nao_json'))
  return checkManifest(parsed)
}

function checkManifest(fields: Fields): SurfaceManifest {
  const vertexCount = contagem(fields.vertexCount)
  if (!(vertexCount >= 1)) throw new Refusal('manifesto-invalido', t('erro.superficie.sem_vertices'))
  if (vertexCount > MAX_VERTICES) {
    const medidas = { vertices: numero(vertexCount), limite: numero(MAX_VERTICES) }
    throw new Refusal('malha-grande', t('erro.superficie.vertices_demais', medidas))
  }
  const faceCount = contagem(fields.faceCount)
  if (!(faceCount >= 0)) throw new Refusal('manifesto-invalido', t('erro.superficie.sem_faces'))
  if (faceCount > MAX_FACES) {
    const medidas = { triangulos: numero(faceCount), limite: numero(MAX_FACES) }
    throw new Refusal('malha-grande', t('erro.superficie.faces_demais', medidas))
  }
  const files = isRecord(fields.files) ? fields.files : {}
  const overlays = Array.isArray(fields.overlays) ? fields.overlays : [fields.overlays]
  return {
    vertexCount,
    faceCount,
    format: normalizarFormato(fields.format),
    hemisphere: normalizarHemisferio(fields.hemisphere),
    structure: trimmed(fields.structure),
    bounds: declaredBounds(fields.bounds),
    overlays: overlays.flatMap(declarationOf).slice(0, MAX_OVERLAYS),
    files: {
      vertices: nomeRelativoSeguro(files.vertices) ?? ARQUIVO_VERTICES,
      faces: nomeRelativoSeguro(files.faces) ?? ARQUIVO_FACES,
      normals: nomeRelativoSeguro(files.normais) ?? nomeRelativoSeguro(files.normals),
    },
  }
}

/** Analysis scripts may write a count as a fraction; NaN for what is no number. */
function contagem(value: unknown): number {
  return Number.isFinite(value) ? Math.round(value as number) : Number.NaN
}

function declaredBounds(value: unknown): SurfaceMesh['bounds'] | undefined {
  if (!Array.isArray(value) || value.length !== 6 || !value.every(Number.isFinite)) return undefined
  const bounds = value as SurfaceMesh['bounds']
  return [0, 1, 2].every((axis) => bounds[axis]! <= bounds[axis + 3]!) ? bounds : undefined
}

/** The name of a block below the manifest's folder, or nothing when it could lead elsewhere. */
export function nomeRelativoSeguro(value: unknown): string | undefined {
  const name = textoDe(value)
  const unsafe = !name || isAbsolute(name) || name.split(/[/\\]/).includes('..')
  return unsafe ? undefined : name
}

function declarationOf(value: unknown): OverlayDeclaration[] {
  if (!isRecord(value)) return []
  const file = nomeRelativoSeguro(value.file)
  if (!file) return []
  return [
    {
      file,
      name: trimmed(value.name) || file.split(/[/\\]/).at(-1)!,
      kind: value.kind === 'rotulos' ? 'rotulos' : 'continuo',
      min: finiteNumber(value.min),
      max: finiteNumber(value.max),
      labels: normalizarRotulos(value.labels),
    },
  ]
}

function finiteNumber(value: unknown): number | undefined {
  return Number.isFinite(value) ? (value as number) : undefined
}

/** Entries without a value are dropped; a missing name or colour is no reason to lose the region. */
function normalizarRotulos(value: unknown): SurfaceLabel[] {
  if (!Array.isArray(value)) return []
  return value.filter(isRecord).flatMap((label) => {
    const color = label.color
    const given = Array.isArray(color) && color.length >= 3 && color.slice(0, 3).every(Number.isFinite)
    return Number.isFinite(label.value)
      ? [
          {
            value: label.value as number,
            name: trimmed(label.name),
            color: given ? (color.slice(0, 3) as Triple) : UNLABELLED_COLOUR,
          },
        ]
      : []
  })
}

function normalizarFormato(value: unknown): SurfaceMesh['format'] {
  const text = trimmed(value).toLowerCase()
  if (/gifti|gii/.test(text)) return 'gifti'
  if (text.includes('cifti')) return 'cifti'
  if (/freesurfer|fs/.test(text)) return 'freesurfer'
  if (/obj|wavefront/.test(text)) return 'obj'
  return 'desconhecido'
}

function normalizarHemisferio(value: unknown): SurfaceMesh['hemisphere'] {
  const text = trimmed(value).toLowerCase()
  if (['esquerdo', 'left', 'lh', 'l'].includes(text)) return 'esquerdo'
  if (['direito', 'right', 'rh', 'r'].includes(text)) return 'direito'
  if (['ambos', 'both', 'bilateral'].includes(text)) return 'ambos'
  return 'desconhecido'
}
