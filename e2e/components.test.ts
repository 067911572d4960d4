/*
 * Checks that decisions on signal components, made with the keyboard, reach the request that
 * cleans the signal. A finished job and its table of three components are faked inside the page,
 * the results screen is opened on them, and the last jobRun request the fake recorded is compared
 * with what was decided.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
// If starting the interface fails, ui is still undefined here, and the question mark keeps that
// first error from being buried under a second one.
afterAll(() => ui?.close())

test('components are decided on by keyboard, the doubtful ones first, and the signal is cleaned so', async () => {
  const page = await ui.open('#/biblioteca', { width: 1100, height: 700 })
  // The braces keep these names out of the page's global scope, and the doubled backslashes reach
  // the page as tab and newline escapes. The answers must be in place before the address changes,
  // since the results screen asks for them.
  await page.evaluate(`{
    const table = ['componente\\trotulo_sugerido\\tescore_do_rotulo\\tescore_olho\\tescore_cerebro\\tdecisao',
      '1\\tolho\\t0.9\\t0.9\\t0.1\\tremovido', '2\\tcerebro\\t0.8\\t0.2\\t0.8\\tmantido',
      '3\\tcerebro\\t0.55\\t0.45\\t0.55\\tmantido'].join('\\n')
    const job = { id: 'ica', scriptId: 'eeg-ica-rotulada', scriptTitle: 'ICA', label: 'ICA', state: 'succeeded',
      startedAt: '2026-01-01T10:00:00Z', inputFiles: ['/a.edf'], params: { semente: 4 }, jobDir: '/j', progress: 100,
      artifacts: [{ type: 'file', title: 'Componentes', path: '/j/out/a-componentes.tsv' }] }
    const missing = { ok: false, error: 'não existe' }
    fake.answer({
      jobList: () => [job],
      jobGet: () => ({ ok: true, data: job }),
      jobRun: () => ({ ok: true, data: job }),
      fsStat: () => missing,
      fsReadText: (path) => path.endsWith('.tsv') ? { ok: true, data: table } : missing,
      fsWriteFile: (path, text) => ({ ok: true, data: { path, bytes: text.length } }),
    })
    location.hash = '#/resultados?job=ica'
  }`)
  await page.getByRole('button', { name: 'Dúvidas primeiro' }).click()
  // With scores of 0.9, 0.8 and 0.55, component 3 is the most doubtful. The arrow then leads on
  // from it, so the second decision needs no pointer either.
  await page.getByRole('button', { name: 'Tirar C3' }).press('Space')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Space')
  await page.getByText('2 decididos por você').waitFor()
  await page.getByText(/Gravado em/).waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Limpar o sinal' }).click()
  await page.getByText('A limpeza do sinal começou').waitFor()
  const [, request] = await page.evaluate<[string, object]>(
    'fake.requests.findLast(([key]) => key === "jobRun")',
  )
  // Component 1 is refused as the table already had it, 3 joins it by hand, and 2 stays. The seed
  // of the first job has to be carried over.
  expect(request).toMatchObject({
    inputFiles: ['/a.edf'],
    params: {
      semente: 4,
      componentes_recusados: '1, 3',
      componentes_mantidos: '2',
      salvar_sinal_limpo: true,
    },
  })
  await page.close()
})
