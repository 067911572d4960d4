/*
 * Paints the shaded head and, over it, the electrodes and landmarks, and answers where each mark
 * landed. The mesh is drawn in the canvas's own pixels, the marks in the units of the caller's
 * width and height; both share one scale so that they stay aligned. Settings are read from the
 * store at each painting, so the caller has to paint again when they change.
 */
import type { Camera } from '../gpu'
import { createMeshPainter, packColour } from '../painted'
import { corDaDistancia, projetarEletrodos, type ScreenElectrode } from './camera'
import type { Electrodes } from './state'

const LIGHT = { ambient: 0.32, facing: 0.68 }
const GREY = [57, 65, 79] as const
const COR_MARCO = '#f59e0b'
const COR_SELECAO = '#f43f5e'
/**
 * Not scaled by the zoom. The stage also derives from it how near a click must be.
 */
export const RAIO_ELETRODO = 5

interface MarkStyle {
  corte: number
  rotulos: boolean
  isSelected: boolean
}

/** Paints the head, and what lies on it. Answers where that is. */
export type HeadPainter = (
  context: CanvasRenderingContext2D,
  size: { width: number; height: number },
  camera: Camera,
) => ScreenElectrode[]

export function createHeadPainter(bench: Electrodes): HeadPainter {
  const { malha, positions, headCentre } = bench
  const painter = createMeshPainter(malha, LIGHT)
  const [cx, cy, cz] = malha.centro
  // Positions may lie outside the mesh: with a mesh radius of 100 and an electrode 120 from the
  // centre, 120 is used. Hidden landmarks count too, so showing them doesn't change the scale.
  const radius = Math.max(malha.raio, ...positions.map(({ x, y, z }) => Math.hypot(x - cx, y - cy, z - cz)))
  return (context, { width, height }, camera) => {
    const { zoom, corte, rotulos, selected, mostrarMarcos } = bench.getState()
    // The factor 1.1 leaves a rim: 440 by 600 with a radius of 100 gives 440 / 220 = 2 pixels per
    // unit at zoom 1.
    const scale = (Math.min(width, height) / (2 * radius * 1.1)) * zoom
    // Must be read before the transform is reset below. With a value of 2, the mesh needs twice
    // the scale to lie under the marks.
    const pixels = context.getTransform().a
    context.save()
    context.setTransform(1, 0, 0, 1, 0, 0)
    const framing = { width: context.canvas.width, height: context.canvas.height, scale: scale * pixels }
    painter.paint(context, camera, framing, '#070b14', paintGrey)
    context.restore()
    // What is hidden is missing from the answer as well, so it can't be clicked.
    const shown = mostrarMarcos ? positions : bench.electrodes
    const seen = projetarEletrodos(shown, malha.centro, headCentre, camera, { width, height, scale })
    // Far marks first, so that nearer ones cover them. The copy keeps the answer in its own order.
    for (const mark of [...seen].sort((a, b) => a.z - b.z)) {
      drawMark(context, mark, { corte, rotulos, isSelected: mark.position === selected })
    }
    return seen
  }
}

function paintGrey(_: Uint32Array, light: Float32Array, out: Uint32Array) {
  for (const [i, part] of light.entries()) {
    out[i] = packColour(GREY[0] * part, GREY[1] * part, GREY[2] * part)
  }
}

function drawMark(
  context: CanvasRenderingContext2D,
  { position, px, py, frente }: ScreenElectrode,
  { corte, rotulos, isSelected }: MarkStyle,
) {
  context.globalAlpha = frente ? 1 : 0.22
  context.beginPath()
  // Electrodes are circles coloured by distance; any other role is a triangle in one fixed colour.
  if (position.papel === 'eletrodo') {
    context.arc(px, py, isSelected ? 7 : RAIO_ELETRODO, 0, 2 * Math.PI)
    context.fillStyle = corDaDistancia(position.distanciaEscalpo, corte)
  } else {
    const half = RAIO_ELETRODO + 1.5
    context.moveTo(px, py - half)
    context.lineTo(px + half, py + half)
    context.lineTo(px - half, py + half)
    context.closePath()
    context.fillStyle = COR_MARCO
  }
  context.fill()
  context.strokeStyle = isSelected ? COR_SELECAO : 'rgb(7 11 20 / 0.85)'
  context.lineWidth = isSelected ? 2.6 : 1.4
  context.stroke()
  // The selected mark keeps its name even on the far side, at full strength, hence the new alpha.
  if (isSelected || (rotulos && frente)) {
    context.globalAlpha = isSelected ? 1 : 0.9
    context.font = '11px "Plex Sans", sans-serif'
    context.textAlign = 'center'
    context.fillStyle = isSelected ? COR_SELECAO : '#e2e8f0'
    context.fillText(position.nome, px, py - 8)
  }
  // Otherwise the next thing painted would inherit the fading.
  context.globalAlpha = 1
}
