/*
 * Turns a picture file into a data address with its format and size, or into a refusal with a
 * reason. `readRaster` checks path, extension and file before it reads the bytes; then the content
 * decides the format, and the header gives the size. Content that isn't recognized falls back to
 * the format of the extension, and a size that can't be read is reported as 0 with a warning, so
 * neither stops the picture from being shown.
 */
import { readFile, stat } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { ENDINGS } from '../../../shared/files'
import type { RasterPicture } from '../../../shared/imaging'
import { type IpcResult, messageOf } from '../../../shared/result'
import { envelope, fileReasonOf, formatSize, log, pause, Refusal, safeResolve, t } from '../../app'
import { detectFormat } from './format'
import { measure } from './size'

type Format = RasterPicture['format']

/**
 * Checked against the size on disk, before the file is held in memory and then again as longer
 * base64 text.
 */
const MAX_RASTER_BYTES = 80 * 1024 * 1024

/**
 * Turns the shared table round, from endings by format to format by ending, for lookup by a file's
 * extension.
 */
const EXT_FORMAT = new Map(
  Object.entries(ENDINGS.picture).flatMap(([format, endings]) =>
    endings.map((ending): [string, Format] => [ending, format as Format]),
  ),
)

/** What a refusal calls them. */
const NEEDS_CONVERSION = new Map(
  Object.entries({
    tif: 'TIFF (.tif/.tiff)',
    tiff: 'TIFF (.tif/.tiff)',
    heic: 'HEIC (.heic)',
    heif: 'HEIF (.heif)',
    avif: 'AVIF (.avif)',
    psd: 'Photoshop (.psd)',
  } satisfies Record<(typeof ENDINGS.pictureToConvert)[number], string>),
)

/** A picture's size and the whole file as a data address; no pixel is decoded here. */
export function readRaster(path: string): Promise<IpcResult<RasterPicture>> {
  const read = async () => {
    const filePath = safeResolve(path)
    if (!filePath) throw new Refusal('invalid-path', t('erro.imagem.caminho_invalido'))
    const extension = extname(filePath).slice(1).toLowerCase()
    const expected = EXT_FORMAT.get(extension)
    // Comes before the disk is touched, so a file of a known but unsupported kind gets its advice
    // on conversion even if it doesn't exist.
    if (!expected) throw refusedExtension(extension)
    await checkFile(filePath)

    const bytes = await readFile(filePath)
    const found = detectFormat(bytes)
    // A TIFF under another extension passes the check above and is caught by its content here.
    if (found === 'tiff') throw new Refusal('needs-conversion', t('erro.imagem.conteudo_tiff'))
    const name = basename(filePath)
    if (found && found !== expected) {
      log.warn(
        `[raster] "${name}" tem extensão .${extension} mas conteúdo ${found.toUpperCase()}. Usando o conteúdo real.`,
      )
    }
    // The address must name the real type: a JPEG called `a.png` goes out as `image/jpeg`.
    const format = found ?? expected
    const { width, height } = measureOrWarn(bytes, format, name)
    const mime = format === 'svg' ? 'image/svg+xml' : `image/${format}`
    const dataUrl = `data:${mime};base64,${await toBase64(bytes)}`
    return { filePath, width, height, dataUrl, format }
  }
  // Handles failures that no check foresaw, such as a file that vanishes between `stat` and
  // `readFile`. The log gets the raw message, the user a worded reason.
  return envelope(read, (error) => {
    const detalhe = fileReasonOf(error)
    log.error('[raster] Falha inesperada ao ler imagem:', messageOf(error))
    return new Refusal('raster-read-failed', t('erro.imagem.leitura_falhou', { detalhe }))
  })
}

/**
 * Gives the name to show for a format that must be converted first, or undefined for an extension
 * that is simply unknown.
 */
function formatToConvert(extension: string): string | undefined {
  if (extension === 'svgz') return t('erro.imagem.formato_svgz')
  if (extension === 'ico') return t('erro.imagem.formato_ico')
  return NEEDS_CONVERSION.get(extension)
}

/**
 * An empty extension gets its own text. A file called `.png` is such a case, since `extname` takes
 * the leading dot as part of the name.
 */
function refusedExtension(extension: string): Refusal {
  const formato = formatToConvert(extension)
  if (formato) return new Refusal('needs-conversion', t('erro.imagem.precisa_conversao', { formato }))
  return new Refusal(
    'unsupported-format',
    extension
      ? t('erro.imagem.formato_nao_suportado', { extensao: extension })
      : t('erro.imagem.sem_extensao'),
  )
}

async function checkFile(path: string): Promise<void> {
  // Whatever makes `stat` fail, a missing file or a forbidden folder, ends in the same refusal.
  const found = await stat(path).catch(() => null)
  if (!found) {
    throw new Refusal('not-found', t('erro.imagem.arquivo_inacessivel', { arquivo: basename(path) }))
  }
  if (!found.isFile()) throw new Refusal('not-a-file', t('erro.imagem.nao_e_arquivo'))
  if (found.size === 0) throw new Refusal('empty-file', t('erro.imagem.arquivo_vazio'))
  // Exactly 83,886,080 bytes still pass; one more is refused.
  if (found.size > MAX_RASTER_BYTES) {
    const sizes = { tamanho: formatSize(found.size), limite: formatSize(MAX_RASTER_BYTES) }
    throw new Refusal('file-too-large', t('erro.imagem.arquivo_grande', sizes))
  }
}

/**
 * Never throws: a parser error is logged and leaves 0 × 0. If just one side is missing, the other
 * is still returned, along with the warning.
 */
function measureOrWarn(bytes: Buffer, format: Format, name: string): { width: number; height: number } {
  let size = { width: 0, height: 0 }
  try {
    size = measure(bytes, format)
  } catch (error) {
    log.warn('[raster] Falha ao interpretar o cabeçalho da imagem:', messageOf(error))
  }
  // Written as a negation so that NaN counts as unreadable too.
  if (!(size.width > 0 && size.height > 0)) {
    log.warn(
      `[raster] Não foi possível ler as dimensões de "${name}" (${format}). A interface usará o tamanho natural da imagem.`,
    )
  }
  return size
}

/**
 * Encodes 196,608 bytes at a time, each giving 262,144 characters, and offers a pause after each
 * piece; a file at the size limit takes 427 of them. Padding can appear in the last piece alone.
 */
async function toBase64(bytes: Buffer): Promise<string> {
  const step = 3 * 64 * 1024 // whole groups of three bytes, so that the pieces join
  let text = ''
  for (let at = 0; at < bytes.length; at += step) {
    text += bytes.toString('base64', at, at + step)
    await pause.ifDue()
  }
  return text
}
