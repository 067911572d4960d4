import { useEffect, useRef, useState } from 'react'
import type { SetupState, SetupStepId } from '../../shared/runtimes'
import { api, errorMessage, navigate, ROUTES, unwrap } from '../shell'

/** The request that hasn't been answered yet: a run of one step, any other run, or the way out. */
export type Busy = SetupStepId | 'todas' | 'concluir' | null

/**
 * The set-up as the back end tells it, and what can be asked of it. It begins by itself on the first start.
 * @param firstStart The screen goes away once the person is through with it.
 */
export function useSetup(firstStart: boolean) {
  const [estado, setEstado] = useState<SetupState | null>(null)
  const [conferido, setConferido] = useState(false)
  const [ocupada, setOcupada] = useState<Busy>(null)
  const [falha, setFalha] = useState<string | null>(null)
  const jaComecouSozinho = useRef(false)

  useEffect(() => {
    let mounted = true
    const unsubscribe = api.setup.onProgress(setEstado)
    api.setup.state().then(
      (answer) => {
        if (!mounted) return
        // What was told meanwhile is newer.
        setEstado((told) => told ?? answer)
        setConferido(true)
      },
      (error) => mounted && setFalha(errorMessage(error)),
    )
    return () => {
      mounted = false
      unsubscribe()
    }
  }, [])

  async function executar(steps?: SetupStepId[]) {
    setFalha(null)
    setOcupada(steps?.length === 1 ? steps[0]! : 'todas')
    try {
      unwrap(await api.setup.run(steps))
    } catch (error) {
      setFalha(errorMessage(error))
    }
    setOcupada(null)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: looked at whenever there is news, and done once
  useEffect(() => {
    if (!conferido || !estado || jaComecouSozinho.current || !waitsForStart(estado)) return
    jaComecouSozinho.current = true
    executar()
  }, [estado, conferido])

  async function concluir() {
    setFalha(null)
    setOcupada('concluir')
    await api.setup.concluir()
    setOcupada(null)
    if (!firstStart) navigate(ROUTES.dashboard)
  }

  return { estado, ocupada, falha, executar, concluir, cancelar: api.setup.cancel }
}

function waitsForStart({ primeiraExecucao, ativo, pronto, passos }: SetupState): boolean {
  return (
    primeiraExecucao &&
    !ativo &&
    !pronto &&
    passos.some(({ state }) => state === 'pendente') &&
    !passos.some(({ state }) => state === 'conferindo')
  )
}
