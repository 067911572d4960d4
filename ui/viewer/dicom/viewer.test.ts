/*
 * Drives the viewer, its moves and its frame cache against a bridge whose answers each test
 * releases by hand. A request is noted in one list and waits in a map until the test decodes it,
 * so the test decides what is still loading and in which order frames arrive. Fake timers stand
 * for the passing of time in films and delays, and they have to be on before a viewer is opened.
 * List and map are new for each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBridge } from '../../../bridge/lumacrest'
import type { Language } from '../../../shared/i18n'
import type { DicomFrame, DicomSeries } from '../../../shared/imaging'
import { connectBridge } from '../../shell'
import { definirIdiomaDaTela } from '../../shell/language'
import { createFrames } from './frames'
import { aoTeclar } from './keys'
import { screenDate } from './metadata'
import {
  aplicarInstancia,
  followA,
  irParaMedida,
  isThere,
  selectSeries,
  stepInstance,
  toggleCine,
} from './moves'
import { type PaneId, quadroPedido, windowOf } from './state'
import { createDicom, type Dicom } from './viewer'

/** Frames that are being decoded, by their names. */
let decoding: Map<string, (frame: object) => void>
/**
 * Names of all requests in their order, answered or not; the map above holds just those still
 * waiting.
 */
let asked: string[]
let stop = () => {}

const MEGABYTE = 1024 ** 2

beforeEach(() => {
  decoding = new Map()
  asked = []
  vi.useFakeTimers()
  connectBridge(
    createBridge({
      async invoke(_channel, [path, index]) {
        // The first frame goes by its path alone, as "b0", and a later one as "b0#1".
        const name = index ? `${path}#${index}` : String(path)
        asked.push(name)
        return new Promise((resolve) => decoding.set(name, resolve))
      },
      on: () => () => {},
    }),
  )
})
afterEach(() => {
  // A test that opens no viewer calls the stop of an earlier one again, so that has to bear a
  // second call.
  stop()
  vi.useRealTimers()
})

/**
 * Files are named by series and position, from "a0" on. Only "c1" is marked as one that can't be
 * shown, which the film test relies on.
 */
const series = (name: string, count: number) =>
  ({
    seriesInstanceUid: name,
    seriesDescription: name,
    modality: 'CT',
    tags: [],
    instances: Array.from({ length: count }, (_, i) => ({
      filePath: `${name}${i}`,
      supported: `${name}${i}` !== 'c1',
      pixelSpacingMm: [0.5, 0.5],
    })),
  }) as unknown as DicomSeries
/**
 * The last two hold one file each, so that a step in them goes through frames instead of images.
 */
const SERIES = [series('a', 20), series('b', 6), series('c', 3), series('d', 1), series('e', 1)]

