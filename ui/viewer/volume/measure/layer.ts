import type { PlaneRegion } from '../../kit'
import type { SliceLayer } from '../../planes/layer'
import { measuringOf } from './region'

/** In screen pixels, like everything below. */
const WIDTH = 1.6
const DASHES = [6, 4]

/** The outline of what is being measured. */
export const regionOutline: SliceLayer = ({ view, plane, repaint }) => {
  const store = measuringOf(view)
  const color = getComputedStyle(document.documentElement).getPropertyValue('--data-7')
  const here = (region: PlaneRegion | null) => (region?.plane === plane ? region : null)
  const end = store.subscribe(({ regiao }, before) => {
    if (here(regiao) !== here(before.regiao)) repaint()
  })
  return {
    paint(context, { geom: { ax, ay, unitsW, unitsH, dRef }, screenPixel }) {
      const region = here(store.getState().regiao)
      if (!region) return
      context.strokeStyle = color
      context.fillStyle = color
      context.lineWidth = WIDTH * screenPixel
      const place = (column: number, row: number) =>
        [column * ax - unitsW / 2, row * ay - unitsH / 2] as const
      const ring = (x: number, y: number, radius: number) => {
        context.beginPath()
        context.arc(x, y, radius, 0, 2 * Math.PI)
        context.stroke()
      }
      if (region.tipo === 'circulo') {
        const [x, y] = place(region.col, region.row)
        const size = 4 * screenPixel
        context.fillRect(x - size / 2, y - size / 2, size, size)
        context.setLineDash(DASHES.map((dash) => dash * screenPixel))
        ring(x, y, Math.max(screenPixel / 2, region.raioMm / dRef))
        return
      }
      const [x0, y0] = place(region.col0, region.row0)
      const [x1, y1] = place(region.col1, region.row1)
      if (region.tipo === 'linha') {
        context.beginPath()
        context.moveTo(x0, y0)
        context.lineTo(x1, y1)
        context.stroke()
        ring(x0, y0, 2.5 * screenPixel)
        ring(x1, y1, 2.5 * screenPixel)
        return
      }
      context.setLineDash(DASHES.map((dash) => dash * screenPixel))
      const width = Math.max(screenPixel / 2, Math.abs(x1 - x0))
      const height = Math.max(screenPixel / 2, Math.abs(y1 - y0))
      context.strokeRect(Math.min(x0, x1), Math.min(y0, y1), width, height)
    },
    end,
  }
}
