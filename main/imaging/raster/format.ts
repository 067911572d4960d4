import type { RasterPicture } from '../../../shared/imaging'

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])

/** The format that the content shows, whatever the file's name says. */
export function detectFormat(bytes: Buffer): RasterPicture['format'] | 'tiff' | null {
  const holds = (text: string, at = 0) => bytes.toString('latin1', at, at + text.length) === text
  if (bytes.subarray(0, 8).equals(PNG_SIGNATURE)) return 'png'
  if (holds('\xff\xd8\xff')) return 'jpeg'
  if (holds('GIF8') && bytes.length >= 6) return 'gif'
  if (holds('BM')) return 'bmp'
  if (holds('RIFF') && holds('WEBP', 8)) return 'webp'
  if (holds('II*\0') || holds('MM\0*')) return 'tiff'
  return looksLikeSvg(bytes) ? 'svg' : null
}

/** Only white space, declarations and comments may stand before the svg tag. */
function looksLikeSvg(bytes: Buffer): boolean {
  const start = bytes.toString('utf8', 0, 4096).toLowerCase()
  const tag = start.indexOf('<svg')
  if (tag < 0) return false
  const before = start
    .slice(0, tag)
    .replace(/<!--.*?-->/gs, '')
    .replace(/<\?xml[^>]*\?>|<!doctype[^>]*>/g, '')
  return before.trim() === ''
}
