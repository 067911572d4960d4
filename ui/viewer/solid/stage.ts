import { createSurface, type Drawing, type Surface } from '../gpu'
import { resizeCanvas } from '../kit'
import type { VolumeView } from '../planes/view'
import { editorOf } from '../segmentation/state'
import { visibleBlocks } from './blocks'
import { camGirar, camOrtonormalizar } from './camera'
import { construirCoresRotulo } from './colours'
import { frameOf, paintVolume, type VolumeDrawParams } from './frame'
import { followGestures } from './gestures'
import {
  criarRecursos,
  descartarRecursos,
  escreverRotulos3d,
  escreverTabela2d,
  escreverVolume3d,
  sondarCapacidade,
  writeBytes,
} from './resources'
import { caixaRecorte, cameraOf, coloursOf, normalisedWindow, type Solid, solidOf } from './state'
import { construirTabela } from './transfer'
import type { TransferTable, VolumeTexture } from './types'
import { LIMITE_BYTES_TEXTURA, prepararVolume, reamostrarRotulos } from './volume'
import { createWholePictures } from './whole'

/** What remains after the last movement until the picture is drawn whole. */
const ESPERA_REFINO = 170
const AUTO_TURN = -0.01

export interface Stage {
  retry(): void
  end(): void
}

/** What the picture is made of. */
const PAINTED = [
  'carimboCamera',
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
  'cortes',
  'mostrarRotulos',
  'opacidadeRotulo',
  'ocultos',
  'fatorPasso',
  'contador',
] as const satisfies (keyof Solid)[]

/** Keeps the volume prepared and drawn in `element`, and follows the pointer over it. */
export function mountStage(view: VolumeView, element: HTMLElement): Stage {
  const solid = solidOf(view)
  const camera = cameraOf(view)
  const editor = editorOf(view)
  const size = { largura: 0, altura: 0 }
  /** Another number for each content that the card doesn't have yet. */
  const versions = { volume: 0, labels: 0 }
  let surface: Surface | null = null
  let refinement = 0
  let preparation = 0

  const isTurning = () => solid.getState().girandoAuto && !reducedMotion.matches
  const marcarInteracao = () => {
    clearTimeout(refinement)
    refinement = window.setTimeout(() => {
      refinement = 0
      surface?.request()
    }, ESPERA_REFINO)
  }

  const setUp = (gl: WebGL2RenderingContext): Drawing => {
    const resources = criarRecursos(gl)
    const whole = createWholePictures(gl)
    const written = { volume: -1, labels: -1 }
    let last: { state: Solid; tables: Tables } | null = null

    const upload = (state: Solid, volume: VolumeTexture) => {
      if (written.volume !== versions.volume) {
        const meioFloatAtivo = escreverVolume3d(gl, resources.texVolume, volume)
        solid.setState({ meioFloatAtivo })
      }
      if (written.labels !== versions.labels) escreverRotulos3d(gl, resources.texRotulos, volume)
      const isNew = written.volume !== versions.volume || written.labels !== versions.labels
      if (!isNew && last && TABLED.every((key) => state[key] === last!.state[key])) return
      Object.assign(written, versions)
      const tables = tablesOf(view, state, volume)
      escreverTabela2d(gl, resources.texTabela, tables.transfer)
      escreverTabela2d(gl, resources.texCoresRotulo, tables.labels)
      writeBytes(gl, resources.texBlocos, tables.blocks, volume.blocos.grade)
      last = { state, tables }
    }

    return {
      draw() {
        const state = solid.getState()
        const { preparado } = state
        if (!preparado || size.largura <= 0 || size.altura <= 0) return
        upload(state, preparado)
        const turning = isTurning()
        if (turning) camera.basis = camOrtonormalizar(camGirar(camera.basis, 1, AUTO_TURN))
        const params = { ...size, ...paramsOf(view, state, preparado) }
        const moving = turning || refinement !== 0
        const { basis } = camera
        const full = frameOf(params, false)
        const isLate = whole.leave()
        if (moving || isLate || whole.isSlow(full)) {
          const coarse = frameOf(params, true)
          resizeCanvas(gl.canvas, coarse.width, coarse.height)
          paintVolume(resources, params, basis, coarse)
        }
        if (turning) surface?.request()
        if (!moving) whole.begin(full, (frame) => paintVolume(resources, params, basis, frame))
      },
      pause: () => void whole.leave(),
      end() {
        whole.end()
        descartarRecursos(resources)
      },
    }
  }

  const prepare = () => {
    clearTimeout(preparation)
    const { ok, motivo, ladoMaximo } = sondarCapacidade()
    if (!ok) {
      solid.setState({ erroPreparo: motivo })
      return
    }
    // The page first shows that it is at work.
    preparation = window.setTimeout(() => {
      const { frame } = view.getState()
      const { dims, header, stats } = view.volume
      const count = dims[0] * dims[1] * dims[2]
      if (frame.data.length < count) {
        solid.setState({ preparado: null, erroPreparo: 'volume3d.erro.dados_incompletos' })
        return
      }
      try {
        const preparado = prepararVolume(
          frame.data,
          dims,
          [header.pixDims[0], header.pixDims[1], header.pixDims[2]],
          stats,
          editor.getState().estado?.rotulos ?? null,
          header.orientation,
          ladoMaximo,
          2 * count <= LIMITE_BYTES_TEXTURA,
          solid.getState().preparado ?? undefined,
        )
        versions.volume++
        versions.labels++
        solid.setState(({ contador }) => ({ preparado, contador: contador + 1, erroPreparo: null }))
      } catch (error) {
        console.error(error)
        solid.setState({ preparado: null, erroPreparo: 'volume3d.erro.preparo' })
        return
      }
      surface ??= createSurface(element, {
        attributes: ATTRIBUTES,
        setUp,
        onState: (motor) => solid.setState({ motor }),
      })
      surface.show(view.getState().displayed)
    })
  }

  const relabel = () => {
    const { preparado } = solid.getState()
    if (!preparado) return
    const { dims, header } = view.volume
    reamostrarRotulos(preparado, editor.getState().estado?.rotulos ?? null, dims, header.orientation)
    versions.labels++
    solid.setState(({ contador }) => ({ contador: contador + 1 }))
  }

  const observer = new ResizeObserver(([entry]) => {
    size.largura = entry!.contentRect.width
    size.altura = entry!.contentRect.height
    surface?.request()
  })
  observer.observe(element)
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)')
  const stopTurning = () => reducedMotion.matches && solid.setState({ girandoAuto: false })
  reducedMotion.addEventListener('change', stopTurning)
  stopTurning()

  const unsubscribe = [
    solid.subscribe((state, before) => {
      if (PAINTED.some((key) => state[key] !== before[key])) surface?.request()
    }),
    view.subscribe((state, before) => {
      if (state.frame !== before.frame) prepare()
      if (state.displayed !== before.displayed) surface?.show(state.displayed)
    }),
    editor.subscribe((state, before) => {
      if (state.contador !== before.contador || state.estado?.rotulos !== before.estado?.rotulos) relabel()
      else if (state.estado?.segmentos !== before.estado?.segmentos) {
        solid.setState(({ contador }) => ({ contador: contador + 1 }))
      }
    }),
    followGestures(view, element, { size, marcarInteracao, request: () => surface?.request() }),
  ]
  prepare()

  return {
    retry: () => surface?.retry(),
    end() {
      for (const stop of unsubscribe) stop()
      observer.disconnect()
      reducedMotion.removeEventListener('change', stopTurning)
      clearTimeout(preparation)
      clearTimeout(refinement)
      surface?.end()
      solid.setState({ preparado: null, motor: null, girandoAuto: false, arrastando: 'nenhum' })
    },
  }
}

