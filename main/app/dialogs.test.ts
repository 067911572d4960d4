/*
 * Drives the dialog functions against a fake host, which records the options of each dialog and
 * answers as the test tells it. The tests cover the answers themselves, then how titles, proposed
 * names and filters are cleaned before the host sees them.
 */
import { beforeEach, expect, test } from 'vitest'
import { createFakeHost, type FakeHost } from '../../host/fake'
import { ENDINGS, type FileFilter } from '../../shared/files'
import { chooseFile, chooseFolder, createMainWindow, pickFiles, saveFile, useHost } from '.'

let host: FakeHost
// A new host for each test keeps recorded dialogs and prepared answers from carrying over.
beforeEach(() => {
  host = createFakeHost()
  useHost(host)
})

const lastOptions = () => host.asked.at(-1)!.options

test('the dialogs answer what was chosen, and nothing when cancelled or broken', async () => {
  const all = () => Promise.all([chooseFolder(), chooseFile(), pickFiles(), saveFile('a.txt')])
  const main = createMainWindow()
  expect(await all()).toEqual([null, null, [], null])
  expect(host.asked.every(({ parent }) => parent === main)).toBe(true)
  host.answer.open = () => ['/data/a', '/data/b']
  host.answer.save = () => '/data/c'
  expect(await all()).toEqual(['/data/a', '/data/a', ['/data/a', '/data/b'], '/data/c'])
  // A dialog that throws must look to the caller like a cancelled one.
  host.answer.open = host.answer.save = () => {
    throw new Error('no display')
  }
  expect(await all()).toEqual([null, null, [], null])
})

test('titles and names are made safe to show', async () => {
  const titles: [unknown, string][] = [
    [' Pasta \n\t do\u0007projeto ', 'Pasta do projeto'],
    ['x'.repeat(400), 'x'.repeat(300)],
    [' \n', 'Selecionar pasta'],
    [null, 'Selecionar pasta'],
  ]
  for (const [title, shown] of titles) {
    await chooseFolder(title as string)
    expect(lastOptions().title).toBe(shown)
  }
  // Relative names keep their last part only, absolute ones their folder. "a/.." would leave "..",
  // which names no file, so the default is proposed.
  const names: [unknown, string][] = [
    ['máscara\u0007.nii.gz', 'máscara.nii.gz'],
    ['../../etc/passwd', 'passwd'],
    ['a\\b\\c.csv', 'c.csv'],
    ['/data//x/../c.csv', '/data/c.csv'],
    [' ', 'resultado'],
    ['a/..', 'resultado'],
    [undefined, 'resultado'],
  ]
  for (const [name, proposed] of names) {
    await saveFile(name as string)
    expect(lastOptions()).toMatchObject({ defaultPath: proposed, confirmOverwrite: true })
  }
})

test('unusable filters give way to those of the dialog', async () => {
  const given = [
    { name: ' Volumes ', extensions: ['.NII', '..gz', 'n i i', 'gz', '*', 3] },
    { name: 'None', extensions: ['a/b'] },
    { name: ' ', extensions: ['nii'] },
    null,
  ] as FileFilter[]
  // "..gz" and "gz" become one ending, "n i i" fails for its blanks and 3 is no text. The other
  // entries lack a usable ending, a name or any content.
  await pickFiles(given)
  expect(lastOptions()).toMatchObject({ filters: [{ name: 'Volumes', extensions: ['NII', 'gz', '*'] }] })
  await pickFiles(given.slice(1))
  const { filters } = lastOptions() as { filters: FileFilter[] }
  const groups = Object.values(ENDINGS.dialog)
  // The joined endings come first, then every file, then each group. chooseFile below falls back
  // to every file alone.
  expect(filters.map(({ extensions }) => extensions)).toEqual([groups.flat(), ['*'], ...groups])
  await chooseFile(given.slice(1))
  expect(lastOptions()).toMatchObject({ filters: [{ name: 'Todos os arquivos', extensions: ['*'] }] })
})
