import { expect, test } from 'vitest'
import { rVeioNoPacote } from './rOrigin'

test('the R in the application’s own folder is told from one beside it', () => {
  const cases = [
    ['win32', 'C:\\Apps\\Lumacrest\\', 'c:/apps/lumacrest/r/bin/Rscript.exe', true],
    ['linux', '/opt/lumacrest', '/opt/lumacrest/R', true],
    ['linux', '/opt/lumacrest', '/opt/lumacrest/r/bin/Rscript', false],
    ['linux', '/opt/lumacrest', '/opt/lumacrest/R-4.4/bin/Rscript', false],
    ['linux', ' ', '/R/bin/Rscript', false],
  ] as const
  for (const [platform, resourcesPath, path, own] of cases) {
    expect(rVeioNoPacote({ platform, resourcesPath, rscriptPath: path, rHome: null }), path).toBe(own)
    expect(rVeioNoPacote({ platform, resourcesPath, rscriptPath: null, rHome: path }), path).toBe(own)
  }
})
