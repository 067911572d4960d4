import { basename, dirname } from 'node:path'
import type { DicomInstance, DicomSeries } from '../../../shared/imaging'
import { t } from '../../app'
import type { DataSet } from './data-set'
import { tagNumber, tagNumberList, tagText, tagUint16 } from './elements'
import { formatDicomDate, formatPersonName, formatSex } from './format'
import type { DicomHeader } from './header'
import { buildTags } from './tag-rows'
import { decodingOf, unsupportedReasonFor } from './transfer-syntaxes'

/** One image file, with what decides its series and its place there. */
export interface DicomScanRecord {
  instance: DicomInstance
  seriesUid: string
  hasInstanceNumber: boolean
  /** Along the normal of the slices; null when the file doesn't say. */
  projection: number | null
}

/** Null for a file without an image, like a report or a directory. */
export function toInstanceRecord(
  { dataSet, transferSyntaxUid }: DicomHeader,
  filePath: string,
): DicomScanRecord | null {
  const rows = tagUint16(dataSet, 'x00280010') ?? 0
  const columns = tagUint16(dataSet, 'x00280011') ?? 0
  if (rows <= 0 || columns <= 0) return null
  const instanceNumber = tagNumber(dataSet, 'x00200013')
  const supported = decodingOf(transferSyntaxUid) !== null
  const [rowSpacing, columnSpacing = rowSpacing] = tagNumberList(dataSet, 'x00280030').filter((mm) => mm > 0)
  const [high, wide] = tagNumberList(dataSet, 'x00280034').filter((part) => part > 0)
  return {
    instance: {
      filePath,
      sopInstanceUid: tagText(dataSet, 'x00080018') || basename(filePath),
      instanceNumber: Math.trunc(instanceNumber ?? 0),
      rows,
      columns,
      windowCenter: tagNumber(dataSet, 'x00281050'),
      windowWidth: tagNumber(dataSet, 'x00281051'),
      rescaleSlope: tagNumber(dataSet, 'x00281053') ?? 1,
      rescaleIntercept: tagNumber(dataSet, 'x00281052') ?? 0,
      photometricInterpretation: tagText(dataSet, 'x00280004') || 'MONOCHROME2',
      transferSyntaxUid,
      supported,
      ...(!supported && { unsupportedReason: unsupportedReasonFor(transferSyntaxUid) }),
      ...(rowSpacing && { pixelSpacingMm: [rowSpacing, columnSpacing!] }),
      ...(!rowSpacing && high && wide && { pixelAspectRatio: [high, wide] }),
    },
    seriesUid: tagText(dataSet, 'x0020000e') || seriesWithoutUid(dataSet, filePath),
    hasInstanceNumber: instanceNumber !== null,
    projection: slicePosition(dataSet),
  }
}

function seriesWithoutUid(dataSet: DataSet, filePath: string): string {
  return `sem-uid:${tagText(dataSet, 'x0020000d')}:${modalityOf(dataSet)}:${dirname(filePath)}`
}

function modalityOf(dataSet: DataSet): string {
  return tagText(dataSet, 'x00080060') || 'OT'
}

function slicePosition(dataSet: DataSet): number | null {
  const [x, y, z] = tagNumberList(dataSet, 'x00200032')
  if (x === undefined || y === undefined || z === undefined) return null
  const orientation = tagNumberList(dataSet, 'x00200037')
  if (orientation.length < 6) return z
  const [rx, ry, rz, cx, cy, cz] = orientation as [number, number, number, number, number, number]
  return x * (ry * cz - rz * cy) + y * (rz * cx - rx * cz) + z * (rx * cy - ry * cx)
}

/** What a series' first file tells of it; its images are added later. */
export function toSeries({ dataSet, transferSyntaxUid }: DicomHeader, seriesUid: string): DicomSeries {
  const number = tagNumber(dataSet, 'x00200011')
  const seriesNumber = number === null ? null : Math.trunc(number)
  const unnamed = () =>
    seriesNumber === null
      ? t('dicom.meta.serie_sem_descricao')
      : t('dicom.meta.serie_numerada', { n: seriesNumber })
  return {
    seriesInstanceUid: seriesUid,
    seriesNumber,
    seriesDescription: tagText(dataSet, 'x0008103e') || unnamed(),
    modality: modalityOf(dataSet),
    patient: {
      id: tagText(dataSet, 'x00100020') || t('dicom.meta.nao_informado'),
      name: formatPersonName(tagText(dataSet, 'x00100010')) || t('dicom.meta.nao_informado'),
      birthDate: formatDicomDate(tagText(dataSet, 'x00100030')) || t('dicom.meta.nao_informada'),
      sex: formatSex(tagText(dataSet, 'x00100040')) || t('dicom.meta.nao_informado'),
    },
    study: {
      uid: tagText(dataSet, 'x0020000d'),
      date: formatDicomDate(tagText(dataSet, 'x00080020')) || t('dicom.meta.nao_informada'),
      description: tagText(dataSet, 'x00081030') || t('dicom.meta.estudo_sem_descricao'),
    },
    instances: [],
    tags: buildTags(dataSet, transferSyntaxUid),
  }
}

const byPath = new Intl.Collator('pt-BR', { numeric: true })

export function compareRecords(a: DicomScanRecord, b: DicomScanRecord): number {
  const numbered = a.hasInstanceNumber && b.hasInstanceNumber
  const placed = a.projection !== null && b.projection !== null
  return (
    (numbered && a.instance.instanceNumber - b.instance.instanceNumber) ||
    (placed && a.projection! - b.projection!) ||
    byPath.compare(a.instance.filePath, b.instance.filePath)
  )
}

/** By number; those without one come last. */
export function compareSeries(a: DicomSeries, b: DicomSeries): number {
  const numbers = (a.seriesNumber ?? Infinity) - (b.seriesNumber ?? Infinity)
  return numbers || byPath.compare(a.seriesInstanceUid, b.seriesInstanceUid)
}
