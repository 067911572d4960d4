import type { Size } from './types'

const SVG_SCAN_CHARS = 64 * 1024

/** Pixels a unit, at 96 to the inch. */
const CSS_UNITS = new Map([
  ['', 1],
  ['px', 1],
  ['pt', 96 / 72],
  ['pc', 16],
  ['mm', 96 / 25.4],
  ['cm', 96 / 2.54],
  ['in', 96],
  ['q', 96 / 25.4 / 4],
])

/** From the tag's width and height, each completed by the viewBox where it is missing. */
export function svgSize(bytes: Buffer): Size {
  const tag = startTag(bytes.toString('utf8', 0, SVG_SCAN_CHARS))
  const width = cssLengthToPixels(attributeValue(tag, 'width'))
  const height = cssLengthToPixels(attributeValue(tag, 'height'))
  const box = attributeValue(tag, 'viewBox')
    .split(/[\s,]+/)
    .map(Number.parseFloat)
  const [, , boxWidth = 0, boxHeight = 0] = box.every(Number.isFinite) ? box.map(Math.abs) : []
  const boxed = boxWidth > 0 && boxHeight > 0
  return {
    width: Math.round(width || (boxed ? boxWidth : 0)),
    height: Math.round(height || (boxed ? boxHeight : 0)),
  }
}

/** Up to where it closes; empty when it doesn't. */
function startTag(text: string): string {
  const start = text.search(/<svg(?!\w)/i)
  return start < 0 ? '' : text.slice(start, text.indexOf('>', start) + 1)
}

function attributeValue(tag: string, name: string): string {
  const found = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i').exec(tag)
  return (found?.[1] ?? found?.[2] ?? '').trim()
}

/** 0 for what gives no length of its own, like "100%". */
function cssLengthToPixels(text: string): number {
  const [, number, unit = ''] =
    /^([+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?)\s*([a-z%]*)$/.exec(text) ?? []
  const value = Number(number)
  return value > 0 && Number.isFinite(value) ? value * (CSS_UNITS.get(unit) ?? 0) : 0
}
