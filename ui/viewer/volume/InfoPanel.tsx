import type { ReactNode } from 'react'
import { baseName, Icon, IconButton, Scroll, sci, useI18n } from '../../shell'
import { length, limitText, PROJ_LABEL, sample, voxelSize } from '../kit'
import { useOverlay } from '../planes/overlay'
import { copyPosition, mmText, useProbe, valueText } from '../planes/probe'
import { useView, useViewState } from '../planes/view'
import { OverlayValue } from './overlay/OverlaySection'

/** The fourth field beside three planes: what is under the pointer, then what the volume is. */
export function InfoPanel() {
  const view = useView()
  const { t } = useI18n()
  const { header, stats, dims, timePoints } = view.volume
  const sizes = [0, 1, 2].map((axis) => length(voxelSize(header.pixDims, axis), 2))
  return (
    <Scroll className="info">
      <div className="section-head">
        <Icon>🧠</Icon>
        <h3>{t('nifti.painel.volume')}</h3>
        <span className="spacer" />
        <IconButton size="sm" title={t('nifti.painel.copiar_posicao')} onClick={() => copyPosition(view)}>
          ⧉
        </IconButton>
      </div>
      <table>
        <tbody>
          <ProbeRows />
          <WindowRow />
          <Row label={t('nifti.info.dimensoes')}>
            {[...dims, ...(timePoints > 1 ? [timePoints] : [])].join(' × ')}
          </Row>
          <Row label={t('nifti.info.voxel_mm')}>{sizes.join(' × ')}</Row>
          <Row label={t('nifti.info.orientacao')}>{header.orientation.join(' · ')}</Row>
          <Row label={t('nifti.info.faixa')}>{`${sample(stats.min)} … ${sample(stats.max)}`}</Row>
          <Row label={t('nifti.info.media_dp')}>{`${sci(stats.mean)} ± ${sci(stats.std)}`}</Row>
          <CompositionRow />
          <Row label={t('nifti.info.tipo_dado')}>{header.datatypeName}</Row>
          <Row label={t('nifti.info.arquivo')} title={view.original}>
            {baseName(view.original)}
          </Row>
        </tbody>
      </table>
    </Scroll>
  )
}

export function Row({ label, title, children }: { label: string; title?: string; children: ReactNode }) {
  return (
    <tr>
      <th scope="row">{label}</th>
      <td title={title}>{children}</td>
    </tr>
  )
}

function ProbeRows() {
  const view = useView()
  const { t } = useI18n()
  const { voxel, mm, value } = useProbe()
  const over = useOverlay(({ layer }) => layer?.volume)
  return (
    <>
      <Row label={t('nifti.info.posicao_voxel')}>{voxel.join(', ')}</Row>
      <Row label={t('nifti.info.posicao_mm')}>{mmText(view, mm)}</Row>
      <Row label={t('nifti.info.valor_voxel')}>{valueText(value)}</Row>
      {over && (
        <Row label={t('nifti.info.sobreposicao')}>
          <OverlayValue volume={over} />
        </Row>
      )}
    </>
  )
}

function WindowRow() {
  const { t } = useI18n()
  const { low, high } = useViewState((state) => state.window)
  const { volume } = useView()
  const text = (limit: number) => limitText(limit, volume)
  return <Row label={t('nifti.info.janela')}>{`${text(low)} … ${text(high)}`}</Row>
}

function CompositionRow() {
  const { t } = useI18n()
  const projection = useViewState((state) => state.projection)
  const wholeVolume = useViewState((state) => state.wholeVolume)
  const slabMm = useViewState((state) => state.slabMm)
  const extent = wholeVolume ? t('nifti.info.volume_inteiro') : `${length(slabMm, 1)} mm`
  return (
    <Row label={t('nifti.info.composicao')}>
      {projection === 'fatia' ? t('nifti.info.fatia_unica') : `${t(PROJ_LABEL[projection])} · ${extent}`}
    </Row>
  )
}
