import { type RefCallback, useCallback, useRef } from 'react'
import type { TextKey } from '../../../shared/i18n'
import { Alert, classes, Tag, useI18n } from '../../shell'
import { GpuFailure } from '../gpu'
import { Sides } from '../kit'
import { useView } from '../planes/view'
import { mapearEixos } from './axes'
import { mountStage, type Stage } from './stage'
import { cameraOf, type Solid, useSolid } from './state'

import './solid.css'

/** The volume as a solid body, in place of its planes. */
export function VolumeRender() {
  const view = useView()
  const { t } = useI18n()
  const stage = useRef<Stage>(null)
  const mount: RefCallback<HTMLElement> = useCallback(
    (element) => {
      if (!element) return
      const mounted = mountStage(view, element)
      stage.current = mounted
      return () => mounted.end()
    },
    [view],
  )
  const failure = useSolid(failureOf)
  const dragging = useSolid((state) => state.arrastando !== 'nenhum')
  const texture = useSolid(textureText)
  const noPicture = useSolid((state) => isFinal(failureOf(state)))
  const { min, max, histogram } = view.volume.stats
  const notice = histogram.counts.some((count) => count > 0) ? 'constante' : 'sem_valores'
  return (
    <div className="solid">
      {failure && <Failure failure={failure} onRetry={() => stage.current?.retry()} />}
      {!noPicture && min === max && <Alert kind="info">{t(`volume3d.aviso.${notice}`)}</Alert>}
      {/* It follows the volume also while there is a notice in its place: the next time point may be whole. */}
      <div ref={mount} className={classes('plane', dragging && 'dragged')} hidden={noPicture}>
        <Name />
        <Edges />
        <Reading />
      </div>
      {!noPicture && (
        <div className="help">
          <span className="cut">{t('volume3d.rodape.ajuda')}</span>
          <span className="spacer" />
          <Reduction />
          <span>{t(texture)}</span>
        </div>
      )}
    </div>
  )
}

export function textureText({ meioFloatAtivo }: Solid): TextKey {
  return meioFloatAtivo ? 'volume3d.info.textura_16' : 'volume3d.info.textura_8'
}

/** A key of ours, or what the browser itself says. */
function failureOf({ erroPreparo, motor }: Solid): string | null {
  if (erroPreparo) return erroPreparo
  if (motor?.state === 'lost') return 'volume3d.erro.contexto_perdido'
  if (motor?.state !== 'failed') return null
  const { error } = motor
  if (error instanceof GpuFailure) return `volume3d.erro.${error.refused}`
  return (error instanceof Error && error.message) || 'volume3d.erro.programa'
}

const NO_GPU = ['volume3d.erro.sem_webgl2', 'volume3d.erro.sem_textura3d']
const NO_VOLUME = ['volume3d.erro.volume_vazio', 'volume3d.erro.dados_incompletos', 'volume3d.erro.preparo']

/** There is nothing to see behind it. */
function isFinal(failure: string | null): boolean {
  return failure !== null && [...NO_GPU, ...NO_VOLUME, 'volume3d.erro.interrompido'].includes(failure)
}

function Failure({ failure, onRetry }: { failure: string; onRetry(): void }) {
  const { t } = useI18n()
  const text = failure.startsWith('volume3d.') ? t(failure as TextKey) : failure
  if (NO_GPU.includes(failure)) {
    return (
      <Alert kind="warning" title={t('volume3d.erro.sem_gpu_titulo')}>
        {text} {t(`${failure as 'volume3d.erro.sem_webgl2' | 'volume3d.erro.sem_textura3d'}_detalhe`)}{' '}
        {t('volume3d.erro.alternativa')}
      </Alert>
    )
  }
  return (
    <Alert
      kind={NO_VOLUME.includes(failure) ? 'error' : 'warning'}
      title={t('volume3d.erro.titulo')}
      onRetry={isFinal(failure) ? undefined : onRetry}
    >
      {text}
    </Alert>
  )
}

function Name() {
  const { t } = useI18n()
  const key = useSolid(({ preparado, vista }): TextKey => {
    if (!preparado) return 'volume3d.estado.preparando'
    return vista ? `volume3d.vista.${vista}` : 'volume3d.vista.livre'
  })
  return <span className="name">{t(key)}</span>
}

function Edges() {
  const view = useView()
  useSolid((state) => state.carimboCamera)
  const { presumida } = mapearEixos(view.volume.header.orientation)
  return <Sides camera={cameraOf(view).basis} unknown={presumida} />
}

function Reading() {
  const { t } = useI18n()
  const { presumida } = mapearEixos(useView().volume.header.orientation)
  return (
    <div className="read">
      <span>{t(`volume3d.modo.${useSolid((state) => state.modo)}`)}</span>
      <span>{t(presumida ? 'volume3d.vista.presumida' : 'volume3d.vista.do_cabecalho')}</span>
    </div>
  )
}

function Reduction() {
  const { t } = useI18n()
  const reducao = useSolid((state) => state.preparado?.reducao)
  if (!reducao?.some((factor) => factor > 1)) return null
  const [x, y, z] = reducao
  return (
    <Tag variant="warn" title={t('volume3d.qualidade.reducao_dica')}>
      {t('volume3d.qualidade.reducao', { x, y, z })}
    </Tag>
  )
}
