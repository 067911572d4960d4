import { afterEach, expect, test } from 'vitest'
import type { Lumacrest } from '../../../../bridge/lumacrest'
import { connectBridge, useStore } from '../../../shell'
import type { AnnotationKind, Plane } from '../../kit'
import { sampleView } from '../../planes/dev/sampleView'
import { geometryOf, type VolumeView } from '../../planes/view'
import { actionOf, pressAtCrosshair } from '../primary'
import { annotations } from './layer'
import {
  ANNOTATIONS_TAB,
  abrirMarcacoes,
  annotationsOf,
  exportarMarcacoes,
  gravarMarcacoes,
  irParaMarcacao,
  remove,
} from './state'

afterEach(() => useStore.setState({ toasts: [] }))

/** One file, which dialogs answer with. */
function disk() {
  const file: { path: string | null; text: string; refused?: string; asked: string[] } = {
    ...{ path: '/d/x.json', text: '', asked: [] },
  }
  connectBridge({
    fs: {
      pickFiles: async () => (file.path ? [file.path] : []),
      saveDialog: async (name: string) => {
        file.asked.push(name)
        return file.path
      },
      readText: async (_: string, bytes: number) => ({ ok: true, data: file.text.slice(0, bytes) }),
      writeFile: async (_: string, text: string) => {
        if (file.refused) return { ok: false, error: file.refused }
        file.text = text
        return { ok: true, data: {} }
      },
    },
  } as unknown as Lumacrest)
  return file
}

function mark(view: VolumeView, annotationKind: AnnotationKind, ...points: [column: number, row: number][]) {
  annotationsOf(view).setState({ annotationKind, emCurso: [] })
  for (const [column, row] of points)
    actionOf(view).press(view, { plane: 'axial', column, row, colF: column, rowF: row })
}
const listOf = (view: VolumeView) => annotationsOf(view).getState().marcacoes?.marcacoes ?? []
const told = () => useStore.getState().toasts.at(-1)

test('clicks place an annotation and leave the cross-hair alone, but only on their own tab', () => {
  const view = sampleView({ pixDims: [2, 1, 1] })
  const { position } = view.getState()
  mark(view, 'linha', [0, 0])
  expect(view.getState().position).toEqual([0, 4, 3])
  view.setState({ tab: 'marcacoes', position })
  mark(view, 'linha', [0, 0], [3, 0])
  mark(view, 'poligono', [0, 0], [3, 0], [3, 4])
  expect(view.getState().position).toEqual(position)
  expect(listOf(view)).toMatchObject([
    {
      nome: 'Linha',
      cor: '#ffd400',
      medida: { valor: 6, unidade: 'mm' },
      pontos: [{ y: 4, z: 3 }, { x: 3 }],
    },
    { nome: 'Polígono', cor: '#00e5ff', medida: { valor: 12, unidade: 'mm²' } },
  ])
  expect(annotationsOf(view).getState().emCurso).toBeNull()

  annotationsOf(view).setState({ annotationKind: 'ponto', emCurso: [] })
  pressAtCrosshair(view, 'coronal')
  expect(listOf(view)[2]!.pontos).toEqual([{ x: 2, y: 2, z: 3 }])

  irParaMarcacao(view, { ...listOf(view)[0]!, pontos: [{ x: 2.5, y: -0.7, z: 99 }] })
  expect(view.getState().position).toEqual([3, 0, 5])
})

test('what was marked is asked for until a file holds it, and stands again from there', async () => {
  const file = disk()
  const view = sampleView()
  const unsaved = () => {
    const mark = view.getState().marks.annotations
    return mark !== null && typeof mark === 'object' && mark.unsaved()
  }
  view.setState({ tab: 'marcacoes' })
  mark(view, 'linha', [0, 0], [3, 0])
  expect(unsaved()).toBe('As marcações de t1.nii.gz não foram salvas.')

  file.path = null
  await gravarMarcacoes(view)
  Object.assign(file, { path: '/d/x.json', refused: 'O disco está cheio.' })
  await gravarMarcacoes(view)
  expect(told()).toMatchObject({ kind: 'error', message: 'O disco está cheio.' })
  expect(unsaved()).toBeTruthy()
  file.refused = undefined
  await gravarMarcacoes(view)
  expect(unsaved()).toBe(false)

  const [saved] = listOf(view)
  remove(view, saved!.id)
  // Nothing is left to save.
  expect(unsaved()).toBe(false)
  const later = sampleView()
  await abrirMarcacoes(later)
  expect(listOf(later)).toEqual([saved])

  const set = JSON.parse(file.text)
  set.marcacoes = Array.from({ length: 5000 }, (_, i) => ({ ...saved, id: String(i), nome: 'a\tb\nc' }))
  file.text = JSON.stringify(set)
  await abrirMarcacoes(later)
  await abrirMarcacoes(sampleView({ dims: [4, 5, 7] }))
  expect(told()?.message).toMatch(/^A geometria não confere/)
  await exportarMarcacoes(later)
  expect(file.asked).toEqual([...Array(3).fill('t1.marcacoes.json'), 't1.marcacoes.tsv'])
  const lines = file.text.split('\n')
  expect([lines.length, ...new Set(lines.map((line) => line.split('\t').length))]).toEqual([5002, 10, 1])
})

test('the planes draw what is placed, up to the pointer, where they show a point of it', () => {
  const view = sampleView()
  const drawn = (plane: Plane) => {
    const places: number[][] = []
    const context = {
      ...{ beginPath() {}, closePath() {}, stroke() {}, fill() {}, arc() {} },
      lineTo: (x: number, y: number) => places.push([x, y]),
    } as unknown as CanvasRenderingContext2D
    const geom = geometryOf(view, plane, view.getState().position)
    annotations({ view, plane, repaint() {} }).paint(context, { geom, screenPixel: 1 })
    // Each is drawn twice: its dark edge first.
    return places.slice(places.length / 2)
  }
  view.setState({ tab: ANNOTATIONS_TAB, position: [2, 2, 3] })
  mark(view, 'angulo', [0, 0], [3, 0])
  expect(drawn('axial')).toEqual([
    [-1.5, -2],
    [1.5, -2],
  ])
  view.setState({ hover: { plane: 'axial', column: 3, row: 4 } })
  expect(drawn('axial').at(-1)).toEqual([1.5, 2])
  // The voxel under the pointer is the only one in this slice.
  view.setState({ position: [2, 0, 3] })
  expect(drawn('coronal')).toHaveLength(3)
  view.setState({ position: [2, 2, 5], hover: null })
  expect([drawn('axial'), drawn('coronal')]).toEqual([[], []])
})
