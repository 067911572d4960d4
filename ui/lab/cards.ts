import type { ScriptCode } from '../../shared/scripts'
import { api, errorMessage, t, tellFailure, unwrap, useStore } from '../shell'
import {
  codigoNaoSalvo,
  esquecerCodigo,
  esquecerValores,
  guardarCodigo,
  guardarValores,
  lerRascunhos,
  valoresMudados,
} from './drafts'
import { type ValorDeForm, type ValoresDeForm, valoresDaExecucao, valoresIniciais } from './params'
import { soltarJob } from './run'
import { useLab } from './state'

let requests = 0

/** Opens a card with what was typed into it and not saved; or with the parameters of an earlier run. */
export async function selecionarScript(id: string, parametrosDaExecucao?: Record<string, unknown>) {
  soltarJob()
  await load(id, ({ meta, code }) => {
    if (parametrosDaExecucao) guardarValores(id, valoresDaExecucao(meta, parametrosDaExecucao))
    return codigoNaoSalvo(id) ?? code
  })
}

/** Opens a card that has just been made. A draft under its id can only be of a removed one. */
export async function abrirCartaoNovo(id: string) {
  esquecerCodigo(id)
  await selecionarScript(id)
}

export function mudarCodigo(codigo: string) {
  useLab.setState({ codigo })
  keepDraft()
}

export function mudarValor(name: string, value: ValorDeForm) {
  const { meta, valores } = useLab.getState()
  if (!meta) return
  useLab.setState({ valores: { ...valores, [name]: value } })
  guardarValores(meta.id, { ...valoresMudados(meta.id), [name]: value })
}

export function restaurarParametros() {
  const { meta } = useLab.getState()
  if (!meta) return
  esquecerValores(meta.id)
  useLab.setState({ valores: valoresIniciais(meta) })
}

/** Code and parameters as the disk has them; what was typed is given up. */
export async function restaurarOriginal() {
  const { meta } = useLab.getState()
  useLab.setState({ confirmandoRestaurar: false })
  if (!meta) return
  esquecerCodigo(meta.id)
  esquecerValores(meta.id)
  await load(meta.id, ({ code }) => code)
}

export async function salvarCopia() {
  const { meta, codigo: sent, codigoOriginal, salvando } = useLab.getState()
  if (!meta || salvando || sent === codigoOriginal) return
  useLab.setState({ salvando: true })
  try {
    const saved = unwrap(await api.scripts.saveUserCopy({ id: meta.id, code: sent }))
    if (codigoNaoSalvo(meta.id) === sent) esquecerCodigo(meta.id)
    if (saved.id !== meta.id) {
      esquecerCodigo(saved.id) // of a removed card that had the same id
      guardarValores(saved.id, valoresMudados(meta.id))
    }
    await useStore.getState().reloadScripts()
    // The editor stays open meanwhile: another card may be chosen, or more typed.
    if (useLab.getState().cartaoPedido === meta.id) {
      await load(saved.id, ({ code }) => {
        const { codigo } = useLab.getState()
        if (codigo === sent) return code
        esquecerCodigo(meta.id)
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
    useLab.setState({ salvando: false })
  }
}

/** Only the newest request opens its card. The given function says what the editor shows. */
async function load(id: string, codeFor: (card: ScriptCode) => string) {
  const request = ++requests
  useLab.setState({ cartaoPedido: id, carregando: true, erroCartao: null })
  try {
    const [answer] = await Promise.all([api.scripts.read(id), lerRascunhos()])
    const card = unwrap(answer)
    if (request !== requests) return
    const codigo = codeFor(card)
    useLab.setState({
      meta: card.meta,
      revelarCartao: true,
      codigo,
      codigoOriginal: card.code,
      valores: withChanged(valoresIniciais(card.meta), valoresMudados(id)),
      carregando: false,
    })
    keepDraft()
  } catch (error) {
    if (request !== requests) return
    useLab.setState({
      erroCartao: errorMessage(error),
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
  if (codigo === codigoOriginal) esquecerCodigo(meta.id)
  else guardarCodigo(meta.id, codigo)
}

/** A saved card may have lost a parameter, or turned a text into a list. */
function withChanged(initial: ValoresDeForm, changed: ValoresDeForm): ValoresDeForm {
  const fits = ([name, value]: [string, ValorDeForm]) =>
    name in initial &&
    typeof value === typeof initial[name] &&
    Array.isArray(value) === Array.isArray(initial[name])
  return { ...initial, ...Object.fromEntries(Object.entries(changed).filter(fits)) }
}
