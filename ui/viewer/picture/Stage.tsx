import { type KeyboardEvent, type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { RasterPicture } from '../../../shared/imaging'
import { baseName, classes, Loading, useI18n } from '../../shell'
import {
  ajustarAJanela,
  aplicarTransformacao,
  descreverViewport,
  imagemParaTela,
  type Point,
  pixelRatio,
  telaParaImagem,
  useCanvas,
  useWheel,
  type ViewportControls,
} from '../kit'
import type { PictureActions } from './actions'
import { play } from './animation'
import { type Decoded, drawOnWhite, valueAt } from './decode'
import { type Levels, levelFor } from './levels'
import { desenharRegua, type Ruler } from './ruler'

interface StageProps {
  raster: RasterPicture
  decoded: Decoded | null
  levels: Levels | null
  view: ViewportControls
  fitted: object | null
  /** The person has chosen a size: from now on the picture keeps it. */
  onFree(): void
  actions: PictureActions
  measuring: boolean
  onMeasuring(measuring: boolean): void
  rulers: Ruler[]
  onRuler(ruler: Ruler): void
}

const PASSO_SETA = 40
/** In pixels of the picture, on both axes: less is a click. */
const SHORTEST_RULER = 1.5

interface Probe {
  x: number
  y: number
  value: string
}

export function Stage(props: StageProps) {
  const { raster, decoded, levels, view, fitted, onFree, actions, measuring, onMeasuring, rulers, onRuler } =
    props
  const { t, local } = useI18n()
  const { viewport } = view
  const stage = useRef<HTMLDivElement>(null)
  const [probe, setProbe] = useState<Probe | null>(null)
  const [sketch, setSketch] = useState<Ruler | null>(null)
  const drag = useRef<AbortController>(null)
  const rulerCount = useRef(0)
  const film = useFilm(raster, decoded)
  const { width = 0, height = 0 } = decoded ?? {}

  const fittedTo = useRef<unknown[]>([])
  const paint = (context: CanvasRenderingContext2D, stageWidth: number, stageHeight: number) => {
    if (!levels) return
    let shown = viewport
    const occasion = [fitted, stageWidth, stageHeight, viewport.rotation]
    if (fitted && occasion.some((value, i) => value !== fittedTo.current[i])) {
      fittedTo.current = occasion
      shown = ajustarAJanela(viewport, width, height, stageWidth, stageHeight)
      view.setViewport(shown)
    }
    context.save()
    aplicarTransformacao(context, shown, stageWidth, stageHeight)
    // From twice its size on, a picture shows its pixels.
    context.imageSmoothingEnabled = shown.zoom < 2
    const image = film?.canvas ?? levelFor(levels, width * shown.zoom * pixelRatio())
    context.drawImage(image, -width / 2, -height / 2, width, height)
    context.restore()
    const toStage = ({ x, y }: Point) => imagemParaTela(shown, x, y, stageWidth, stageHeight, width, height)
    for (const ruler of rulers) desenharRegua(context, ruler, toStage, false)
    if (sketch) desenharRegua(context, sketch, toStage, true)
  }
  const canvas = useCanvas(paint, [viewport, fitted, levels, film, rulers, sketch, local])

  const wheel = useWheel((event) => {
    if (event.deltaY === 0) return event.preventDefault()
    onFree()
    view.onWheel(event)
  })

  const pointUnder = ({ clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Point | null => {
    const box = stage.current!.getBoundingClientRect()
    const [x, y] = [clientX - box.left, clientY - box.top]
    return telaParaImagem(viewport, x, y, box.width, box.height, width, height)
  }
  // A drag outlives its drawing: the wheel and the keys may change the view meanwhile.
  const latestPointUnder = useRef(pointUnder)
  useLayoutEffect(() => {
    latestPointUnder.current = pointUnder
  })
  const move = (event: MouseEvent) => {
    const point = decoded && pointUnder(event)
    if (!point) return setProbe(null)
    const [x, y] = [Math.floor(point.x), Math.floor(point.y)]
    setProbe({ x, y, value: valueAt(decoded, x, y) ?? '—' })
  }

  const press = (event: MouseEvent<HTMLDivElement>) => {
    if (!measuring || event.button !== 0 || event.shiftKey || event.altKey) return view.onMouseDown(event)
    const a = pointUnder(event)
    stage.current!.focus({ preventScroll: true })
    if (!a) return
    event.preventDefault()
    let ruler: Ruler = { id: `r${++rulerCount.current}`, a, b: a }
    setSketch(ruler)
    drag.current?.abort()
    const following = new AbortController()
    drag.current = following
    const follow = (move: globalThis.MouseEvent) => {
      ruler = { ...ruler, b: latestPointUnder.current(move) ?? ruler.b }
      setSketch(ruler)
    }
    const release = (up: globalThis.MouseEvent) => {
      follow(up)
      following.abort()
      setSketch(null)
      const { b } = ruler
      if (Math.max(Math.abs(b.x - a.x), Math.abs(b.y - a.y)) >= SHORTEST_RULER) onRuler(ruler)
    }
    window.addEventListener('mousemove', follow, following)
    window.addEventListener('mouseup', release, following)
  }
  useEffect(() => () => drag.current?.abort(), [])

  const keys: Record<string, () => void> = {
    '+': actions.zoomIn,
    '=': actions.zoomIn,
    '-': actions.zoomOut,
    _: actions.zoomOut,
    0: actions.fit,
    1: actions.actualSize,
    r: actions.turnRight,
    R: actions.turnLeft,
    h: actions.mirrorH,
    H: actions.mirrorH,
    v: actions.mirrorV,
    V: actions.mirrorV,
    ArrowLeft: () => actions.pan(PASSO_SETA, 0),
    ArrowRight: () => actions.pan(-PASSO_SETA, 0),
    ArrowUp: () => actions.pan(0, PASSO_SETA),
    ArrowDown: () => actions.pan(0, -PASSO_SETA),
    ...(measuring && { Escape: () => onMeasuring(false) }),
  }
  const pressKey = (event: KeyboardEvent) => {
    const action = keys[event.key]
    if (!action || event.ctrlKey || event.metaKey || event.altKey) return
    event.preventDefault()
    action()
  }

  const { rotation, flipH, flipV } = viewport
  const mirrored = `${flipH ? ' ↔' : ''}${flipV ? ' ↕' : ''}`
  const turned = [
    rotation !== 0 && t('raster.aviso.girada', { graus: rotation }),
    mirrored && t('raster.aviso.espelhada') + mirrored,
  ].filter(Boolean)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      ref={stage}
      role="group"
      className={classes('stage', measuring && 'measuring', view.arrastando && 'dragging')}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: its keys move the picture
      tabIndex={0}
      aria-label={t('raster.palco.aria', {
        arquivo: baseName(raster.filePath),
        largura: width,
        altura: height,
      })}
      onMouseDown={press}
      onMouseMove={move}
      onMouseLeave={() => setProbe(null)}
      onDoubleClick={() => measuring || (fitted ? actions.actualSize() : actions.fit())}
      onContextMenu={(event) => event.preventDefault()}
      onKeyDown={pressKey}
    >
      <div ref={wheel}>
        <canvas ref={canvas} />
      </div>
      {!decoded && <Loading text={t('raster.decodificando')} />}
      <span className="name">{raster.format.toUpperCase()}</span>
      {turned.length > 0 && (
        <span className="turned" title={t('raster.transformacao.aviso_dica')}>
          ⚠ {turned.join(' · ')}
        </span>
      )}
      {decoded && (
        <span className="read">
          <span>
            {width} × {height} px{probe && ` · (${probe.x}, ${probe.y}) = ${probe.value}`}
          </span>
          <span>
            {fitted && `${t('raster.info.ajustada')} · `}
            {descreverViewport(viewport)}
          </span>
        </span>
      )}
    </div>
  )
}

/** The frame that an animated picture is at. What is read and measured stays with its first one. */
function useFilm(raster: RasterPicture, decoded: Decoded | null): { canvas: HTMLCanvasElement } | null {
  const [film, setFilm] = useState<{ canvas: HTMLCanvasElement } | null>(null)
  useEffect(() => {
    if (raster.format !== 'gif' || !decoded) return
    const canvas = document.createElement('canvas')
    canvas.width = decoded.width
    canvas.height = decoded.height
    const context = canvas.getContext('2d')
    const stop = play(raster.dataUrl, (frame) => {
      if (context) drawOnWhite(context, frame)
      setFilm({ canvas })
    })
    return () => {
      stop()
      setFilm(null)
    }
  }, [raster, decoded])
  return film
}
