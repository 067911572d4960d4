import { type ReactNode, useEffect, useState } from 'react'
import { Button, baseName, Spinner, useI18n } from '../../shell'
import { useDicom, useDicomState } from './live'

interface ConvertProps {
  path: string
  /** What else can be done with the file, beside the button. */
  children?: ReactNode
}

/** Makes a volume of the series that a file belongs to, and opens it. */
export function Convert({ path, children }: ConvertProps) {
  const { t } = useI18n()
  const dicom = useDicom()
  const conversion = useDicomState((state) => state.conversion)
  const running = conversion.state === 'running'
  return (
    <>
      {running && <Progress path={conversion.path} since={conversion.since} />}
      {conversion.state === 'failed' && conversion.path === path && (
        <p role="alert">{t('dicom.conversao.falhou', { erro: conversion.reason })}</p>
      )}
      <div className="actions">
        <Button size="sm" icon="🔁" loading={running} onClick={() => dicom.converterComR(path)}>
          {t('dicom.acao.converter_r')}
        </Button>
        {children}
      </div>
    </>
  )
}

function Progress({ path, since }: { path: string; since: number }) {
  const { t } = useI18n()
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  const seconds = Math.floor((now - since) / 1000)
  return (
    <p role="status">
      <Spinner />{' '}
      {t('dicom.conversao.progresso', {
        arquivo: baseName(path),
        segundos: seconds > 0 ? `${seconds} s` : '',
      })}
    </p>
  )
}
