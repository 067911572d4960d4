/*
 * Opens tables, texts, JSON and pictures in the Viewer and checks what is really drawn, not only
 * what is announced. openFile gives the fake back end its answer and then changes the address,
 * which makes the Viewer ask for the file. Tests share one interface, but each has its own page.
 * For pictures, the colours on the canvas are read back and compared with the known source.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { seriousFaults } from './accessibility'
import { type Interface, startInterface } from './interface'
import { png } from './png'

let ui: Interface
beforeAll(async () => {
  ui = await startInterface()
})
afterAll(() => ui?.close())

/** Opens a file of which the made-up back end answers this. */
async function openFile(page: Page, path: string, request: string, data: unknown) {
  // The data becomes part of the script's source, so it must survive JSON. The answer comes first,
  // because the change of address sets off the request, and it replaces what an earlier file got
  // for the same kind of request.
  await page.evaluate(`fake.answer({ ${request}: () => ({ ok: true, data: ${JSON.stringify(data)} }) })`)
  await page.evaluate(`location.hash = '#/visualizador?path=${path}'`)
}

test('a long table is filtered, sorted and read page by page, by the keyboard alone', async () => {
  const page = await ui.open('#/visualizador', { width: 1100, height: 700 })
  // As 7 and 450 have no common factor, the second column holds each number from 0 to 449 once, so
  // sorting has one right answer. Every ninth city is missing, 50 in all.
  const rows = Array.from({ length: 450 }, (_, i) => [
    `sub-${i + 1}`,
    (i * 7) % 450,
    i % 9 ? 'São Paulo' : null,
  ])
  const columns = ['participante', 'valor', 'cidade']
  await openFile(page, '/d/a.tsv', 'fsReadTable', { columns, rows, totalRows: 9000 })
  await page.getByText('Foram lidas as primeiras 450 de 9.000 linhas.').waitFor()
  expect(await seriousFaults(page)).toEqual([])

  // Row 1 is the header, so row 2 is the first row of data on the page.
  const first = () => page.locator('.sheet [aria-rowindex="2"]').innerText()
  await page.getByRole('button', { name: 'Próxima página' }).press('Enter')
  await expect.poll(first).toContain('sub-201')
  // The arrow is part of the button's name, so a second way of finding it is given for when the
  // name no longer fits.
  const sort = page
    .getByRole('button', { name: 'valor ↕' })
    .or(page.getByTitle('Ordenar por valor (numérica)'))
  await sort.press('Enter')
  // The tab tells sub-1 from sub-10 and the like. Its value is 0, the lowest, so the sort must
  // also have led back from the second page to the first.
  await expect.poll(first).toContain('sub-1\t')
  await sort.press('Enter')
  await expect.poll(first).toContain('449')

  // Only rows in view are there, but each can be reached.
  const area = page.locator('.sheet')
  await area.press('End')
  // A page holds 200 rows, and the header makes the last one 201.
  await page.locator('.sheet [aria-rowindex="201"]').waitFor()
  expect(await page.locator('.sheet [aria-rowindex]').count()).toBeLessThan(90)

  const filter = page.getByRole('textbox', { name: 'Filtrar linhas' })
  await filter.fill('SUB-44')
  // Upper or lower case makes no difference: sub-44 and sub-440 to sub-449 are the eleven.
  await page.getByText('11 de 450 linhas').waitFor()
  // The End key had left the sheet scrolled down. Kept there, the few rows that remain could lie
  // out of view.
  expect(await area.evaluate((element) => element.scrollTop)).toBe(0)
  await filter.fill('nada disso')
  await page.getByText('Página 1 de 1 · linhas 0 a 0').waitFor()
  await filter.press('Escape')
  await page.getByText('450 de 450 linhas').waitFor()
  await page.getByRole('button', { name: 'Resumo das colunas' }).press('Enter')
  // 400 cities are filled in, one of them distinct, and 50 are missing.
  await page.getByRole('row', { name: 'cidade 400 1 50' }).waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})

