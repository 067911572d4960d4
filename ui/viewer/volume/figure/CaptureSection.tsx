import { Button, Field, Select, Switch, useI18n } from '../../../shell'
import { FigureForm } from '../../kit'
import { useView, useViewState } from '../../planes/view'
import { capturarVista, captureOf, useCapture } from './capture'

/** How the planes are put together into a figure. */
export function CaptureSection() {
  const view = useView()
  const { t } = useI18n()
  const { setState } = captureOf(view)
  const settings = useCapture((state) => state)
  const { captureColumns, capEscala, capOrientacao, capturando } = settings
  const isSolid = useViewState((state) => state.mode === '3d')
  return (
    <FigureForm
      texts="nifti.captura"
      settings={settings}
      onChange={setState}
      intro={<p className="small dim">{t('nifti.captura.dica')}</p>}
      beside={
        <Field label={t('nifti.captura.colunas')}>
          <Select
            value={captureColumns}
            options={[[0, t('nifti.janela.automatico')], ...[1, 2, 3].map((n) => [n, `${n}`] as const)]}
            onChange={(captureColumns) => setState({ captureColumns })}
          />
        </Field>
      }
      end={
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
      }
    >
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
    </FigureForm>
  )
}
