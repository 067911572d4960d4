/*
 * Reads one frame of a DICOM file into 32-bit grey values, and answers with a result that holds
 * either the frame or a refusal. Path, file status, header and pixel description are checked in
 * that order before pixels are decoded, so each step can rely on those before it. Decoding gives a
 * `PixelReader`, from which `rescale` draws the values in parts. Unexpected errors become
 * DECODIFICACAO_FALHOU once decoding has begun and DICOM_INVALIDO before that.
 */
import { basename } from 'node:path'
import type { DicomFrame } from '../../../shared/imaging'
import type { IpcResult } from '../../../shared/result'
import { envelope, fileReasonOf, log, pause, Refusal, t } from '../../app'
import { type DataSet, findElement, TAG_PIXEL_DATA, type TagKey } from './data-set'
import { decodeFrame } from './decode-frame'
import { parseNumber, splitMultiValue, tagNumber, tagText } from './elements'
import { type OpenFile, statusOf, withFile } from './files'
import { dataSetOfFrame } from './functional-groups'
import { MAX_FILE_BYTES, MIN_FILE_BYTES, readHeader } from './header'
import { throughPalette } from './palette'
import { sanitizePath } from './path'
import { checkPixelSpec, type DicomPixelSpec, readPixelSpec } from './pixel-spec'
import { sidesOf } from './sides'
import type { PixelReader } from './stored-values'
import { decodingOf, unsupportedReasonFor } from './transfer-syntaxes'

/** One frame as grey values, rescaled as the file says. */
export function readDicomFrame(path: string, frameIndex = 0): Promise<IpcResult<DicomFrame>> {
  // Being async, it turns even an immediate throw of `sanitizePath` into a rejected promise.
  const read = async () => {
    const filePath = sanitizePath(path)
    // Refuses 0.5 and NaN as well. The upper limit has to wait until the header tells how many
    // frames there are.
    if (!Number.isInteger(frameIndex) || frameIndex < 0) {
      throw new Refusal('QUADRO_INVALIDO', t('erro.dicom.quadro_invalido'))
    }
    const size = await checkFile(filePath)
    return withFile(filePath, size, (file) => readFrame(file, basename(filePath), frameIndex))
  }
  return envelope(read, (error) => {
    const values = { arquivo: basename(path), detalhe: fileReasonOf(error) }
    return new Refusal('DICOM_INVALIDO', t('erro.dicom.interpretacao_falhou', values))
  })
}

async function checkFile(path: string): Promise<number> {
  // Only a failure to get the status is reported as denied access; later failures to read have
  // other codes.
  const status = await statusOf(path).catch((error) => {
    const values = { arquivo: basename(path), detalhe: fileReasonOf(error) }
    throw new Refusal('ACESSO_NEGADO', t('erro.dicom.abertura_falhou', values))
  })
  // Folders and devices such as /dev/null have a status too, but no content of a known size.
  if (!status.isFile()) throw new Refusal('TIPO_INVALIDO', t('erro.dicom.nao_e_arquivo'))
  if (status.size < MIN_FILE_BYTES) throw new Refusal('SEM_DICOM', t('erro.dicom.arquivo_pequeno'))
  if (status.size > MAX_FILE_BYTES) {
    const tamanho = Math.round(status.size / 1024 ** 2)
    throw new Refusal('ARQUIVO_GRANDE', t('erro.dicom.arquivo_grande', { tamanho }))
  }
  return status.size
}

