/*
 * Turns text into console lines and adds them to the playground store, which keeps the newest
 * 3000.
 */
import type { ConsoleLine } from '../runs'
import { usePlayground } from './state'

export const MAX_LINHAS_CONSOLE = 3000

export function say(kind: ConsoleLine['kind'], text: string) {
  append([{ kind, text }])
}

export function append(lines: ConsoleLine[]) {
  if (lines.length > 0)
    usePlayground.setState((state) => ({ lines: state.lines.concat(lines).slice(-MAX_LINHAS_CONSOLE) }))
}

export function emLinhas(text: string | undefined): string[] {
  if (!text) return []
  const lines = text.replace(/\r\n?/g, '\n').split('\n')
  // "a\n" splits into "a" and an empty tail, which goes; a lone "\n" still leaves one blank line.
  if (lines.length > 1 && lines.at(-1) === '') lines.pop()
  return lines
}

/** R writes its warnings and errors among everything else: only their first word tells them apart. */
export function tipoDaLinha(text: string, fromErrors: boolean): ConsoleLine['kind'] {
  const kind = /^\s*(?:(aviso|warning|there were)|erro)/i.exec(text)
  // The inner group matches for warnings only, so without it the match was "erro".
  if (kind) return kind[1] ? 'warn' : 'error'
  return fromErrors ? 'stderr' : 'stdout'
}

export function ecoDoComando(code: string): ConsoleLine[] {
  return code.split('\n').map((line, i) => ({ kind: 'cmd', text: `${i === 0 ? '>' : '+'} ${line}` }))
}
