/*
 * Turns a volume's annotation set into JSON text and back, and lays it out as a table; reading and
 * writing the disk is left to the caller. Reading goes from the whole to the parts: the JSON, the
 * version, the grid, the voxel size, then each annotation with its points. The first of these that
 * fails ends the reading with a failure that passes up unchanged, so a set is never handed over in
 * part. Lesser faults, such as a missing name or colour, are filled in instead.
 */
import { withoutEnding } from '../../../shared/files'
import type { Triple } from '../../../shared/imaging'
import { messageOf } from '../../../shared/result'
import { isRecord, trimmed } from '../../../shared/values'
import { baseName } from '../../shell'
import {
  type Annotation,
  type AnnotationKind,
  type AnnotationSet,
  aridadeDoTipo,
  arredondar,
  conjuntoVazio,
  escalaSegura,
  type Measurement,
  medir,
  normalizarCor,
  novoId,
  proximaCor,
  rotuloDoTipo,
  TIPOS,
  VERSAO_MARCACOES,
  type VoxelPoint,
} from './annotations'

// The file in which a volume's annotations lie beside it.

export const SUFIXO_SIDECAR = '.marcacoes.json'

/** How far outside the volume a point may lie, in voxels. */
const FOLGA_BORDA = 1
/** Sizes may differ by this share, and by what files lost that rounded them at the sixth decimal. */
const TOLERANCIA_PIXDIM = 0.001
/**
 * Rounding at the sixth decimal moves a size by up to 5e-7; the little more leaves room for
 * floating-point error. It outweighs the share only for sizes under 0.00051.
 */
const ROUNDING = 5.1e-7

/** Why a file was refused, in a sentence made of the details. */
export interface AnnotationReadFailure {
  codigo: `marcacoes.erro.${string}`
  erro: string
  detalhes: Record<string, unknown>
}

/** "/d/sub-01_T1w.nii.gz" gives "/d/sub-01_T1w.marcacoes.json". */
export function caminhoDoSidecar(volumePath = ''): string {
  return withoutEnding(volumePath, 'nii') + SUFIXO_SIDECAR
}

/** "/d/sub-01_T1w.nii.gz" gives "sub-01_T1w": what files made of a volume are named after. */
export function stemOf(path: string): string {
  return withoutEnding(baseName(path), 'nii')
}

/** With the keys in order, so that two versions of a file can be compared line by line. */
export function serializar(conjunto: AnnotationSet): string {
  return `${JSON.stringify(conjunto, ordenarChaves, 2)}\n`
}

/**
 * JSON.stringify calls this for a value before it goes down into it, so nested objects come out
 * sorted too. Comparing with < keeps the order the same whatever the language of the machine.
 */
function ordenarChaves(_: string, value: unknown): unknown {
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
}

/** Reads the file for the open volume: all of it, or why not. */
export function desserializar(
  text: string,
  dims: readonly number[],
  pixDims: readonly number[],
): AnnotationSet | AnnotationReadFailure {
  let file: unknown
  try {
    file = JSON.parse(text)
  } catch (error) {
    const detalhe = messageOf(error)
    return falha('json', `O arquivo de marcações não é um JSON válido (${detalhe}).`, { detalhe })
  }
  if (!isRecord(file)) return falha('raiz', 'O arquivo de marcações não contém um objeto de conjunto.')
  // A later check runs only when the ones before it gave null, so the person is told of the first
  // mismatch alone.
  const wrong = otherVersion(file.versao) ?? otherGrid(file.dims, dims) ?? otherVoxels(file.pixDims, pixDims)
  if (wrong) return wrong
  if (!Array.isArray(file.marcacoes)) {
    return falha('lista', 'O campo "marcacoes" do arquivo não é uma lista.')
  }

  const marcacoes: Annotation[] = []
  const ids = new Set<string>()
  for (const [i, item] of file.marcacoes.entries()) {
    const read = readAnnotation(item, i + 1, dims)
    if ('codigo' in read) return read
    // Ids must be unique within the set: of two annotations with the same id the first keeps it
    // and the later one gets a new one.
    if (!read.id || ids.has(read.id)) read.id = novoId()
    ids.add(read.id)
    // Has to come before the push: the list then holds the colours of the earlier annotations,
    // without this one's empty string.
    read.cor ||= proximaCor(marcacoes.map(({ cor }) => cor))
    marcacoes.push(read)
  }
  const volumePath = typeof file.volumePath === 'string' ? file.volumePath : ''
  // The sizes are those of the open volume, not the file's, which may differ from them within the
  // tolerance.
  return { ...conjuntoVazio(volumePath, dims, pixDims), marcacoes }
}

