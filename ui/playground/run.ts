import { inserirNoCursor, insertInLines, selecaoDoEditor, substituirNoEditor } from '../editor'
import { api, t } from '../shell'
import { keepCommand } from './history'
import { append, ecoDoComando, say } from './lines'
import { askR } from './session'
import { editorArea, isAlive, usePlayground } from './state'

/** Runs what is selected in the editor or, without a selection, all of it. */
export function runFromEditor() {
  const state = usePlayground.getState()
  const selected = selecaoDoEditor(editorArea.current).trim()
  const target = selected || state.code.trim()
  if (!target) return say('sys', t('playground.msg.editor_vazio'))
  keepCommand(target)
  if (!selected && state.clearAfterRun && state.runningSince === null && isAlive(state))
    usePlayground.setState({ code: '' })
  return executar(target)
}

export async function executar(code: string) {
  const state = usePlayground.getState()
  if (state.runningSince !== null) return say('sys', t('playground.msg.ocupada'))
  if (!isAlive(state)) return say('warn', t('playground.msg.parada'))
  const runningSince = Date.now()
  usePlayground.setState({ runningSince, following: true })
  append(ecoDoComando(code))
  await askR(code, () => api.r.session.eval(code))
  // Somebody else may have signed in since, and have R compute.
  if (usePlayground.getState().runningSince === runningSince) usePlayground.setState({ runningSince: null })
}

export function changeCode(code: string) {
  usePlayground.setState(({ recalled }) => ({ code, recalled: recalled?.text === code ? recalled : null }))
}

/** Puts a name where the cursor is. */
export function inserir(name: string) {
  if (!inserirNoCursor(editorArea.current, name)) acrescentar(name)
}

/** Lines of code; false when they went behind what was written. */
export function putAtCursor(code: string): boolean {
  if (insertInLines(editorArea.current, code)) return true
  acrescentar(code)
  return false
}

/** Puts code in the place of what was written; false when it can't be undone. */
export function substituir(code: string): boolean {
  if (substituirNoEditor(editorArea.current, code)) return true
  changeCode(code)
  return false
}

/** While the editor can't take a text, it goes behind what was written. */
function acrescentar(text: string) {
  const written = usePlayground.getState().code.trimEnd()
  changeCode(written ? `${written}\n${text}` : text)
}
