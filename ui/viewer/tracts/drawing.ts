import { createPace, escreverMapaCor, gpuAbilities } from '../gpu'
import { pixelRatio, resizeCanvas } from '../kit'
import {
  montarBuffers,
  particionarIndices,
  type StreamlineBuffers,
  type TractSelection,
} from '../streamlines'
import { beginFrame, beginPass, COR_FUNDO, clearFrame, type TractDrawParams } from './frame'
import { drawPicture, paramsOfTile } from './picture'
import {
  criarGeometria,
  criarRecursos,
  descartarGeometria,
  descartarRecursos,
  type TractGpuGeometry,
  writeIndices,
  writeScalars,
} from './resources'
import type { TractDrawing, TractState, TractView } from './state'

/** Longer than that a whole picture may not keep the next one waiting. */
const SLOW_MS = 60
/** Of a picture that is drawn while something moves. */
const SAMPLE_MS = 25
const PIECE_MS = 30
/** Of the streamlines that stand for all of a large file until the card has been given them. */
const SKETCH_POINTS = 60_000
/** Before anything was drawn. */
const MS_PER_INDEX = { card: 0, software: 1e-4 }

interface Scene {
  /** Something moves: a sample of the streamlines will do until it rests. */
  isMoving(): boolean
  /** Some streamlines are still missing in the picture. */
  onBusy(busy: boolean): void
  /** Asks for another picture. */
  request(): void
}

/** A part of a list of indices. */
interface Strip {
  pass: Parameters<typeof beginPass>[2]
  from: number
  count: number
}

