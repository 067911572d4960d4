import { Button, Field, Select, Switch, useI18n } from '../../../shell'
import { useView, useViewState } from '../../planes/view'
import { capturarVista, captureOf, useCapture } from './capture'

/** How the planes are put together into a figure. */
export function CaptureSection() {
  const view = useView()
  const { t } = useI18n()
  const { setState } = captureOf(view)
  const { capColunas, capEscala, capOrientacao, capAmpliacao, capLegenda, capturando } = useCapture(
    (state) => state,
  )
  const isSolid = useViewState((state) => state.mode === '3d')
  return (
    <section>
      <h3>{t('nifti.captura.titulo')}</h3>
      <p className="small dim">{t('nifti.captura.dica')}</p>
      <div className="two">
        <Field label={t('nifti.captura.colunas')}>
          <Select
            value={capColunas}
            options={[[0, t('nifti.janela.automatico')], ...[1, 2, 3].map((n) => [n, `${n}`] as const)]}
            onChange={(capColunas) => setState({ capColunas })}
          />
        </Field>
        <Field label={t('nifti.captura.ampliacao')}>
          <Select
            value={capAmpliacao}
            options={[1, 2, 3, 4].map((times) => [times, `${times}×`])}
            onChange={(capAmpliacao) => setState({ capAmpliacao })}
          />
        </Field>
      </div>
      <p className="small dim">{t('nifti.captura.ampliacao_ajuda')}</p>
      <Switch
        label={t('nifti.captura.escala')}
        checked={capEscala}
        onChange={(capEscala) => setState({ capEscala })}
      />
      <Switch
        label={t('nifti.captura.orientacao')}
        checked={capOrientacao}
        onChange={(capOrientacao) => setState({ capOrientacao })}
      />
      <Field label={t('nifti.captura.legenda')}>
        <input
          className="input"
          placeholder={t('nifti.captura.legenda_espaco')}
          value={capLegenda}
          onChange={({ target }) => setState({ capLegenda: target.value })}
        />
      </Field>
      <div className="buttons">
        <Button
          size="sm"
          variant="primary"
          disabled={isSolid}
          loading={capturando}
          onClick={() => capturarVista(view)}
        >
          {t('nifti.captura.salvar')}
        </Button>
      </div>
    </section>
  )
}
