import { type Camera, camGirar, type Drawing } from '../gpu'
import { resizeCanvas } from '../kit'
import type { VolumeView } from '../planes/view'
import { editorOf } from '../segmentation/state'
import { visibleBlocks } from './blocks'
import { construirCoresRotulo } from './colours'
import { type Frame, frameOf, paintVolume, referenceStep, type VolumeDrawParams } from './frame'
import {
  criarRecursos,
  descartarRecursos,
  escreverRotulos3d,
  escreverTabela2d,
  escreverVolume3d,
  type VolumeGpuResources,
  writeBytes,
} from './resources'
import { caixaRecorte, cameraOf, coloursOf, normalisedWindow, type Solid, solidOf, turnCamera } from './state'
import { construirTabela } from './transfer'
import type { VolumeTexture } from './types'
import { createWholePictures } from './whole'

const AUTO_TURN = -0.01

/** What the picture is made of. */
export const PAINTED = [
  'vista',
  'zoom',
  'deslocamento',
  'girandoAuto',
  'modo',
  'janela',
  'pontos',
  'ganho',
  'corNoExtremo',
  'iluminar',
  'ambiente',
  'difusa',
  'especular',
  'brilho',
  'cortesAtivos',
  'clips',
  'mostrarRotulos',
  'opacidadeRotulo',
  'ocultos',
  'fatorPasso',
  'version',
] as const satisfies (keyof Solid)[]

interface Scene {
  /** In layout pixels. */
  size: Pick<VolumeDrawParams, 'largura' | 'altura'>
  /** Another number for each content of the volume's arrays. */
  versions: { volume: number; labels: number }
  isTurning(): boolean
  isMoving(): boolean
  request(): void
}

/** Draws the prepared volume in one context, and gives the card what has changed since the last picture. */
export function createDrawing(gl: WebGL2RenderingContext, view: VolumeView, scene: Scene): Drawing {
  const solid = solidOf(view)
  const camera = cameraOf(view)
  const resources = criarRecursos(gl)
  const whole = createWholePictures(gl)
  const written = { volume: -1, labels: -1 }
  /** Of the last picture. */
  let last: { state: Solid; basis: Camera } | null = null

  const upload = (state: Solid, volume: VolumeTexture) => {
    const { versions } = scene
    const isNew = written.volume !== versions.volume || written.labels !== versions.labels
    if (written.volume !== versions.volume) {
      solid.setState({ meioFloatAtivo: escreverVolume3d(gl, resources.texVolume, volume) })
    }
    if (written.labels !== versions.labels) escreverRotulos3d(gl, resources.texRotulos, volume)
    Object.assign(written, versions)
    if (isNew || TABLED.some((key) => state[key] !== last?.state[key]))
      writeTables(resources, view, state, volume)
  }

  return {
    draw() {
      const state = solid.getState()
      const { preparado } = state
      if (!preparado || scene.size.largura <= 0 || scene.size.altura <= 0) return
      upload(state, preparado)
      const turning = scene.isTurning()
      if (turning) turnCamera(view, camGirar(camera.basis, 1, AUTO_TURN))
      const moving = turning || scene.isMoving()
      const { basis } = camera
      const params = { ...scene.size, ...paramsOf(view, state, preparado) }
      const full = frameOf(params, false)
      const coarse = frameOf(params, true)
      const isSame = last?.basis === basis && PAINTED.every((key) => state[key] === last?.state[key])
      last = { state, basis }
      const has = ({ width, height }: Frame) => gl.canvas.width === width && gl.canvas.height === height
      const isLate = whole.leave()
      // A click alone changes nothing.
      if (isSame && !isLate && has(full)) return
      // What changes faster than whole pictures are drawn is shown coarse, rather than not at all.
      if ((moving || isLate || whole.isSlow(full)) && !(isSame && has(coarse))) {
        resizeCanvas(gl.canvas, coarse.width, coarse.height)
        paintVolume(resources, params, basis, coarse)
      }
      if (turning) scene.request()
      if (!moving) whole.begin(full, (frame) => paintVolume(resources, params, basis, frame))
    },
    pause() {
      whole.leave()
      last = null
    },
    end() {
      whole.end()
      descartarRecursos(resources)
    },
  }
}

/** What the tables follow, beside the volume and its labels. */
const TABLED = [
  'pontos',
  'janela',
  'modo',
  'ocultos',
  'mostrarRotulos',
  'opacidadeRotulo',
  'version',
] as const satisfies (keyof Solid)[]

function writeTables(
  { gl, texTabela, texCoresRotulo, texBlocks }: VolumeGpuResources,
  view: VolumeView,
  state: Solid,
  volume: VolumeTexture,
) {
  const tissue = construirTabela(state.pontos)
  const colours = coloursOf(editorOf(view).getState().estado?.segmentos)
  const labels = construirCoresRotulo(volume.valoresRotulo, colours, state.ocultos)
  const window = normalisedWindow(state.janela, view.volume.stats)
  const shown = state.mostrarRotulos && state.opacidadeRotulo > 0 ? labels : null
  escreverTabela2d(gl, texTabela, tissue)
  escreverTabela2d(gl, texCoresRotulo, labels)
  const blocks = visibleBlocks(volume.blocos, state.modo, window, tissue, shown)
  writeBytes(gl, texBlocks, blocks, volume.blocos.grade)
}

function paramsOf(
  view: VolumeView,
  state: Solid,
  volume: VolumeTexture,
): Omit<VolumeDrawParams, 'largura' | 'altura'> {
  const { min: caixaMin, max: caixaMax } = caixaRecorte(state)
  const passoRef = referenceStep(volume.voxel)
  return {
    ...volume,
    ...state,
    caixaMin,
    caixaMax,
    janelaNorm: normalisedWindow(state.janela, view.volume.stats),
    passo: passoRef * state.fatorPasso,
    passoRef,
    usarRotulos: state.mostrarRotulos && volume.rotulos !== null,
  }
}
