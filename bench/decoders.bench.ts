/*
 * Builds the JPEG and JPEG-LS decoders into bundles, encodes made-up pictures once, and times each
 * decoder beside another library on the same bytes. The build and the encoding happen at load,
 * outside the measured calls. The last entry looks at how long JPEG-LS decoding holds up the event
 * loop instead of at its speed.
 */
import { createRequire } from 'node:module'
import { resolve } from 'node:path'
import { decode as decodeBaseline } from 'jpeg-js'
import { build } from 'vite'
import { encode, makePicture } from '../main/imaging/jpeg/encoded'
import { decodeWithCharLs, encodeWithCharLs } from '../main/imaging/jpegls/charls'
import { type Benchmark, longestWaitDuring } from './frame'

const require = createRequire(import.meta.url)
/**
 * This has to come after `require`: the function is hoisted, but the constant it uses is not.
 */
const { decodeJpegFrame, decodeJpegLsFrame } = await buildDecoders()
/** It brings no types for Node. */
const { Decoder: LosslessDecoder }: LosslessDecoders = require('jpeg-lossless-decoder-js')

interface LosslessDecoders {
  Decoder: new () => {
    decode(buffer: ArrayBufferLike, offset: number, length: number, bytes: number): unknown
  }
}

/** As they are shipped: the loader of this file makes them slower, by what their inner loops import. */
async function buildDecoders() {
  // The project's own Vite configuration is left out, so everything that shapes the bundle stands
  // here. The keys of `input` become the file names, jpeg.cjs and jpegls.cjs, which are loaded
  // below.
  await build({
    configFile: false,
    logLevel: 'error',
    build: {
      ssr: true,
      target: 'node20',
      outDir: 'dist/bench',
      rollupOptions: {
        input: { jpeg: 'main/imaging/jpeg/index.ts', jpegls: 'main/imaging/jpegls/index.ts' },
        output: { format: 'cjs', entryFileNames: '[name].cjs' },
      },
    },
  })
  // A relative path would be looked up from this file, while the build writes below the working
  // directory; `resolve` makes the two meet.
  const jpeg: typeof import('../main/imaging/jpeg') = require(resolve('dist/bench/jpeg.cjs'))
  const jpegLs: typeof import('../main/imaging/jpegls') = require(resolve('dist/bench/jpegls.cjs'))
  // If both modules exported the same name, the one from JPEG-LS would win.
  return { ...jpeg, ...jpegLs }
}

const grey = makePicture(2048, 2048)
const color = makePicture(2048, 2048, 3)
const deep = makePicture(2048, 2048, 1, 12)
const greyJpeg = encode(grey, '-q', '90', '-bl', '-h')
const colorJpeg = encode(color, '-q', '90', '-bl', '-s', '1x1,2x2,2x2')
const losslessJpeg = encode(deep, '-p', '-c', '-h')
const jpegLs = encodeWithCharLs(deep)

export default [
  {
    name: 'Baseline JPEG, 2048 × 2048, grey',
    ours: () => decodeJpegFrame(greyJpeg, grey.request),
    beside: 'jpeg-js',
    theirs: () => decodeBaseline(greyJpeg, { useTArray: true }),
  },
  {
    name: 'Baseline JPEG, 2048 × 2048, colour',
    ours: () => decodeJpegFrame(colorJpeg, color.request),
    beside: 'jpeg-js',
    theirs: () => decodeBaseline(colorJpeg, { useTArray: true }),
  },
  {
    name: 'Lossless JPEG, 2048 × 2048, 12 bits',
    ours: () => decodeJpegFrame(losslessJpeg, deep.request),
    beside: 'jpeg-lossless-decoder-js',
    theirs: () => {
      // The bytes may be a view into a larger buffer, so the offset and length say where the
      // picture lies. Samples of 12 bits don't fit in one byte, hence the 2.
      const { buffer, byteOffset, length } = losslessJpeg
      return new LosslessDecoder().decode(buffer, byteOffset, length, 2)
    },
  },
  {
    name: 'JPEG-LS, 2048 × 2048, 12 bits',
    ours: () => decodeJpegLsFrame(jpegLs, deep.request),
    beside: 'CharLS in WebAssembly',
    theirs: () => decodeWithCharLs(jpegLs),
  },
  {
    name: 'Longest wait of other requests during JPEG-LS',
    ours: () => longestWaitDuring(() => decodeJpegLsFrame(jpegLs, deep.request)),
    beside: 'the 100 ms allowed',
    theirs: () => 100,
  },
] satisfies Benchmark[]