/** Draws the streamlines in one context, and gives the card what has changed since the last picture. */
export function createTractDrawing(gl: WebGL2RenderingContext, view: TractView, scene: Scene): TractDrawing {
  const resources = criarRecursos(gl)
  const pace = createPace(gl, gpuAbilities()?.software ? MS_PER_INDEX.software : MS_PER_INDEX.card)
  let geometry: TractGpuGeometry | null = null
  /** What the card has. */
  let given: Partial<Pick<TractState, 'mapaCor'>> & {
    places?: Float32Array
    scalars?: Float32Array
    selection?: TractSelection | null
  } = {}
  let whole: Strip[] = []
  let sample: { strips: Strip[]; step: number } = { strips: [], step: 0 }
  let spare: Uint32Array | null = null
  /** The places of the streamlines that were asked for last. */
  let begun: Float32Array | null = null
  let last: TractDrawParams | null = null
  let lastStrips: Strip[] | null = null
  /** What the picture still lacks. Another array with each picture, so that pieces of an older one end. */
  let missing: Strip[] = []
  /** What pieces are being added for. */
  let completed: Strip[] | null = null
  /** A figure is being drawn of what the card has: that stays until it is done. */
  let isHeld = false

  const upload = ({ mapaCor, selecao }: TractState, lines: StreamlineBuffers) => {
    if (given.mapaCor !== mapaCor) {
      escreverMapaCor(gl, resources.textura, mapaCor)
      last = null
    }
    if (!geometry || given.places !== lines.posicoes) {
      if (geometry) descartarGeometria(gl, geometry)
      geometry = null
      geometry = criarGeometria(resources, lines)
      given = {}
    }
    if (!('scalars' in given) || given.scalars !== lines.escalares) {
      writeScalars(gl, geometry, lines.escalares)
      last = null
    }
    const selection = selecao?.semRegioes ? null : selecao
    if (!('selection' in given) || given.selection !== selection) {
      const { verticesPorPonto } = geometry
      const marks = selection?.marcados ?? null
      const partition = particionarIndices(lines.offsets, marks, verticesPorPonto, { destino: spare })
      writeIndices(gl, geometry, geometry.whole, partition.indices)
      // Two of them take as much memory as the streamlines themselves: kept only while a brush may need it again.
      spare = selection ? partition.indices : null
      // Taking them over says nothing of how fast the card draws.
      pace.follow(0)
      whole = stripsOf(partition, selection !== null)
      sample = { strips: [], step: 0 }
    }
    given = { mapaCor, places: lines.posicoes, scalars: lines.escalares, selection }
  }

  /** All streamlines, but for the first picture of a large file some of them: giving the card all takes a while. */
  const linesNow = ({ buffers, tracto, selecao, escalarNome }: TractState): StreamlineBuffers => {
    const { posicoes, nPontos } = buffers!
    const isFirst = begun !== posicoes
    begun = posicoes
    if (!isFirst || selecao || nPontos <= 4 * SKETCH_POINTS) return buffers!
    return montarBuffers(tracto!, { tetoPontos: SKETCH_POINTS, escalar: escalarNome })
  }

  /** What is to be drawn of the streamlines that the card now has. */
  const stripsNow = (state: TractState, lines: StreamlineBuffers): Strip[] => {
    if (!isHeld) upload(state, lines)
    return state.mostrarContexto ? whole : whole.filter(({ pass }) => pass !== 'contexto')
  }

  const thin = (lines: StreamlineBuffers, step: number): Strip[] => {
    if (step < sample.step / 1.5 || step > sample.step) {
      const marks = given.selection?.marcados ?? null
      const some = particionarIndices(lines.offsets, marks, geometry!.verticesPorPonto, { passo: step })
      writeIndices(gl, geometry!, geometry!.sample, some.indices)
      sample = { strips: stripsOf(some, marks !== null), step }
    }
    return sample.strips
  }

  const paint = (params: TractDrawParams, list: WebGLBuffer, strips: Strip[]) => {
    gl.bindVertexArray(geometry!.vao)
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, list)
    const primitive = resources.motor === 'linha' ? gl.LINE_STRIP : gl.TRIANGLE_STRIP
    for (const { pass, from, count } of strips) {
      beginPass(resources, params, pass)
      gl.drawElements(primitive, count, gl.UNSIGNED_INT, 4 * from)
    }
    gl.bindVertexArray(null)
  }

  /** Adds to the picture, piece by piece, so that nobody has to wait for it. */
  const complete = (params: TractDrawParams) => {
    const left = missing
    if (completed === left) return
    completed = left
    const next = () => {
      const isDone = left.length === 0
      if (left !== missing || scene.isMoving() || isDone) {
        if (completed === left) completed = null
        if (left === missing && isDone) scene.onBusy(false)
        return
      }
      const piece = takePiece(left, pace.within(PIECE_MS))
      beginFrame(resources, params, pixelRatio())
      paint(params, geometry!.whole, [piece])
      pace.follow(piece.count, next)
    }
    next()
  }

  return {
    resources,
    draw() {
      const state = view.getState()
      const params = paramsOf(view)
      if (!params) return
      const lines = linesNow(state)
      const isSketch = lines !== state.buffers
      const strips = stripsNow(state, lines)
      const isSame = last !== null && sameParams(last, params) && sameStrips(lastStrips, strips)
      last = params
      lastStrips = strips
      if (isSame) {
        if (missing.length > 0 && !scene.isMoving()) complete(params)
        return
      }
      const ratio = pixelRatio()
      resizeCanvas(gl.canvas, ...sizeOf(params, ratio))
      beginFrame(resources, params, ratio)
      clearFrame(resources, params)
      const total = strips.reduce((sum, { count }) => sum + count, 0)
      if (isSketch || total <= pace.within(SLOW_MS)) {
        missing = []
        paint(params, geometry!.whole, strips)
        pace.follow(total, isSketch ? scene.request : undefined)
        scene.onBusy(isSketch)
        return
      }
      // A few chosen streamlines among many others would be gone from a sample.
      const few = strips.filter(({ count }) => count <= pace.within(SAMPLE_MS))
      missing = strips.filter((strip) => !few.includes(strip))
      const some = thin(lines, Math.ceil(total / pace.within(SAMPLE_MS))).filter(({ pass }) =>
        missing.some((strip) => strip.pass === pass),
      )
      paint(params, geometry!.whole, few)
      paint(params, geometry!.sample, some)
      scene.onBusy(missing.length > 0)
      const drawn = [...few, ...some].reduce((sum, { count }) => sum + count, 0)
      pace.follow(drawn, scene.isMoving() ? undefined : () => last === params && complete(params))
    },
    pause() {
      missing = []
      last = null
    },
    async photograph(params, magnification) {
      const state = view.getState()
      const strips = stripsNow(state, state.buffers!)
      const ratio = pixelRatio() * magnification
      const [width, height] = sizeOf(params, ratio)
      // Without a card each pixel takes its time, and a large picture has many.
      const finer = gpuAbilities()?.software && magnification > 2 ? 1 : 2
      isHeld = true
      try {
        return await drawPicture(gl, { width, height, finer }, (tile) => {
          const part = paramsOfTile(params, width, height, tile)
          const size = { width: finer * tile.width, height: finer * tile.height }
          clearFrame(resources, part)
          const left = [...strips]
          return {
            add(indices) {
              beginFrame(resources, part, finer * ratio, size)
              if (left.length > 0) paint(part, geometry!.whole, [takePiece(left, indices)])
              return left.length > 0
            },
          }
        })
      } finally {
        isHeld = false
        scene.request()
      }
    },
    end() {
      pace.end()
      if (geometry) descartarGeometria(gl, geometry)
      descartarRecursos(resources)
    },
  }
}

