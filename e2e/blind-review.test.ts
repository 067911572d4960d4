/*
 * Tests the blind review of a cohort's scans on the interface alone, with `fake` answering in
 * place of the application. `openReview` prepares a queue of six and gives the steps that the
 * tests share. They check whose decisions are found again, what is said when runs can't be listed,
 * and when and how decisions are saved. All pages come from one `ui`, so what a reviewer leaves in
 * local storage is met by pages opened later.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
// Where the start failed, `ui` is still undefined, and the question mark keeps a second error from
// hiding the first.
afterAll(() => ui?.close())

/** A queue of six scans, in the tab of its cohort. */
async function openReview() {
  // Starts on another view and goes to the cohorts only once the answers are set, so that these
  // are there when the view asks.
  const page = await ui.open('#/biblioteca', { width: 1100, height: 700 })
  await page.evaluate(`{
    const table = { columns: ['ordem', 'codigo_cego', 'metricas_atipicas', 'snr'], totalRows: 6,
      rows: ['A2B', 'C3D', 'E4F', 'G5H', 'J6K', 'M7N'].map((code, i) => [i + 1, code, i % 2, 40 + i]) }
    const none = new TextEncoder().encode('[]')
    const summary = { id: 'c', nome: 'Estudo', projectId: 'p', nParticipantes: 0, nSessoes: 0, colunas: [] }
    fake.answer({
      jobList: () => [{ id: 'j', scriptId: 'qc-de-coorte', scriptTitle: 'QC', label: '', state: 'succeeded',
        startedAt: '2026-01-01T10:00:00Z', inputFiles: ['/dados/Sono/medidas.csv'], params: {}, jobDir: '/j', progress: 100,
        artifacts: [{ type: 'table', title: 'Fila', path: '/j/out/fila.csv', table }] }],
      fsReadTable: () => ({ ok: true, data: table }),
      fsSaveDialog: (name) => '/home/' + name,
      fsWriteFile: (path, text) => ({ ok: true, data: { path, bytes: text.length } }),
      cohortList: () => ({ ok: true, data: [summary] }),
      cohortGet: () => ({ ok: true, data: { ...summary, participantes: none, largo: { linhas: none }, papeis: [],
        pseudonimos: {}, dicionario: [], recodificacoes: [], exclusoes: [], consultas: [],
        consultaAtiva: { versao: 1 }, rootPath: '/dados' } }),
    })
    location.hash = '#/coortes'
  }`)
  await page.locator('.cohorts nav .item').click()
  await page.getByRole('button', { name: 'Atualizar' }).first().click()
  await page.getByRole('tab', { name: /^Revisão às cegas/ }).click()
  await page.getByRole('heading', { name: /^Caso/ }).waitFor()

  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const reviewer = page.getByLabel('Quem avalia')
  return {
    page,
    press,
    reviewer,
    // Leaving the field makes the name count at once, without the pause that typing alone needs.
    sign: async (name: string) => {
      await reviewer.fill(name)
      await reviewer.press('Tab')
    },
    progress: () => page.getByText(/decididos · caso/).innerText(),
  }
}

test('each reviewer finds her own decisions again, and nobody else’s', async () => {
  const { page, press, reviewer, sign, progress } = await openReview()
  await press('Incluir')
  await press('Próximo')
  await press('Excluir')
  await page.getByRole('tab', { name: 'Exclusões' }).click()
  await page.getByRole('tab', { name: /^Revisão às cegas/ }).click()
  // Two were decided and "Próximo" was pressed once, so case 2 is still shown after the change of
  // tab.
  expect(await progress()).toBe('2 de 6 decididos · caso 2')
  // Runs from the Lab belong to no project: only their table tells whose queue this is.
  await page.getByText('saiu da tabela Sono/medidas.csv').waitFor()
  // What has no name would be lost.
  await page.getByRole('button', { name: 'Helena' }).click()
  await page.getByRole('menuitem', { name: 'Sair' }).click()
  await page.getByText('2 decisões da revisão às cegas').waitFor()
  await press('Cancelar')

  // A name stands after a pause, too; where it grows on, the decisions go along.
  const kept = () =>
    page.evaluate('Object.keys(localStorage).filter((key) => key.includes("revisao")).sort()')
  await reviewer.pressSequentially('Ana')
  // Polled, because the name counts only after the pause. The key joins the name in small letters
  // with the queue's path.
  await expect.poll(kept).toEqual(['lumacrest.fila-de-revisao.ana@/j/out/fila.csv'])
  await reviewer.pressSequentially(' Lima')
  await reviewer.press('Tab')
  // One key is left: the decisions moved to the longer name and weren't copied.
  expect(await kept()).toEqual(['lumacrest.fila-de-revisao.ana lima@/j/out/fila.csv'])

  await sign('Bruno')
  // Ana's decisions are still shown when the name changes; this answer leaves them with her and
  // starts Bruno at nothing.
  await press('Não, começar sem elas')
  expect(await progress()).toBe('0 de 6 decididos · caso 1')
  await press('Com ressalva')
  await sign('Bruno Reis')
  await press('Sim, é a mesma pessoa')
  // The one decision came along with the longer name. The case is still 1, as nobody went on to
  // the next.
  expect(await progress()).toBe('1 de 6 decididos · caso 1')
  await page.close()

  const later = await openReview()
  await later.press('Excluir')
  // Capitals make no difference to whose decisions these are. The page had one unsigned decision,
  // on case 1, which is also among her two, so the sum is 2 and not 3.
  await later.sign('ANA LIMA')
  expect(await later.progress()).toBe('2 de 6 decididos · caso 1')
  await later.page.close()
})

