/*
 * Tests the 3D view by looking at the picture it draws. `ballStoredAs` writes a volume with an
 * off-centre bright spot for any order and direction of the file's axes, `openSolid` serves it
 * under a new address and switches to 3D, and `brightestIn` reads from the canvas in which corner
 * the spot appears. The same spot then serves to show that the picture is right again after a lost
 * context or a full graphics card. Pages are opened per test, while the interface and the counter
 * of addresses are shared.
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

/**
 * Edge of the cubic volume in voxels. Indices run from 0 to 23, which puts the middle at 11.5.
 */
const SIDE = 24
let opened = 0

/** A ball with a bright one in its right, anterior and upper part, in a file whose axes run to these sides. */
function ballStoredAs(orientation: [string, string, string]) {
  // Gives the source text of an expression that turns the running index `i` into the voxel's
  // distance towards `side`, whichever axis of the file holds it.
  const towards = (side: string, opposite: string) => {
    const axis = orientation.findIndex((letter) => letter === side || letter === opposite)
    // The first axis changes fastest. For i = 601, which is 1 + 24 + 576, each of the three axes
    // gives 1.
    const index = `Math.floor(i / ${SIDE ** axis}) % ${SIDE}`
    // An axis that runs the other way is counted from its far end: where the first letter is L,
    // index 6 lies at 23 - 6 = 17 towards R.
    return orientation[axis] === opposite ? `(${SIDE - 1} - ${index})` : `(${index})`
  }
  // The centre is given in directions of the body and not of the file, so one description fits
  // every orientation. In the value below, the small ball is tested first and so wins where the
  // two overlap.
  const within = (r: number, a: number, s: number, radius: number) =>
    `Math.hypot(${towards('R', 'L')} - ${r}, ${towards('A', 'P')} - ${a}, ${towards('S', 'I')} - ${s}) < ${radius}`
  return answerVolumes({
    dims: [SIDE, SIDE, SIDE],
    orientation,
    value: `${within(17, 16, 18, 4)} ? 100 : ${within(11.5, 11.5, 11.5, 10)} ? 40 : 0`,
  })
}

async function openSolid(page: Page, volume: string) {
  await page.evaluate(volume)
  // Closed ones are opened again only by another address.
  await page.evaluate(`location.hash = '#/visualizador?path=/d/${++opened}.nii'`)
  await page.getByRole('button', { name: '3D', exact: true }).click()
}

/** Where the brightest part lies in the picture of one view: "right top". Waits until the whole picture stands. */
async function brightestIn(page: Page, view: string): Promise<string> {
  await page.getByRole('button', { name: view, exact: true }).click()
  // The title changes with the view. Without this wait, the picture of the previous view could be
  // read.
  await page.locator('.solid .name', { hasText: TITLES[view] }).waitFor()
  let last = ''
  // Ends when two readings in a row agree and are not empty, as in '', 'right top', 'right top'.
  // There is no other way out: a picture that never settles runs into the test's time limit.
  for (;;) {
    // The script waits a frame and 100 ms, shrinks the canvas to 90 by 60 and averages the
    // positions of pixels with a red of at least 200. A mean of (60, 20) is right of 45 and above
    // 30, hence 'right top'. A canvas whose width differs from its displayed width still counts as
    // coarse.
    const now = await page.evaluate<string>(BRIGHTEST)
    if (now !== '' && now === last) return now
    last = now
  }
}

const TITLES: Record<string, string> = { Sup: 'Superior', Post: 'Posterior', Dir: 'Direita', Esq: 'Esquerda' }
/** An empty text while the picture is coarse. */
const BRIGHTEST = `new Promise((done) => requestAnimationFrame(() => setTimeout(() => {
  const canvas = document.querySelector('.solid canvas')
  if (!canvas || canvas.width !== Math.round(canvas.clientWidth)) return done('')
  const small = Object.assign(document.createElement('canvas'), { width: 90, height: 60 }).getContext('2d')
  small.drawImage(canvas, 0, 0, 90, 60)
  const { data } = small.getImageData(0, 0, 90, 60)
  let [x, y, count] = [0, 0, 0]
  for (let i = 0; i < data.length; i += 4) {
    if (data[i] < 200) continue
    x += (i / 4) % 90
    y += Math.floor(i / 4 / 90)
    count++
  }
  done(count === 0 ? 'nowhere' : (x / count > 45 ? 'right' : 'left') + (y / count < 30 ? ' top' : ' bottom'))
}, 100)))`

test('a body looks the same however its file stores it, and its letters tell the sides', async () => {
  const page = await ui.open('#/visualizador', { width: 900, height: 600 })
  for (const orientation of [
    ['R', 'A', 'S'],
    ['L', 'P', 'S'],
    ['L', 'I', 'A'],
  ] as [string, string, string][]) {
    await openSolid(page, ballStoredAs(orientation))
    // A maximum intensity projection shows the bright spot through the larger ball. The view from
    // behind needs this, as the spot lies on the far, anterior side.
    await page.getByRole('button', { name: 'MIP', exact: true }).click()
    const seen: Record<string, string> = {}
    for (const view of ['Sup', 'Post', 'Dir']) seen[view] = await brightestIn(page, view)
    expect(seen, orientation.join('')).toEqual({ Sup: 'right top', Post: 'right top', Dir: 'right top' })
    // These belong to the last view, from the right, where anterior is on the right of the picture
    // and superior at the top.
    expect(await page.locator('.solid .edge').allInnerTexts()).toEqual(['A', 'P', 'S', 'I'])
    // Closes this volume, so that the next orientation starts without it.
    await page.keyboard.press('Control+w')
  }
  // Unknown letters match no axis, so the shape means nothing here. Only the edges are looked at,
  // which must show '?' and not an invented side.
  await openSolid(page, ballStoredAs(['?', '?', '?'] as never))
  expect(await page.locator('.solid .edge').allInnerTexts()).toEqual(['?', '?', '?', '?'])
})

