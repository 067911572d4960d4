/*
 * Opens one result and puts its bench together. The reading passes from waiting to either a
 * failure, which can be tried again, or the data, and only then is `Opened` mounted, which makes
 * the store that every part below shares. Playback depends on the bench being displayed, and the
 * keys on it being the one in use.
 */
import { useEffect, useState } from 'react'
import { Alert, number, Scroll, Tag, useI18n, useReading } from '../../shell'
import { Bench, NotOpened, Opening } from '../kit'
import type { ViewerProps } from '../panel'
import { Controls } from './Controls'
import { followKeys } from './keys'
import { carregarBancada, type SourceBenchData } from './load'
import { Pictures } from './Pictures'
import { Keys, Player, usePlayer } from './Player'
import { createSources, type SourcesProps } from './state'
import { Toolbar } from './Toolbar'
import { avisosDeFonte, ELETRODOS_MINIMOS } from './warnings'
import './sources.css'

/** A map of where in the brain a signal arose: with its limits first, then over time. */
export function SourceBench({ path, displayed, inUse }: ViewerProps) {
  const { t } = useI18n()
  const [reading, again] = useReading(path, carregarBancada)
  if (reading.state === 'reading') return <Opening text={t('bancada.carregando')} />
  if (reading.state === 'failed') {
    return <NotOpened title={t('bancada.erro.titulo')} reason={reading.reason} path={path} onRetry={again} />
  }
  return <Opened path={path} data={reading.data} displayed={displayed} inUse={inUse} />
}

interface OpenedProps extends Pick<ViewerProps, 'path' | 'displayed' | 'inUse'> {
  data: SourceBenchData
}

function Opened({ path, data, displayed, inUse }: OpenedProps) {
  const { t } = useI18n()
  // The initializer runs once for each mount, so the instant, the zoom and the rest of the state
  // outlive later renders.
  const [sources] = useState(() => createSources(path, data))
  usePlayer(sources, displayed)
  // `followKeys` answers with the function that stops it, which React then calls as the cleanup
  // when the bench is no longer in use or goes away.
  useEffect(() => (inUse ? followKeys(sources) : undefined), [sources, inUse])
  return (
    <div className="sources">
      <Toolbar sources={sources} />
      <Bench title={t('bancada.titulo')} controls={<Controls sources={sources} />}>
        <Limits sources={sources} />
        <Pictures sources={sources} />
        <Player sources={sources} />
        <Keys sources={sources} />
      </Bench>
    </div>
  )
}

/** Above the picture: whoever sees the map first believes it. */
function Limits({ sources }: SourcesProps) {
  const { t, tn } = useI18n()
  // A reason is set only when no series could be had, and then the second notice below appears.
  const { meta, motivoSemTempo } = sources.data
  // An unknown number of electrodes is a warning of its own, not a zero. A known one is marked as
  // an error below `ELETRODOS_MINIMOS`. Of the warnings, only those marked `grave` are listed
  // here.
  const { nEletrodos, razaoSubdeterminacao: ratio } = meta
  return (
    <Scroll className="limits">
      <div className="section-head">
        <h2>{t('bancada.limite.titulo')}</h2>
        {nEletrodos === null ? (
          <Tag variant="warn">{t('bancada.limite.eletrodos_desconhecidos')}</Tag>
        ) : (
          <Tag variant={nEletrodos < ELETRODOS_MINIMOS ? 'err' : 'mod exact'}>
            {tn('bancada.limite.eletrodos', nEletrodos)}
          </Tag>
        )}
        {ratio !== null && (
          <Tag variant="warn">{t('bancada.limite.razao_curta', { razao: number(Math.round(ratio)) })}</Tag>
        )}
        <span className="small dim">{t('bancada.limite.resolucao_curta')}</span>
      </div>
      <Alert kind="warning" title={t('bancada.limite.destaque')}>
        {avisosDeFonte(meta)
          .filter(({ grave }) => grave)
          .map(({ chave, valores }) => (
            <p key={chave}>{t(chave, valores as never)}</p>
          ))}
      </Alert>
      {motivoSemTempo && (
        <Alert title={t('bancada.sem_serie.titulo')}>
          {t(motivoSemTempo)} {t('bancada.sem_serie.texto')}
        </Alert>
      )}
    </Scroll>
  )
}
