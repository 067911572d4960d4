/*
 * Names NIfTI voxel types by their codes and gives the bytes per voxel of those that can be read,
 * refusing the others with a reason that fits the type.
 */
import { Refusal, t } from '../../app'

const BINARY = 1

const DATATYPE_NAMES = new Map([
  [2, 'uint8'],
  [4, 'int16'],
  [8, 'int32'],
  [16, 'float32'],
  [32, 'complex64'],
  [64, 'float64'],
  [128, 'rgb24'],
  [256, 'int8'],
  [512, 'uint16'],
  [768, 'uint32'],
  [1024, 'int64'],
  [1280, 'uint64'],
  [1536, 'float128'],
  [1792, 'complex128'],
  [2048, 'complex256'],
  [2304, 'rgba32'],
])

/**
 * A code that is missing here is refused even when it has a name: 1536 is known as float128, but
 * has no size.
 */
const BYTES_PER_VOXEL = new Map([
  [2, 1],
  [4, 2],
  [8, 4],
  [16, 4],
  [64, 8],
  [256, 1],
  [512, 2],
  [768, 4],
  [1024, 8],
  [1280, 8],
])

export function datatypeName(code: number): string {
  if (code === 0) return t('erro.nifti.tipo_desconhecido')
  if (code === BINARY) return t('erro.nifti.tipo_binario')
  return DATATYPE_NAMES.get(code) ?? t('erro.nifti.tipo_codigo', { codigo: code })
}

export function bytesPerVoxelOrFail(code: number): number {
  return BYTES_PER_VOXEL.get(code) ?? refuse(code)
}

function refuse(code: number): never {
  throw new Refusal('UNSUPPORTED_DATATYPE', refusal(code, datatypeName(code)))
}

function refusal(code: number, tipo: string): string {
  // The name's beginning decides, so rgb24 and rgba32 share one message; renaming a type can
  // change its refusal.
  if (tipo.startsWith('rgb')) return t('erro.nifti.colorido', { tipo })
  if (tipo.startsWith('complex')) return t('erro.nifti.complexo', { tipo })
  return code === BINARY ? t('erro.nifti.binario') : t('erro.nifti.tipo', { tipo })
}
