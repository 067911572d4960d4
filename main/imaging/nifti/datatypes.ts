import { Refusal } from '../../app'

const DATATYPE_NAMES = new Map([
  [0, 'desconhecido'],
  [1, 'binário (1 bit)'],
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
  return DATATYPE_NAMES.get(code) ?? `código ${code}`
}

export function bytesPerVoxelOrFail(code: number): number {
  return BYTES_PER_VOXEL.get(code) ?? refuse(datatypeName(code))
}

function refuse(name: string): never {
  throw new Refusal('UNSUPPORTED_DATATYPE', refusal(name))
}

function refusal(name: string): string {
  if (name.startsWith('rgb')) {
    return `Este volume é colorido (${name}), com um trio/quarteto de bytes por voxel. Volumes coloridos ainda não são exibidos pelo visualizador, que trabalha com valores escalares (intensidade por voxel). Converta o arquivo para um tipo escalar, como float32, antes de abrir.`
  }
  if (name.startsWith('complex')) {
    return `Este volume guarda números complexos (${name}), que ainda não são exibidos. Extraia a magnitude ou a fase antes de abrir.`
  }
  if (name.startsWith('binário')) return 'Volumes binários de 1 bit por voxel ainda não são suportados.'
  return `Tipo de dado não suportado no cabeçalho NIfTI: ${name}. São aceitos uint8, int8, int16, uint16, int32, uint32, int64, uint64, float32 e float64.`
}
