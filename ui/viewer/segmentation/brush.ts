import { AXES, pixelOfVoxel } from '../kit'
import type { SliceLayer } from '../planes/layer'
import { voxelDoPonto } from '../planes/press'
import { drawSegment } from './press'
import { type Editing, editorOf } from './state'

interface Brush {
  raioMm: number
  /** Else it stays within the slice that is drawn on. */
  esfera3D: boolean
}

/** How far the chosen tool reaches around the pointer. */
function brushOf({ ferramenta, parametros }: Pick<Editing, 'ferramenta' | 'parametros'>): Brush {
  const { raioMm, esfera3D, raioClique, cliqueSoCorte, raioTraco } = parametros
  if (ferramenta === 'clique') return { raioMm: raioClique, esfera3D: !cliqueSoCorte }
  if (ferramenta === 'contorno') return { raioMm: raioTraco, esfera3D: false }
  return { raioMm, esfera3D }
}

/** The edge of the brush around the pointer; of a ball, also where it cuts the other planes. */
export const brushOutline: SliceLayer = ({ view, plane, repaint }) => {
  const store = editorOf(view)
  const { dims } = view.volume
  const across = AXES[plane].slice
  const color = getComputedStyle(document.documentElement).getPropertyValue('--data-7')
  // Without a brush, the pointer's way over the planes paints nothing again.
  let shown = false
  const unsubscribe = [
    view.subscribe(({ hover, tab }, before) => {
      if (hover === before.hover && tab === before.tab) return
      if (shown || drawSegment.takes(view)) repaint()
    }),
    store.subscribe(({ ferramenta, parametros }, before) => {
      if (ferramenta !== before.ferramenta || parametros !== before.parametros) repaint()
    }),
  ]
  return {
    paint(context, { geom: { ax, ay, unitsW, unitsH, dRef, dSlice }, screenPixel }) {
      const { hover, position } = view.getState()
      shown = hover !== null && drawSegment.takes(view)
      if (!hover || !shown) return
      const { raioMm, esfera3D } = brushOf(store.getState())
      if (plane !== hover.plane && !esfera3D) return
      const centre = voxelDoPonto(view, hover)
      const away = (position[across] - centre[across]) * dSlice
      if (Math.abs(away) >= raioMm) return
      const { column, row } = pixelOfVoxel(plane, dims, centre)
      const [x, y] = [(column + 0.5) * ax - unitsW / 2, (row + 0.5) * ay - unitsH / 2]
      context.beginPath()
      context.arc(x, y, Math.sqrt(raioMm ** 2 - away ** 2) / dRef, 0, 2 * Math.PI)
      // On bright tissue the dark ring is seen, on dark tissue the other.
      context.strokeStyle = '#000'
      context.lineWidth = 3 * screenPixel
      context.stroke()
      context.strokeStyle = color
      context.lineWidth = 1.2 * screenPixel
      context.stroke()
    },
    end() {
      for (const stop of unsubscribe) stop()
    },
  }
}