test('of a wide table only the columns in view are there, each in its place', async () => {
  const page = await ui.open('#/visualizador')
  const columns = Array.from({ length: 3000 }, (_, i) => `ligacao_${i}`)
  const rows = [columns.map((_, i) => (i % 7 ? i / 7 : 'texto mais comprido'))]
  await openFile(page, '/d/ligacoes.tsv', 'fsReadTable', { columns, rows, totalRows: 1 })
  const area = page.locator('.sheet')
  const placeOf = async (name: string) => {
    const head = page.getByRole('columnheader', { name: `${name} `, exact: false }).first()
    // Unlike a position on the screen, offsetLeft doesn't change by scrolling alone, so places
    // taken at different scroll positions can be compared.
    return head.evaluate((cell) => (cell as unknown as { offsetLeft: number }).offsetLeft)
  }
  const scrollTo = (left: number) => area.evaluate((element, left) => element.scrollTo({ left }), left)
  await scrollTo(20_000)
  await page.getByRole('columnheader', { name: 'ligacao_150 ' }).waitFor()
  const before = await placeOf('ligacao_150')
  await scrollTo(before + 900)
  await page.getByRole('columnheader', { name: 'ligacao_140 ' }).waitFor({ state: 'detached' })
  // Columns to the left have been taken out by now. If the space they leave were not kept at their
  // width, this column would jump.
  expect(Math.abs((await placeOf('ligacao_150')) - before)).toBeLessThan(2)
  // Far beyond the end; the browser stops at the last column.
  await scrollTo(1e7)
  // The last column holds 2999 / 7 = 428.43, and no other value begins like this.
  await page.getByRole('cell', { name: '428,4' }).waitFor()
  expect(await page.locator('.sheet [aria-colindex]').count()).toBeLessThan(60)
  expect(await page.locator('.sheet [aria-colindex="3001"]').isVisible()).toBe(true)
  await page.close()
})

test('a text from outside asks nothing of the network, and its links open outside', async () => {
  const page = await ui.open('#/visualizador')
  const asked: string[] = []
  // Listening starts before the file is opened, or early requests would be missed.
  page.on('request', (request) => asked.push(request.url()))
  // Each of these would fetch something in its own way: an image, a srcset, a frame, a style and a
  // picture inside an SVG.
  const source = `# Dados\n\n![a](https://fora.exemplo/a.png) <img srcset="https://fora.exemplo/b.png 2x">
<iframe src="https://fora.exemplo"></iframe><p style="background:url(https://fora.exemplo/c.png)">x</p>
<svg><image href="https://fora.exemplo/d.png"/></svg>

[fora](https://fora.exemplo/e) [perto](f.md)`
  await openFile(page, '/d/LEIA.md', 'fsReadText', source)
  await page.getByRole('link', { name: 'perto' }).click()
  await page.getByRole('link', { name: 'fora' }).click()
  const opened = () => page.evaluate(`fake.requests.filter(([key]) => key === 'appOpenExternal')`)
  // A single entry, although both links were clicked: the relative one must not be handed to the
  // system.
  await expect.poll(opened).toEqual([['appOpenExternal', 'https://fora.exemplo/e']])
  expect(asked.filter((address) => address.includes('fora.exemplo'))).toEqual([])
  expect(page.url()).toContain('#/visualizador')
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})

test('a search reaches lines that were not drawn, and a JSON becomes a tree', async () => {
  const page = await ui.open('#/visualizador')
  const value = Array.from({ length: 3000 }, (_, i) => (i === 2498 ? { alvo: 'aqui' } : i))
  await openFile(page, '/d/a.json', 'fsReadText', JSON.stringify(value))
  await page.getByText('Primeiras 2.000 de 3.004 linhas').waitFor()
  await page.keyboard.press('Control+f')
  await page.keyboard.type('ALVO')
  await page.getByText('1 de 1', { exact: true }).waitFor()
  await page.locator('mark.current').waitFor()
  // The match must be scrolled to, not merely marked far down the text.
  expect(
    await page.locator('mark.current').evaluate((mark) => mark.getBoundingClientRect().top),
  ).toBeLessThan(850)
  expect(await seriousFaults(page)).toEqual([])

  await page.getByRole('tab', { name: 'Árvore' }).click()
  const root = page.locator('.json-tree button').first()
  await root.press('ArrowLeft')
  expect(await root.getAttribute('aria-expanded')).toBe('false')
  // Opened again, since End has to reach the last entry inside it.
  await root.press('ArrowRight')
  await page.locator('.json-tree').press('End')
  // The tree shows 200 of the 3,000 items and counts the rest.
  await page.getByText('… e mais 2800').waitFor()
  expect(await seriousFaults(page)).toEqual([])
  await page.close()
})

