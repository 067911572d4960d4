import { pause } from '../../app'
import type { JpegFrame } from './frame'
import { inverseDct } from './inverse-dct'

/** The samples of a picture in blocks, those of a pixel beside each other. Frees the coefficients on the way. */
export async function reconstruct(frame: JpegFrame): Promise<Uint8Array | Uint16Array> {
  const { width, height, precision, maxH, maxV, components } = frame
  const Samples = precision > 8 ? Uint16Array : Uint8Array
  const samples = new Samples(width * height * components.length)
  for (const [index, component] of components.entries()) {
    const { h, v, coefficients, quantization } = component
    const lineLength = 8 * frame.mcusPerLine * h
    const lines = new Samples(8 * lineLength)
    // Where a component has fewer samples than the picture, each fills several pixels.
    const columns = Uint16Array.from({ length: width }, (_, x) => Math.floor((x * h) / maxH))
    let top = -1
    for (let y = 0; y < height; y++) {
      const line = Math.floor((y * v) / maxV)
      if (line >> 3 !== top) {
        await pause.ifDue()
        top = line >> 3
        drawBlocks(coefficients!, 8 * top * lineLength, quantization!, precision, lines, lineLength)
      }
      const to = y * width * components.length + index
      spread(lines, (line & 7) * lineLength, columns, samples, to, components.length)
    }
    component.coefficients = undefined
  }
  return samples
}

/** Draws a row of blocks, whose coefficients begin at `at`. */
function drawBlocks(
  coefficients: Int16Array,
  at: number,
  quantization: Uint16Array,
  precision: number,
  lines: Uint8Array | Uint16Array,
  lineLength: number,
): void {
  const middle = 2 ** (precision - 1)
  const last = 2 ** precision - 1
  for (let left = 0; left < lineLength; left += 8) {
    const values = inverseDct(coefficients, at + 8 * left, quantization)
    for (let i = 0; i < 64; i++) {
      const value = Math.round(values[i]!) + middle
      lines[(i >> 3) * lineLength + left + (i & 7)] = value < 0 ? 0 : Math.min(value, last)
    }
  }
}

/** Gives each pixel of a row the sample in its column. */
function spread(
  line: Uint8Array | Uint16Array,
  from: number,
  columns: Uint16Array,
  samples: Uint8Array | Uint16Array,
  to: number,
  step: number,
): void {
  for (let x = 0; x < columns.length; x++) samples[to + x * step] = line[from + columns[x]!]!
}
