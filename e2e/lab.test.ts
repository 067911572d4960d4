/*
 * Follows an analysis in the Lab from signing in to stopping a run, in the whole application with
 * real jobs. A group comparison is run on the example table, read in the Lab and among the
 * results, exported and run again with the same input. Its code is then replaced by one that
 * writes many lines and sleeps, which tests how the console scrolls and how a run is cancelled.
 * The patterns accept Portuguese and English labels.
 */
import { readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import type { JobRecord } from '../shared/jobs'
import { openApp } from './app'

// The environment names the table that the Choose button delivers, so no file window has to be
// worked.
test('an analysis is chosen, given its data, run, read, run again, rewritten and stopped', async () => {
  const { page, account, close } = await openApp({
    signedIn: false,
    environment: { LUMACREST_CHOOSE: resolve('examples/clinica.tsv') },
  })
  // Listens from before the sign-in and is read at the very end, so that a policy violation on any
  // screen along the way fails the test.
  const violations: string[] = []
  page.on('console', (message) => {
    if (/content.security.policy/i.test(message.text())) violations.push(message.text())
  })
  const tab = (name: RegExp) => page.getByRole('tab', { name }).click()
  const state = page.locator('.run .state')
  const runs = () => page.evaluate(() => lumacrest.jobs.list())
  try {
    await page.locator('[name="username"]').fill(account.email)
    await page.locator('[name="password"]').fill(account.password)
    await page.keyboard.press('Enter')
    await page.getByRole('link', { name: /^(Laboratório|Lab)$/ }).click()

    await page.locator('.card', { hasText: /Comparação entre grupos|Comparison between groups/ }).click()
    await page.getByRole('button', { name: /^(Escolher|Choose)$/ }).click()
    await page.getByLabel(/^(Medida|Measure) \*/).selectOption('hipocampo (mL)')
    await page.getByLabel(/^(Grupo|Group) \*/).selectOption('diagnostico')
    await page.locator('.run .primary').click()
    await state.getByText(/Concluída|Completed/).waitFor()

    await tab(/^(Resultados|Results)/)
    const results = page.locator('.results')
    await results.getByRole('cell', { name: 'Alzheimer' }).first().waitFor()
    // An image has a naturalWidth of 0 until it is loaded, so a width above 400 shows that the
    // plot itself has arrived and not just its element.
    await expect
      .poll(() => page.evaluate('document.querySelector(".results .plot img").naturalWidth'))
      .toBeGreaterThan(400)

    await page.getByRole('link', { name: /^(Resultados|Results)$/ }).click()
    const run = page.locator('.results-screen .detail')
    await run.getByRole('cell', { name: 'Alzheimer' }).first().waitFor()
    await expect
      .poll(() => page.evaluate('document.querySelector(".results-screen .picture img")?.naturalWidth'))
      .toBeGreaterThan(400)
    await run.getByRole('button', { name: /^(Exportar relatório|Export report)$/ }).click()
    await page.getByText(/^(Relatório exportado|Report exported)$/).waitFor()
    // One job exists so far, so the first of the list is the one whose report was exported.
    const [{ jobDir }] = (await runs()) as [JobRecord]
    expect(readFileSync(join(jobDir, 'relatorio.html'), 'utf8')).toContain('Alzheimer')
    // For whichever card comes next: the one in the Lab takes a single file, and keeps it.
    await run
      .getByRole('button', { name: /^(Juntar aos arquivos do Laboratório|Add to the files in the Lab)$/ })
      .first()
      .click()
    await page
      .getByText(/2 (arquivos escolhidos|files chosen)/)
      .first()
      .waitFor()
    await page.getByRole('link', { name: /^(Resultados|Results)$/ }).click()
    await run.getByRole('button', { name: /^(Executar de novo|Run again)$/ }).click()
    await page.getByLabel(/^(Medida|Measure) \*/).waitFor()
    await page.locator('.run .primary').click()
    // Two states are expected, so this also waits for the second job to be listed, not merely for
    // the first to be finished.
    await expect.poll(async () => (await runs()).map((job) => job.state)).toEqual(['succeeded', 'succeeded'])
    const [again, first] = await runs()
    // The comparison works whichever of the two comes first in the list. It also shows that the
    // file added to the Lab's selection did not get into the repeated run.
    expect([again!.params, again!.inputFiles]).toEqual([first!.params, first!.inputFiles])

    await tab(/^(Código|Code)/)
    await page.locator('.monaco-editor').click({ position: { x: 200, y: 60 } })
    await page.keyboard.press('Control+A')
    // The doubled backslash reaches R as an escape within its string, while the single one types a
    // new line. 2000 lines overfill the console, and the sleep keeps the run alive for the
    // cancelling at the end.
    await page.keyboard.type('cat(1:2000, "Olá do R", sep="\\n")\nSys.sleep(60)')
    await page.keyboard.press('Control+Enter')
    const lastLine = page.locator('.l-stdout', { hasText: 'Olá do R' })
    await lastLine.waitFor()
    // A look at another screen leaves the console at its end.
    await page.getByRole('link', { name: /^(Painel|Dashboard)$/ }).click()
    await page.getByRole('link', { name: /^(Laboratório|Lab)$/ }).click()
    await lastLine.waitFor()
    // Gives the pixels left below the visible part: a height of 40000, scrolled to 39600 with 400
    // visible, gives 0. Less than 24 counts as being at the end.
    const belowSight = `(({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight)
      (document.querySelector('[role=log]'))`
    await expect.poll(() => page.evaluate(belowSight)).toBeLessThan(24)
    const goToEnd = page.getByRole('button', { name: /^(Ir ao fim|Go to the end)$/ })
    expect(await goToEnd.count()).toBe(0)
    // Who scrolls away is left there, until they ask for the end.
    const atRest = page.evaluate(`new Promise((done) =>
      document.querySelector('[role=log]').addEventListener('scrollend', () => done(), { once: true }))`)
    // The wait for scrollend is already under way and deliberately not awaited yet; begun after
    // the key it could miss the event.
    await page.locator('.side [role=log]').press('PageUp')
    // The browser moves a page little by little: a click in the middle would be scrolled away from again.
    await atRest
    await goToEnd.click()
    await goToEnd.waitFor({ state: 'detached' })
    await expect.poll(() => page.evaluate(belowSight)).toBeLessThan(24)
    // The code is still in its sleep of 60 seconds, so there is a run to stop.
    await page.locator('.run .danger').click()
    await state.getByText(/Cancelada|Cancelled/).waitFor()
    expect(violations).toEqual([])
  } finally {
    await close()
  }
})
