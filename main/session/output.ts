import { t } from '../app'

const MOST_CHARACTERS = 1024 * 1024

/** What one request has printed, as far as its answer brings it; the console has had all of it. */
export class OutputOfRequest {
  private readonly lines: string[] = []
  private room = MOST_CHARACTERS

  add(line: string): void {
    if (this.room < 0) return
    this.lines.push(line.slice(0, this.room))
    this.room -= line.length + 1
    if (this.room < 0) this.lines.push(t('execucao_r.console_truncado'))
  }

  /** The supervisor begins a reply on a line of its own, which leaves an empty one behind a finished line. */
  endBeforeReply(): void {
    if (this.lines.at(-1) === '') this.lines.pop()
  }

  text(): string {
    return this.lines.join('\n')
  }
}