/** Lets the back end finish a frame. */
async function decode(name: string, change: Partial<DicomFrame> = {}) {
  const [, path, index = '0'] = /^([^#]*)#?(.*)$/.exec(name)!
  const data = {
    width: 2,
    height: 1,
    data: Float32Array.of(1, 9),
    min: 1,
    max: 9,
    invert: false,
    path,
  }
  // With no window given, the pixels 1 and 9 lead to center 5 and width 8, where the window test
  // starts. What the caller passes comes last and wins.
  const frame = { windowCenter: null, windowWidth: null, frameIndex: Number(index), frameCount: 1, ...change }
  const answer = decoding.get(name)!
  decoding.delete(name)
  answer({ ok: true, data: { ...data, ...frame } })
  // Advancing by nothing still lets the promises that were just resolved run on, so the viewer has
  // taken the frame when this returns.
  await vi.advanceTimersByTimeAsync(0)
}

/**
 * Comes back with the first frame asked for but not decoded. A test that needs an image on display
 * has to decode it next.
 */
async function open(path: string): Promise<Dicom> {
  const dicom = createDicom(path, SERIES, 'grayscale')
  stop = dicom.start()
  await vi.advanceTimersByTimeAsync(0)
  return dicom
}

const places = ({ store }: Dicom) => [store.getState().a.instanceIndex, store.getState().b.instanceIndex]
const shown = ({ store }: Dicom, pane: PaneId = 'a') => store.getState()[pane].shown?.instance.filePath

test('whoever scrolls on while an image is decoded gets the one where they stop, and measures what they see', async () => {
  const dicom = await open('/elsewhere/a3')
  // The folder differs from that of the series, so the file is found by its name.
  await decode('a3')
  for (let i = 0; i < 9; i++) dicom.change(stepInstance, 'a', 1)
  // Nine steps lead from 3 to 12, yet only the first of them has asked for a frame; the images
  // passed over meanwhile are never read.
  expect(asked).toEqual(['a3', 'a4'])
  // The pane is already at 12 but still shows a3, so the measurement gets index 3. Its two pixels,
  // 1 and 9, have a mean of 5.
  dicom.criarMedida('a', { tipo: 'retangulo', a: { x: 0, y: 0 }, b: { x: 1, y: 0 } })
  expect(dicom.store.getState().medidas).toMatchObject([
    { instanciaIndice: 3, stats: { n: 2, media: 5 }, unidade: 'HU' },
  ])
  await decode('a4')
  expect(shown(dicom)).toBe('a3')
  await decode('a12')
  expect([shown(dicom), dicom.store.getState().a.frameLoading]).toEqual(['a12', false])

  // Images that come slowly are asked for only where the hand rests.
  dicom.change(aplicarInstancia, 'a', 5)
  await vi.advanceTimersByTimeAsync(500)
  dicom.change(aplicarInstancia, 'a', 6)
  await decode('a5')
  // The half second that a5 took makes the viewer wait for a rest: moves 60 ms apart ask for
  // nothing.
  for (const at of [7, 8, 12]) {
    expect(decoding.size).toBe(0)
    dicom.change(aplicarInstancia, 'a', at)
    await vi.advanceTimersByTimeAsync(60)
  }
  // a12 was decoded before and isn't asked for again, so it is put in by hand. The request for a13
  // then lands at index 3, and the one for a0 at index 4.
  asked = ['', '', 'a12']

  // Once it rests, its neighbours are read, one by one, until it moves on.
  await vi.advanceTimersByTimeAsync(140)
  expect(asked.slice(2)).toEqual(['a12', 'a13'])
  dicom.change(aplicarInstancia, 'a', 0)
  await decode('a13')
  expect(asked.slice(4)).toEqual(['a0'])
})

test('a day in September is none in March, whatever the language', () => {
  const shown = ['pt', 'en', 'es'].map((language) => {
    definirIdiomaDaTela(language as Language)
    return ['03/09/2026', 'não informada'].map(screenDate)
  })
  // Set back before the check, as a failing one would leave Spanish on for the tests that follow.
  definirIdiomaDaTela('pt')
  expect(shown).toEqual([
    ['03/09/2026', 'não informada'],
    ['09/03/2026', 'não informada'],
    ['03/09/2026', 'não informada'],
  ])
})

test('a file without an image shows none of another file', async () => {
  const { store } = await open('/elsewhere/report')
  expect(store.getState()).toMatchObject({ others: SERIES, seriesList: [] })
  expect(asked).toEqual([])
})

test('a film shows every image in order, however slow, and stops at once', async () => {
  const dicom = await open('a0')
  await decode('a0')
  dicom.change(toggleCine, 'imagens')
  const seen: (string | undefined)[] = []
  for (let i = 1; i < 4; i++) {
    // Far longer than an image lasts at 12 a second, but the film waits for the one it has asked
    // for and skips none.
    await vi.advanceTimersByTimeAsync(500)
    expect(decoding.size).toBe(1)
    await decode(`a${i}`)
    seen.push(shown(dicom))
  }
  expect(seen).toEqual(['a1', 'a2', 'a3'])
  dicom.change(toggleCine, 'imagens')
  await vi.advanceTimersByTimeAsync(100)
  // a4 had been asked for by now; its late answer must neither move the pane nor be shown.
  await decode('a4')
  expect([places(dicom)[0], shown(dicom)]).toEqual([3, 'a3'])

  // It ends at an image that can't be shown.
  dicom.change(selectSeries, 'a', 2)
  await decode('c0')
  dicom.change(toggleCine, 'imagens')
  // The film steps onto c1, which can't be shown, and ends there with nothing on display.
  await vi.advanceTimersByTimeAsync(500)
  expect(dicom.store.getState()).toMatchObject({ film: null, a: { instanceIndex: 1, shown: null } })
})

test('the frames of one image play in a circle, and moving to another image ends that', async () => {
  const dicom = await open('b0')
  await decode('b0', { frameCount: 3 })
  // The first frame has told that there are three, so the space bar plays frames and not images.
  aoTeclar(dicom, 'a', { key: ' ', shiftKey: false })
  for (const name of ['b0#1', 'b0#2']) {
    await decode(name, { frameCount: 3 })
    // At 15 frames a second one lasts 66.7 ms, so 67 carries the film just past it.
    await vi.advanceTimersByTimeAsync(67)
  }
  expect(dicom.store.getState().film).toBe('quadros')
  const seen = new Set<number>()
  const unsubscribe = dicom.store.subscribe(({ a }) => seen.add(a.shown!.frame.frameIndex))
  // Four turns over three frames have to pass the end and begin again.
  await vi.advanceTimersByTimeAsync(67 * 4)
  unsubscribe()
  expect([...seen].sort()).toEqual([0, 1, 2])
  // With Shift the key goes to the last frame, 2 of 0 to 2; without it, to the last of six images,
  // which ends the film.
  aoTeclar(dicom, 'a', { key: 'End', shiftKey: true })
  expect(dicom.store.getState().quadroSel.a).toEqual({ path: 'b0', index: 2 })
  aoTeclar(dicom, 'a', { key: 'End', shiftKey: false })
  expect(dicom.store.getState()).toMatchObject({ film: null, a: { instanceIndex: 5 } })
})

test('a file that holds all its slices is gone through as a series is, and measured on one of them', async () => {
  const dicom = await open('d0')
  await decode('d0', { frameCount: 24 })
  const frames = () => (['a', 'b'] as const).map((pane) => quadroPedido(dicom.store.getState(), pane))
  dicom.change(stepInstance, 'a', 1)
  // Ten frames on, from 1 to 11.
  aoTeclar(dicom, 'a', { key: 'PageDown', shiftKey: false })
  await decode('d0#1', { frameCount: 24 })
  await decode('d0#11', { frameCount: 24 })
  dicom.criarMedida('a', { tipo: 'regua', a: { x: 0, y: 0 }, b: { x: 1, y: 0 } })
  aoTeclar(dicom, 'a', { key: 'Home', shiftKey: false })
  expect(frames()[0]).toBe(0)
  const [medida] = dicom.store.getState().medidas
  expect(medida!.frame).toEqual({ index: 11, count: 24 })
  // The image is still the same one; only its frame, 0 instead of 11, makes the difference.
  expect(isThere(dicom.store.getState(), medida!)).toBe(false)
  dicom.change(irParaMedida, medida!)
  expect(isThere(dicom.store.getState(), medida!)).toBe(true)

  // Beside it another such file goes along, or by itself.
  dicom.store.setState({ comparando: true })
  dicom.change(selectSeries, 'b', 4)
  await decode('e0', { frameCount: 30 })
  expect(frames()).toEqual([11, 11])
  // While synchronised, a step in B changes the choice that A owns, so both go from 11 to 12.
  dicom.change(stepInstance, 'b', 1)
  expect(frames()).toEqual([12, 12])
  dicom.store.setState({ sincNavegacao: false })
  // B now goes by its own choice. It has made none, so it starts at 0, and the endless step is
  // clamped to 29, the last of its 30 frames.
  dicom.change(stepInstance, 'b', Infinity)
  expect(frames()).toEqual([12, 29])
})

test('compared series go together by number, and the one in hand never jumps', async () => {
  const dicom = await open('a0')
  await decode('a0')
  // Following is worked out on the state as changed, so that both go into one update.
  const compare = (change: object) =>
    dicom.store.setState((state) => ({ ...change, ...followA({ ...state, ...change }) }))
  dicom.change(selectSeries, 'b', 1)
  dicom.change(aplicarInstancia, 'a', 4)
  compare({ comparando: true })
  expect(places(dicom)).toEqual([4, 4])
  // Each entry is the pane moved, the number asked for and where A and B end up. B has six images,
  // so 12 in A leaves it at 5, and 99 in B stops at 5 and takes A there.
  const moves: [PaneId, number, [number, number]][] = [
    ['a', 12, [12, 5]],
    ['b', 3, [3, 3]],
    ['b', 99, [5, 5]],
    ['a', 99, [19, 5]],
  ]
  for (const [pane, to, after] of moves) {
    dicom.change(aplicarInstancia, pane, to)
    expect(places(dicom)).toEqual(after)
  }
  // A longer series in pane B goes on where A's ends.
  dicom.change(selectSeries, 'a', 1)
  dicom.change(selectSeries, 'b', 0)
  dicom.change(aplicarInstancia, 'b', 15)
  expect(places(dicom)).toEqual([5, 15])
  compare({ sincNavegacao: false })
  dicom.change(aplicarInstancia, 'a', 1)
  expect(places(dicom)).toEqual([1, 15])

  // A measurement leads back to its image, whatever its pane shows now.
  const medida = { pane: 'a', serieUid: 'a', instanciaIndice: 7 } as Parameters<typeof irParaMedida>[1]
  // Pane A shows series b at this point, so the series is changed first and image 7 is chosen in
  // it.
  dicom.change(irParaMedida, medida)
  expect(dicom.store.getState().a).toMatchObject({ seriesIndex: 0, instanceIndex: 7 })
})

test('the window of the pane in hand changes, and down brightens', async () => {
  // The drag is followed on the window, so a bare event target takes its place.
  vi.stubGlobal('window', new EventTarget())
  const dicom = await open('a0')
  dicom.store.setState({ comparando: true, sincJanela: false })
  await decode('a0')
  // Button 2 is the right one; in the mask of held buttons the same one is the bit of value 2.
  const press = { button: 2, clientX: 0, clientY: 0, preventDefault() {}, currentTarget: { focus() {} } }
  const drag = (pane: PaneId, clientX: number, clientY: number) => {
    dicom.pressViewport(pane, press as unknown as React.MouseEvent)
    window.dispatchEvent(Object.assign(new Event('mousemove'), { clientX, clientY, buttons: 2 }))
    return (['a', 'b'] as const).map((each) => windowOf(dicom.store.getState(), each))
  }
  const before = { center: 5, width: 8 }
  // With the zoom synchronised, both panes hang on one viewport.
  expect(drag('b', 20, 10)).toEqual([before, { center: 4.5, width: 9 }])
  dicom.store.setState({ sincJanela: true })
  // Synchronised, the drag starts from A's window and both panes show it. So long a way left would
  // take the width below zero, and it stops at 1e-6.
  expect(drag('b', -400, 0)).toEqual([
    { center: 5, width: 1e-6 },
    { center: 5, width: 1e-6 },
  ])
  vi.unstubAllGlobals()
})

test('decoded frames take little memory, and what is on display always stays', async () => {
  const frames = createFrames((key) => key === 'm0')
  const read = async (name: string, megabytes: number) => {
    const frame = frames.fetch(name, 0)
    await vi.advanceTimersByTimeAsync(0)
    // An object with nothing but a byte length stands for the pixels, so no such memory is really
    // taken.
    await decode(name, { data: { byteLength: megabytes * MEGABYTE } as Float32Array })
    await frame
  }
  const kept = (letter: string) => Array.from({ length: 60 }, (_, i) => letter + i).filter(frames.has)
  // Seven frames of 54 MB make 378 and stay, while an eighth would make 432. m1 and m2, the
  // oldest, have gone; m0 is older still but on display.
  for (let i = 0; i < 9; i++) await read(`m${i}`, 54)
  expect(kept('m')).toEqual(['m0', 'm3', 'm4', 'm5', 'm6', 'm7', 'm8'])
  // Small frames meet a limit of number instead: 47 of them and m0 make 48, at only 77.5 MB.
  for (let i = 0; i < 60; i++) await read(`s${i}`, 0.5)
  expect([kept('m'), kept('s').length]).toEqual([['m0'], 47])
  frames.keepOnlyDisplayed(true)
  expect([kept('m'), kept('s')]).toEqual([['m0'], []])
})
