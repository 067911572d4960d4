/*
 * Shows the heading of the bench: the mesh and its size, the method and unit where the result
 * names them, and the current instant. It subscribes to the instant alone, so zooming or turning
 * the map doesn't render it.
 */
import { useStore } from 'zustand'
import { decimalDaTela, number, Tag, useI18n } from '../../shell'
import type { SourcesProps } from './state'

export function Toolbar({ sources }: SourcesProps) {
  const { t } = useI18n()
  const instante = useStore(sources, (state) => state.instante)
  const { malha, serie, meta, nomeDaMalha, emIndice } = sources.data
  const n = serie.nInstantes
  // `k` counts from 1 here, so instant 0 of 200 reads as 1 of 200, while the index text takes the
  // instant as it is, from 0.
  const times = { k: instante + 1, n, t: decimalDaTela(serie.tempos[instante]!.toFixed(4)) }
  return (
    <div className="tools">
      <div>
        <span className="heading">
          <b>{t('bancada.titulo')}</b>{' '}
          <span className="faint">
            {t('bancada.barra.malha', {
              arquivo: nomeDaMalha,
              vertices: number(malha.nVertices),
              instantes: number(n),
            })}
          </span>
        </span>
        {meta.metodo && <Tag variant="mod">{meta.metodo}</Tag>}
        {meta.unidade && <Tag>{meta.unidade}</Tag>}
        <span className="spacer" />
        <span className="time">
          {emIndice ? t('bancada.tempo.em_indice', { k: instante }) : t('bancada.tempo.instante', times)}
        </span>
      </div>
    </div>
  )
}
