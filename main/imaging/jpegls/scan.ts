/*
 * Turns one scan of coded data into samples of the frame. The header tells which components take
 * part and how they are interleaved, and from that come the groups, the parameters and a single
 * decoder. Lines are then decoded from top to bottom, group after group, and copied to their
 * components' places in the frame. All groups share the decoder's contexts, while each has its own
 * pair of lines and its own run index.
 */
import { pause, t } from '../../app'
import { BitSource } from '../jpeg/bit-source'
import { type Frame, type Samples, samplesOf } from '../jpeg/frame'
import type { Segment } from '../jpeg/segments'
import { buildParameters, type Preset } from './parameters'
import { Lines, ScanDecoder } from './scan-decoder'

/** How the components of a scan follow each other. */
const BY_PLANE = 0
const BY_SAMPLE = 2

/** A run, and the longest code with what follows it. */
const MOST_SAMPLE_BYTES = 16
/** Some encoders leave a few bytes before a restart marker. */
const MOST_UNUSED_BYTES = 4

/** Decodes the scan whose header this is, and whose coded data follows it. Answers its greatest loss. */
export async function decodeScan(
  data: Buffer,
  { start, end }: Segment,
  frame: Frame,
  preset: Preset,
  restartInterval: number,
): Promise<number> {
  const count = data[start]!
  // One byte for the count, two for each component and three more at the end make 4 + 2 × count.
  if (end > data.length || count < 1 || count > frame.components.length || end < start + 4 + 2 * count) {
    throw new Error(t('erro.jpegls.segmento_truncado'))
  }
  const places = Array.from({ length: count }, (_, i) =>
    frame.components.findIndex(({ id }) => id === data[start + 1 + 2 * i]),
  )
  if (places.includes(-1)) throw new Error(t('erro.jpegls.componente_desconhecido'))
  const near = data[start + 1 + 2 * count]!
  const order = data[start + 2 + 2 * count]!
  const parameters = buildParameters(frame.precision, near, preset)
  if (order > BY_SAMPLE || (order === BY_PLANE) !== (count === 1)) {
    throw new Error(t('erro.jpegls.entrelacamento_nao_suportado', { modo: order }))
  }
  // For components 0, 1 and 2, order 2 gives [[0, 1, 2]] and a step of 3; order 1 gives [[0], [1],
  // [2]] and a step of 1.
  const groups = order === BY_SAMPLE ? [places] : places.map((place) => [place])
  const step = groups[0]!.length
  const source = new BitSource(data, end, 'jpegls', MOST_SAMPLE_BYTES * frame.width * step)
  await decodeLines(source, new ScanDecoder(source, parameters, step), frame, groups, restartInterval)
  // A failure in any line throws before this, so a component counts as decoded only when it is
  // complete.
  for (const place of places) frame.decoded.add(place)
  return near
}

/** `groups` are the components that stand together in a line. */
async function decodeLines(
  source: BitSource,
  decoder: ScanDecoder,
  frame: Frame,
  groups: number[][],
  restartInterval: number,
): Promise<void> {
  const { width, height } = frame
  const samples = samplesOf(frame)
  const lines = groups.map(({ length }) => new Lines((width + 2) * length))
  for (let y = 0; y < height; y++) {
    await pause.ifDue()
    if (restartInterval > 0 && y > 0 && y % restartInterval === 0) {
      source.passRestart(MOST_UNUSED_BYTES)
      decoder.reset()
      // No sample from before a restart may predict one after it, so the lines go back to zero
      // along with the contexts.
      for (const line of lines) {
        line.current.fill(0)
        line.above.fill(0)
        line.runIndex = 0
      }
    }
    for (const [i, places] of groups.entries()) {
      const line = lines[i]!
      source.prepare(MOST_SAMPLE_BYTES * width * places.length)
      continueBorders(line, places.length)
      decoder.decodeLine(line)
      const perPixel = frame.components.length
      copyLine(line.current, samples, y * width * perPixel, places, perPixel)
      // The finished line becomes the one above, and the older one's memory is written anew. The
      // copy has to be made before this exchange.
      const { current, above } = line
      line.current = above
      line.above = current
    }
  }
  source.expectData(source.bit)
}

/** Beyond the ends of a line, the neighbours are like those inside. */
function continueBorders({ current, above }: Lines, step: number): void {
  above.copyWithin(above.length - step, above.length - 2 * step)
  current.set(above.subarray(step, 2 * step))
}

function copyLine(line: Uint16Array, samples: Samples, start: number, places: number[], step: number): void {
  if (step === 1) {
    samples.set(line.subarray(1, -1), start)
    return
  }
  const stride = places.length
  for (const [i, place] of places.entries()) {
    // Both border pixels are passed over. `to` moves by a whole pixel of the frame, so components
    // outside this group keep their values.
    for (let from = stride + i, to = start + place; from < line.length - stride; from += stride, to += step) {
      samples[to] = line[from]!
    }
  }
}
