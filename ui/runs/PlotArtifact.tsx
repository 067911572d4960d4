import { type RefObject, useEffect, useRef, useState } from 'react'
import type { RasterPicture } from '../../shared/imaging'
import type { Artifact } from '../../shared/jobs'
import { Alert, api, Button, Loading, Tag, useI18n } from '../shell'
import { ArtifactHead } from './ArtifactHead'
import { showOutput } from './actions'
import { descricaoVisivel } from './attachment'

type Reading = { path: string } & ({ picture: RasterPicture } | { error: string })

/** A picture to enlarge over the page. */
export interface Picture {
  title: string
  dataUrl: string
}

export interface PlotArtifactProps {
  artifact: Artifact
  onZoom: (picture: Picture) => void
}

export function PlotArtifact({ artifact, onZoom }: PlotArtifactProps) {
  const { title, format, description } = artifact
  const box = useRef<HTMLElement>(null)
  const near = useComingNear(box)
  return (
    <figure className="plot" ref={box}>
      <ArtifactHead icon="📈" artifact={artifact}>
        <span className="spacer" />
        {format && <Tag>{format.toUpperCase()}</Tag>}
      </ArtifactHead>
      <p className="described">{descricaoVisivel(description)}</p>
      <Plot title={title} path={artifact.path} near={near} onZoom={onZoom} />
    </figure>
  )
}

interface PlotProps {
  title: string
  path: string | undefined
  near: boolean
  onZoom: (picture: Picture) => void
}

function Plot({ title, path, near, onZoom }: PlotProps) {
  const { t } = useI18n()
  const [reading, setReading] = useState<Reading | null>(null)
  useEffect(() => {
    if (!path || !near) return
    let current = true
    api.img.raster(path).then((answer) => {
      if (current) setReading({ path, ...(answer.ok ? { picture: answer.data } : { error: answer.error }) })
    })
    return () => {
      current = false
    }
  }, [path, near])

  if (!path)
    return (
      <Alert kind="warning" title={t('resultados.grafico.erro.titulo')}>
        {t('resultados.grafico.sem_caminho')}
      </Alert>
    )
  if (reading?.path !== path) return <Loading text={t('resultados.grafico.carregando')} />
  if ('error' in reading)
    return (
      <Alert
        kind="warning"
        title={t('resultados.grafico.erro.titulo')}
        action={
          <Button size="sm" onClick={() => showOutput(path)}>
            {t('resultados.acao.mostrar_pasta')}
          </Button>
        }
      >
        {reading.error}
      </Alert>
    )
  const { dataUrl, width, height } = reading.picture
  return (
    <button
      type="button"
      className="picture"
      title={t('resultados.grafico.ampliar')}
      style={{ aspectRatio: width && height ? `${width} / ${height}` : undefined }}
      onClick={() => onZoom({ title, dataUrl })}
    >
      <img src={dataUrl} alt={title} />
    </button>
  )
}

/** True from the moment that the element comes near the visible part of the page: a run may have a hundred plots. */
function useComingNear(box: RefObject<HTMLElement | null>): boolean {
  const [near, setNear] = useState(false)
  useEffect(() => {
    const element = box.current!
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) setNear(true)
      },
      { scrollMargin: '600px 0px' },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [box])
  return near
}