test('the letters stay true while the volume turns by itself', async () => {
  const page = await ui.open('#/visualizador', { width: 900, height: 600 })
  await openSolid(page, ballStoredAs(['R', 'A', 'S']))
  const right = page.locator('.solid .edge.right')
  await right.getByText('P', { exact: true }).waitFor()
  await page.getByRole('button', { name: 'Girar sozinho' }).click()
  // A quarter turn brings either R or L to this edge, depending on the direction, so both are
  // accepted.
  await right.getByText(/[RL]/).waitFor()
  await page.getByRole('button', { name: 'Parar de girar' }).click()
})

test('a lost context comes back by itself twice, then waits for the person', async () => {
  const page = await ui.open('#/visualizador', { width: 900, height: 600 })
  await openSolid(page, ballStoredAs(['R', 'A', 'S']))
  const lose = `document.querySelector('.solid canvas').getContext('webgl2').getExtension('WEBGL_lose_context').loseContext()`
  const canvas = page.locator('.solid canvas')
  for (let times = 0; times < 3; times++) {
    // The handle stays tied to this very canvas, while the locator would go on to its replacement.
    // Waiting for the old one to vanish keeps the next loss from hitting a canvas already lost.
    const handle = await canvas.elementHandle()
    await page.evaluate(lose)
    await handle!.waitForElementState('hidden')
  }
  // The button is needed only after the third loss; the two before it were followed by a new
  // canvas without any press.
  await page.getByRole('button', { name: 'Tentar novamente' }).click()
  await page.getByRole('button', { name: 'MIP', exact: true }).click()
  expect(await brightestIn(page, 'Sup')).toBe('right top')
  expect(await seriousFaults(page)).toEqual([])
})

test('a curve made by hand outlasts a glance at the planes, and a preset brings its own back', async () => {
  const page = await ui.open('#/visualizador', { width: 1100, height: 700 })
  await openSolid(page, ballStoredAs(['R', 'A', 'S']))
  expect(await page.getByRole('tab', { name: '3D' }).getAttribute('tabindex')).toBe('0')
  const points = page.locator('.curve > circle')
  // Counted and not written down, so the steps below hold for whatever number of points the
  // initial curve has.
  const preset = await points.count()
  const curve = page.getByRole('group', { name: 'Curva de opacidade e cor' })
  await curve.click({ position: { x: 60, y: 40 } })
  expect(await points.count()).toBe(preset + 1)
  await page.getByRole('button', { name: 'Axial' }).click()
  await page.getByRole('button', { name: '3D', exact: true }).click()
  expect(await points.count()).toBe(preset + 1)

  await page.locator('.curve > .selected').dblclick()
  expect(await points.count()).toBe(preset)
  await page.getByRole('combobox', { name: 'Predefinição da função' }).selectOption('Tons de cinza')
  expect(await points.count()).toBe(4)
  // Moving this limit after choosing a preset must not count as editing the curve by hand, so the
  // note about it has to go.
  await page.getByRole('slider', { name: 'Superior' }).fill('50')
  await page.getByText('Curva editada à mão').waitFor({ state: 'detached' })
})

test('a card that is full, or none at all, is told in place of a black picture', async () => {
  const page = await ui.open('#/visualizador', { width: 900, height: 600 })
  // Replaces `getError` on the prototype, which reaches contexts that do not exist yet. It must
  // run before the volume is opened; `makeRoom` puts the real method back.
  await page.evaluate(`{
    const { prototype } = WebGL2RenderingContext
    const real = prototype.getError
    prototype.getError = () => 1285
    globalThis.makeRoom = () => { prototype.getError = real }
  }`)
  await openSolid(page, ballStoredAs(['R', 'A', 'S']))
  await page.getByText('não cabe na memória da placa gráfica').waitFor()
  await page.evaluate('makeRoom()')
  await page.getByRole('button', { name: 'Tentar novamente' }).click()
  await page.getByRole('button', { name: 'MIP', exact: true }).click()
  expect(await brightestIn(page, 'Sup')).toBe('right top')

  // Only 'webgl2' is refused. Other kinds go to the real method, with `this` kept as the canvas
  // that was asked.
  const drawNoMore = `{
    const { prototype } = HTMLCanvasElement
    const real = prototype.getContext
    prototype.getContext = function (kind, options) {
      return kind === 'webgl2' ? null : real.call(this, kind, options)
    }
  }`
  await page.evaluate(drawNoMore)
  // Leaving for a plane and coming back makes the view ask for a context anew, which is now
  // refused.
  await page.getByRole('button', { name: 'Axial' }).click()
  await page.getByRole('button', { name: '3D', exact: true }).click()
  await page.getByText('Ele volta quando você fechar o Lumacrest').waitFor()

  // This page has never had a working 3D view, unlike the one before, and so it must give the
  // other explanation.
  const without = await ui.open('#/visualizador', { width: 900, height: 600 })
  await without.evaluate(drawNoMore)
  await openSolid(without, ballStoredAs(['R', 'A', 'S']))
  await without.getByText('Este computador não mostra volumes em 3D').waitFor()
})