const ATTRIBUTES: WebGLContextAttributes = {
  alpha: false,
  antialias: false,
  depth: false,
  stencil: false,
  // It is drawn on demand only, and what was shown must stay.
  preserveDrawingBuffer: true,
  powerPreference: 'high-performance',
}

interface Tables {
  transfer: TransferTable
  labels: TransferTable
  blocks: Uint8Array
}

/** What the tables follow, beside the volume and its labels. */
const TABLED = [
  'pontos',
  'janela',
  'modo',
  'ocultos',
  'mostrarRotulos',
  'opacidadeRotulo',
  'contador',
] as const satisfies (keyof Solid)[]

function tablesOf(view: VolumeView, state: Solid, volume: VolumeTexture): Tables {
  const transfer = construirTabela(state.pontos)
  const colours = coloursOf(editorOf(view).getState().estado?.segmentos)
  const labels = construirCoresRotulo(volume.valoresRotulo, colours, state.ocultos)
  const window = normalisedWindow(state.janela, view.volume.stats)
  const shownLabels = state.mostrarRotulos && state.opacidadeRotulo > 0 ? labels : null
  return { transfer, labels, blocks: visibleBlocks(volume.blocos, state.modo, window, transfer, shownLabels) }
}

function paramsOf(
  view: VolumeView,
  state: Solid,
  { extensao, voxel, grade, diagonal, rotulos }: VolumeTexture,
): Omit<VolumeDrawParams, 'largura' | 'altura'> {
  const { min: caixaMin, max: caixaMax } = caixaRecorte(state)
  const passoRef = referenceStep(voxel)
  return {
    extensao,
    voxel,
    grade,
    diagonal,
    zoom: state.zoom,
    deslocamento: state.deslocamento,
    caixaMin,
    caixaMax,
    janelaNorm: normalisedWindow(state.janela, view.volume.stats),
    passo: passoRef * state.fatorPasso,
    passoRef,
    modo: state.modo,
    corNoExtremo: state.corNoExtremo,
    iluminar: state.iluminar,
    ambiente: state.ambiente,
    difusa: state.difusa,
    especular: state.especular,
    brilho: state.brilho,
    usarRotulos: state.mostrarRotulos && rotulos !== null,
    opacidadeRotulo: state.opacidadeRotulo,
    ganho: state.ganho,
  }
}

/** The mean side of a texel, in mm. */
export function referenceStep(voxel: VolumeTexture['voxel']): number {
  return Math.max(0.001, (voxel[0] + voxel[1] + voxel[2]) / 3)
}