test('turned, mirrored and enlarged, a picture still says what its file does', async () => {
  const page = await ui.open('#/visualizador')
  const [width, height] = [23, 14]
  // Up to x = 22 and y = 13 the first two channels stay below 256, so they alone identify a pixel:
  // (5, 3) gives 55, 51, 15. Any swapped or mirrored axis shows up as a wrong colour.
  const pixelAt = (x: number, y: number) => [(x * 11) % 256, (y * 17) % 256, (x * y) % 256]
  const dataUrl = `data:image/png;base64,${png(width, height, pixelAt).toString('base64')}`
  await openFile(page, '/d/a.png', 'imgRaster', {
    filePath: '/d/a.png',
    width,
    height,
    dataUrl,
    format: 'png',
  })
  const stage = page.getByRole('group', { name: 'a.png, 23 por 14 pixels' })
  await stage.focus()
  expect(await seriousFaults(page)).toEqual([])

  const box = (await stage.boundingBox())!
  // Away from the centre, where a turn or a mirroring brings a different pixel under the pointer.
  const [dx, dy] = [box.width / 2 + 37, box.height / 2 - 61]
  // The canvas may have more pixels than its layout size, hence the ratio. The fourth value,
  // opacity, is dropped.
  const shown = `(() => {
    const canvas = document.querySelector('.stage canvas')
    const ratio = canvas.width / canvas.clientWidth
    return [...canvas.getContext('2d').getImageData(${dx} * ratio, ${dy} * ratio, 1, 1).data].slice(0, 3)
  })()`
  const places = new Set<string>()
  for (const key of ['0', 'r', 'h', 'R', 'v', '-', 'ArrowLeft', 'r', 'r', 'ArrowUp', '-']) {
    await stage.press(key)
    // The pointer must move for the probe to read again.
    await page.mouse.move(box.x + dx + 1, box.y + dy)
    await page.mouse.move(box.x + dx, box.y + dy)
    const agrees = async () => {
      // The readout gives the position and the colour, followed by the zoom, where the match
      // stops. Without a match the coordinates become NaN, nothing agrees, and the poll tries
      // again.
      const [, x, y, value] =
        /\((\d+), (\d+)\) = (.*?)(?=Ajustada|\d+%)/.exec(await stage.innerText().then(oneLine)) ?? []
      places.add(`${x} ${y}`)
      const expected = pixelAt(Number(x), Number(y))
      // Both must fit the source: the colour in the readout and the one on the canvas.
      return value?.trim() === expected.join(', ') && String(await page.evaluate(shown)) === String(expected)
    }
    await expect.poll(agrees, { message: key }).toBe(true)
  }
  // Had the keys moved nothing, the checks above would still agree, over one and the same pixel.
  expect(places.size).toBeGreaterThan(5)

  await stage.press('0')
  await page.getByRole('button', { name: 'Régua' }).click()
  await page.mouse.move(box.x + box.width / 2 - 100, box.y + box.height / 2)
  await page.mouse.down()
  await page.mouse.move(box.x + box.width / 2 + 100, box.y + box.height / 2)
  await page.mouse.up()
  // The ruler counts in pixels of the picture, so 200 on the screen at a zoom of 400 % would be
  // 50.
  const zoom = Number.parseFloat(await page.locator('.tools .zoom').innerText()) / 100
  const length = async () =>
    Number.parseFloat((await page.locator('.rulers b').innerText()).replace(',', '.'))
  expect(await length()).toBeCloseTo(200 / zoom, 1)

  // Measurements outlive a look at another file.
  await page.evaluate(`location.hash = '#/visualizador?path=/d/b.zip'`)
  // Waiting for the picture to go makes sure that the length below is read after a real return.
  await stage.waitFor({ state: 'hidden' })
  await page.getByRole('tab', { name: 'a.png' }).click()
  expect(await length()).toBeCloseTo(200 / zoom, 1)
  await page.close()
})

