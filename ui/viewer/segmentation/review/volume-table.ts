import { csvCell } from '../../../../shared/csv'
import type { MaskWriteReply, Triple } from '../../../../shared/imaging'
import type { ReviewDecision } from '../../../../shared/rigor'
import { type Decisions, decisoesConferidas, type SegmentEdit } from './measures'
import { separarExtensaoNifti } from './names'

const TOLERANCE = 1e-6

/** The grid on which volumes are measured. */
export interface MeasurementSpace {
  dims: Triple
  /** Voxel sizes in mm. */
  pixDims: Triple
  /** The space that the file's name declares. */
  rotulo?: string
  /** The path of the volume. */
  origem?: string
}

export interface VolumeRow {
  id: number
  /** The number in the file. */
  valor: number
  nome: string
  decisao: ReviewDecision
  /** With those of the segments inside it. */
  voxels: number
  voxelsProprios: number
  volumeMm3: number
  volumeMl: number
  /** Whether its voxels are counted in another row too, or others' in this one. */
  sobreposto: boolean
}

/** A row for each segment that was not refused and holds anything. */
export function tabelaDeVolumes(
  edits: readonly SegmentEdit[],
  decisoes: Decisions,
  espaco: MeasurementSpace,
): VolumeRow[] {
  const decided = decisoesConferidas(edits, decisoes)
  const published = edits.filter(({ id, atualVoxels }) => decided.get(id) !== 'recusado' && atualVoxels > 0)
  return published.map(({ id, valor, nome, atualVoxels: voxels, voxelsProprios, sobreposto }) => {
    const volumeMm3 = voxels * volumeDoVoxelMm3(espaco.pixDims)
    const decisao = decided.get(id)!
    const volumes = { volumeMm3, volumeMl: volumeMm3 / 1000 }
    return { id, valor, nome, decisao, voxels, voxelsProprios, ...volumes, sobreposto }
  })
}

export function volumeDoVoxelMm3([x, y, z]: Triple): number {
  return x * y * z
}

interface TableContext {
  /** Id of the model. */
  modelo?: string
  pesoSha256?: string
  revisor?: string
  quando?: string
  /** The path of the saved mask. */
  mascara?: string
}

const COLUMNS = [
  'id',
  'nome',
  'decisao',
  'voxels',
  'voxels_proprios',
  'sobreposto',
  'volume_mm3',
  'volume_ml',
  'espaco_dims',
  'espaco_voxel_mm',
  'espaco_voxel_mm3',
  'espaco_rotulo',
  'espaco_origem',
  'modelo',
  'peso_sha256',
  'revisor',
  'quando',
  'mascara',
  'valor_na_mascara',
]

export function tabelaParaCsv(
  rows: readonly VolumeRow[],
  { dims, pixDims, rotulo, origem }: MeasurementSpace,
  { modelo, pesoSha256, revisor, quando, mascara }: TableContext,
): string {
  const common = [
    dims.join('x'),
    pixDims.map(numeroParaDado).join('x'),
    numeroParaDado(volumeDoVoxelMm3(pixDims)),
    ...[rotulo, origem, modelo, pesoSha256, revisor, quando, mascara].map((text) => text ?? ''),
  ]
  const lines = rows.map((row) => [
    String(row.id),
    row.nome,
    row.decisao,
    String(row.voxels),
    String(row.voxelsProprios),
    row.sobreposto ? 'sim' : 'nao',
    numeroParaDado(row.volumeMm3),
    numeroParaDado(row.volumeMl),
    ...common,
    String(row.valor),
  ])
  return [COLUMNS, ...lines].map((cells) => `${cells.map(csvCell).join(',')}\n`).join('')
}

/** For programs: with a point, whatever the screen's language. Voxels of histology are a billionth of a mm³. */
export function numeroParaDado(value: number): string {
  if (!Number.isFinite(value)) return ''
  return String(Number(Math.abs(value) < 1 ? value.toPrecision(6) : value.toFixed(6)))
}

export function caminhoDaTabela(mascara: string): string {
  return `${separarExtensaoNifti(mascara).base}_volumes.csv`
}

export interface CountDivergence {
  /** The number in the file. */
  valor: number
  campo: 'voxels' | 'volume'
  naTela: number
  noArquivo: number
}

/** Where the saved file holds something else than the screen said. */
export function conferirContagem(
  rows: readonly VolumeRow[],
  { pixDims }: MeasurementSpace,
  contagem: MaskWriteReply['contagem'] = [],
): CountDivergence[] {
  if (contagem.length === 0) return []
  const expected = new Map(contagem.map(({ id }) => [id, 0]))
  for (const { valor, voxelsProprios } of rows) {
    if (voxelsProprios > 0) expected.set(valor, (expected.get(valor) ?? 0) + voxelsProprios)
  }
  return [...expected].flatMap(([valor, voxels]) => {
    const saved = contagem.find(({ id }) => id === valor)
    const volume = voxels * volumeDoVoxelMm3(pixDims)
    const found: CountDivergence[] = []
    if (voxels !== saved?.voxels) {
      found.push({ valor, campo: 'voxels', naTela: voxels, noArquivo: saved?.voxels ?? 0 })
    }
    if (saved && !proximos(volume, saved.volumeMm3)) {
      found.push({ valor, campo: 'volume', naTela: volume, noArquivo: saved.volumeMm3 })
    }
    return found
  })
}

function proximos(a: number, b: number): boolean {
  return a === b || Math.abs(a - b) <= TOLERANCE * Math.max(Math.abs(a), Math.abs(b))
}
