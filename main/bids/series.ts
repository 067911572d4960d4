import type { DicomSeries } from '../../shared/imaging'
import { dataOf } from '../app'
import { type SourcedSeries, scanDicomSource } from '../imaging'
import { oneOf, type Person, personOf } from '../privacy'
import { identifies } from './identifying-texts'
import type { AcquisitionHints } from './records'
import { ehIdentificadorDeVerdade } from './source-identifiers'

/** One functional run can have 12,000 images, one folder each. */
export const MAX_ARQUIVOS = 100_000

const SINTAXES_SEM_COMPRESSAO = new Set([
  '1.2.840.10008.1.2',
  '1.2.840.10008.1.2.1',
  '1.2.840.10008.1.2.1.99',
  '1.2.840.10008.1.2.2',
])

export async function scanSeries(folder: string): Promise<SourcedSeries[]> {
  return dataOf(await scanDicomSource(folder, { maxFiles: MAX_ARQUIVOS, maxDepth: Infinity }, identifies))
}

/** Null for a series of two people: careless anonymisers give theirs one UID. */
export function personIn({ source }: SourcedSeries): Person | null {
  return oneOf(source.people.map(personOf))
}

/** Whose images they are, as well as the files tell. */
export function chaveDoParticipante({ patient, study, seriesInstanceUid }: DicomSeries): string {
  if (ehIdentificadorDeVerdade(patient.id)) return patient.id.trim()
  return study.uid || `serie:${seriesInstanceUid}`
}

/** Empty when the images are not compressed. */
export function compressionOf({ instances }: DicomSeries): string {
  const syntax = instances[0]?.transferSyntaxUid ?? ''
  return SINTAXES_SEM_COMPRESSAO.has(syntax) ? '' : syntax
}

/** How people find the series again at the scanner. May hold a patient's name. */
export function rotuloDaSerie({ seriesNumber, seriesDescription, seriesInstanceUid }: DicomSeries): string {
  const number = seriesNumber === null ? '' : `#${seriesNumber} `
  return number + (seriesDescription || seriesInstanceUid)
}

export function pistasDa(series: DicomSeries): AcquisitionHints {
  const shown = (tag: string) => series.tags.find((row) => row.tag === tag)?.value ?? null
  return {
    seriesDescription: series.seriesDescription || null,
    scanningSequence: null, // not among the rows of a scan
    echoTimeMs: numeroDoResumo(shown('x00180081')),
    repetitionTimeMs: numeroDoResumo(shown('x00180080')),
    inversionTimeMs: numeroDoResumo(shown('x00180082')),
    contrastBolusAgent: shown('x00180010'),
  }
}

/** "2,46 ms" gives 2.46. */
function numeroDoResumo(value: string | null): number | null {
  const [number] = /^-?\d+(?:[.,]\d+)?/.exec(value ?? '') ?? []
  return number === undefined ? null : Number(number.replace(',', '.'))
}
