/*
 * Checks two readers of outside text: one decides whether an R lies in the application's own
 * folder, the other picks a check's report out of printed output. Both tests walk a table and pass
 * the input as the assertion's message, so a failing row names itself.
 */
import { expect, test } from 'vitest'
import { reportFromText } from './compatibilityReport'
import { rVeioNoPacote } from './rOrigin'

test('the R in the application’s own folder is told from one beside it', () => {
  // On Windows case and slash direction don't count, while on Linux 'r' isn't 'R'. 'R-4.4' is
  // refused because the root is compared with its closing slash, and a blank resources path
  // matches nothing.
  const cases = [
    ['win32', 'C:\\Apps\\Lumacrest\\', 'c:/apps/lumacrest/r/bin/Rscript.exe', true],
    ['linux', '/opt/lumacrest', '/opt/lumacrest/R', true],
    ['linux', '/opt/lumacrest', '/opt/lumacrest/r/bin/Rscript', false],
    ['linux', '/opt/lumacrest', '/opt/lumacrest/R-4.4/bin/Rscript', false],
    ['linux', ' ', '/R/bin/Rscript', false],
  ] as const
  for (const [platform, resourcesPath, path, own] of cases) {
    expect(rVeioNoPacote({ platform, resourcesPath, rscriptPath: path, rHome: null }), path).toBe(own)
    // Either path is enough by itself, so each row is tried in both places.
    expect(rVeioNoPacote({ platform, resourcesPath, rscriptPath: null, rHome: path }), path).toBe(own)
  }
})

test('a check’s report is found among other lines and inside other values, but not in a guess', () => {
  const report = { total: 3, passed: 2, failed: [{ scriptId: 'a' }, { title: 'no id' }, null] }
  const text = JSON.stringify(report)
  // The number counts the failed entries that are kept: of the three above only the one with a
  // scriptId. Null means that no report was recognised.
  const cases = [
    [text, 1],
    [`Testando 3 scripts\n  ${text}\r\n{"other": 1}`, 1],
    [`feito\n${JSON.stringify({ relatorio: report }, null, 2)}\nfim`, 1],
    [JSON.stringify({ outro: report }), null],
    [JSON.stringify({ ...report, total: '3' }), null],
    ['', null],
  ] as const
  for (const [printed, failed] of cases)
    expect(reportFromText(printed)?.failed.length ?? null, printed).toBe(failed)
  // An entry without a title takes its scriptId as one.
  expect(reportFromText(text)).toMatchObject({
    durationMs: 0,
    failed: [{ title: 'a', error: '' }],
    skipped: [],
  })
})
