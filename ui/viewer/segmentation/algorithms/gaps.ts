import type { Triple } from '../../../../shared/imaging'
import { edtQuadrada, INF_DT } from './distances'
import { centreOf, maskIn, type Outline, type Pair, partAround } from './drawings'

/** Two drawings that may be of one structure, with nothing of it on the slices between. */
export interface Link {
  lower: Outline
  upper: Outline
  /** How many positions both have. */
  shared: number
}

type MayJoin = (a: Outline, b: Outline) => boolean

/**
 * The gaps between a segment's drawings that are to be filled, each with what links the drawings below and above it. A
 * drawing goes on to those that overlap it next, else to the nearest, no further aside than it is wide. Unless the segment
 * is a single structure, no gap is longer than twice its width, and none leads aside from where one lesion ends to where
 * another does, nor past a slice that shows others alone. What was drawn slice by slice has ended where several slices show
 * the segment elsewhere alone.
 */
export function gapsBetween(
  drawings: readonly Outline[],
  alvo: number,
  size: Triple,
  pixelMm: Pair,
  sliceMm: number,
): Link[][] {
  // What was added to a class may belong to any of its lesions.
  const mayJoin: MayJoin = (a, b) => a.label === b.label || a.label === alvo || b.label === alvo
  const links = overlaps(drawings, mayJoin)
  const overlapping = new Set(links.flatMap(({ lower, upper }) => [lower, upper]))
  links.push(...neighbours(drawings, links, size, pixelMm, mayJoin))
  const below = nearestSlices(links, 'upper')
  const above = nearestSlices(links, 'lower')
  const isLone = groupsOf(links).length === 1 && drawings.every((one) => below.has(one) || above.has(one))

  /** Of each drawing, the steps from it to what it touches below and above. */
  const steps = new Map(drawings.map((one) => [one, [] as Link[]]))
  for (const step of touching(drawings, size, mayJoin)) {
    steps.get(step.lower)!.push(step)
    steps.get(step.upper)!.push(step)
  }
  const goesUp = (one: Outline) => steps.get(one)!.some(({ lower }) => lower === one)
  const goesDown = (one: Outline) => steps.get(one)!.some(({ upper }) => upper === one)
  /** On every how many slices the structure is drawn there. */
  const paceOf = (one: Outline) =>
    Math.min(...steps.get(one)!.map(({ lower, upper }) => upper.slice - lower.slice))
  /** How many times as far apart two drawings are as the structure is drawn below and above. */
  const paces = ({ lower, upper }: Link) =>
    (upper.slice - lower.slice) / Math.max(paceOf(lower), paceOf(upper))
  const lacksSeveral = (link: Link) => paces(link) > 2
  const drawn = [...new Set(drawings.map(({ slice }) => slice))]
  /** On how many slices between only others are drawn. */
  const drawnBetween = ({ lower, upper }: Link) => drawn.indexOf(upper.slice) - drawn.indexOf(lower.slice) - 1
  const isOne = (link: Link) => {
    const { lower, upper, shared } = link
    if (2 * shared >= Math.min(lower.pixels.length, upper.pixels.length)) return true
    if (steps.get(lower)!.some((step) => step.upper === upper)) return !lacksSeveral(link)
    const isNext = above.get(lower) === upper.slice && below.get(upper) === lower.slice
    return isNext && steps.get(lower)!.length + steps.get(upper)!.length === 0
  }
  const leadsAstray = (link: Link) => {
    if (isLone || link.shared > 0) return false
    return (overlapping.has(link.lower) && overlapping.has(link.upper)) || drawnBetween(link) > 0
  }
  /**
   * Whether a drawing that came from aside would have to turn back to go on, as a rib would to reach the next one. `isStray` answers
   * for those that came from nowhere.
   */
  const turnsBack = (last: Outline, next: Outline, isStray: boolean) => {
    const before = steps.get(last)!.map(({ lower, upper }) => (lower === last ? upper : lower))
    const others = before.filter((one) => one !== next)
    if (!others.length) return isStray
    const [came, goes] = [wayMm(others, [last]), wayMm([last], [next])]
    return came[0] * goes[0] + came[1] * goes[1] < 0 && Math.hypot(...came) > widthOf(last, pixelMm) / 8
  }
  const wayMm = (from: readonly Outline[], to: readonly Outline[]): Pair => {
    const [a, b] = [centreOf(from, size[0]), centreOf(to, size[0])]
    return [(b[0] - a[0]) * pixelMm[0], (b[1] - a[1]) * pixelMm[1]]
  }
  /** Whether nothing is lacking: both are drawn on, as neighbouring ribs are, or the segment is known to be elsewhere. */
  const isFinished = (link: Link) => {
    const { lower, upper } = link
    const between = drawnBetween(link)
    if (between === 0)
      return paces(link) > 1 && turnsBack(lower, upper, false) && turnsBack(upper, lower, false)
    const [hasNext, hasLast] = [goesUp(lower), goesDown(upper)]
    if (between > 1) return lacksSeveral(link) || hasNext || hasLast
    if (hasNext === hasLast) return hasNext
    return hasNext ? turnsBack(upper, lower, true) : turnsBack(lower, upper, true)
  }
  const isNear = ({ lower, upper }: Link, emptyMm: number) => {
    const [narrow, wide] = lower.pixels.length < upper.pixels.length ? [lower, upper] : [upper, lower]
    // Where a structure ends, it may do so in a dot.
    const isTip = !(narrow === lower ? below : above).has(narrow)
    return emptyMm <= Math.max(2 * widthOf(narrow, pixelMm), isTip ? widthOf(wide, pixelMm) : 0)
  }
  const bySlices = new Map<string, Link[]>()
  for (const link of links) {
    const emptyMm = (link.upper.slice - link.lower.slice - 1) * sliceMm
    const isNearby = isNear(link, emptyMm)
    const isFilled = isLone && !lacksSeveral(link) ? isOne(link) || isNearby : isOne(link) && isNearby
    if (emptyMm === 0 || !isFilled || leadsAstray(link) || isFinished(link)) continue
    const slices = `${link.lower.slice}-${link.upper.slice}`
    if (!bySlices.get(slices)?.push(link)) bySlices.set(slices, [link])
  }
  return [...bySlices.values()].flatMap(groupsOf)
}

