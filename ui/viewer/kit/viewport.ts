/** How a picture lies in its view. A value: every change makes a new one. */
export interface ViewportState {
  /** Layout pixels for each image unit. */
  zoom: number
  /** From the centre of the view to the centre of the image, in layout pixels. */
  panX: number
  panY: number
  /** Clockwise on the screen. */
  rotation: 0 | 90 | 180 | 270
  /** Mirror the image's own axes, before it is turned. */
  flipH: boolean
  flipV: boolean
}

export interface Point {
  x: number
  y: number
}

export const VIEWPORT_INICIAL: ViewportState = {
  zoom: 1,
  panX: 0,
  panY: 0,
  rotation: 0,
  flipH: false,
  flipV: false,
}
export const ZOOM_MIN = 0.1
export const ZOOM_MAX = 32

export function limitarZoom(zoom: number, least = ZOOM_MIN): number {
  return Math.max(least, Math.min(ZOOM_MAX, zoom))
}

/** Whether the image's width stands upright on the screen. */
export function eixosTrocados({ rotation }: ViewportState): boolean {
  return rotation === 90 || rotation === 270
}

export function rotacionar(state: ViewportState, degrees: -90 | 90): ViewportState {
  return { ...state, rotation: ((state.rotation + degrees + 360) % 360) as ViewportState['rotation'] }
}

/** Zooms about a point of the view, given from its centre: what is drawn there stays there. */
export function zoomEmTorno(state: ViewportState, factor: number, cx: number, cy: number): ViewportState {
  // A large image that was fitted is smaller than the limit; it stays so until it is enlarged.
  const zoom = limitarZoom(state.zoom * factor, Math.min(ZOOM_MIN, state.zoom))
  if (zoom === state.zoom) return state
  const ratio = zoom / state.zoom
  return { ...state, zoom, panX: cx - (cx - state.panX) * ratio, panY: cy - (cy - state.panY) * ratio }
}

/** Centres the image and makes it as large as the view allows: all of it is seen, however large it is. */
export function ajustarAJanela(
  state: ViewportState,
  imageWidth: number,
  imageHeight: number,
  areaWidth: number,
  areaHeight: number,
  margin = 0.96,
): ViewportState {
  const centred = { ...state, panX: 0, panY: 0 }
  if (!(imageWidth > 0 && imageHeight > 0 && areaWidth > 0 && areaHeight > 0)) return { ...centred, zoom: 1 }
  const [width, height] = eixosTrocados(state) ? [imageHeight, imageWidth] : [imageWidth, imageHeight]
  return { ...centred, zoom: limitarZoom(Math.min(areaWidth / width, areaHeight / height) * margin, 0) }
}

/** The point of the image under a point of the view; null beside the image. */
export function telaParaImagem(
  state: ViewportState,
  viewX: number,
  viewY: number,
  areaWidth: number,
  areaHeight: number,
  imageWidth: number,
  imageHeight: number,
): Point | null {
  const [cos, sin] = TURNS[state.rotation]
  const u = viewX - areaWidth / 2 - state.panX
  const v = viewY - areaHeight / 2 - state.panY
  const x = (u * cos + v * sin) / scaleX(state) + imageWidth / 2
  const y = (v * cos - u * sin) / scaleY(state) + imageHeight / 2
  return x >= 0 && y >= 0 && x < imageWidth && y < imageHeight ? { x, y } : null
}

/** The point of the view at which a point of the image, or beside it, is drawn. */
export function imagemParaTela(
  state: ViewportState,
  imageX: number,
  imageY: number,
  areaWidth: number,
  areaHeight: number,
  imageWidth: number,
  imageHeight: number,
): Point {
  const [cos, sin] = TURNS[state.rotation]
  const u = (imageX - imageWidth / 2) * scaleX(state)
  const v = (imageY - imageHeight / 2) * scaleY(state)
  return {
    x: u * cos - v * sin + areaWidth / 2 + state.panX,
    y: u * sin + v * cos + areaHeight / 2 + state.panY,
  }
}

/** From here on, what is drawn around the origin, in image units, lands where the image lies in the view. */
export function aplicarTransformacao(
  context: Pick<CanvasRenderingContext2D, 'translate' | 'rotate' | 'scale'>,
  state: ViewportState,
  areaWidth: number,
  areaHeight: number,
) {
  context.translate(areaWidth / 2 + state.panX, areaHeight / 2 + state.panY)
  if (state.rotation !== 0) context.rotate((state.rotation * Math.PI) / 180)
  context.scale(scaleX(state), scaleY(state))
}

/** Cosine and sine, exact: a point on the edge must not fall beside the image. */
const TURNS = { 0: [1, 0], 90: [0, 1], 180: [-1, 0], 270: [0, -1] } as const

function scaleX({ zoom, flipH }: ViewportState): number {
  return flipH ? -zoom : zoom
}

function scaleY({ zoom, flipV }: ViewportState): number {
  return flipV ? -zoom : zoom
}