async function readFrame(file: OpenFile, arquivo: string, frameIndex: number): Promise<DicomFrame> {
  const header = await readHeader(file, true)
  if (!header) throw new Refusal('SEM_DICOM', t('erro.dicom.fora_do_formato', { arquivo }))
  const { dataSet, transferSyntaxUid } = header
  const decoding = decodingOf(transferSyntaxUid)
  if (!decoding) throw new Refusal('COMPRIMIDO', unsupportedReasonFor(transferSyntaxUid))
  const spec = readPixelSpec(dataSet)
  const pixels = findElement(dataSet, TAG_PIXEL_DATA)
  // Comes before `checkPixelSpec`, so a file without pixels is refused for that and not for what
  // its description lacks.
  if (!pixels) throw new Refusal('SEM_PIXELS', t('erro.dicom.sem_pixels'))
  checkPixelSpec(spec)
  if (frameIndex >= spec.numberOfFrames) {
    // Indices count from 0 but the sentence counts from 1: index 1 in a file of one frame reads as
    // 2 of 1.
    const values = { indice: frameIndex + 1, total: spec.numberOfFrames }
    throw new Refusal('QUADRO_FORA_DA_FAIXA', t('erro.dicom.quadro_fora_da_faixa', values))
  }
  try {
    const { stored: decoded, lossyWarning } = await decodeFrame(file, pixels, decoding, spec, frameIndex)
    const isPalette = spec.photometric === 'PALETTE COLOR'
    // The palette has to be applied before rescaling, because the stored values are places in a
    // table and not yet brightness.
    const stored = isPalette ? throughPalette(decoded, dataSet, spec.signed) : decoded
    logOddities(spec, arquivo, frameIndex, lossyWarning)
    // Scale, window and sides are looked up for this frame and not for the whole file, as frames
    // may differ in them.
    const ofFrame = await dataSetOfFrame(dataSet, frameIndex)
    // Pictures made of a scan often keep its scale and window, which aren't those of their colours.
    const isGrey = !isPalette && spec.samplesPerPixel === 1
    // A missing or unreadable slope counts as 1 and an intercept as 0, which leaves the values
    // unchanged. A slope of 0 is kept, since only null is replaced.
    const slope = (isGrey ? tagNumber(ofFrame, 'x00281053') : null) ?? 1
    const intercept = (isGrey ? tagNumber(ofFrame, 'x00281052') : null) ?? 0
    const sides = await sidesOf(ofFrame, frameIndex)
    return {
      width: spec.columns,
      height: spec.rows,
      ...(await rescale(stored, spec.rows * spec.columns, slope, intercept)),
      windowCenter: isGrey ? firstWindowValue(ofFrame, 'x00281050') : null,
      windowWidth: isGrey ? firstWindowValue(ofFrame, 'x00281051') : null,
      invert: spec.photometric === 'MONOCHROME1',
      frameIndex,
      frameCount: spec.numberOfFrames,
      ...(sides && { sides }),
      ...(lossyWarning && { lossyWarning }),
    }
  } catch (error) {
    // Refusals such as PIXELS_TRUNCADOS keep their own code and sentence.
    if (error instanceof Refusal) throw error
    const values = { arquivo, detalhe: fileReasonOf(error) }
    throw new Refusal('DECODIFICACAO_FALHOU', t('erro.dicom.decodificacao_falhou', values))
  }
}

function logOddities(spec: DicomPixelSpec, arquivo: string, frameIndex: number, lossyWarning?: string): void {
  const { photometric, numberOfFrames, samplesPerPixel } = spec
  if (lossyWarning) log.warn(`[dicom] ${lossyWarning} (${arquivo})`)
  if (samplesPerPixel === 3 || photometric === 'PALETTE COLOR') {
    log.info(`[dicom] imagem ${photometric} convertida para luminância (Rec. 601) em ${arquivo}`)
  }
  if (numberOfFrames > 1) {
    const frame = `decodificado o quadro ${frameIndex + 1} (${arquivo})`
    log.info(`[dicom] arquivo com ${numberOfFrames} quadros: ${frame}`)
  }
}

/**
 * A file may offer several windows: "40\400" gives 40. An empty text gives null.
 */
function firstWindowValue(dataSet: DataSet, tag: TagKey): number | null {
  return parseNumber(splitMultiValue(tagText(dataSet, tag))[0] ?? '')
}

/**
 * Limits both the working memory, 512 KiB of 64-bit numbers, and the work done between two pauses.
 */
const PIXELS_AT_ONCE = 65_536

async function rescale(stored: PixelReader, count: number, slope: number, intercept: number) {
  const data = new Float32Array(count)
  const values = new Float64Array(PIXELS_AT_ONCE)
  // The first number that is compared replaces both ends.
  const range = { min: Infinity, max: -Infinity }
  for (let first = 0; first < count; first += PIXELS_AT_ONCE) {
    // `subarray` stops at the end of the memory, so 100000 pixels are done as 65536 and then
    // 34464. The same memory serves each part.
    const part = values.subarray(0, count - first)
    stored(first, part)
    rescalePart(part, slope, intercept, data, first, range)
    await pause.ifDue()
  }
  // NaN fails both comparisons in `rescalePart`, so a frame of nothing else leaves the range
  // infinite. That range, or one with an infinite value, is given as 0 to 0.
  const finite = Number.isFinite(range.min) && Number.isFinite(range.max)
  return { data, ...(finite ? range : { min: 0, max: 0 }) }
}

function rescalePart(
  values: Float64Array,
  slope: number,
  intercept: number,
  data: Float32Array,
  first: number,
  range: { min: number; max: number },
): void {
  // Continues the range of the parts before; it is written back at the end for the next one.
  let { min, max } = range
  for (let i = 0; i < values.length; i++) {
    const value = values[i]! * slope + intercept
    if (value < min) min = value
    if (value > max) max = value
    // Storing rounds to 32 bits, while the range keeps the unrounded number, so the two may differ
    // slightly.
    data[first + i] = value
  }
  range.min = min
  range.max = max
}
