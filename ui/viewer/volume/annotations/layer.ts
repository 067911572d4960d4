import type { Triple } from '../../../../shared/imaging'
import { type AnnotationKind, AXES, pixelOfVoxel, proximaCor, type VoxelPoint } from '../../kit'
import type { SliceLayer, SliceOnScreen } from '../../planes/layer'
import { voxelDoPonto } from '../../planes/press'
import { slabOf } from '../../planes/view'
import { annotationsOf } from './state'

/** In screen pixels, like everything below. The dark edge keeps them readable on bright tissue. */
const WIDTH = 1.6
const EDGE = 1
const DOT = 2.5

/** The annotations that have a point in what the plane shows, and the one that is being placed, up to the pointer. */
export const annotations: SliceLayer = ({ view, plane, repaint }) => {
  const store = annotationsOf(view)
  const { dims } = view.volume
  const across = AXES[plane].slice
  const unsubscribe = [
    store.subscribe(repaint),
    view.subscribe(({ hover }, before) => {
      if (hover !== before.hover && store.getState().emCurso?.length) repaint()
    }),
  ]
  return {
    paint(context, slice) {
      const { marcacoes, emCurso, annotationKind } = store.getState()
      const state = view.getState()
      const { from, to } = slabOf(view, plane, state)
      const all = marcacoes?.marcacoes ?? []
      const draw = (tipo: AnnotationKind, voxels: Triple[], color: string, isWhole: boolean) => {
        const isHere = (voxel: Triple) => Math.round(voxel[across]) >= from && Math.round(voxel[across]) <= to
        if (!voxels.some(isHere)) return
        const places = voxels.map((voxel) => placeOf(pixelOfVoxel(plane, dims, voxel), slice))
        const isClosed = isWhole && (tipo === 'poligono' || tipo === 'regiao')
        drawThrough(context, places, isClosed, color, slice.screenPixel)
      }
      for (const { tipo, pontos, cor, visivel } of all) {
        if (visivel) draw(tipo, pontos.map(tripleOf), cor, true)
      }
      if (!emCurso?.length) return
      const next = state.hover ? [voxelDoPonto(view, state.hover)] : []
      draw(annotationKind, [...emCurso.map(tripleOf), ...next], proximaCor(all.map(({ cor }) => cor)), false)
    },
    end() {
      for (const stop of unsubscribe) stop()
    },
  }
}

function tripleOf({ x, y, z }: VoxelPoint): Triple {
  return [x, y, z]
}

type Place = readonly [x: number, y: number]

/** Of the middle of a pixel. */
function placeOf({ column, row }: { column: number; row: number }, { geom }: SliceOnScreen): Place {
  const { ax, ay, unitsW, unitsH } = geom
  return [(column + 0.5) * ax - unitsW / 2, (row + 0.5) * ay - unitsH / 2]
}

function drawThrough(
  context: CanvasRenderingContext2D,
  places: Place[],
  isClosed: boolean,
  color: string,
  screenPixel: number,
) {
  const strokes = [
    ['#000', EDGE],
    [color, 0],
  ] as const
  for (const [style, edge] of strokes) {
    context.strokeStyle = context.fillStyle = style
    context.lineWidth = (WIDTH + 2 * edge) * screenPixel
    context.beginPath()
    for (const [x, y] of places) context.lineTo(x, y)
    if (isClosed) context.closePath()
    context.stroke()
    for (const [x, y] of places) {
      context.beginPath()
      context.arc(x, y, (DOT + edge) * screenPixel, 0, 2 * Math.PI)
      context.fill()
    }
  }
}
