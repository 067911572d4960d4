/*
 * Runs `readRaster` on real files in a temporary folder. Pictures made by ImageMagick's `convert`
 * check size, format and data address; handwritten SVG texts and broken headers check how sizes
 * are derived or given up, and a last table pairs unusable files with their refusal codes.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readRaster } from './index'

const folder = mkdtempSync(join(tmpdir(), 'pictures-'))

function write(name: string, content: Uint8Array | string): string {
  const path = join(folder, name)
  writeFileSync(path, content)
  return path
}

test('another program’s pictures have their size, whatever their name says', async () => {
  // Name, expected format, an optional prefix that forces the encoder, then extra options.
  // `named.png` is thus written as a JPEG, and `clear.webp` gets a half-transparent alpha channel.
  const pictures = [
    ['plain.png', 'png'],
    ['baseline.jpg', 'jpeg'],
    ['named.png', 'jpeg', 'jpg:'],
    ['plain.gif', 'gif'],
    ['windows.bmp', 'bmp'],
    ['os2.bmp', 'bmp', 'bmp2:'],
    ['lossy.webp', 'webp'],
    ['lossless.webp', 'webp', '', '-define', 'webp:lossless=true'],
    [
      'clear.webp',
      'webp',
      '',
      '-define',
      'webp:lossless=false',
      '-alpha',
      'set',
      '-channel',
      'A',
      '-fx',
      '0.5',
    ],
  ] as const
  const outputs = pictures.flatMap(([name, , prefix = '', ...options]) => [
    ...options,
    '-write',
    prefix + join(folder, name),
  ])
  // One call writes all the files, and `null:` drops the final output. Two unequal odd sides would
  // reveal swapped or rounded sizes.
  execFileSync('convert', ['-size', '301x17', 'gradient:red-blue', ...outputs, 'null:'])
  for (const [name, format] of pictures) {
    const path = join(folder, name)
    const dataUrl = `data:image/${format};base64,${readFileSync(path, 'base64')}`
    expect(await readRaster(path)).toEqual({
      ok: true,
      data: { filePath: path, width: 301, height: 17, dataUrl, format },
    })
  }
})

// At 96 pixels to the inch, 10 cm are 377.95 and round to 378. A percentage or missing side is
// taken from the viewBox as it stands: width 100 with a box of 200 by 50 gives height 50, not 25.
// An unknown unit such as `PX` gives 0, without a viewBox to fall back on.
test.each([
  ['<svg width="10cm" height=\'50mm\'/>', 378, 189],
  ['<svg width="100%" viewBox="0 0 640 480">', 640, 480],
  ['<svg width="100" viewBox="0,0,200,50">', 100, 50],
  ['<svg stroke-width="3" width = " 40.5 px " height="1e1">', 41, 10],
  ['<svg width="100PX" height="5">', 0, 5],
  ['<svg>', 0, 0],
  ['\ufeff<?xml version="1.0"?>\n<!-- <a> --><!DOCTYPE svg>\n<SVG viewbox="0 0 -7 8">', 7, 8],
])('%s measures %i × %i', async (text, width, height) => {
  // Saved under a `.png` name, so the format must come from the content.
  const path = write('drawing.png', text)
  expect(await readRaster(path)).toMatchObject({ data: { width, height, format: 'svg' } })
})

test('a drawing of endless width has no size', async () => {
  // A long run of digits with a wrong ending is slow work for a pattern that keeps backtracking;
  // here it must simply count as no size.
  const path = write('endless.svg', `<svg width="${'1'.repeat(60_000)}!">`)
  expect(await readRaster(path)).toMatchObject({ ok: true, data: { width: 0 } })
})

test('a damaged header gives no size, and the picture all the same', async () => {
  // The GIF lacks the last byte of its height, and the WebP ends right after its chunk name. In
  // `scan.jpg` the frame header comes after the start of the scan, where it must not be believed.
  // `noise.jpg` has a million zeros and no further marker.
  const damaged = [
    write('short.gif', 'GIF89a\x01\x00\x01'),
    write('scan.jpg', Uint8Array.of(0xff, 0xd8, 0xff, 0xda, 0, 4, 0, 0, 0xff, 0xc0, 0, 9, 8, 0, 1, 0, 1)),
    write('tiny.webp', 'RIFF\0\0\0\0WEBPVP8L'),
    write('noise.jpg', Buffer.concat([Buffer.from([0xff, 0xd8, 0xff]), Buffer.alloc(1e6)])),
  ]
  for (const path of damaged) {
    expect(await readRaster(path)).toMatchObject({ ok: true, data: { width: 0, height: 0 } })
  }
})

test('what is no usable picture is refused', async () => {
  const large = write('large.png', 'x')
  // Extends the file to one byte over the limit without writing 80 MB of content.
  truncateSync(large, 83_886_081)
  mkdirSync(join(folder, 'folder.png'))
  // The paths under `/nowhere` show the order of checks: the extension is judged first, and only
  // an accepted one leads to `not-found`.
  const cases = [
    ['/nowhere/scan.tif', 'needs-conversion', 'TIFF (.tif/.tiff)'],
    [write('hidden.png', 'II*\0'), 'needs-conversion', 'TIFF'],
    ['/nowhere/a.xyz', 'unsupported-format', '.xyz'],
    [write('.png', 'x'), 'unsupported-format', 'extensão'],
    ['/nowhere/a.png', 'not-found', '"a.png"'],
    [join(folder, 'folder.png'), 'not-a-file', 'arquivo'],
    [write('empty.png', ''), 'empty-file', 'vazio'],
    [large, 'file-too-large', '80.0 MB'],
    ['', 'invalid-path', 'caminho'],
  ]
  for (const [path, code, word] of cases) {
    expect(await readRaster(path!)).toEqual({ ok: false, code, error: expect.stringContaining(word!) })
  }
})
