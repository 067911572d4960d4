/*
 * Draws the bar above the head: facts about the mesh and the electrodes, the standard views, zoom,
 * and the button for a figure. The facts are plain fields of the bench, read without subscribing;
 * only the angles come from the store. Choices are handed on to the functions in `state`, and the
 * new angles then decide which view is marked as chosen.
 */
import { useStore } from 'zustand'
import { Button, baseName, number, Tag, useI18n, useOneAtATime } from '../../shell'
import { VISTAS } from '../gpu'
import { BodyTools } from '../kit'
import { ELETRODOS_MINIMOS } from '../sources/warnings'
import { ANGLES } from './camera'
import { writeFigure } from './figure'
import { aplicarVista, type Electrodes, zoomBy } from './state'

/**
 * Without a sheet the tag says that the positions were only imported, just as for a sheet that is
 * not coregistered.
 */
export function Toolbar({ bench }: { bench: Electrodes }) {
  const { t, tn } = useI18n()
  const { path, malha, ficha, positions, electrodes } = bench
  // A view counts as chosen only while the state holds the very object from `ANGLES`; equal
  // numbers in another object mark none.
  const angles = useStore(bench, (state) => state.angles)
  return (
    <div className="tools">
      <div>
        <span className="heading" title={path}>
          {t('eletrodos.barra.malha', {
            arquivo: baseName(path),
            vertices: number(malha.nVertices),
            posicoes: number(positions.length),
          })}
        </span>
        <Tag variant={electrodes.length < ELETRODOS_MINIMOS ? 'err' : 'mod exact'}>
          {tn('eletrodos.barra.eletrodos', electrodes.length)}
        </Tag>
        <Tag variant={ficha?.correregistrado ? 'ok' : 'warn'}>
          {t(ficha?.correregistrado ? 'eletrodos.barra.correregistrado' : 'eletrodos.barra.so_importado')}
        </Tag>
        {ficha?.refinoIcp && <Tag>{t('eletrodos.barra.icp')}</Tag>}
        <span className="spacer" />
        <FigureButton bench={bench} />
      </div>
      <div className="wrap">
        <BodyTools
          views={{
            label: t('eletrodos.vista'),
            all: VISTAS.map((id) => ({
              id,
              text: t(`eletrodos.vista.${id}`),
              name: t(`eletrodos.vista.${id}`),
            })),
            chosen: VISTAS.find((id) => angles === ANGLES[id]) ?? null,
            onChoose: (id) => aplicarVista(bench, id),
          }}
          zoom={{
            reduce: t('eletrodos.acao.reduzir'),
            enlarge: t('eletrodos.acao.ampliar'),
            // The inverse of the factor for enlarging, so that one step each way multiplies to 1.
            onReduce: () => zoomBy(bench, 1 / 1.15),
            onEnlarge: () => zoomBy(bench, 1.15),
          }}
        />
      </div>
    </div>
  )
}

/**
 * Keeps its busy state to itself, so that a figure being written draws only the button again and
 * not the whole bar. `writeFigure` is passed inside a function, so it starts only once `run` calls
 * it.
 */
function FigureButton({ bench }: { bench: Electrodes }) {
  const { t } = useI18n()
  const [busy, run] = useOneAtATime()
  return (
    <Button size="sm" variant="subtle" icon="📷" loading={busy} onClick={() => run(() => writeFigure(bench))}>
      {t('eletrodos.acao.figura')}
    </Button>
  )
}
