/*
 * Goes through the page of projects and datasets by keyboard and mouse, up to where a file or a
 * selection is handed to another screen. Each test begins with openWorkspace, which gives the fake
 * back end a small state of its own, with projects that can be added and removed, and then goes to
 * the address. Downloads come in as events instead. Several tests also check where the focus lands
 * when a list changes under it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/** A folder of 120 scans in a BIDS project, and another project that isn't one. */
async function openWorkspace(address = '#/meus-dados') {
  // The page starts on another screen, and the address changes at the end of the script that sets
  // the answers, so the workspace's first requests already meet them.
  const page = await ui.open('#/biblioteca', { width: 1100, height: 700 })
  await page.evaluate(`{
    const file = (folder, name, ext, kind) =>
      ({ path: folder + '/' + name, name, ext, kind, size: 5000, bids: { sub: '01', modality: 'anat' } })
    const scans = Array.from({ length: 120 }, (_, i) => file('/dados/0/sub-01', 'scan' + (i + 1) + '.nii', 'nii', 'nifti'))
    const answers = Array.from({ length: 300 }, (_, i) => ['pessoa ' + (i + 1), ...Array(100).fill(i)])
    let projects = [0, 1].map((i) =>
      ({ id: 'p' + i, name: 'Projeto ' + i, rootPath: '/dados/' + i, isBids: i === 0, updatedAt: '2026-01-01' }))
    fake.answer({
      projectsList: () => projects,
      projectDelete: (id) => {
        projects = projects.filter((project) => project.id !== id)
        return { ok: true, data: null }
      },
      projectCreate: ({ name, rootPath }) => {
        const data = { id: 'novo', name, rootPath, isBids: false, updatedAt: '2026-01-02' }
        projects = [data, ...projects]
        return { ok: true, data }
      },
      settingsChooseFolder: () => 'D:\\\\dados\\\\piloto\\\\',
      projectFiles: (id, folder) => ({ ok: true, data: folder
        ? scans
        : [file('/dados/0', 'sub-01', 'dir', 'unknown'), file('/dados/0', 'idades.tsv', 'tsv', 'table')] }),
      projectScanBids: (rootPath) => ({ ok: true, data: {
        rootPath, modalities: ['anat'], fileCount: 120, truncated: true,
        participantsTsv: { columns: Array(101).fill('item'), rows: answers, totalRows: 300 },
        subjects: [{ id: 'sub-01', sessions: [{ id: null, files: scans }] }] } }),
    })
    location.hash = '${address}'
  }`)
  return page
}

const focused = (page: Page) =>
  page.evaluate<string>(`document.activeElement.querySelector('.name')?.textContent`)
const press = async (page: Page, ...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}

test('the keyboard walks through the tree, selects, and hands the files to the Lab', async () => {
  const page = await openWorkspace()
  const folder = page.getByRole('treeitem', { name: /^sub-01/ })
  await folder.focus()
  await press(page, 'ArrowRight')
  await page.getByRole('treeitem', { name: /^scan1\.nii/ }).waitFor()
  // From sub-01, now open, to scan1.nii, which Space selects. End reaches idades.tsv, the last
  // row, and one up from it is scan120.nii.
  await press(page, 'ArrowRight', 'Space', 'End', 'ArrowUp')
  // Rows that were never in sight are there for the keyboard too.
  await expect.poll(() => focused(page)).toBe('scan120.nii')
  // Selects everything from scan1.nii, chosen before, to this row: 120 files.
  await press(page, 'Shift+Space')
  await page.getByText('120 arquivos selecionados').waitFor()
  expect(await seriousFaults(page)).toEqual([])

  await press(page, 'ArrowLeft')
  await expect.poll(() => focused(page)).toBe('sub-01')
  await press(page, 'Control+Enter')
  await page.getByRole('button', { name: 'sub-01', exact: true }).waitFor()
  // The focus stays in the tree although its items are others.
  await expect.poll(() => focused(page)).toBe('scan1.nii')
  expect(await seriousFaults(page)).toEqual([])
  // One Tab leaves the tree altogether, however many rows it has.
  await press(page, 'Tab')
  expect(await page.evaluate(`document.activeElement.closest('.tree')`)).toBeNull()

  await page.getByRole('button', { name: 'Selecionar os arquivos visíveis' }).click()
  await page.getByRole('button', { name: 'Analisar em R' }).click()
  await expect.poll(() => page.evaluate('location.hash')).toBe('#/laboratorio')
  await page.close()
})

test('a double click goes into a folder without closing it first, and opens a file', async () => {
  const page = await openWorkspace()
  await page
    .getByRole('treeitem', { name: /^sub-01/ })
    .locator('.row')
    .dblclick()
  // The dot in the pattern matters: without it scan20.nii and its like would match too, and a
  // double click needs a locator that finds a single element.
  await page.getByRole('treeitem', { name: /^scan2\.nii/ }).dblclick()
  await page.getByRole('tab', { name: 'scan2.nii', selected: true }).waitFor()
  await page.close()
})