test('a figure without a size and a ground of its own is seen, on white', async () => {
  const page = await ui.open('#/visualizador')
  const open = async (path: string, size: object, drawing: string) => {
    // The drawing begins inside the opening tag, which it has to close itself; that leaves room
    // for a viewBox.
    const dataUrl = `data:image/svg+xml;base64,${btoa(`<svg xmlns="http://www.w3.org/2000/svg" ${drawing}</svg>`)}`
    await openFile(page, path, 'imgRaster', { filePath: path, ...size, dataUrl, format: 'svg' })
  }
  // Nothing says how far this one reaches.
  await open('/d/b.svg', { width: 0, height: 0 }, '><path d="M0 0h400v400H0z"/><path d="M780 0h20v20h-20z"/>')
  // The paths reach to 800 by 400, and 32 are added each way.
  await page.getByRole('group', { name: 'b.svg, 832 por 432 pixels' }).waitFor()
  // The probe below takes the first stage in the document, so the earlier figure is closed before
  // the next is opened.
  await page.keyboard.press('Control+w')
  await open('/d/a.svg', { width: 40, height: 20 }, 'viewBox="0 0 40 20"><path d="M0 0h20v20H0z"/>')
  await page.getByRole('group', { name: 'a.svg, 40 por 20 pixels' }).waitFor()
  const halves = `[0.25, 0.75].map((part) => {
    const canvas = document.querySelector('.stage canvas')
    const { width, height } = canvas
    return [...canvas.getContext('2d').getImageData(width * part, height / 2, 1, 1).data].join(' ')
  })`
  // The left half is painted black. Nothing is painted on the right, which must come out as opaque
  // white and not as transparent.
  await expect.poll(() => page.evaluate(halves)).toEqual(['0 0 0 255', '255 255 255 255'])
  await page.close()
})

/**
 * Defined below its first use, which works because the tests run only after the whole module has
 * been evaluated.
 */
const oneLine = (text: string) => text.replaceAll('\n', ' ')

test('what cannot be drawn takes nothing else along, and can be tried again or closed', async () => {
  const page = await ui.open('#/visualizador')
  // Six thousand quotations, one inside the other, are too deep to lay out, so the text must
  // appear with its signs as written.
  await openFile(page, '/d/README.md', 'fsReadText', `${'> '.repeat(6000)}fim`)
  await page.getByText('> > fim').waitFor()
  const table = { columns: ['valor'], rows: [[7]], totalRows: 1 }
  // A column without a name makes drawing fail although the request itself succeeds.
  await openFile(page, '/d/a.tsv', 'fsReadTable', { ...table, columns: [null] })
  await page.getByText('Isto não pôde ser mostrado').waitFor()
  // The address stays the same, so only the retry button can bring in the corrected table.
  await page.evaluate(`fake.answer({ fsReadTable: () => ({ ok: true, data: ${JSON.stringify(table)} }) })`)
  await page.getByRole('button', { name: 'Tentar novamente' }).click()
  await page.getByRole('cell', { name: '7' }).waitFor()
  await openFile(page, '/d/b.tsv', 'fsReadTable', { ...table, columns: [null] })
  await page.getByText('Isto não pôde ser mostrado').waitFor()
  await page.getByRole('button', { name: 'Fechar', exact: true }).click()
  // Closing must take away the failed file alone; the first one is still there to return to.
  await page.getByRole('tab', { name: 'b.tsv' }).waitFor({ state: 'detached' })
  await page.getByRole('tab', { name: 'README.md' }).click()
  await page.getByText('> > fim').waitFor()
  await page.close()
})
