const LONGEST_LINE = 1_000_000

/**
 * Cuts text that arrives in pieces into lines, looking for line ends in the new piece only. A line that
 * grows past the limit without an end is handed on as it is.
 */
export class LineCutter {
  private held: string[] = []
  private heldLength = 0

  constructor(private readonly longest = LONGEST_LINE) {}

  *cut(piece: string): Generator<string> {
    let from = 0
    for (let end = piece.indexOf('\n'); end >= 0; end = piece.indexOf('\n', from)) {
      const line = this.release(piece.slice(from, end))
      yield line.endsWith('\r') ? line.slice(0, -1) : line
      from = end + 1
    }
    if (from === piece.length) return
    this.held.push(piece.slice(from))
    this.heldLength += piece.length - from
    if (this.heldLength > this.longest) yield this.release('')
  }

  /** The text after the last line end. */
  rest(): string {
    return this.release('')
  }

  private release(end: string): string {
    if (this.held.length === 0) return end
    const line = this.held.join('') + end
    this.held = []
    this.heldLength = 0
    return line
  }
}
