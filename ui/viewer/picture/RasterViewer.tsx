import { useEffect, useState } from 'react'
import {
  api,
  Button,
  baseName,
  errorMessage,
  t as now,
  Spinner,
  unwrap,
  useI18n,
  useStore,
} from '../../shell'
import { tipoConvertido } from '../conversion'
import { AnalyseInR, NotOpened, Opening } from '../kit'
import type { ViewerProps } from '../panel'
import { Picture } from './Picture'
import { usePicture } from './usePicture'
import './picture.css'

/** A picture: moved, turned, measured in its own pixels, and read pixel by pixel. */
export function RasterViewer({ path, displayed, onMark }: ViewerProps) {
  const { t } = useI18n()
  const [reading, again] = usePicture(path, displayed)
  if (reading.state === 'reading') return <Opening text={t('raster.carregando')} />
  if (reading.state === 'read')
    return <Picture raster={reading.raster} decoded={reading.decoded} onMark={onMark} />
  const title = reading.state === 'failed' ? 'raster.erro.titulo' : 'raster.decodificacao.titulo'
  return <NotShown title={t(title)} reason={reading.reason} path={path} onRetry={again} />
}

interface NotShownProps {
  title: string
  reason: string
  path: string
  onRetry(): void
}

/** In the place of a picture that we can't show. R may know its format. */
function NotShown({ title, reason, path, onRetry }: NotShownProps) {
  const { t } = useI18n()
  const [conversion, setConversion] = useState<{ busy: boolean; problem?: string }>({ busy: false })
  const converterComR = async () => {
    setConversion({ busy: true })
    try {
      await convert(path)
      setConversion({ busy: false })
    } catch (error) {
      setConversion({ busy: false, problem: errorMessage(error) })
    }
  }
  return (
    <NotOpened
      title={title}
      reason={reason}
      path={path}
      onRetry={onRetry}
      busy={conversion.busy}
      actions={
        <>
          <Button icon="🧬" loading={conversion.busy} onClick={converterComR}>
            {t('raster.acao.converter')}
          </Button>
          <AnalyseInR path={path} disabled={conversion.busy} />
        </>
      }
    >
      <p>{t('raster.erro.formatos')}</p>
      {conversion.busy && <Converting name={baseName(path)} />}
      {conversion.problem && <p>{t('raster.conversao.falhou', { erro: conversion.problem })}</p>}
    </NotOpened>
  )
}

function Converting({ name }: { name: string }) {
  const { t } = useI18n()
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setSeconds((count) => count + 1), 1000)
    return () => clearInterval(timer)
  }, [])
  return (
    <p>
      <Spinner /> {t('raster.conversao.andamento', { arquivo: name })} {seconds > 0 && `${seconds} s`}
    </p>
  )
}

/** Converts a file through R and opens what came of it. */
async function convert(path: string) {
  const result = unwrap(await api.img.convert(path))
  const { openDoc, toast } = useStore.getState()
  const arquivo = baseName(result.path)
  openDoc({ path: result.path, name: arquivo, kind: tipoConvertido(result.kind), original: path })
  toast({
    kind: 'success',
    title: now('raster.conversao.concluida'),
    message: now('raster.conversao.concluida_msg', {
      formato: result.sourceFormat,
      leitor: result.reader,
      cache: result.cached ? ` ${now('raster.conversao.em_cache')}` : '',
      arquivo,
    }),
  })
  if (result.notes.length > 0)
    toast({
      kind: 'info',
      title: now('raster.conversao.avisos'),
      message: result.notes.slice(0, 3).join(' · '),
    })
}
