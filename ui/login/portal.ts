import { useCallback, useEffect, useRef, useState } from 'react'
import { DEFAULT_PORTAL_URL } from '../../shared/constants'
import { checkPortal, type PortalState, portalHost, tellFailure, useI18n, useStore } from '../shell'

/** What was wrong when a sign-in is refused: the credentials, the way to the portal, or something else. */
export type ErrorClass = 'geral' | 'portal' | 'credencial'

export interface Refusal {
  kind: ErrorClass
  message: string
}

export function usePortalUrl(): string {
  return useStore((state) => state.settings?.portalUrl) ?? DEFAULT_PORTAL_URL
}

/** Whether the portal answers: checked when the screen opens and when the address changes. */
export function usePortalCheck(portalUrl: string) {
  const { t, idioma } = useI18n()
  const toast = useStore((state) => state.toast)
  const [portal, setPortal] = useState<PortalState>({ state: 'idle' })
  const latest = useRef(0)

  const check = useCallback(async (address: string) => {
    const mine = ++latest.current
    setPortal({ state: 'checking' })
    const answer = await checkPortal(address)
    if (mine !== latest.current) return null
    setPortal(answer)
    return answer
  }, [])

  // The portal's own sentences come in the language of the screen.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another language asks again
  useEffect(() => {
    check(portalUrl)
    return () => {
      latest.current++
    }
  }, [check, portalUrl, idioma])

  async function checkAloud() {
    const answer = await check(portalUrl)
    const servidor = portalHost(portalUrl)
    if (answer?.state === 'ok')
      toast({
        kind: 'success',
        title: t('login.portal.acessivel'),
        message: answer.version
          ? t('login.toast.portal_ok_versao', { servidor, versao: answer.version })
          : t('login.toast.portal_ok_sem_versao', { servidor }),
      })
    else if (answer?.state === 'fail') tellFailure('login.portal.inacessivel', answer.message)
  }

  const setUnreachable = (message: string) => {
    latest.current++
    setPortal({ state: 'fail', message })
  }
  return { portal, checkAloud, setUnreachable }
}

export function portalDot(state: PortalState['state']) {
  return ({ idle: undefined, checking: 'busy', ok: 'ok', fail: 'err' } as const)[state]
}

export function classifyErrorCode(code: string | undefined): ErrorClass {
  if (!code) return 'geral'
  if (['network', 'timeout', 'invalid-url', 'not-trevalion'].includes(code)) return 'portal'
  const status = Number(/^http-(\d+)$/.exec(code)?.[1])
  if (status === 401 || status === 403) return 'credencial'
  if (status === 408 || status === 429 || status >= 500) return 'portal'
  return 'geral'
}
