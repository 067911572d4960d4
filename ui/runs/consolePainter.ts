import type { ConsoleLine } from './events'

/** The look of a line by its kind. */
export const CLASSES_CONSOLE: Record<string, string | undefined> = {
  stdout: 'l-stdout',
  stderr: 'l-stderr',
  info: 'l-info',
  warn: 'l-warn',
  error: 'l-error',
  sys: 'l-sys',
  cmd: 'l-cmd',
}

/**
 * Lines stand in blocks, because the browser can leave out whole blocks that are out of sight. Laying out every
 * line of a run that prints 20,000 a second took 0.6 s of each second.
 */
const BLOCK = 100

/** Shows the newest lines of a console in an element, touching only what has changed. */
export class ConsolePainter {
  private last: ConsoleLine | undefined
  private count = 0

  constructor(
    private readonly element: HTMLElement,
    private readonly maxLines: number,
  ) {
    element.replaceChildren()
  }

  /**
   * Answers whether anything changed.
   * @param reading Somebody reads further up. What would push old lines out from under their eyes waits.
   */
  paint(lines: ConsoleLine[], reading = false): boolean {
    const newest = lines.at(-1)
    if (newest === this.last) return false

    // The list grows at its end and loses old lines at its start, and each line keeps its identity.
    const known = this.last ? lines.lastIndexOf(this.last) : -1
    const first = Math.max(known + 1, lines.length - this.maxLines)
    const added = lines.length - first
    if (reading && this.count + added > this.maxLines) return false
    this.drop(known < 0 ? this.count : this.count + added - this.maxLines)
    for (let i = first; i < lines.length; i++) this.append(lines[i]!)
    this.last = newest
    return true
  }

  private append({ kind, text }: ConsoleLine) {
    let block = this.element.lastElementChild
    if (!block || block.childElementCount === BLOCK) {
      block = document.createElement('div')
      block.className = 'log'
      this.element.append(block)
    }
    const line = document.createElement('div')
    line.className = CLASSES_CONSOLE[kind] ?? 'l-stdout'
    line.textContent = text
    block.append(line)
    this.count++
  }

  private drop(lines: number) {
    for (let left = lines; left > 0; ) {
      const oldest = this.element.firstElementChild
      if (!oldest) break
      const size = oldest.childElementCount
      if (size <= left) oldest.remove()
      else for (let i = 0; i < left; i++) oldest.firstElementChild!.remove()
      this.count -= Math.min(size, left)
      left -= size
    }
  }
}
