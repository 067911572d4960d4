/*
 * Times readRaster on an SVG whose width is 60,000 digits and an exclamation mark, beside one that
 * carries as many digits in its title. Both drawings are written while the module loads, so the
 * returned functions do nothing but read and throw on a failed result.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { readRaster } from '../main/imaging'
import type { Benchmark } from './frame'

const folder = mkdtempSync(join(tmpdir(), 'pictures-bench-'))
const LENGTH = 60_000

/** Opens a drawing of this start tag. */
function opener(name: string, tag: string): () => Promise<void> {
  const path = join(folder, name)
  writeFileSync(path, tag)
  return async () => {
    const read = await readRaster(path)
    if (!read.ok) throw new Error(read.error)
  }
}

export default [
  {
    name: 'A drawing whose width has 60,000 digits',
    ours: opener('endless.svg', `<svg width="${'1'.repeat(LENGTH)}!">`),
    beside: 'one with as long a title',
    theirs: opener('titled.svg', `<svg width="1" height="1"><title>${'1'.repeat(LENGTH)}</title></svg>`),
    // Both drawings lie in this folder, so one removal clears them.
    end: () => rmSync(folder, { recursive: true }),
  },
] satisfies Benchmark[]
