import { Button, Group, useI18n } from '../../../shell'
import { Choice } from '../../kit'
import { useView } from '../../planes/view'
import { measuringOf, useMeasuring } from './region'

/** For the bar above the planes. The line is chosen beside its profile. */
export function MeasureTools() {
  const store = measuringOf(useView())
  const { t } = useI18n()
  const current = useMeasuring((state) => state.ferramenta)
  const hasRegion = useMeasuring((state) => state.regiao !== null)
  const drawing = (forma: string) => t('nifti.medida.desenhar_dica', { forma })
  const tools = [
    ['nenhuma', '✛', t('nifti.medida.nenhuma_dica')],
    ['retangulo', '▭', drawing(t('nifti.medida.forma_retangulo'))],
    ['circulo', '◯', drawing(t('nifti.medida.forma_circulo'))],
  ] as const
  return (
    <>
      <Group>
        <span className="roomy">{t('nifti.medida.titulo')}</span>
        {tools.map(([ferramenta, sign, title]) => (
          <Choice
            key={ferramenta}
            chosen={ferramenta === current}
            title={title}
            aria-label={title}
            onClick={() => store.setState({ ferramenta })}
          >
            {sign}
          </Choice>
        ))}
      </Group>
      {/* Keeps its place: were the bar to grow a line, the planes would move under the hand that draws. */}
      <Button
        size="sm"
        variant="subtle"
        className="roomy"
        title={t('nifti.medida.limpar_dica')}
        style={{ visibility: hasRegion ? undefined : 'hidden' }}
        onClick={() => store.setState({ regiao: null })}
      >
        {t('nifti.medida.limpar')}
      </Button>
    </>
  )
}
