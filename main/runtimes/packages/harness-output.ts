/** What the program that tries every card says, a line at a time. */

export type Marker = '✓' | '·' | '◐' | '✗'

export interface CardResult {
  scriptId: string
  marker: Marker
  detail: string
}

const CARD = '[a-z0-9][a-z0-9-]{1,60}'
const HEADER = /^Testando\s+(\d+)\s+script/
const RESULT = new RegExp(`^ {2}(${CARD})\\s*([✓·◐✗])\\s?(.*)$`)
const FAILURE = new RegExp(`^ {2}(${CARD}):\\s*(.*)$`)

export class HarnessOutput {
  announced = 0
  readonly results = new Map<string, CardResult>()
  /** Why cards failed, by their ids. */
  readonly errors = new Map<string, string>()
  private inFailures = false

  /** The result that the line tells, when it tells one. */
  take(line: string): CardResult | null {
    const header = HEADER.exec(line)
    if (header) this.announced = Number(header[1]) || this.announced
    else if (line.trimEnd() === 'Falhas:') this.inFailures = true
    const [, scriptId, marker, detail] = RESULT.exec(line) ?? []
    if (scriptId) {
      if (this.results.has(scriptId)) return null
      const result = { scriptId, marker: marker as Marker, detail: detail!.trim() }
      this.results.set(scriptId, result)
      return result
    }
    const [, failed, reason] = (this.inFailures && FAILURE.exec(line)) || []
    if (failed) this.errors.set(failed, reason!.trim())
    return null
  }

  get total(): number {
    return Math.max(this.announced, this.results.size)
  }
}