function otherVersion(found: unknown): AnnotationReadFailure | null {
  if (found === VERSAO_MARCACOES) return null
  const encontrada = typeof found === 'number' || typeof found === 'string' ? String(found) : 'ausente'
  return falha('versao', `Versão ${encontrada} não reconhecida; este programa lê a versão 1.`, {
    encontrada,
    esperada: VERSAO_MARCACOES,
  })
}

/**
 * Compares the first three axes only, so the length of a fourth doesn't matter. When the open
 * volume's own counts aren't positive integers the file is refused, even if it holds the same
 * ones.
 */
function otherGrid(found: unknown, open: readonly number[]): AnnotationReadFailure | null {
  const ours = inteirosPositivos(open)
  const theirs = inteirosPositivos(found)
  if (ours && theirs?.every((count, axis) => count === ours[axis])) return null
  const arquivo = formatarDims(theirs)
  const aberto = formatarDims(ours)
  return falha(
    'geometria',
    `A geometria não confere: o arquivo foi gravado para um volume ${arquivo} e o volume aberto é ${aberto}.`,
    { arquivo, aberto },
  )
}

function otherVoxels(found: unknown, open: readonly number[]): AnnotationReadFailure | null {
  const ours = escalaSegura(open)
  const theirs = positivosFinitos(found)
  // Where ours is 2 the limit is 0.002: 2.001 passes and 2.01 is refused.
  const isNear = (size: number, axis: number) =>
    Math.abs(size - ours[axis]!) <= Math.max(TOLERANCIA_PIXDIM * ours[axis]!, ROUNDING)
  // Sizes that are missing or invalid give undefined here, not true, and so end in the failure
  // below.
  if (theirs?.every(isNear)) return null
  const arquivo = theirs ? formatarPixDims(theirs) : 'ausente ou inválido'
  const aberto = formatarPixDims(ours)
  return falha(
    'voxel',
    `O tamanho do voxel não confere: o arquivo foi gravado com ${arquivo} e o volume aberto tem ${aberto}.`,
    { arquivo, aberto },
  )
}

/** The id and the colour stay empty when the file has none that can be used. */
function readAnnotation(
  item: unknown,
  indice: number,
  dims: readonly number[],
): Annotation | AnnotationReadFailure {
  if (!isRecord(item)) {
    return falha('item', `Marcação ${indice}: registro inválido, esperado um objeto.`, { indice })
  }
  const tipo = TIPOS.find((one) => one === item.tipo)
  if (!tipo) {
    const found = typeof item.tipo === 'string' ? item.tipo : 'ausente'
    return falha('tipo', `Marcação ${indice}: tipo "${found}" desconhecido.`, { indice, tipo: found })
  }
  const pontos = readPoints(item.pontos, tipo, indice, dims)
  if ('codigo' in pontos) return pontos
  // From here on nothing refuses the file. An unusable name or date is replaced, an unusable note
  // or measurement is left out, and an annotation is visible unless the file says exactly false.
  const { nome, criadoEm, nota } = item
  const medida = readMeasurement(item.medida)
  return {
    id: trimmed(item.id),
    tipo,
    nome: typeof nome === 'string' && nome.trim() ? nome : rotuloDoTipo(tipo),
    cor: typeof item.cor === 'string' ? normalizarCor(item.cor) : '',
    pontos,
    visivel: item.visivel !== false,
    criadoEm: typeof criadoEm === 'string' && criadoEm ? criadoEm : new Date().toISOString(),
    ...(typeof nota === 'string' && nota && { nota }),
    ...(medida && { medida }),
  }
}

