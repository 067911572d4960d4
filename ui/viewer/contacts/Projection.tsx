/*
 * Draws the contacts on a canvas as seen along one axis, and turns a click back into a contact.
 * Each drawing works out one scale and origin for the whole scene and keeps them in a ref; the
 * click reads the same numbers, so that what is hit is what was drawn. Places stay in millimetres
 * until `escala`, in pixels per millimetre, is applied.
 */
import { useRef } from 'react'
import { useCanvas } from '../kit'
import type { ElectrodeShaft } from './shafts'
import type { AxisPair } from './state'
import type { ContactRecord } from './table'

/**
 * The first axis goes across, the second up. `as const` keeps the letters as literal types, so
 * that they can index a contact, and `satisfies` demands an entry for each plane.
 */
export const PLANOS = { xy: ['x', 'y'], xz: ['x', 'z'], yz: ['y', 'z'] } as const satisfies Record<
  AxisPair,
  unknown
>

const CORES = [
  '#22d3ee',
  '#f59e0b',
  '#a78bfa',
  '#34d399',
  '#fb7185',
  '#60a5fa',
  '#facc15',
  '#f472b6',
  '#4ade80',
  '#c084fc',
]
export const COR_REVISAR = '#fb7185'
const GRID_MM = 10
/** From a contact's middle, in pixels. */
const HIT = 14

/**
 * The colours start over after the tenth: index 12 gives the third. The legend calls this with the
 * same index as the drawing, or the two would disagree.
 */
export function corDoEletrodo(index: number): string {
  return CORES[index % CORES.length]!
}

interface ProjectionProps {
  plano: AxisPair
  eletrodos: readonly ElectrodeShaft[]
  selecionado: string | null
  emRevisao: ReadonlySet<string>
  onSelecionar(nome: string): void
  /** Accessible name. */
  label: string
  rotuloA: string
  rotuloB: string
}

/** The contacts seen along one axis, each electrode in its colour. */
export function PainelProjecao(props: ProjectionProps) {
  const { plano, eletrodos, selecionado, emRevisao, rotuloA, rotuloB, label, onSelecionar } = props
  const [a, b] = PLANOS[plano]
  // Null until contacts have been drawn, and again when there are none; clicks do nothing then.
  const scene = useRef<ReturnType<typeof escalaDaCena>>(null)
  const canvas = useCanvas(
    (context, width, height) => {
      // A canvas cannot resolve CSS variables by itself, so they are read from its computed style
      // at each drawing.
      const colour = (token: string) => getComputedStyle(context.canvas).getPropertyValue(token)
      const contacts = eletrodos.flatMap(({ contatos }) => contatos)
      scene.current = contacts.length ? escalaDaCena(contacts, a, b, width, height) : null
      if (!scene.current) return
      const { escala, ox, oy } = scene.current
      context.fillStyle = colour('--line')
      const step = GRID_MM * escala
      if (step > 6) {
        for (let x = ox % step; x < width; x += step) context.fillRect(Math.round(x), 0, 1, height)
        for (let y = oy % step; y < height; y += step) context.fillRect(0, Math.round(y), width, 1)
      }
      context.font = `11px ${colour('--font')}`
      for (const [i, { nome, contatos }] of eletrodos.entries()) {
        // Pixels grow downwards while the axis grows upwards, hence the minus for the second one.
        const at = (contact: ContactRecord) => [ox + contact[a] * escala, oy - contact[b] * escala] as const
        const first = at(contatos[0]!)
        context.fillStyle = context.strokeStyle = corDoEletrodo(i)
        // A straight line from the first contact to the last, not through those between, so that a
        // contact off the line is seen to be off. The opacity must be back at 1 before the dots.
        context.globalAlpha = 0.7
        context.lineWidth = 1.4
        context.beginPath()
        context.moveTo(...first)
        context.lineTo(...at(contatos.at(-1)!))
        context.stroke()
        context.globalAlpha = 1
        for (const contact of contatos) {
          const isQueued = emRevisao.has(contact.nome)
          context.beginPath()
          context.arc(...at(contact), isQueued ? 5 : 3.6, 0, 2 * Math.PI)
          context.fill()
          if (isQueued) ring(context, COR_REVISAR, 1.6)
          // The ring of the selected contact needs a path of its own; without a new one the dot's
          // outline would be stroked again.
          if (contact.nome !== selecionado) continue
          context.beginPath()
          context.arc(...at(contact), 9, 0, 2 * Math.PI)
          ring(context, colour('--text'), 2)
        }
        context.fillText(nome, first[0] + 8, first[1] - 8)
      }
      context.fillStyle = colour('--dim')
      context.fillText(rotuloA, width - 42, height - 8)
      context.fillText(rotuloB, 8, 14)
    },
    [plano, eletrodos, selecionado, emRevisao, rotuloA, rotuloB],
  )
  const choose = (event: React.MouseEvent) => {
    if (!scene.current) return
    const { escala, ox, oy } = scene.current
    const box = event.currentTarget.getBoundingClientRect()
    const [x, y] = [event.clientX - box.left, event.clientY - box.top]
    // Infinity lets the first contact win whatever its distance. Of two equally near, the earlier
    // one stays.
    let nearest = { nome: '', distance: Infinity }
    for (const { contatos } of eletrodos) {
      for (const contact of contatos) {
        const distance = Math.hypot(ox + contact[a] * escala - x, oy - contact[b] * escala - y)
        if (distance < nearest.distance) nearest = { nome: contact.nome, distance }
      }
    }
    if (nearest.distance <= HIT) onSelecionar(nearest.nome)
  }
  // The queue and the table beside it do the same by keyboard.
  return (
    <div className="scene projection">
      <canvas ref={canvas} role="img" aria-label={label} onClick={choose} />
    </div>
  )
}

/**
 * Strokes the path that is current, then puts colour and width back for whatever is drawn next.
 */
function ring(context: CanvasRenderingContext2D, colour: string, width: number) {
  const { strokeStyle, lineWidth } = context
  context.strokeStyle = colour
  context.lineWidth = width
  context.stroke()
  Object.assign(context, { strokeStyle, lineWidth })
}

const MARGIN = { across: 48, along: 36 }

/** One scale for both axes, with all contacts in sight; `ox` and `oy` are where 0 lies. */
function escalaDaCena(contacts: ContactRecord[], a: 'x' | 'y', b: 'y' | 'z', width: number, height: number) {
  // The span is at least 1 mm, so a single contact, or all at one height, does not lead to a
  // division by zero.
  const range = (axis: 'x' | 'y' | 'z') => {
    const places = contacts.map((contact) => contact[axis])
    const [low, high] = [Math.min(...places), Math.max(...places)]
    return { middle: (low + high) / 2, span: Math.max(high - low, 1) }
  }
  const [across, up] = [range(a), range(b)]
  const room = [Math.max(1, width - 2 * MARGIN.across), Math.max(1, height - 2 * MARGIN.along)] as const
  // The tighter axis decides. With x from 0 to 40 in a width of 496, the room is 400 and the scale
  // 10, if the height allows it; `ox` is 248 - 20 * 10 = 48, so 0 lies on the left margin and 40
  // at 448, on the right one.
  const escala = Math.min(room[0] / across.span, room[1] / up.span)
  return { escala, ox: width / 2 - across.middle * escala, oy: height / 2 + up.middle * escala }
}
