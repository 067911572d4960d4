import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeHost } from '../../../host/fake'
import { paths, useHost } from '../../app'
import { capturarAmbiente, compararAmbientes, gravarAmbienteDaExecucao, lerAmbienteDaExecucao } from '.'
import { parseInventory } from './probes'
import { remembered } from './remembered'

test('a run keeps the first record of its environment, with the R that is in use', async () => {
  useHost(createFakeHost())
  const folder = paths.jobsDir()
  mkdirSync(folder)
  const first = await gravarAmbienteDaExecucao(folder)
  expect(first).toMatchObject({
    ok: true,
    data: {
      r: { versao: expect.stringMatching(/^\d+\.\d+\.\d+$/) },
      naoConsultado: ['python', 'pacotes-python'],
    },
  })
  const later = await capturarAmbiente({ consultarRuntime: false })
  expect(later.naoConsultado).toHaveLength(4)
  expect(await gravarAmbienteDaExecucao(folder, later)).toEqual(first)
  expect(await lerAmbienteDaExecucao(folder)).toEqual(first.ok && first.data)
})

test('two environments differ by their engines and packages', () => {
  const before = { app: '1.0', r: { versao: '' }, pacotesR: { MASS: '7.3', boot: '1.3', constructor: '1' } }
  const after = {
    app: '1.1',
    r: { versao: '4.2.2' },
    pacotesR: { MASS: '7.4', car: '3.1', constructor: '1' },
  }
  expect(compararAmbientes(before, before)).toEqual([])
  expect(compararAmbientes(before, after).map(({ frase }) => frase)).toEqual([
    'O aplicativo passou da versão 1.0 para a 1.1.',
    'O pacote R MASS passou da versão 7.3 para a 7.4.',
    'O pacote R boot 1.3 não está mais instalado.',
    'O pacote R car 3.1 não estava instalado antes.',
  ])
  // What nobody asked for isn't missing.
  const loaded = { ...before, pacotesR: { MASS: '7.4', boot: '1.3', nlme: '3.1' }, loaded: ['MASS', 'nlme'] }
  expect(compararAmbientes(loaded, { ...before, pacotesR: { boot: '1.3' } })).toEqual([])
  expect(compararAmbientes(loaded, { ...before, pacotesR: { MASS: '7.3', boot: '1.3' } })).toHaveLength(1)
  expect(compararAmbientes({ app: '1.1', naoConsultado: ['pacotes-r'] }, after)).toEqual([])
})

test('inventory lines are found among others', () => {
  const output = 'aviso\n> <<INV>>R|4.2.2|\r\n<<INV>>MASS|7.3|GPL-2 | GPL-3\n<<INV>>signal||\n<<INV>>x'
  expect([...parseInventory(output)]).toEqual([
    ['R', '4.2.2'],
    ['MASS', '7.3'],
    ['signal', ''],
  ])
})

test('an interpreter is asked for its packages once, and again when these change', async () => {
  useHost(createFakeHost())
  const library = mkdtempSync(join(tmpdir(), 'library-'))
  let asked = 0
  const probe = remembered(
    async () => ({ asked: ++asked, unknown: [] }),
    () => [library, join(library, 'gone')],
  )
  expect(await Promise.all([probe(), probe()])).toMatchObject([{ asked: 1 }, { asked: 1 }])
  writeFileSync(join(library, 'MASS'), '')
  expect(await probe()).toMatchObject({ asked: 2 })
  expect(await probe()).toMatchObject({ asked: 2 })
})
