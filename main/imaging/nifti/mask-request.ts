import { isAbsolute, resolve } from 'node:path'
import { MASK_MAX_VOXELS } from '../../../shared/constants'
import type { Triple } from '../../../shared/imaging'
import { Refusal } from '../../app'

/** A header holds each dimension in 16 bits. */
const MAX_DIM_NIFTI1 = 32_767

/** `role` says in the sentences whose path it is. */
export function normalizarCaminho(value: unknown, role: string): string {
  if (typeof value !== 'string' || !value.trim()) {
    throw new Refusal('BAD_PATH', `Caminho ${role} vazio: informe o caminho completo do arquivo.`)
  }
  if (value.includes('\0')) {
    throw new Refusal('BAD_PATH', `Caminho ${role} inválido: há caracteres não permitidos no nome.`)
  }
  if (!isAbsolute(value)) {
    throw new Refusal('BAD_PATH', `Caminho ${role} inválido: é necessário um caminho absoluto.`)
  }
  return resolve(value)
}

export function validarDims(value: unknown): Triple {
  if (!Array.isArray(value) || value.length !== 3) {
    throw new Refusal('BAD_DIMS', 'Dimensões da máscara ausentes: informe [nx, ny, nz] em voxels.')
  }
  const [nx, ny, nz] = value.map((size: unknown, i) => validarEixo(size, 'xyz'.charAt(i))) as Triple
  const total = nx * ny * nz
  if (total > MASK_MAX_VOXELS) {
    throw new Refusal(
      'BAD_DIMS',
      `A máscara pedida tem ${nx}×${ny}×${nz} = ${grouped(total)} voxels e ultrapassa o limite de ${grouped(MASK_MAX_VOXELS)} (512³). Reamostre o volume antes de segmentar.`,
    )
  }
  return [nx, ny, nz]
}

function validarEixo(size: unknown, axis: string): number {
  if (!Number.isInteger(size) || (size as number) < 1) {
    throw new Refusal('BAD_DIMS', `Dimensão ${axis} inválida (${size}): informe um inteiro maior que zero.`)
  }
  if ((size as number) > MAX_DIM_NIFTI1) {
    throw new Refusal(
      'BAD_DIMS',
      `Dimensão ${axis} = ${size} não cabe no formato: o campo dim[] do NIfTI-1 é um inteiro de 16 bits e vai no máximo até ${MAX_DIM_NIFTI1}.`,
    )
  }
  return size as number
}

/** One label a voxel, as bytes, whatever typed array brought them. */
export function validarDados(value: unknown, [nx, ny, nz]: Triple): Uint8Array {
  const labels = bytesOf(value)
  if (!labels) {
    throw new Refusal(
      'BAD_DATA',
      'Os dados da máscara não chegaram: é esperado um bloco de bytes com um rótulo por voxel.',
    )
  }
  const expected = nx * ny * nz
  if (labels.length !== expected) {
    throw new Refusal(
      'BAD_DATA',
      `Os dados da máscara têm ${grouped(labels.length)} bytes, mas ${nx}×${ny}×${nz} voxels exigem exatamente ${grouped(expected)} bytes (1 byte por voxel). Grave a máscara do mesmo volume que está aberto no editor.`,
    )
  }
  return labels
}

function bytesOf(value: unknown): Uint8Array | null {
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
  return value instanceof ArrayBuffer ? new Uint8Array(value) : null
}

function grouped(count: number): string {
  return count.toLocaleString('pt-BR')
}