/** Takes so many indices off the first strip. */
function takePiece(strips: Strip[], most: number): Strip {
  const strip = strips[0]!
  const count = Math.min(strip.count, most)
  // The next piece begins with the last two vertices, or a gap would remain between them.
  const done = count === strip.count ? count : count - 2
  if (done === strip.count) strips.shift()
  else strips[0] = { ...strip, from: strip.from + done, count: strip.count - done }
  return { ...strip, count }
}

function stripsOf(
  { nSelecionados, nRestantes }: { nSelecionados: number; nRestantes: number },
  isChoice: boolean,
): Strip[] {
  const all: Strip[] = [
    { pass: isChoice ? 'escolhidos' : 'todos', from: 0, count: nSelecionados },
    { pass: 'contexto', from: nSelecionados, count: nRestantes },
  ]
  return all.filter(({ count }) => count > 0)
}

/** Of a picture with so many pixels for a layout pixel. */
export function sizeOf({ largura, altura }: TractDrawParams, ratio: number): [number, number] {
  return [Math.max(1, Math.round(largura * ratio)), Math.max(1, Math.round(altura * ratio))]
}

/** Null while there is nothing to draw, or no room for it. */
export function paramsOf(view: TractView): TractDrawParams | null {
  const { buffers, modoCor, espessura, halo, forcaHalo, iluminar } = view.getState()
  if (!buffers || !(view.area.largura > 0 && view.area.altura > 0)) return null
  return {
    ...view.area,
    viewport: view.viewport.getState().viewport,
    rotacao: view.camera.basis,
    centro: buffers.caixa.centro,
    raio: Math.max(buffers.caixa.raio, 0.001),
    modo: modoCor === 'direcao' ? 0 : modoCor === 'escalar' && buffers.escalares ? 1 : 2,
    limInf: buffers.escalarMin,
    limSup: buffers.escalarMax,
    espessura,
    halo,
    forcaHalo,
    iluminar,
    fundo: COR_FUNDO,
  }
}

function sameParams(a: TractDrawParams, b: TractDrawParams): boolean {
  return (Object.keys(a) as (keyof TractDrawParams)[]).every((key) => a[key] === b[key])
}

function sameStrips(a: Strip[] | null, b: Strip[]): boolean {
  return a?.length === b.length && a.every((strip, i) => strip === b[i])
}
