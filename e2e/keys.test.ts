/*
 * Checks that keys pressed in a focused control, menu or dialog don't also move the document
 * behind it through time. It writes a surface with a series of nine instants, opens it beside a
 * second document, and runs a table of cases. Each case starts from the first instant, gives the
 * focus away, presses its keys and compares the instant reached, with nothing left playing.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openApp } from './app'
import { writeBall } from './ball'

test('a document leaves the keys alone that a menu, a dialog or a control has taken', async () => {
  const folder = join(mkdtempSync(join(tmpdir(), 'keys-')), 'superficie-fonte')
  // The vertices are a flat list of coordinates, three to each. writeBall comes first because the
  // series goes into the folder it fills.
  const count = writeBall(folder, 8, 5).vertices.length / 3
  // Nine instants, strongest at the fifth.
  const series = Float32Array.from({ length: 9 * count }, (_, i) => 4 - Math.abs(4 - Math.floor(i / count)))
  // Instants follow one another, with one value for each vertex. All vertices share the values 0,
  // 1, 2, 3, 4, 3, 2, 1, 0, so the peak is at instant 5.
  writeFileSync(join(folder, 'serie-fonte.f32'), Buffer.from(series.buffer))
  const tempos = Array.from({ length: 9 }, (_, k) => k / 100)
  writeFileSync(join(folder, 'serie-fonte.json'), JSON.stringify({ n_pos: count, tempos }))

  const { page, close } = await openApp()
  const open = (path: string) =>
    page.evaluate(`location.hash = '#/visualizador?path=${encodeURIComponent(path)}'`)
  // Closing several at once brings a dialog.
  await open(join(process.cwd(), 'examples/clinica.tsv'))
  await page.getByRole('tab', { name: 'clinica.tsv' }).waitFor()
  await open(join(folder, 'malha.json'))
  const time = page.getByText(/instant \d of 9/)
  await time.waitFor()
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  // The instant is where the keys should lead from 1. On 'Apply AI' the arrow gives 2, p jumps to
  // the peak at 5 and the left arrow gives 4. In the menu and the dialog nothing moves. On 'Next
  // instant' the space presses the button, giving 2, and the arrow gives 3.
  const cases = [
    { at: button('Apply AI'), keys: ['ArrowRight', 'p', 'ArrowLeft'], instant: 4 },
    { at: button('File'), opens: 'menu', keys: ['ArrowRight', 'ArrowRight', 'p'], instant: 1 },
    { at: button('Close all'), opens: 'dialog', keys: ['ArrowRight', 'p'], instant: 1 },
    { at: page.getByRole('combobox', { name: 'Speed' }), keys: ['ArrowRight', 'p'], instant: 1 },
    { at: button('Next instant'), keys: [' ', 'ArrowRight'], instant: 3 },
    { at: page.getByRole('checkbox').first(), keys: [' ', 'ArrowRight'], instant: 2 },
    // Here it leads to the next document.
    { at: page.getByRole('tab', { name: 'malha.json' }), keys: ['p', 'ArrowRight'], instant: 5 },
  ] as const
  for (const { at, keys, instant, ...rest } of cases) {
    // Puts the series back to instant 1, but also takes the focus, so the case's own element is
    // focused afterwards.
    await page.getByRole('slider', { name: 'Instant' }).press('Home')
    if ('opens' in rest) {
      await at.press('Enter')
      await page.getByRole(rest.opens).waitFor()
    } else await at.focus()
    for (const key of keys) await page.keyboard.press(key)
    const isPlaying = (await button('Stop').count()) > 0
    expect([await time.innerText(), isPlaying], String(at)).toEqual([
      expect.stringContaining(`instant ${instant} of`),
      false,
    ])
    // An open menu or dialog would stand in the way of the next case.
    if ('opens' in rest) await page.keyboard.press('Escape')
  }
  await close()
})
