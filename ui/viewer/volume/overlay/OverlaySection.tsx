import { Button, baseName, COLORMAP_NAMES, number, Select, Switch, Tag, useI18n } from '../../../shell'
import { Colorbar, NumberField, Slider, sample, valueAt } from '../../kit'
import {
  atualizarSobreposicao,
  limitsReach,
  type OverlayLayer,
  removerSobreposicao,
  useOverlay,
} from '../../planes/overlay'
import { useProbe, valueText } from '../../planes/probe'
import { coloursOf, type OverlayColours, SIGNED } from '../../planes/signed'
import { useView } from '../../planes/view'
import { editarComoSegmentos } from '../../segmentation/review/adopt'
import { isBusy, useEditor } from '../../segmentation/state'
import { AddOverlay } from './AddOverlay'
import { scaleMarks } from './scale'

export function OverlaySection() {
  const view = useView()
  const { t } = useI18n()
  const layer = useOverlay((state) => state.layer)
  return (
    <section>
      <div className="section-head">
        <h3>{t('nifti.sobreposicao.titulo')}</h3>
        <span className="spacer" />
        {layer && (
          <Button
            size="sm"
            variant="subtle"
            title={t('nifti.sobreposicao.remover_dica')}
            onClick={() => removerSobreposicao(view)}
          >
            {t('acao.remover')}
          </Button>
        )}
      </div>
      {layer ? (
        <Layer layer={layer} />
      ) : (
        <>
          <p className="small dim">{t('nifti.sobreposicao.vazia', { dims: view.volume.dims.join(' × ') })}</p>
          <div>
            <AddOverlay />
          </div>
        </>
      )}
    </section>
  )
}

function Layer({ layer }: { layer: OverlayLayer }) {
  const view = useView()
  const { t } = useI18n()
  const { path, volume, cmapNome, opacidade, lowerThreshold, upperThreshold, visivel, probabilidade } = layer
  const isSigned = cmapNome === SIGNED
  const { min, max } = limitsReach(volume.stats, cmapNome)
  const busy = useEditor(isBusy)
  const change = (values: Parameters<typeof atualizarSobreposicao>[1]) => atualizarSobreposicao(view, values)
  const colours: OverlayColours[] = volume.stats.min < 0 ? [SIGNED, ...COLORMAP_NAMES] : COLORMAP_NAMES
  const range = { min, max, step: Math.max((max - min) / 1000, 1e-6) }
  return (
    <>
      <p className="small cut" title={path}>
        {baseName(path)}
      </p>
      {volume.timePoints > 1 && (
        <p className="small dim">
          {t('nifti.sobreposicao.primeiro_volume', { total: number(volume.timePoints) })}
        </p>
      )}
      {probabilidade && (
        <p className="small dim">
          <Tag>{t('mascara.probabilidade.rotulo')}</Tag> {t('mascara.probabilidade.ajuda')}
        </p>
      )}
      {!probabilidade && (
        <div>
          <Button
            size="sm"
            icon="✎"
            title={t('mascara.editar.dica')}
            disabled={busy}
            onClick={() => editarComoSegmentos(view)}
          >
            {t('mascara.editar.botao')}
          </Button>
        </div>
      )}
      <div className="section-head">
        <Switch
          label={t('nifti.sobreposicao.visivel')}
          checked={visivel}
          onChange={(visivel) => change({ visivel })}
        />
        <span className="spacer" />
        <span className="small faint">{volume.dims.join('×')}</span>
      </div>
      <Select
        label={t('nifti.sobreposicao.cor')}
        value={cmapNome}
        options={colours.map((name) => [name, t(`colormap.${name}`)] as const)}
        onChange={(cmapNome) => change({ cmapNome })}
      />
      <Colorbar colormap={coloursOf(cmapNome)} />
      {isSigned && (
        <div className="ends">
          {scaleMarks(layer).map((mark) => (
            <span key={mark}>{mark}</span>
          ))}
        </div>
      )}
      <Slider
        label={t('nifti.sobreposicao.opacidade')}
        name={t('nifti.sobreposicao.opacidade_aria')}
        max={100}
        value={Math.round(opacidade * 100)}
        text={`${Math.round(opacidade * 100)}%`}
        onMove={(percent) => change({ opacidade: percent / 100 })}
      />
      <Slider
        label={t('nifti.sobreposicao.limiar_inf')}
        name={t('nifti.sobreposicao.limiar_inf_aria')}
        {...range}
        value={lowerThreshold}
        text={`${isSigned ? '±' : ''}${sample(lowerThreshold)}`}
        onMove={(lowerThreshold) => change({ lowerThreshold })}
      />
      <Slider
        label={t('nifti.sobreposicao.limiar_sup')}
        name={t('nifti.sobreposicao.limiar_sup_aria')}
        {...range}
        value={upperThreshold}
        text={`${isSigned ? '±' : ''}${sample(upperThreshold)}`}
        onMove={(upperThreshold) => change({ upperThreshold })}
      />
      <div className="two">
        <NumberField
          label={t('nifti.sobreposicao.limiar_inf_aria')}
          value={lowerThreshold}
          onCommit={(lowerThreshold) => change({ lowerThreshold })}
        />
        <NumberField
          label={t('nifti.sobreposicao.limiar_sup_aria')}
          value={upperThreshold}
          onCommit={(upperThreshold) => change({ upperThreshold })}
        />
      </div>
      <p className="small dim">
        {t(`nifti.sobreposicao.${isSigned ? 'dois_sinais' : 'explicacao'}`, {
          minimo: sample(volume.stats.min),
          maximo: sample(volume.stats.max),
        })}
        {!isSigned && -min > max && lowerThreshold >= 0 && ` ${t('nifti.sobreposicao.negativos')}`}
      </p>
      <p className="small dim">
        {t('nifti.sobreposicao.valor_cursor')} <OverlayValue volume={volume} />
      </p>
    </>
  )
}

/** Under the pointer or the cross-hair. */
export function OverlayValue({ volume }: Pick<OverlayLayer, 'volume'>) {
  const { voxel } = useProbe()
  return valueText(valueAt(volume.data, ...volume.dims, ...voxel))
}
