/*
 * Checks the parts of a request to write a mask, which arrive as unknown values, and hands them on
 * in the form the writing needs: absolute paths, three sizes and plain bytes. What doesn't fit
 * ends in a Refusal with a code and a sentence. The sizes have to be checked before the labels,
 * whose expected number is their product.
 */
import { isAbsolute, resolve } from 'node:path'
import { MASK_MAX_VOXELS } from '../../../shared/constants'
import type { Triple } from '../../../shared/imaging'
import { numero, Refusal, t } from '../../app'

/** A header holds each dimension in 16 bits. */
const MAX_DIM_NIFTI1 = 32_767

/** `role` says in the sentences whose path it is. */
export function normalizarCaminho(value: unknown, role: 'origem' | 'destino'): string {
  const qual = t(`erro.mascara.${role}`)
  if (typeof value !== 'string' || !value.trim()) {
    throw new Refusal('BAD_PATH', t('erro.mascara.caminho_vazio', { qual }))
  }
  if (value.includes('\0')) {
    throw new Refusal('BAD_PATH', t('erro.mascara.caminho_caracteres', { qual }))
  }
  // Has to come before resolve, which would silently complete a relative path with the working
  // directory.
  if (!isAbsolute(value)) {
    throw new Refusal('BAD_PATH', t('erro.mascara.caminho_relativo', { qual }))
  }
  return resolve(value)
}

export function validarDims(value: unknown): Triple {
  if (!Array.isArray(value) || value.length !== 3) {
    throw new Refusal('BAD_DIMS', t('erro.mascara.sem_dimensoes'))
  }
  const [nx, ny, nz] = value.map((size: unknown, i) => parseAxis(size, 'xyz'.charAt(i))) as Triple
  // Stays exact: parseAxis lets no size exceed 32767, so the product is far below 2^53.
  const total = nx * ny * nz
  if (total > MASK_MAX_VOXELS) {
    const values = { forma: `${nx}×${ny}×${nz}`, total: numero(total), limite: numero(MASK_MAX_VOXELS) }
    throw new Refusal('BAD_DIMS', t('erro.mascara.voxels_demais', values))
  }
  return [nx, ny, nz]
}

function parseAxis(size: unknown, axis: string): number {
  if (!Number.isInteger(size) || (size as number) < 1) {
    throw new Refusal('BAD_DIMS', t('erro.mascara.dimensao_invalida', { eixo: axis, valor: String(size) }))
  }
  if ((size as number) > MAX_DIM_NIFTI1) {
    const values = { eixo: axis, valor: size as number, limite: MAX_DIM_NIFTI1 }
    throw new Refusal('BAD_DIMS', t('erro.mascara.dimensao_grande', values))
  }
  return size as number
}

/** One label a voxel, as bytes, whatever typed array brought them. */
export function validarDados(value: unknown, [nx, ny, nz]: Triple): Uint8Array {
  const labels = bytesOf(value)
  if (!labels) {
    throw new Refusal('BAD_DATA', t('erro.mascara.sem_dados'))
  }
  const expected = nx * ny * nz
  // Counts bytes, not elements: for 2×2×2 voxels an Int16Array of 4 elements passes, and one of 8
  // is refused with 16 bytes.
  if (labels.length !== expected) {
    const [bytes, esperado] = [labels.length, expected].map(numero) as [string, string]
    const values = { bytes, forma: `${nx}×${ny}×${nz}`, esperado }
    throw new Refusal('BAD_DATA', t('erro.mascara.tamanho_dos_dados', values))
  }
  return labels
}

function bytesOf(value: unknown): Uint8Array | null {
  // A view on the same memory, not a copy. Offset and length matter because the array may cover
  // only part of its buffer.
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  return value instanceof ArrayBuffer ? new Uint8Array(value) : null
}
