/*
 * Tests how the volume viewer answers presses, keys and typed limits, on made-up volumes whose
 * right values can be worked out. ANSWERS has to run in the page before a file is opened, so that
 * the fake back end hands out these voxels. openVolume then gives the means to read the facts
 * listed for a volume and to reach its planes, and the tests compare what was done on the picture
 * with those numbers. The last test brings its own volume and a clock it can move.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'
import { answerVolumes } from './volumes'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/** Every volume has 20 × 30 × 40 voxels, each with its x as its value. */
const ANSWERS = answerVolumes({
  dims: [20, 30, 40],
  value: 'i % 20',
  affine: [
    [2, 0, 0, -20],
    [0, 2, 0, -30],
    [0, 0, 2, -40],
    [0, 0, 0, 1],
  ],
  // Its limits differ only in digits that no field shows.
  range: `path.includes('fine') && { min: 100000, max: 100001, p2: 100000.4, p98: 100001 }`,
})

/**
 * A volume counts as open when its first plane is there. "fact" reads its cell once it exists but
 * doesn't wait for a certain value, so callers poll what may come late.
 */
async function openVolume(page: Page, path: string) {
  await page.evaluate(`location.hash = '#/visualizador?path=' + encodeURIComponent('${path}')`)
  const volume = page.getByRole('tabpanel', { name: path.split('/').at(-1) })
  await volume.getByRole('application').first().waitFor()
  const fact = (name: string) => volume.getByRole('row', { name }).getByRole('cell').innerText()
  return { volume, fact, plane: (name: string) => volume.getByRole('application', { name: `Plano ${name}` }) }
}

test('a press moves the cross-hair and gives the keys to its plane, and to its viewer only', async () => {
  const page = await ui.open('#/visualizador')
  await page.evaluate(ANSWERS)
  const first = await openVolume(page, '/d/a.nii')
  const second = await openVolume(page, '/d/b.nii')
  // The keys change the slice before anything was pressed.
  await page.keyboard.press('ArrowDown')
  // The cross-hair starts in the middle, at 10, 15, 20 of 20 × 30 × 40, and the keys first belong
  // to the axial plane, whose slices run along z.
  expect(await second.fact('Posição (voxel)')).toBe('10, 15, 19')
  await page.keyboard.press('ArrowUp')
  expect(await second.fact('Posição (voxel)')).toBe('10, 15, 20')

  const { width, height } = (await second.plane('Coronal').boundingBox())!
  await second.plane('Coronal').click({ position: { x: width / 2 + 30, y: height / 2 - 30 } })
  // x and z are read back, as the voxels that 30 pixels cover depend on the size of the pane. y is
  // the coronal slice and stays. Each voxel holds its x, so the value must agree with the place.
  const [x, y, z] = (await second.fact('Posição (voxel)')).split(', ').map(Number)
  expect([x! > 10, y, z! > 20]).toEqual([true, 15, true])
  expect(await second.fact('Valor')).toBe(String(x))
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('PageUp')
  // The press gave the keys to the coronal plane, so they now move y: 15 + 1 + 10 = 26.
  expect(await second.fact('Posição (voxel)')).toBe(`${x}, 26, ${z}`)

  // The letters at the edges, clockwise from the top.
  const edges = (plane: string, { plane: of }: typeof first) => of(plane).locator('.edge').allInnerTexts()
  await page.keyboard.press('r')
  expect(await edges('Coronal', second)).toEqual(['L', 'S', 'R', 'I'])
  await page.keyboard.press('Control+Tab')
  await first.plane('Axial').waitFor()
  expect(await edges('Coronal', first)).toEqual(['S', 'R', 'I', 'L'])

  await first.plane('Sagital').dblclick()
  await first.plane('Axial').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await first.plane('Axial').waitFor()
  expect(await seriousFaults(page)).toEqual([])
})

test('a limit changes when a number was typed, not by passing through its field', async () => {
  const page = await ui.open('#/visualizador')
  await page.evaluate(ANSWERS)
  const { volume, plane } = await openVolume(page, '/d/fine.nii')
  const field = volume.getByRole('textbox', { name: 'Limite inferior da janela' })
  const slider = volume.getByRole('slider', { name: 'Mover o limite inferior' })
  // Each row starts from the limit that the one before it left, and null means that nothing was
  // typed. A comma counts as the decimal sign, Escape drops the "5", and "1,234,5" is no number,
  // so 100000.3 stands until 100000.2 is typed.
  const steps: [typed: string | null, key: string, low: string][] = [
    [null, 'Tab', '100000.4'],
    [null, 'Enter', '100000.4'],
    ['100000,3', 'Enter', '100000.3'],
    ['5', 'Escape', '100000.3'],
    ['1,234,5', 'Tab', '100000.3'],
    ['100000.2', 'Tab', '100000.2'],
  ]
  for (const [typed, key, low] of steps) {
    await field.focus()
    if (typed !== null) await field.fill(typed)
    await field.press(key)
    await expect.poll(() => slider.inputValue(), { message: `${typed} ${key}` }).toBe(low)
    // The field rounds: 100000.4, 100000.3 and 100000.2 all read "100000". Were that text taken
    // back on leaving, the limit would slip to 100000, which the slider would show.
    expect(await field.inputValue()).toBe('100000')
  }
  // Letters typed there are no commands.
  await field.focus()
  await page.keyboard.type('r')
  expect(await plane('Axial').locator('.edge').first().innerText()).toBe('A')
})