test('the menu opens the new-project dialog once, and a project comes and goes', async () => {
  const page = await openWorkspace('#/meus-dados?acao=novo-projeto')
  await page.getByRole('button', { name: 'Escolher', exact: true }).click()
  // Once both layers of quoting are undone, the chosen folder is D:\dados\piloto\. The name is its
  // last part, without the closing backslash.
  await expect
    .poll(() => page.getByRole('textbox', { name: 'Nome', exact: true }).inputValue())
    .toBe('piloto')
  expect(await seriousFaults(page)).toEqual([])
  await press(page, 'Enter')
  await page.getByText('Projeto criado').waitFor()
  // The action has to be gone from the address, where it would otherwise still ask for the dialog.
  expect(await page.evaluate('location.hash')).toBe('#/meus-dados')
  expect(await page.getByRole('dialog').count()).toBe(0)

  // projectCreate puts the new project at the head of the list, so the first of these buttons is
  // its own.
  await page
    .getByRole('button', { name: /^Remover da lista/ })
    .first()
    .click()
  await page.getByRole('dialog').getByRole('button', { name: 'Remover da lista' }).click()
  await page.getByText('Projeto removido da lista').waitFor()
  // The removed row took its button with it, so the focus has to find a new place: the project
  // that is now first.
  await expect.poll(() => page.evaluate('document.activeElement.textContent')).toBe('Projeto 0')
  // A right click on the last one, Projeto 1, must not make it the active project.
  await page.locator('.project').last().click({ button: 'right' })
  expect(await page.locator('.project.active').innerText()).toContain('Projeto 0')
  await page.close()
})

test('a dataset shown in part says so, a huge table is there to its end, and a long group shows more', async () => {
  const page = await openWorkspace()
  await page.getByRole('tab', { name: 'BIDS' }).click()
  await page.getByText('O dataset aparece só em parte').waitFor()
  await page.locator('.table').press('End')
  await page.getByText('pessoa 300').waitFor()
  await page.getByRole('treeitem', { name: /^sub-01/ }).click()
  // Of the 120 scans 40 are shown at first, which leaves 80; one press shows 40 more and leaves
  // 40.
  await page.getByRole('button', { name: 'Mostrar mais 40 de 80' }).click()
  await page.getByRole('button', { name: 'Mostrar mais 40 de 40' }).waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})

test('a download is followed from the queue to the viewer', async () => {
  const page = await openWorkspace()
  await page.getByRole('tab', { name: /Downloads/ }).click()
  const card = page.getByRole('article', { name: 'bold.nii', exact: true })
  // Each change is laid over the same task, with 0 bytes received unless it says otherwise. The id
  // stays "x", so one card goes through all the states. Without a total the size is unknown, and
  // 300 of 200 bytes is held at 100,0 % instead of 150. "done" comes last because the button to
  // the viewer is pressed next.
  const steps: [change: object, text: string][] = [
    [{ state: 'queued' }, 'Na fila'],
    [{ state: 'downloading', receivedBytes: 5 * 2 ** 20 }, '5,00 MB · tamanho desconhecido'],
    [{ state: 'downloading', receivedBytes: 300, totalBytes: 200 }, '300 B de 200 B · 100,0 %'],
    [{ state: 'error', error: 'A conexão caiu.' }, 'A conexão caiu.'],
    [{ state: 'canceled' }, 'Cancelado'],
    [{ state: 'done', receivedBytes: 200 }, 'Concluído'],
  ]
  const task = { id: 'x', datasetId: 'ds1', filename: 'bold.nii', destPath: '/d/bold.nii', totalBytes: null }
  for (const [change, text] of steps) {
    const event = { ...task, receivedBytes: 0, startedAt: '2030-01-01', ...change }
    await page.evaluate(`fake.emit('downloadProgress', ${JSON.stringify(event)})`)
    await card.getByText(text).waitFor()
  }
  expect(await seriousFaults(page)).toEqual([])
  await card.getByRole('button', { name: 'Abrir no visualizador' }).click()
  await page.getByRole('tab', { name: 'bold.nii', selected: true }).waitFor()

  await page.goBack()
  await page.getByRole('tab', { name: /Downloads/ }).click()
  await page.getByRole('button', { name: 'Tirar os terminados da lista' }).press('Enter')
  // Clearing the list by keyboard must not lose the focus: it lands on an element whose whole text
  // is the count, such as "0 downloads".
  expect(await page.evaluate('document.activeElement.textContent')).toMatch(/^\d+ downloads?$/)
  await page.close()
})
