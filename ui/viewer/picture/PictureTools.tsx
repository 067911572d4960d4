import type { RasterPicture } from '../../../shared/imaging'
import {
  Button,
  baseName,
  COLORMAP_NAMES,
  dirName,
  Icon,
  IconButton,
  number,
  Tag,
  useI18n,
} from '../../shell'
import { showInFolder } from '../actions'
import type { PictureActions } from './actions'
import type { Decoded } from './decode'
import { MAPA_ORIGINAL, type Mapa } from './levels'

interface PictureToolsProps {
  raster: RasterPicture
  decoded: Decoded | null
  zoom: number
  fitted: boolean
  actions: PictureActions
  measuring: boolean
  onMeasuring(measuring: boolean): void
  mapa: Mapa
  onMapa(mapa: Mapa): void
}

export function PictureTools({
  raster,
  decoded,
  zoom,
  fitted,
  actions,
  measuring,
  onMeasuring,
  mapa,
  onMapa,
}: PictureToolsProps) {
  const { t } = useI18n()
  const { filePath, format } = raster
  const { width, height } = decoded ?? raster
  const folder = dirName(filePath)
  const animated = format === 'gif'
  const tool = (sign: string, title: string, action: () => void) => (
    <IconButton size="sm" title={title} onClick={action}>
      {sign}
    </IconButton>
  )
  return (
    <div className="tools">
      <div>
        <span className="cut picture-name">
          <Icon>🖼️</Icon> <b title={filePath}>{baseName(filePath)}</b>
          <span className="if-room faint" title={folder}>
            {baseName(folder)}
          </span>
        </span>
        <Tag title={t('raster.tag.formato')}>{format.toUpperCase()}</Tag>
        <Tag title={t('raster.tag.dimensoes')}>
          {width > 0 && height > 0
            ? `${number(width)} × ${number(height)} px`
            : t('raster.tag.dimensoes_desconhecidas')}
        </Tag>
        {decoded?.reduced && (
          <Tag variant="warn" title={t('raster.tag.reduzida_dica')}>
            {t('raster.tag.reduzida')}
          </Tag>
        )}
        {decoded?.grey && <Tag title={t('raster.tag.cinza_dica')}>{t('raster.tag.cinza')}</Tag>}
        {animated && <Tag title={t('raster.tag.animado_dica')}>{t('raster.tag.animado')}</Tag>}
        <span className="divider" />
        <span className="group">
          {tool('−', t('raster.zoom.reduzir'), actions.zoomOut)}
          <span className="zoom">{Math.round(zoom * 100)} %</span>
          {tool('+', t('raster.zoom.ampliar'), actions.zoomIn)}
        </span>
        <span className="group">
          <Button
            size="sm"
            variant="subtle"
            className={fitted ? 'active' : undefined}
            title={t('raster.zoom.ajustar_dica')}
            onClick={actions.fit}
          >
            {t('raster.zoom.ajustar')}
          </Button>
          <Button
            size="sm"
            variant="subtle"
            className={!fitted && Math.abs(zoom - 1) < 0.001 ? 'active' : undefined}
            title={t('raster.zoom.tamanho_real_dica')}
            onClick={actions.actualSize}
          >
            100 %
          </Button>
        </span>
        <span className="group">
          {tool('↺', t('raster.transformacao.girar_esquerda'), actions.turnLeft)}
          {tool('↻', t('raster.transformacao.girar_direita'), actions.turnRight)}
          {tool('⇋', t('raster.transformacao.espelhar_h'), actions.mirrorH)}
          {tool('⇅', t('raster.transformacao.espelhar_v'), actions.mirrorV)}
        </span>
        <Button
          size="sm"
          variant="subtle"
          icon="⟲"
          title={t('raster.transformacao.reiniciar_dica')}
          aria-label={t('raster.transformacao.reiniciar')}
          onClick={actions.reset}
        >
          <span className="if-room">{t('raster.transformacao.reiniciar')}</span>
        </Button>
        <span className="divider" />
        <Button
          size="sm"
          variant="subtle"
          icon="📏"
          className={measuring ? 'active' : undefined}
          aria-pressed={measuring}
          title={t('raster.regua.dica')}
          onClick={() => onMeasuring(!measuring)}
        >
          {t('raster.regua.titulo')}
        </Button>
        {decoded?.grey && !animated && (
          <select
            className="input small"
            title={t('raster.cor.dica')}
            aria-label={t('raster.cor.aria')}
            value={mapa}
            onChange={(event) => onMapa(event.target.value as Mapa)}
          >
            <option value={MAPA_ORIGINAL}>{t('raster.cor.original')}</option>
            {COLORMAP_NAMES.map((name) => (
              <option key={name} value={name}>
                {t(`colormap.${name}`)}
              </option>
            ))}
          </select>
        )}
        <span className="spacer" />
        {tool('📁', t('visualizador.acao.mostrar_pasta_dica'), () => showInFolder(filePath))}
      </div>
    </div>
  )
}
