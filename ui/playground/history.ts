import { substituirNoEditor } from '../editor'
import { useStore } from '../shell'
import { editorArea, usePlayground } from './state'

const CHAVE_HISTORICO = 'lumacrest.playground.historico'
const MAX_HISTORICO = 200
/** The page's storage takes about 5 million, and others keep things there too. */
const MAX_CHARACTERS = 1_000_000

/** The commands of the person who is signed in, the newest last. */
export function lerHistorico(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(keyOfPerson()) ?? '[]')
    return Array.isArray(stored) ? newest(stored.filter((command) => typeof command === 'string')) : []
  } catch {
    return []
  }
}

export function keepCommand(command: string) {
  const { history } = usePlayground.getState()
  const others = history.at(-1) === command ? history.slice(0, -1) : history
  gravarHistorico([...others, command].slice(-MAX_HISTORICO))
}

export function forgetHistory() {
  gravarHistorico([])
}

/** The up and down arrows in an editor that is empty or holds an earlier command. Answers whether it took the key. */
export function moveThroughHistory(key: 'ArrowUp' | 'ArrowDown'): boolean {
  const { code, history, recalled } = usePlayground.getState()
  if (history.length === 0 || (code.trim() !== '' && code !== recalled?.text)) return false
  const last = history.length - 1
  if (key === 'ArrowUp') recall(recalled ? Math.max(0, recalled.at - 1) : last)
  else if (recalled) recall(recalled.at + 1)
  return true
}

/** Past the newest command the editor is empty. */
function recall(at: number) {
  const text = usePlayground.getState().history[at]
  usePlayground.setState({ recalled: text === undefined ? null : { at, text } })
  // The editor puts the cursor behind it, where one goes on writing.
  if (!substituirNoEditor(editorArea.current, text ?? '')) usePlayground.setState({ code: text ?? '' })
}

function gravarHistorico(history: string[]) {
  usePlayground.setState({ history, recalled: null })
  try {
    localStorage.setItem(keyOfPerson(), JSON.stringify(newest(history)))
  } catch {
    // The storage is full or forbidden: the commands stay at hand until the window closes.
  }
}

function newest(commands: string[]): string[] {
  let characters = 0
  const tooOld = commands.findLastIndex((command, i) => {
    characters += command.length
    return characters > MAX_CHARACTERS || i < commands.length - MAX_HISTORICO
  })
  return commands.slice(tooOld + 1)
}

function keyOfPerson(): string {
  const { auth } = useStore.getState()
  return `${CHAVE_HISTORICO}.${auth.state === 'signed-in' ? auth.session.user.id : ''}`
}
