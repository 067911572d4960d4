/*
 * Reads the mesh and its sheet for a path and shows the wait, the failure with a way to try again,
 * or the opened bench. Opening makes one store from what was read, and the toolbar, notes,
 * controls and stage all receive that same object. The window's keys act on it too, but only while
 * this viewer is the one in use.
 */
import { useEffect, useState } from 'react'
import { Alert, useI18n, useReading } from '../../shell'
import { Bench, NotOpened, Opening } from '../kit'
import type { ViewerProps } from '../panel'
import { ELETRODOS_MINIMOS } from '../sources/warnings'
import { Controls } from './Controls'
import { followKeys } from './keys'
import { Stage } from './Stage'
import { ARQUIVO_FICHA, carregarBancada, createElectrodes, type Electrodes, type Head } from './state'
import { Toolbar } from './Toolbar'
import './electrodes.css'

/** Whether the electrodes sit on the head. */
export function EletrodosBench({ path, inUse }: ViewerProps) {
  const { t } = useI18n()
  const [reading, again] = useReading(path, carregarBancada)
  if (reading.state === 'reading') return <Opening text={t('eletrodos.carregando')} />
  if (reading.state === 'failed') {
    return (
      <NotOpened title={t('eletrodos.erro.titulo')} reason={reading.reason} path={path} onRetry={again} />
    )
  }
  return <Opened path={path} head={reading.data} inUse={inUse} />
}

function Opened({ path, head, inUse }: { path: string; head: Head; inUse: boolean }) {
  const { t } = useI18n()
  // The initializer runs once for each mount, so angles, zoom and selection outlive new renders.
  // Another path or head in the props would not replace the bench without a remount.
  const [bench] = useState(() => createElectrodes(path, head))
  // What followKeys returns becomes the effect's cleanup, so listening stops as soon as the viewer
  // is no longer in use or goes away.
  useEffect(() => (inUse ? followKeys(bench) : undefined), [bench, inUse])
  return (
    <div className="electrodes">
      <Toolbar bench={bench} />
      <Notes bench={bench} />
      <Bench title={t('eletrodos.titulo')} width={330} controls={<Controls bench={bench} />}>
        <Stage bench={bench} />
      </Bench>
    </div>
  )
}

function Notes({ bench }: { bench: Electrodes }) {
  const { t } = useI18n()
  // Both are set when the bench is made and lie outside its changing state, so no subscription is
  // needed here.
  const { ficha, electrodes } = bench
  // Landmarks are not counted, and zero brings no notice of sparseness.
  const count = electrodes.length
  return (
    <div className="notes">
      {!ficha && (
        <Alert kind="warning" title={t('eletrodos.sem_ficha.titulo')}>
          {t('eletrodos.sem_ficha.texto', { arquivo: ARQUIVO_FICHA })}
        </Alert>
      )}
      {ficha && !ficha.correregistrado && (
        <Alert kind="warning" title={t('eletrodos.aviso.sem_correg_titulo')}>
          {t('eletrodos.aviso.sem_correg_texto')}
        </Alert>
      )}
      {count > 0 && count < ELETRODOS_MINIMOS && (
        <Alert kind="warning" title={t('eletrodos.aviso.esparsa_titulo')}>
          {t('eletrodos.aviso.esparsa_texto', { n: count, minimo: ELETRODOS_MINIMOS })}
        </Alert>
      )}
      <ul>
        <li>{t('eletrodos.limite.residuo_e_consistencia')}</li>
        <li>{t('eletrodos.limite.espelho')}</li>
        <li>{t('eletrodos.limite.erro_vira_fonte')}</li>
        <li>{t('eletrodos.limite.malha_estrelada')}</li>
      </ul>
    </div>
  )
}
