import { useEffect, useMemo, useState } from 'react'
import type { RasterPicture } from '../../../shared/imaging'
import { Button, openLab, useI18n } from '../../shell'
import { useViewport } from '../kit'
import type { ViewerProps } from '../panel'
import type { PictureActions } from './actions'
import type { Decoded } from './decode'
import { createLevels, MAPA_ORIGINAL, type PictureColormap } from './levels'
import { PictureTools } from './PictureTools'
import { Rulers } from './Rulers'
import type { Ruler } from './ruler'
import { Stage } from './Stage'

interface PictureProps extends Pick<ViewerProps, 'onMark'> {
  raster: RasterPicture
  decoded: Decoded | null
}

export function Picture({ raster, decoded, onMark }: PictureProps) {
  const { t } = useI18n()
  // While the picture is as large as the stage allows. Another object asks for it to be fitted again.
  const [fitted, setFitted] = useState<object | null>({})
  const [measuring, setMeasuring] = useState(false)
  const [rulers, setRulers] = useState<Ruler[]>([])
  const [mapa, setMapa] = useState<PictureColormap>(MAPA_ORIGINAL)

  const free = () => setFitted(null)
  const pan = (dx: number, dy: number) => {
    free()
    view.setViewport((last) => ({ ...last, panX: last.panX + dx, panY: last.panY + dy }))
  }
  const view = useViewport({ onPrimaryDrag: pan })
  const fitAgain = () => setFitted({})
  const actions: PictureActions = {
    zoomIn() {
      free()
      view.aproximar()
    },
    zoomOut() {
      free()
      view.afastar()
    },
    fit: fitAgain,
    actualSize() {
      free()
      view.setViewport((last) => ({ ...last, zoom: 1, panX: 0, panY: 0 }))
    },
    turnLeft: view.girarEsquerda,
    turnRight: view.girarDireita,
    mirrorH: view.espelharH,
    mirrorV: view.espelharV,
    pan,
    reset() {
      view.reiniciar()
      fitAgain()
    },
  }

  const levelsOf = useMemo(() => decoded && createLevels(decoded), [decoded])
  const levels = useMemo(() => levelsOf?.(mapa) ?? null, [levelsOf, mapa])
  const hasRulers = rulers.length > 0
  useEffect(() => onMark(hasRulers ? 'keep' : null), [hasRulers, onMark])

  return (
    <>
      <PictureTools
        raster={raster}
        decoded={decoded}
        zoom={view.viewport.zoom}
        fitted={fitted !== null}
        actions={actions}
        measuring={measuring}
        onMeasuring={setMeasuring}
        mapa={mapa}
        onColormap={setMapa}
      />
      <div className="picture">
        <Stage
          raster={raster}
          decoded={decoded}
          levels={levels}
          view={view}
          fitted={fitted}
          onFree={free}
          actions={actions}
          measuring={measuring}
          onMeasuring={setMeasuring}
          rulers={rulers}
          onRuler={(ruler) => setRulers((all) => [...all, ruler])}
        />
        {(measuring || hasRulers) && <Rulers rulers={rulers} onChange={setRulers} />}
      </div>
      <div className="tools">
        <div className="picture-keys">
          <span>{t('raster.rodape.mouse')}</span>
          <span>
            <kbd>R</kbd> {t('raster.rodape.gira')}
          </span>
          <span>
            <kbd>H</kbd> <kbd>V</kbd> {t('raster.rodape.espelham')}
          </span>
          <span>
            <kbd>0</kbd> {t('raster.rodape.ajusta')}
          </span>
          <span>
            <kbd>1</kbd> {t('raster.rodape.tamanho_real')}
          </span>
          <span className="spacer" />
          <Button
            size="sm"
            variant="subtle"
            icon="📈"
            title={t('raster.acao.analisar_dica')}
            onClick={() => openLab({ files: [raster.filePath] })}
          >
            {t('visualizador.acao.analisar_r')}
          </Button>
        </div>
      </div>
    </>
  )
}