test('where the runs could not be listed, nobody says that there is no queue', async () => {
  // This page opens on the cohorts before `fake` is told its answers, so the list has to be
  // refreshed first.
  const page = await ui.open('#/coortes', { width: 1100, height: 700 })
  await page.evaluate(`fake.answer({
    jobList: () => Promise.reject(new Error('O disco não responde.')),
    cohortList: () => ({ ok: true, data: [{ id: 'c', nome: 'Estudo', projectId: 'p', colunas: [] }] }),
    cohortGet: () => {
      const none = new TextEncoder().encode('[]')
      return { ok: true, data: { id: 'c', nome: 'Estudo', participantes: none, largo: { linhas: none }, papeis: [],
        pseudonimos: {}, dicionario: [], recodificacoes: [], exclusoes: [], consultas: [],
        consultaAtiva: { versao: 1 }, rootPath: '/dados' } }
    },
  })`)
  await page.getByRole('button', { name: 'Atualizar' }).first().click()
  await page.locator('.cohorts nav .item').click()
  await page.getByRole('tab', { name: /^Revisão às cegas/ }).click()
  await page.getByRole('button', { name: 'Atualizar' }).last().click()
  await page.getByText('O disco não responde.').waitFor()
  // `count()` doesn't wait, so it is asked after the error shows; before, zero would prove
  // nothing.
  expect(await page.getByText('Nenhuma fila').count()).toBe(0)
  await page.close()
})

test('decisions are saved once every exclusion has its reason', async () => {
  const { page, press, sign, progress } = await openReview()
  const save = page.getByRole('button', { name: 'Gravar decisões' })
  await sign('Célia D. Souza')
  await press('Excluir')
  await press('Próximo')
  await press('Próximo')
  // Case 1 is excluded without a reason. That blocks saving even from case 3, where its form isn't
  // in sight.
  expect(await save.isDisabled()).toBe(true)
  // Leads from the message back to the case that lacks its reason.
  await press('Ver caso')
  expect(await progress()).toBe('1 de 6 decididos · caso 1')
  // The queue of a run that ends meanwhile is offered, and doesn't take the other's place.
  await page.evaluate(`lumacrest.jobs.list().then(([job]) => {
    const [queue] = job.artifacts
    const record = { ...job, id: 'k', finishedAt: '2026-01-02T10:00:00Z', artifacts: [{ ...queue, path: '/k/fila.csv' }] }
    fake.emit('jobEvent', { jobId: 'k', type: 'state', state: 'succeeded', record })
  })`)
  await page.getByLabel('Fila').waitFor()
  expect(await progress()).toBe('1 de 6 decididos · caso 1')
  expect(await seriousFaults(page)).toEqual([])
  // The comma is there on purpose: the written field has to be quoted, or it would split into two
  // columns.
  await page.getByLabel('Motivo').fill('Bobina, talvez')
  await save.click()
  await page.getByText('Estão em /home/decisoes-C-lia-D-Souza.csv').waitFor()
  // A recorded request holds its name, the path and the text, so index 2 is the file's content.
  const written = await page.evaluate<string[]>('fake.requests.findLast(([key]) => key === "fsWriteFile")')
  // One line follows the header: the five undecided cases aren't written. The name keeps its
  // accent and full stop here, while in the file's name such characters became hyphens.
  expect(written[2]).toMatch(
    /^codigo_cego,.*\nA2B,excluir,"Bobina, talvez",tecnica,Célia D\. Souza,20\S+Z\n$/,
  )
  await page.close()
})
