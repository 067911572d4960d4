/*
 * Turns an unchecked request into a mask file on disk and reports how many voxels each written
 * number covers. The request's fields are checked first, then the write is queued under its
 * destination, and only there is the source's header read for its grid and voxel size. Labels are
 * indexes into a table of values. Both the reply's counts and the written samples go through that
 * table, so the reply speaks of the numbers in the file, not of the labels drawn.
 */
import { basename } from 'node:path'
import type { MaskWriteReply, MaskWriteRequest, Triple } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { envelope, fileReasonOf, pause, Refusal, t } from '../../app'
import { readHeadMaybeGzipped } from './bytes'
import { buildAffine, dimsFromHeader, voxelSizes } from './geometry'
import { NIFTI2_HEADER_SIZE, parseHeader } from './header'
import {
  gravarAtomico,
  inTurn,
  refuseExisting,
  resolverOrigem,
  SOURCE_TEXTS,
  validarDestino,
} from './mask-files'
import { montarCabecalho } from './mask-header'
import { normalizarCaminho, validarDados, validarDims } from './mask-request'
import { datatypeFor, parseValues, valuesOf } from './mask-values'

/** Saves a label mask as a NIfTI-1 file that lies where the volume it was drawn on lies. */
export function writeMask(request: unknown): Promise<IpcResult<MaskWriteReply>> {
  return envelope(
    () => gravarMascara(request),
    (error) => new Refusal('UNEXPECTED', t('erro.mascara.falhou', { detalhe: fileReasonOf(error) })),
  )
}

async function gravarMascara(request: unknown): Promise<MaskWriteReply> {
  if (typeof request !== 'object' || request === null) {
    throw new Refusal('BAD_ARGS', t('erro.mascara.pedido_invalido'))
  }
  // The cast proves nothing at run time, so every field stays `unknown` until its own check.
  const given = request as Partial<Record<keyof MaskWriteRequest, unknown>>
  const sourcePath = normalizarCaminho(given.sourcePath, 'origem')
  const destination = normalizarCaminho(given.destPath, 'destino')
  const dims = validarDims(given.dims)
  // Needs the checked dimensions, so it has to come after them.
  const labels = validarDados(given.data, dims)
  const values = parseValues(given.valores)
  const descricao = typeof given.descricao === 'string' ? given.descricao : ''
  // Only a literal `true` counts; 1 or 'true' leaves the flag off.
  const onlyNew = given.somenteNovo === true
  return inTurn(destination, () => gravar(sourcePath, destination, dims, labels, values, descricao, onlyNew))
}

async function gravar(
  sourcePath: string,
  destination: string,
  dims: Triple,
  labels: Uint8Array,
  values: Int32Array,
  descricao: string,
  onlyNew: boolean,
): Promise<MaskWriteReply> {
  // Before the work, not after it.
  if (onlyNew) await refuseExisting(destination)
  const source = await resolverOrigem(sourcePath)
  // The source comes first because its protected paths are an input to this check.
  const compress = await validarDestino(destination, source.protectedPaths)
  const head = await readHeadMaybeGzipped(source.headerPath, NIFTI2_HEADER_SIZE, SOURCE_TEXTS)
  const header = parseHeader(head, basename(source.headerPath), SOURCE_TEXTS)
  const { nx, ny, nz } = dimsFromHeader(header)
  // The mask takes over the source's place in space, which fits only the same grid: 256×256×180
  // labels for a 256×256×181 volume are refused.
  if (nx !== dims[0] || ny !== dims[1] || nz !== dims[2]) {
    // These are the words for the message; they hide the table of the same name within this block.
    const values = { forma: dims.join('×'), nome: basename(sourcePath), origem: `${nx}×${ny}×${nz}` }
    throw new Refusal('DIMS_MISMATCH', t('erro.mascara.outra_grade', values))
  }

  const contagem = await countValues(labels, values, voxelSizes(buildAffine(header)))
  // The counts are in ascending order, so the last is the highest; a mask without labels gives 0.
  const highest = contagem.at(-1)?.id ?? 0
  // Chosen by the numbers that occur: a high value in the table whose label has no voxel doesn't
  // count.
  const datatype = datatypeFor(highest)
  const maskHeader = montarCabecalho(header, dims, datatype, highest, descricao)
  const samples = valuesOf(labels, values, datatype)
  const bytes = await gravarAtomico(destination, maskHeader, samples, compress, onlyNew)
  return { path: destination, bytes, contagem }
}

/** The numbers that the file holds, in ascending order, without the background. */
async function countValues(
  labels: Uint8Array,
  values: Int32Array,
  [x, y, z]: Triple,
): Promise<MaskWriteReply['contagem']> {
  // One place for each value a byte can have, so no label falls outside.
  const counts = new Uint32Array(256)
  const step = 1 << 20
  for (let from = 0; from < labels.length; from += step) {
    count(labels, from, Math.min(from + step, labels.length), counts)
    await pause.ifDue()
  }
  const voxelsOf = new Map<number, number>()
  for (const [label, voxels] of counts.entries()) {
    const value = values[label]!
    // Several labels may share a value: 40 voxels of one and 2 of another that both stand for 17
    // give 42 for 17.
    if (value > 0 && voxels > 0) voxelsOf.set(value, (voxelsOf.get(value) ?? 0) + voxels)
  }
  const voxelVolume = x * y * z
  const found = [...voxelsOf].map(([id, voxels]) => ({ id, voxels, volumeMm3: voxels * voxelVolume }))
  // The map follows the order of the labels, not of their values, and the caller relies on the
  // last being the highest.
  return found.sort((a, b) => a.id - b.id)
}

function count(labels: Uint8Array, from: number, to: number, counts: Uint32Array): void {
  for (let i = from; i < to; i++) counts[labels[i]!]!++
}
