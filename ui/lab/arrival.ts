import { useEffect } from 'react'
import { isRecord } from '../../shared/is-record'
import { useRoute, useStore } from '../shell'
import { useAssistente } from './assistant/state'
import { selecionarScript } from './cards'
import { MAX_ENTRADAS } from './inputs'
import { cancelar, executar } from './run'
import { useLab } from './state'

/** Left by other screens for the Lab; each is read once. */
const ENTRADAS_DEIXADAS = 'lumacrest.pendingInputs'
const PARAMETROS_DEIXADOS = 'lumacrest.pendingParams'

/** Takes what the address and other screens hand over. */
export function useChegada() {
  const route = useRoute()

  useEffect(() => {
    // The desk was left alone for a while: files and packages may have come or gone, and so may the run.
    const { jobId } = useLab.getState()
    const known = useStore.getState().jobs.some(({ id }) => id === jobId)
    useLab.setState({
      infoArquivos: {},
      pacotes: null,
      pacotesErro: null,
      jobLocal: null,
      ...(!known && { jobId: null }),
    })
    useAssistente.setState({ status: null, statusErro: null })

    const left = takeFromSession(ENTRADAS_DEIXADAS)
    if (!Array.isArray(left)) return
    const entradas = left.filter((path) => typeof path === 'string' && path.trim()).slice(0, MAX_ENTRADAS)
    if (entradas.length > 0) useLab.setState({ entradas })
  }, [])

  useEffect(() => {
    if (useLab.getState().rotaTratada === route) return
    useLab.setState({ rotaTratada: route })
    const { script, acao } = route.params
    const params = takeFromSession(PARAMETROS_DEIXADOS)
    if (script && isRecord(params)) selecionarScript(script, params)
    else if (script && script !== useLab.getState().cartaoPedido) selecionarScript(script)
    if (acao) act(acao)
  }, [route])
}

/** The application menu's analysis items. */
function act(action: string) {
  // "Back" must not lead to an address that runs something.
  history.replaceState(history.state, '', location.hash.replace(/\?.*/, ''))
  if (action === 'executar') executar()
  else if (action === 'cancelar') cancelar()
  else if (action === 'console') useLab.setState({ abaDireita: 'console', seguirConsole: true })
}

function takeFromSession(key: string): unknown {
  try {
    const text = sessionStorage.getItem(key)
    if (text !== null) sessionStorage.removeItem(key)
    return text ? JSON.parse(text) : null
  } catch {
    return null
  }
}
