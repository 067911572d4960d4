import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** The temporary files of all tests lie in one folder, which goes when the run ends. */
export default function setup(): () => void {
  // R's threads for large matrices would only wait for each other: many tests run at once.
  process.env.OPENBLAS_NUM_THREADS ??= '1'
  const folder = mkdtempSync(join(tmpdir(), 'lumacrest-tests-'))
  process.env.TMPDIR = folder
  return () => rmSync(folder, { recursive: true, force: true })
}
