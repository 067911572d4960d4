/*
 * Follows packages, the check of all analyses and the choice of R through the settings screen,
 * with the back end played by `fake` in the page. Long work is not really run: a test answers the
 * call that starts it with a job id, and `tellState` then emits the events of that job. The order
 * of these events is what matters, since jobs overlap, end while another tab is open, or fail with
 * a report that can still be read.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { JobRecord } from '../shared/jobs'
import { COMPAT_SCRIPT_ID } from '../shared/runtimes'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/** Tells the page how a run stands. */
function tellState(page: Page, id: string, state: JobRecord['state'], rest: Partial<JobRecord> = {}) {
  // `rest` is spread last, so a caller can replace the defaults, such as the scriptId that
  // otherwise equals the id. Each record is built anew: what an earlier call gave in `rest` is not
  // remembered.
  const record: JobRecord = {
    id,
    scriptId: id,
    scriptTitle: id,
    label: id,
    state,
    startedAt: '2026-03-02T10:00:00Z',
    inputFiles: [],
    params: {},
    jobDir: `/jobs/${id}`,
    artifacts: [],
    progress: 0,
    ...rest,
  }
  const event = { jobId: id, type: 'state', state, record }
  return page.evaluate(`fake.emit('jobEvent', ${JSON.stringify(event)})`)
}

test('of two installations the end of one is not the end of the other, and the list is read anew', async () => {
  const page = await ui.open('#/configuracoes?aba=pacotes')
  await page.getByText('Faltam 2 pacotes necessários').waitFor()
  // The empty package list is set after the page has read the first one. The text for an empty
  // list can therefore appear only if the page reads it again after the installation.
  await page.evaluate(`fake.answer({
    rInstallPackages: () => ({ ok: true, data: { jobId: 'r' } }),
    pyInstall: () => ({ ok: true, data: { jobId: 'py' } }),
    pkgList: () => ({ ok: true, data: [] }),
  })`)
  await page.getByRole('button', { name: 'Instalar os que faltam', exact: true }).click()
  const dialog = page.getByRole('dialog')
  const stop = dialog.getByRole('button', { name: 'Interromper' })
  await stop.waitFor()
  // Both jobs run before either ends, so that the end of R falls in the middle of the Python
  // installation.
  for (const id of ['r', 'py']) await tellState(page, id, 'running')
  await tellState(page, 'r', 'failed', { error: 'Não foi possível instalar: oro.dicom.' })
  // R reports its end in a second way as well. Neither message may close the Python job, whose
  // button to interrupt must remain as the only one.
  await page.evaluate(`fake.emit('packageProgress', { ecosystem: 'r', message: '', done: true })`)
  await dialog.getByText('instalar: oro.dicom.').waitFor()
  await dialog.getByText('Python: Executando').waitFor()
  expect(await stop.count()).toBe(1)

  await tellState(page, 'py', 'succeeded')
  // One of the two failed, so the whole is told as failed although Python ended well.
  await page.getByText('Instalar os que faltam: falhou').waitFor()
  expect(await stop.count()).toBe(0)
  await dialog.getByRole('button', { name: 'Fechar' }).last().click()
  await page.getByText('Nenhum pacote assim').waitFor()
  // The pattern finds both rInstallPackages and pyInstall. Each was asked once, with only the
  // packages missing on its own side.
  expect(await page.evaluate('fake.requests.filter(([key]) => /[rp]y?Install/.test(key))')).toEqual([
    ['rInstallPackages', ['oro.dicom']],
    ['pyInstall', ['nibabel']],
  ])
})

test('a card that the check found failing opens in the Lab', async () => {
  const page = await ui.open('#/configuracoes?aba=pacotes')
  // The numbers add up: 2 passed, 1 failed and 1 skipped make 4.
  const report = {
    total: 4,
    passed: 2,
    failed: [{ scriptId: 'espectro-eeg', error: 'there is no package called ‘signal’' }],
    skipped: [{ scriptId: 'mascara-encefalo', reason: 'sem amostra' }],
  }
  // Stringified twice: the first time gives the text of the report, the second makes that text a
  // string literal inside the script for the page.
  await page.evaluate(`fake.answer({
    pkgCompatibility: () => ({ ok: true, data: { jobId: 'check' } }),
    fsReadText: () => ({ ok: true, data: ${JSON.stringify(JSON.stringify(report))} }),
  })`)
  await page.getByRole('button', { name: 'Conferir todas' }).click()
  const check = { scriptId: COMPAT_SCRIPT_ID, progressMessage: '3 de 4 análises verificadas' }
  await tellState(page, 'check', 'running', check)
  await page.getByText(check.progressMessage).waitFor()

  // Whoever works elsewhere meanwhile finds the report on coming back.
  await page.getByRole('tab', { name: 'Conta' }).click()
  // The extension is in capitals, and the report must be recognised all the same.
  const file = { type: 'file' as const, title: 'Relatório', path: '/dados/relatorio.JSON' }
  // The job ends as failed because an analysis failed, yet its report is there and has to be
  // shown.
  await tellState(page, 'check', 'failed', { ...check, artifacts: [file] })
  await page.getByRole('tab', { name: 'Pacotes' }).click()
  await page.getByText('sem amostra').waitFor()
  const failure = page.getByRole('row').filter({ hasText: 'there is no package called' })
  await failure.getByRole('button', { name: 'Abrir' }).click()
  await expect.poll(() => new URL(page.url()).hash).toBe('#/laboratorio?script=espectro-eeg')

  // A check that breaks off leaves a report without failures, which is no success.
  await page.evaluate(`fake.answer({
    fsReadText: () => ({ ok: true, data: '{ "total": 0, "passed": 0, "failed": [] }' }),
  })`)
  const error = 'A conferência terminou sem resultados.'
  // A job with another id ends while the Lab is open. On the way back to the settings its error
  // must be shown, not the empty report.
  await tellState(page, 'next', 'failed', { ...check, error, artifacts: [file] })
  await page.evaluate(`location.hash = '#/configuracoes?aba=pacotes'`)
  await page.getByText(error).waitFor()
})

test('where no R is found a person names it, and the whole application knows', async () => {
  const page = await ui.open('#/configuracoes?aba=r')
  const status = page.locator('.statusbar')
  await status.getByText('R 4.4 detectado').waitFor()
  // The answers share `known`, which starts as no R at all. The first choice, python3, doesn't end
  // in Rscript and is refused; the second is kept in `known`, so later detections find it too. The
  // event at the end tells the open page that R is gone.
  await page.evaluate(`lumacrest.r.detect().then((found) => {
    const none = { ...found, available: false, error: 'Este arquivo não respondeu como um Rscript.' }
    const files = ['/opt/python3', '/opt/R/bin/Rscript']
    let known = none
    fake.answer({
      rDetect: () => known,
      settingsChooseFile: () => files.shift() ?? null,
      rSetPath: (path) => (path.endsWith('Rscript') ? (known = { ...found, rscriptPath: path }) : none),
    })
    fake.emit('rStatusChanged', none)
  })`)
  await status.getByText('R não encontrado').waitFor()
  const choose = page.getByRole('button', { name: /^Indicar/ })
  await choose.click()
  await page.getByRole('alert').filter({ hasText: 'Este arquivo não serve' }).waitFor()
  await choose.click()
  await page.getByText('As análises agora usam este R').waitFor()
  // The status bar lies outside the settings, so the new path in its title shows that the rest of
  // the application has heard of the change.
  await status.getByTitle('/opt/R/bin/Rscript').getByText('R 4.4 detectado').waitFor()
})
