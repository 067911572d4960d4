import { useMemo } from 'react'
import { Button, DataTable, number, sci, useI18n } from '../../../shell'
import { AXES, length, sample } from '../../kit'
import { useView, useViewState } from '../../planes/view'
import { type ProfileSummary, resumirPerfil } from './profile'
import { exportarPerfil, measuringOf, profileOf, useMeasuring } from './region'

/** How the values run along the line that was drawn. */
export function ProfilePanel() {
  const view = useView()
  const { t } = useI18n()
  const region = useMeasuring((state) => state.regiao)
  const frame = useViewState((state) => state.frame)
  const slice = useViewState(({ position }) => region && position[AXES[region.plane].slice])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last two say what the line lies on
  const summary = useMemo(() => resumirPerfil(profileOf(view, region)), [view, region, frame, slice])
  return (
    <>
      <p className="small dim">{t('nifti.perfil.dica')}</p>
      {summary ? <Summary summary={summary} /> : <p className="small dim">{t('nifti.perfil.vazio')}</p>}
      {region?.tipo === 'linha' && (
        <div className="buttons">
          {summary && (
            <Button size="sm" onClick={() => exportarPerfil(view)}>
              {t('nifti.perfil.exportar')}
            </Button>
          )}
          <Button size="sm" onClick={() => measuringOf(view).setState({ regiao: null })}>
            {t('nifti.perfil.limpar')}
          </Button>
        </div>
      )}
    </>
  )
}

function Summary({ summary }: { summary: ProfileSummary }) {
  const { t } = useI18n()
  const mm = (along: number) => `${length(along, 2)} mm`
  const { halfHeightWidthMm: width } = summary
  const rows = [
    [t('nifti.perfil.comprimento'), mm(summary.comprimentoMm)],
    [t('nifti.perfil.amostras'), number(summary.amostras)],
    [t('nifti.perfil.faixa'), `${sample(summary.minimo)} … ${sample(summary.maximo)}`],
    [t('nifti.perfil.media'), `${sci(summary.media)} ± ${sci(summary.desvio)}`],
    [t('nifti.perfil.pico'), mm(summary.peakMm)],
    [t('nifti.perfil.fwhm'), width === null ? t('nifti.perfil.fwhm_ausente') : mm(width)],
    [t('nifti.perfil.gradiente'), `${sci(summary.steepestGradient)} /mm`],
  ]
  return (
    <>
      <DataTable columns={[t('nifti.tabela.medida'), t('nifti.tabela.valor')]} rows={rows} />
      <p className="small dim">{t('nifti.perfil.fwhm_ajuda')}</p>
    </>
  )
}