function readPoints(
  list: unknown,
  tipo: AnnotationKind,
  indice: number,
  dims: readonly number[],
): VoxelPoint[] | AnnotationReadFailure {
  // A kind without a maximum takes any number of points from its minimum up.
  const { min, max = Infinity } = aridadeDoTipo(tipo)
  const rotulo = rotuloDoTipo(tipo)
  if (!Array.isArray(list)) {
    const details = { indice, tipo: rotulo, esperado: min, encontrado: 0 }
    return falha('pontos', `Marcação ${indice} (${rotulo}): a lista de pontos está ausente.`, details)
  }
  if (list.length < min || list.length > max) {
    const esperado = max === Infinity ? `ao menos ${min}` : min
    return falha(
      'pontos',
      `Marcação ${indice} (${rotulo}): esperados ${esperado} pontos, encontrados ${list.length}.`,
      { indice, tipo: rotulo, esperado, encontrado: list.length },
    )
  }
  const pontos: VoxelPoint[] = []
  for (const [i, point] of list.entries()) {
    const details = { indice, ponto: i + 1 }
    if (!isRecord(point)) {
      return falha('coordenada', `Marcação ${indice}: o ponto ${i + 1} não é uma coordenada.`, details)
    }
    // The counts exist for all three axes, because otherGrid has checked them before any
    // annotation is read.
    const [x, y, z] = [point.x, point.y, point.z].map((at, axis) => coordinate(at, dims[axis]!))
    // Compared with null, not tested for truth, since 0 is a valid coordinate.
    if (x == null || y == null || z == null) {
      const erro = `Marcação ${indice}: o ponto ${i + 1} está fora do volume ou não é numérico.`
      return falha('coordenada', erro, details)
    }
    pontos.push({ x, y, z })
  }
  return pontos
}

/**
 * With 10 voxels on the axis, -1 to 10 is accepted: the indices 0 to 9 and one voxel more at
 * either end. The value is kept as it is, not moved inside.
 */
function coordinate(value: unknown, count: number): number | null {
  if (typeof value !== 'number') return null
  return value >= -FOLGA_BORDA && value <= count - 1 + FOLGA_BORDA ? value : null
}

/**
 * Null stands for a missing measurement as well as a broken one; paraTabela then computes it from
 * the points.
 */
function readMeasurement(value: unknown): Measurement | null {
  if (!isRecord(value)) return null
  const { valor, unidade } = value
  if (typeof valor !== 'number' || !Number.isFinite(valor) || typeof unidade !== 'string') return null
  return { valor, unidade }
}

/**
 * One row for each annotation, in the order of the set. The cells must stay in step with the
 * column names, as only their position links them.
 */
export function paraTabela(conjunto: AnnotationSet): { colunas: string[]; linhas: (string | number)[][] } {
  const colunas = [
    ...['Nome', 'Tipo', 'Medida', 'Unidade', 'Pontos', 'Coordenadas (voxel)'],
    ...['Cor', 'Visível', 'Criado em', 'Nota'],
  ]
  const linhas = conjunto.marcacoes.map((marcacao) => {
    const { nome, tipo, pontos, cor, visivel, criadoEm, nota } = marcacao
    // A stored measurement wins, even if the points would now give another. When there is none and
    // none can be computed, the cells stay empty.
    const medida = marcacao.medida ?? medir(marcacao, conjunto.pixDims)
    return [
      ...[nome, rotuloDoTipo(tipo), medida?.valor ?? '', medida?.unidade ?? '', pontos.length],
      ...[pontos.map(formatarPonto).join('; '), cor, visivel ? 'sim' : 'não', criadoEm, nota ?? ''],
    ]
  })
  return { colunas, linhas }
}

/**
 * Commas part the axes and semicolons the points, so two points read "10,20.25,3; 11,20,3".
 */
function formatarPonto({ x, y, z }: VoxelPoint): string {
  return [x, y, z].map((at) => arredondar(at, 3)).join(',')
}

function formatarDims(dims: Triple | null): string {
  return dims ? dims.join(' × ') : 'inválida'
}

function formatarPixDims(sizes: Triple): string {
  // Small sizes keep three significant digits, so 0.00012345 is shown as 0.000123. Number drops
  // the zeros that toPrecision pads with: "0.0500" becomes 0.05.
  const shown = (size: number) => (size < 0.1 ? Number(size.toPrecision(3)) : arredondar(size, 4))
  return `${sizes.map(shown).join(' × ')} mm`
}

/**
 * Number.isFinite is false for whatever isn't a number, so sizes written as text are refused, not
 * converted.
 */
function positivosFinitos(value: unknown): Triple | null {
  if (!Array.isArray(value) || value.length < 3) return null
  const three = value.slice(0, 3)
  return three.every((one) => Number.isFinite(one) && one > 0) ? (three as Triple) : null
}

function inteirosPositivos(value: unknown): Triple | null {
  const three = positivosFinitos(value)
  return three?.every(Number.isInteger) ? three : null
}

function falha(code: string, erro: string, detalhes: Record<string, unknown> = {}): AnnotationReadFailure {
  return { codigo: `marcacoes.erro.${code}`, erro, detalhes }
}