/** Those that lie one above the other, without a way from one to the other by others between them. */
function overlaps(drawings: readonly Outline[], mayJoin: MayJoin): Link[] {
  const below = new Map<Outline, Map<Outline, number>>()
  const latest: Outline[] = []
  /** On the same slice, of an island the ring around it. */
  const around = new Map<Outline, Outline>()
  for (const slice of new Set(drawings.map((drawing) => drawing.slice))) {
    const onSlice = drawings.filter((drawing) => drawing.slice === slice)
    for (const drawing of onSlice) {
      const shared = new Map<Outline, number>()
      const { pixels } = drawing
      for (let first = 0, end = 0; first < pixels.length; first = end) {
        const found = latest[pixels[first]!]
        while (end < pixels.length && latest[pixels[end]!] === found) end++
        for (let lower = found; lower; lower = around.get(lower)) {
          if (mayJoin(lower, drawing)) shared.set(lower, end - first + (shared.get(lower) ?? 0))
        }
      }
      below.set(drawing, shared)
    }
    for (const drawing of onSlice.toSorted((a, b) => b.pixels.length - a.pixels.length)) {
      const ring = latest[drawing.pixels[0]!]
      if (ring?.slice === drawing.slice) around.set(drawing, ring)
      for (const at of drawing.pixels) latest[at] = drawing
    }
  }
  const leadsTo = (from: Outline, to: Outline): boolean => {
    const reached = new Set([from])
    for (const one of reached) {
      if (one === to) return true
      if (one.slice > to.slice) for (const next of below.get(one)!.keys()) reached.add(next)
    }
    return false
  }
  return [...below].flatMap(([upper, under]) =>
    [...under]
      .filter(([lower]) => ![...under.keys()].some((other) => other !== lower && leadsTo(other, lower)))
      .map(([lower, shared]) => ({ lower, upper, shared })),
  )
}

/** Those on one drawn slice and the next that touch, be it by a corner. */
function touching(drawings: readonly Outline[], [columns, rows]: Triple, mayJoin: MayJoin): Link[] {
  // An empty column keeps the end of each row apart from where the next one begins.
  const width = columns + 1
  const around = [-1, 0, 1].flatMap((column) => [column - width, column, column + width])
  // Of the drawing at each position, its number from 1 on.
  let [below, own] = [new Int32Array(width * rows), new Int32Array(width * rows)]
  return drawings.flatMap((upper, i) => {
    if (upper.slice !== drawings[i - 1]?.slice) [below, own] = [own, below.fill(0)]
    const touched = new Set<number>()
    let found = 0
    for (const pixel of upper.pixels) {
      const at = pixel + Math.floor(pixel / columns)
      own[at] = i + 1
      for (const step of around) {
        const number = below[at + step]
        if (!number || number === found) continue
        touched.add(number)
        found = number
      }
    }
    return [...touched]
      .map((number) => ({ lower: drawings[number - 1]!, upper, shared: 0 }))
      .filter(({ lower }) => mayJoin(lower, upper))
  })
}

