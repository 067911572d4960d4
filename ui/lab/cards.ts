import type { ScriptCode } from '../../shared/scripts'
import { api, errorMessage, type LabRequest, t, tellFailure, unwrap, useStore } from '../shell'
import {
  changesOf,
  filledOf,
  forgetCode,
  forgetValues,
  keepCode,
  keepFilled,
  keepValues,
  loadDrafts,
  unsavedCode,
} from './drafts'
import { type FormValue, type FormValues, runValues, valoresIniciais } from './params'
import { releaseJob } from './run'
import { useLab } from './state'

const MOST_CODE_BYTES = 16_000_000

let requests = 0

/**
 * Opens a card with what was typed into it and not saved; or to repeat an earlier run. The one that is open stays as it
 * is, and so does the run that it follows.
 */
export async function selecionarScript(id: string, run?: Pick<LabRequest, 'params' | 'codeFile'>) {
  if (run || id !== useLab.getState().requestedCard) releaseJob()
  const codeFor = ({ meta, code }: ScriptCode) => {
    if (run?.params) {
      const filled = runValues(meta, run.params)
      keepValues(id, filled)
      keepFilled(id, filled)
    }
    return unsavedCode(id) ?? code
  }
  await load(id, codeFor, run && readRunCode(run.codeFile))
}

/** null when it is gone. */
async function readRunCode(path: string | undefined): Promise<string | null> {
  const answer = path ? await api.fs.readText(path, MOST_CODE_BYTES) : null
  return answer?.ok ? answer.data : null
}

/** Whoever repeats a run whose code isn't the editor's says which of them is to run. */
export function chooseCode(which: 'run' | 'editor') {
  const { runCode } = useLab.getState()
  useLab.setState({ runCode: null })
  if (which === 'run' && runCode !== null) changeCode(runCode)
}

/** Opens a card that has just been made. A draft under its id can only be of a removed one. */
export async function openNewCard(id: string) {
  forgetCode(id)
  await selecionarScript(id)
}

export function changeCode(codigo: string) {
  useLab.setState({ codigo })
  keepDraft()
}

export function changeValue(name: string, value: FormValue) {
  const { meta, valores } = useLab.getState()
  if (!meta) return
  useLab.setState({ valores: { ...valores, [name]: value } })
  keepValues(meta.id, { ...changesOf(meta.id), [name]: value })
}

export function restoreParameters() {
  const { meta } = useLab.getState()
  if (!meta) return
  forgetValues(meta.id)
  useLab.setState({ valores: valoresIniciais(meta) })
}

/** Code and parameters as the disk has them; what was typed is given up. */
export async function restaurarOriginal() {
  const { meta } = useLab.getState()
  useLab.setState({ confirmingRestore: false })
  if (!meta) return
  forgetCode(meta.id)
  forgetValues(meta.id)
  await load(meta.id, ({ code }) => code)
}

export async function salvarCopia() {
  const { meta, codigo: sent, codigoOriginal, isSaving } = useLab.getState()
  if (!meta || isSaving || sent === codigoOriginal) return
  useLab.setState({ isSaving: true })
  try {
    const saved = unwrap(await api.scripts.saveUserCopy({ id: meta.id, code: sent }))
    if (unsavedCode(meta.id) === sent) forgetCode(meta.id)
    if (saved.id !== meta.id) {
      forgetCode(saved.id) // of a removed card that had the same id
      keepValues(saved.id, changesOf(meta.id))
      keepFilled(saved.id, filledOf(meta.id))
    }
    await useStore.getState().reloadScripts()
    // The editor stays open meanwhile: another card may be chosen, or more typed.
    if (useLab.getState().requestedCard === meta.id) {
      await load(saved.id, ({ code }) => {
        const { codigo } = useLab.getState()
        if (codigo === sent) return code
        forgetCode(meta.id)
        return codigo
      })
    }
    useStore.getState().toast({
      kind: 'success',
      title: t('laboratorio.toast.copia_salva.titulo'),
      message: t('laboratorio.toast.copia_salva.texto', { titulo: saved.title }),
    })
  } catch (error) {
    tellFailure('laboratorio.toast.salvar_erro', error)
  } finally {
    useLab.setState({ isSaving: false })
  }
}

/**
 * Only the newest request opens its card. The given function says what the editor shows.
 * @param repeated The code of the run that is to be repeated.
 */
async function load(id: string, codeFor: (card: ScriptCode) => string, repeated?: Promise<string | null>) {
  const request = ++requests
  useLab.setState({ requestedCard: id, carregando: true, cardError: null, confirmingRestore: false })
  try {
    const [answer, runCode] = await Promise.all([api.scripts.read(id), repeated, loadDrafts()])
    const card = unwrap(answer)
    if (request !== requests) return
    const codigo = codeFor(card)
    const before = useLab.getState()
    const other = runCode === undefined && before.meta?.id === id ? before.runCode : runCode
    useLab.setState({
      meta: card.meta,
      revealCard: true,
      codigo,
      codigoOriginal: card.code,
      faults: card.faults ?? [],
      runCode: other == null || other === codigo ? null : other,
      valores: withChanged(valoresIniciais(card.meta), changesOf(id)),
      carregando: false,
    })
    keepDraft()
  } catch (error) {
    if (request !== requests) return
    useLab.setState({
      cardError: errorMessage(error),
      meta: null,
      codigo: '',
      codigoOriginal: '',
      carregando: false,
    })
  }
}

function keepDraft() {
  const { meta, codigo, codigoOriginal } = useLab.getState()
  if (!meta) return
  if (codigo === codigoOriginal) forgetCode(meta.id)
  else keepCode(meta.id, codigo)
}

/** A saved card may have lost a parameter, or turned a text into a list. */
function withChanged(initial: FormValues, changed: FormValues): FormValues {
  const fits = ([name, value]: [string, FormValue]) =>
    name in initial &&
    typeof value === typeof initial[name] &&
    Array.isArray(value) === Array.isArray(initial[name])
  return { ...initial, ...Object.fromEntries(Object.entries(changed).filter(fits)) }
}
