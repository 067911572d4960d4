import { t } from '../app'

const MOST_CHARACTERS = 1024 * 1024

/** What one request has printed, as far as its answer brings it; the console has had all of it. */
export class OutputOfRequest {
  private readonly lines: string[] = []
  private length = 0

  add(line: string): void {
    if (this.length > MOST_CHARACTERS) return
    this.length += line.length + 1
    this.lines.push(this.length > MOST_CHARACTERS ? t('execucao_r.console_truncado') : line)
  }

  /** The supervisor begins its reply on a line of its own, which leaves an empty one behind a finished line. */
  text(): string {
    return this.lines.join('\n').replace(/\n$/, '')
  }
}