/** Joins drawings without a link to one side with the nearest there that have none to this side. */
function neighbours(
  drawings: readonly Outline[],
  links: readonly Link[],
  size: Triple,
  pixelMm: Pair,
  mayJoin: MayJoin,
): Link[] {
  /** For each, the nearest of those that came before it. */
  const look = (inOrder: readonly Outline[], hasBefore: Set<Outline>, hasAfter: Set<Outline>) => {
    const latest: Outline[] = []
    return inOrder.flatMap((drawing) => {
      let near: Outline | undefined
      let leastMm = Infinity
      if (!hasBefore.has(drawing)) {
        forEachNear(drawing, size, pixelMm, (at, mm) => {
          const other = latest[at]
          if (!other || other.slice === drawing.slice || !mayJoin(other, drawing)) return
          const away = near
            ? Math.abs(other.slice - drawing.slice) - Math.abs(near.slice - drawing.slice)
            : -1
          if (away > 0 || (away === 0 && mm >= leastMm)) return
          near = other
          leastMm = mm
        })
      }
      if (!hasAfter.has(drawing)) for (const at of drawing.pixels) latest[at] = drawing
      return near ? [[near, drawing] as const] : []
    })
  }
  const [hasBelow, hasAbove] = [endsOf(links, 'upper'), endsOf(links, 'lower')]
  const upward = look(drawings, hasBelow, hasAbove)
  const downward = look(drawings.toReversed(), hasAbove, hasBelow)
  return [
    ...upward.map(([lower, upper]) => ({ lower, upper, shared: 0 })),
    ...downward.map(([upper, lower]) => ({ lower, upper, shared: 0 })),
  ]
}

/** Visits the positions that lie, from border to border, no further from a drawing than it is wide. */
function forEachNear(drawing: Outline, size: Triple, pixelMm: Pair, visit: (at: number, mm: number) => void) {
  const most = widthOf(drawing, pixelMm)
  const reach = pixelMm.map((mm) => 1 + Math.ceil(most / mm)) as [number, number]
  const part = partAround([drawing], reach, size)
  const { left, top, width, height } = part
  const field = Float32Array.from(maskIn(part, [drawing], size[0]), (isInside) => (isInside ? 0 : INF_DT))
  edtQuadrada(field, [width, height, 1], [...pixelMm, 1])
  const pixel = (pixelMm[0] + pixelMm[1]) / 2
  for (let i = 0; i < field.length; i++) {
    const mm = Math.sqrt(field[i]!) - pixel
    if (mm <= most) visit(left + (i % width) + size[0] * (top + Math.floor(i / width)), mm)
  }
}

/** That of a disc as large as the drawing. */
function widthOf({ pixels }: Outline, [a, b]: Pair): number {
  return 2 * Math.sqrt((pixels.length * a * b) / Math.PI)
}

function endsOf(links: readonly Link[], end: 'lower' | 'upper'): Set<Outline> {
  return new Set(links.map((link) => link[end]))
}

/** For each drawing that is an end of links, the slice where the nearest of the other ends lies. */
function nearestSlices(links: readonly Link[], end: 'lower' | 'upper'): Map<Outline, number> {
  const slices = new Map<Outline, number>()
  for (const link of links) {
    const { slice } = link[end === 'lower' ? 'upper' : 'lower']
    const before = slices.get(link[end]) ?? slice
    slices.set(link[end], end === 'lower' ? Math.min(before, slice) : Math.max(before, slice))
  }
  return slices
}

/** Links that share drawings, directly or by others. */
function groupsOf(links: readonly Link[]): Link[][] {
  const parents = new Map<Outline, Outline>()
  const rootOf = (one: Outline) => {
    let root = one
    while (parents.has(root)) root = parents.get(root)!
    return root
  }
  for (const { lower, upper } of links) {
    const [a, b] = [rootOf(lower), rootOf(upper)]
    if (a !== b) parents.set(b, a)
  }
  const groups = new Map<Outline, Link[]>()
  for (const link of links) {
    const root = rootOf(link.lower)
    if (!groups.get(root)?.push(link)) groups.set(root, [link])
  }
  return [...groups.values()]
}
