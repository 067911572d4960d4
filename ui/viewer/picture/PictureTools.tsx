import type { RasterPicture } from '../../../shared/imaging'
import {
  Button,
  baseName,
  COLORMAP_NAMES,
  dirName,
  Group,
  Icon,
  IconButton,
  number,
  Select,
  Tag,
  useI18n,
} from '../../shell'
import { showInFolder } from '../actions'
import type { PictureActions } from './actions'
import type { Decoded } from './decode'
import { MAPA_ORIGINAL, type PictureColormap } from './levels'

interface PictureToolsProps {
  raster: RasterPicture
  decoded: Decoded | null
  zoom: number
  fitted: boolean
  actions: PictureActions
  measuring: boolean
  onMeasuring(measuring: boolean): void
  mapa: PictureColormap
  onColormap(mapa: PictureColormap): void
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
  onColormap,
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
        <Group>
          {tool('−', t('raster.zoom.reduzir'), actions.zoomOut)}
          <span className="zoom">{Math.round(zoom * 100)} %</span>
          {tool('+', t('raster.zoom.ampliar'), actions.zoomIn)}
        </Group>
        <Group>
          <Button
            size="sm"
            variant="subtle"
            pressed={fitted}
            title={t('raster.zoom.ajustar_dica')}
            onClick={actions.fit}
          >
            {t('raster.zoom.ajustar')}
          </Button>
          <Button
            size="sm"
            variant="subtle"
            pressed={!fitted && Math.abs(zoom - 1) < 0.001}
            title={t('raster.zoom.tamanho_real_dica')}
            onClick={actions.actualSize}
          >
            100 %
          </Button>
        </Group>
        <Group>
          {tool('↺', t('raster.transformacao.girar_esquerda'), actions.turnLeft)}
          {tool('↻', t('raster.transformacao.girar_direita'), actions.turnRight)}
          {tool('⇋', t('raster.transformacao.espelhar_h'), actions.mirrorH)}
          {tool('⇅', t('raster.transformacao.espelhar_v'), actions.mirrorV)}
        </Group>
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
          pressed={measuring}
          title={t('raster.regua.dica')}
          onClick={() => onMeasuring(!measuring)}
        >
          {t('raster.regua.titulo')}
        </Button>
        {decoded?.grey && !animated && (
          <Select
            size="sm"
            title={t('raster.cor.dica')}
            label={t('raster.cor.aria')}
            value={mapa}
            options={[
              [MAPA_ORIGINAL, t('raster.cor.original')],
              ...COLORMAP_NAMES.map((name) => [name, t(`colormap.${name}`)] as const),
            ]}
            onChange={onColormap}
          />
        )}
        <span className="spacer" />
        {tool('📁', t('visualizador.acao.mostrar_pasta_dica'), () => showInFolder(filePath))}
      </div>
    </div>
  )
}
