import { type ComponentType, type FunctionComponent, useEffect, useState } from 'react'
import { useI18n } from './i18n'
import { Button, Empty } from './kit'

/** A piece of the interface that is loaded when it is first shown. */
export interface Part<Props> {
  /** Null until `load` has succeeded. */
  loaded(): ComponentType<Props> | null
  load(): Promise<void>
}

export function part<Props>(load: () => Promise<ComponentType<Props>>): Part<Props> {
  let loaded: ComponentType<Props> | null = null
  return {
    loaded: () => loaded,
    async load() {
      loaded ??= await load()
    },
  }
}

/**
 * Shows nothing while the part is loading. React's own `lazy` would show its fallback for 300 ms, however quickly
 * the part comes.
 */
export function ShowPart<Props extends object>({ part, props }: { part: Part<Props>; props: Props }) {
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>(part.loaded() ? 'loaded' : 'loading')
  useEffect(() => {
    if (state !== 'loading') return
    let shown = true
    part.load().then(
      () => shown && setState('loaded'),
      (error) => {
        console.error('[part]', error)
        if (shown) setState('failed')
      },
    )
    return () => {
      shown = false
    }
  }, [part, state])

  const View = part.loaded() as FunctionComponent<Props> | null
  if (View) return <View {...props} />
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