test('an overlay whose left is right is told, and what is on display becomes a figure', async () => {
  const page = await ui.open('#/visualizador')
  await page.evaluate(ANSWERS)
  // In a.nii x runs from -20 mm at voxel 0 to 18 mm at voxel 19; in map.nii it runs from 28 mm
  // down to -10 mm, so the same index lies on the other side.
  await page.evaluate(`lumacrest.img.nifti('/d/a.nii').then(({ data }) => fake.answer({
    imgNifti(path) {
      const { orientation, affine, ...header } = data.header
      const place = path === '/d/map.nii'
        ? { orientation: ['L', 'A', 'S'], affine: [[-2, 0, 0, 28], ...affine.slice(1)] }
        : { orientation, affine }
      return { ok: true, data: { ...data, filePath: path, header: { ...header, ...place } } }
    },
    fsSaveDialog: (name) => '/d/' + name,
    fsWriteFile(path, bytes) {
      createImageBitmap(new Blob([bytes])).then(({ width, height }) => { globalThis.figure = [width, height] })
      return { ok: true, data: { path, bytes: bytes.length } }
    },
  }))`)
  const { volume, fact, plane } = await openVolume(page, '/d/a.nii')
  await page.evaluate(`location.hash += '&overlay=/d/map.nii'`)
  await volume.getByText('Esquerda e direita estão trocadas na sobreposição').waitFor()

  // Written anew while nobody looked, it is read again.
  await page.evaluate(`Promise.all([lumacrest.fs.stat('/d/a.nii'), lumacrest.img.nifti('/d/map.nii')])
    .then(([{ data: file }, { data: map }]) => fake.answer({
      fsStat: (path) => ({ ok: true, data: { ...file, path, ...(path === '/d/map.nii' && { size: 1 }) } }),
      imgNifti: () => ({ ok: true, data: { ...map, data: map.data.map(() => 77) } }),
    }))`)
  // The map's new size in the answer of fsStat marks it as changed; leaving and coming back is
  // what has it compared.
  await page.evaluate(`location.hash = '#/biblioteca'`)
  await page.evaluate(`location.hash = '#/visualizador'`)
  await expect.poll(() => fact('Sobreposição')).toBe('77')

  // Two quick presses draw twice: they neither move the cross-hair nor leave one plane alone.
  await volume.getByRole('button', { name: 'Desenhar um círculo' }).click()
  // "corte 16" is y = 15 counted from one. The axial plane is measured further down, which would
  // fail if the double press had left the coronal one alone.
  await plane('Coronal').dblclick()
  const measured = volume.getByText('Coronal · círculo de 10,0 mm · corte 16')
  // Far down the side panel, it comes into view.
  await expect.poll(() => measured.evaluate((text) => text.getBoundingClientRect().bottom < 900)).toBe(true)
  expect(await seriousFaults(page)).toEqual([])

  const pane = await plane('Axial').evaluate(({ clientWidth, clientHeight }) => [clientWidth, clientHeight])
  await volume.getByRole('button', { name: 'Figura', exact: true }).click()
  await page.getByText('Figura salva em a_vista.png').waitFor()
  // Magnified twice, with margins, labels, the overlay's scale and a caption.
  const size = [2 * (3 * pane[0]! + 4 * 12), 2 * (pane[1]! + 2 * 12 + 18 + 46 + 22)]
  // Panes of 300 by 300 would make 2 × (900 + 48) = 1896 by 2 × (300 + 110) = 820. It is polled
  // because fsWriteFile answers before the picture is decoded.
  await expect.poll(() => page.evaluate('globalThis.figure')).toEqual(size)
})

test('volumes that nobody sees for long are read again, and stand as they were left', async () => {
  const page = await ui.open('#/visualizador')
  // Installed before a volume is opened, so that timers set from then on obey the test's clock.
  await page.clock.install()
  await page.evaluate(answerVolumes({ dims: [20, 30, 40], value: 'globalThis.readings ?? 0' }))
  const names = ['behind', 'measured', 'front'] as const
  for (const name of names) {
    const { plane } = await openVolume(page, `/d/${name}.nii`)
    await plane('Axial').press('ArrowUp')
    if (name !== 'measured') continue
    await page.getByRole('tabpanel', { name }).getByRole('button', { name: 'retângulo' }).click()
    const { x, y } = (await plane('Axial').boundingBox())!
    await page.mouse.move(x + 150, y + 150)
    await page.mouse.down()
    await page.mouse.move(x + 190, y + 190)
    await page.mouse.up()
  }
  await page.evaluate(`location.hash = '#/biblioteca'`)
  await page.locator('.viewer-route').waitFor({ state: 'hidden' })
  await page.clock.fastForward('05:00')
  // Set after the wait and before the return: a new reading gives 1 where the first gave 0.
  await page.evaluate('globalThis.readings = 1')
  await page.goBack()

  const found = []
  for (const name of names) {
    await page.getByRole('tab', { name }).click()
    const { fact } = await openVolume(page, `/d/${name}.nii`)
    found.push([name, await fact('Posição (voxel)'), await fact('Valor')])
  }
  // "behind" was read anew and yet kept its slice, 20 + 1 = 21. "measured" carries a rectangle and
  // "front" was the last on display; both still show their first reading.
  expect(found).toEqual([
    ['behind', '10, 15, 21', '1'],
    ['measured', '10, 15, 21', '0'],
    ['front', '10, 15, 21', '0'],
  ])
  await page.close()
})
