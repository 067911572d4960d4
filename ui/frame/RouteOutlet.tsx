import { useEffect, useState } from 'react'
import { useI18n } from '../shell/i18n'
import { Button, Empty } from '../shell/kit'
import { loadedScreen, loadOthersWhenIdle, loadScreen, type ScreenPath, screenOf } from './screens'

/** The screen of a route, loaded when it is first opened. */
export function RouteOutlet({ path }: { path: string }) {
  const screen = screenOf(path)
  return <Screen key={screen} path={screen} />
}

/** React's own `lazy` would show its fallback for 300 ms, however quickly the screen comes. */
function Screen({ path }: { path: ScreenPath }) {
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>(
    loadedScreen(path) ? 'loaded' : 'loading',
  )
  useEffect(() => {
    if (state === 'loaded') loadOthersWhenIdle()
    if (state !== 'loading') return
    let shown = true
    loadScreen(path).then(
      () => shown && setState('loaded'),
      (error) => {
        console.error(`[${path}]`, error)
        if (shown) setState('failed')
      },
    )
    return () => {
      shown = false
    }
  }, [path, state])

  const View = loadedScreen(path)
  if (View) return <View />
  return state === 'failed' ? <NotLoaded onRetry={() => setState('loading')} /> : null
}

function NotLoaded({ onRetry }: { onRetry: () => void }) {
  const { t } = useI18n()
  return (
    <Empty
      icon="⚠️"
      title={t('aviso.tela.titulo')}
      action={<Button onClick={onRetry}>{t('acao.tentar_novamente')}</Button>}
    >
      {t('aviso.tela.texto')}
    </Empty>
  )
}
