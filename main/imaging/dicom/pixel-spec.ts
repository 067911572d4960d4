import { Refusal, t } from '../../app'
import type { DataSet } from './data-set'
import { tagNumber, tagText, tagUint16 } from './elements'

/** How the pixels of a file are stored. */
export interface DicomPixelSpec {
  rows: number
  columns: number
  samplesPerPixel: number
  bitsAllocated: number
  bitsStored: number
  highBit: number
  signed: boolean
  /** 1 when all values of one colour come before those of the next. */
  planarConfiguration: number
  photometric: string
  littleEndian: boolean
  numberOfFrames: number
}

const MAX_PIXELS = 64_000_000

export function readPixelSpec(dataSet: DataSet): DicomPixelSpec {
  const rows = tagUint16(dataSet, 'x00280010') ?? 0
  const columns = tagUint16(dataSet, 'x00280011') ?? 0
  if (rows <= 0 || columns <= 0) throw new Refusal('SEM_IMAGEM', t('erro.dicom.sem_dimensoes'))
  if (rows * columns > MAX_PIXELS) {
    throw new Refusal('IMAGEM_GRANDE', t('erro.dicom.imagem_grande', { colunas: columns, linhas: rows }))
  }
  const bitsAllocated = tagUint16(dataSet, 'x00280100') ?? 16
  const declaredBits = tagUint16(dataSet, 'x00280101') ?? bitsAllocated
  const highBit = tagUint16(dataSet, 'x00280102') ?? declaredBits - 1
  return {
    rows,
    columns,
    samplesPerPixel: tagUint16(dataSet, 'x00280002') ?? 1,
    bitsAllocated,
    bitsStored: declaredBits > 0 ? declaredBits : bitsAllocated,
    highBit: highBit >= 0 ? highBit : bitsAllocated - 1,
    signed: tagUint16(dataSet, 'x00280103') === 1,
    planarConfiguration: tagUint16(dataSet, 'x00280006') ?? 0,
    photometric: tagText(dataSet, 'x00280004').toUpperCase() || 'MONOCHROME2',
    littleEndian: dataSet.littleEndian,
    numberOfFrames: Math.max(1, Math.trunc(tagNumber(dataSet, 'x00280008') ?? 1)),
  }
}

/** Refuses what no decoder of ours reads. */
export function checkPixelSpec({ bitsAllocated, samplesPerPixel }: DicomPixelSpec): void {
  if (![1, 8, 16, 32].includes(bitsAllocated)) {
    throw new Refusal('BITS_NAO_SUPORTADOS', t('erro.dicom.bits_nao_suportados', { bits: bitsAllocated }))
  }
  if (![1, 3].includes(samplesPerPixel)) {
    const values = { amostras: samplesPerPixel }
    throw new Refusal('AMOSTRAS_NAO_SUPORTADAS', t('erro.dicom.amostras_nao_suportadas', values))
  }
}

export function bytesPerSample({ bitsAllocated }: DicomPixelSpec): number {
  return Math.max(1, Math.ceil(bitsAllocated / 8))
}
