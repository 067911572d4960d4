/*
 * Builds the JSON that goes beside a volume from the metadata of its conversion. A table drives
 * the work: for each BIDS field it names the attributes to look in, the type to convert to and a
 * divisor for the unit. Values that would identify a person are held back, and they become notes
 * instead, as do attributes whose unit is left open. The caller gets both the sidecar and the
 * notes, and decides where they go.
 */
import { t } from '../app'
import type { RequestedSeries } from './records'

/**
 * `factor` divides a number and has no effect on the other types.
 */
type Field = [
  key: string,
  attributes: string[],
  type: 'texto' | 'numero' | 'booleano' | 'lista',
  factor?: number,
]

/** BIDS wants seconds, a conversion gives milliseconds. */
const MS = 1000

/** In the order in which they are written. Of several attributes, the first that is there counts. */
const CAMPOS_DO_SIDECAR: Field[] = [
  ['Manufacturer', ['manufacturer'], 'texto'],
  ['ManufacturersModelName', ['manufacturersModelName', 'scannerModelName'], 'texto'],
  ['SoftwareVersions', ['softwareVersions'], 'texto'],
  ['MagneticFieldStrength', ['fieldStrength', 'magneticFieldStrength'], 'numero'],
  ['ReceiveCoilName', ['receiveCoilName', 'coilString'], 'texto'],
  ['MatrixCoilMode', ['matrixCoilMode'], 'texto'],
  ['ScanningSequence', ['scanningSequence'], 'texto'],
  ['SequenceVariant', ['sequenceVariant'], 'texto'],
  ['ScanOptions', ['scanOptions'], 'texto'],
  ['SequenceName', ['sequenceName'], 'texto'],
  ['PulseSequenceDetails', ['pulseSequenceDetails'], 'texto'],
  ['NonlinearGradientCorrection', ['nonlinearGradientCorrection'], 'booleano'],
  ['MRAcquisitionType', ['MRAcquisitionType'], 'texto'],
  ['RepetitionTime', ['repetitionTime'], 'numero', MS],
  ['EchoTime', ['echoTime'], 'numero', MS],
  ['InversionTime', ['inversionTime'], 'numero', MS],
  ['FlipAngle', ['flipAngle'], 'numero'],
  ['PhaseEncodingDirection', ['phaseEncodingDirection'], 'texto'],
  ['ParallelReductionFactorInPlane', ['parallelReductionFactorInPlane'], 'numero'],
  ['ParallelAcquisitionTechnique', ['parallelAcquisitionTechnique'], 'texto'],
  ['PartialFourier', ['partialFourier'], 'numero'],
  ['MultibandAccelerationFactor', ['multibandAccelerationFactor'], 'numero'],
  ['EchoTrainLength', ['echoTrainLength'], 'numero'],
  ['SeriesDescription', ['seriesDescription'], 'texto'],
  ['ProtocolName', ['protocolName'], 'texto'],
  ['SeriesNumber', ['seriesNumber'], 'numero'],
  ['ImageType', ['imageType'], 'lista'],
  ['ConversionSoftware', ['conversionSoftware'], 'texto'],
  ['ConversionSoftwareVersion', ['conversionSoftwareVersion'], 'texto'],
]

/** Left to people: the unit in which files store these was not verified. */
const CAMPOS_ADIADOS = {
  sliceTiming: 'SliceTiming',
  effectiveEchoSpacing: 'EffectiveEchoSpacing',
  totalReadoutTime: 'TotalReadoutTime',
  dwellTime: 'DwellTime',
}

/**
 * What is known of an acquisition, as BIDS names it, and notes on what isn't written. `identifies` tells the texts of a
 * field that say who was in the scanner.
 */
export function montarSidecar(
  meta: Record<string, unknown>,
  { datatipo, entidades }: RequestedSeries,
  identifies: (field: string, text: string) => boolean,
): { sidecar: Record<string, unknown>; pendencias: string[] } {
  const sidecar: Record<string, unknown> = {}
  const pendencias: string[] = []
  for (const [campo, attributes, type, factor] of CAMPOS_DO_SIDECAR) {
    // Null and undefined make way for the next attribute. An empty text doesn't: it is chosen, and
    // the field is then skipped.
    const source = attributes.map((name) => meta[name]).find((value) => value !== null && value !== undefined)
    if (source === undefined) continue
    const value = convertValue(source, type, factor)
    if (value === undefined) continue
    // A list is held back whole when one of its texts identifies somebody. The note names the
    // field, not the text, so that the note doesn't give away what was withheld.
    if ([value].flat().some((text) => typeof text === 'string' && identifies(campo, text))) {
      pendencias.push(t('dicombids.pendencia.texto_identificador', { campo }))
    } else sidecar[campo] = value
  }
  // Comes from the requested row, not from the metadata, so it agrees with the task in the row's
  // entities.
  if (datatipo === 'func' && entidades.task) sidecar.TaskName = entidades.task
  for (const [atributo, campo] of Object.entries(CAMPOS_ADIADOS)) {
    if (meta[atributo] === null || meta[atributo] === undefined) continue
    pendencias.push(t('dicombids.pendencia.unidade_nao_conferida', { campo, atributo }))
  }
  return { sidecar, pendencias }
}

/** Undefined for what says nothing. */
function convertValue(source: unknown, type: Field[2], factor = 1): unknown {
  switch (type) {
    case 'texto':
      return String(source).trim() || undefined
    case 'numero': {
      // Of a text, the number at its start counts: "2.46 ms" gives 2.46.
      const number = typeof source === 'number' ? source : Number.parseFloat(String(source))
      // An echo time of 2.46 with factor 1000 becomes 0.00246. Nine decimals keep whole
      // nanoseconds when the unit is seconds.
      return Number.isFinite(number) ? Number((number / factor).toFixed(9)) : undefined
    }
    case 'booleano':
      // Whatever isn't "true", in any case of letters, is written as false.
      return String(source).trim().toLowerCase() === 'true'
    case 'lista': {
      // A lone value becomes a list of one. Blank entries go, the others keep their blanks.
      const texts = [source]
        .flat()
        .map(String)
        .filter((text) => text.trim())
      return texts.length ? texts : undefined
    }
  }
}
