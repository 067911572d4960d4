import { useI18n } from '../../../shell'
import { NumberField } from '../../kit'
import { isBusy, useEditor } from '../state'
import { BrushForm } from './BrushForm'
import { FacesOrAll, Hint, ParameterSwitch, Run, useParameter } from './controls'

export function SeedsForm() {
  const { t } = useI18n()
  const [isLimited] = useParameter('limitarContraste')
  return (
    <>
      <BrushForm />
      <p>{t('segmentacao.sementes.instrucao')}</p>
      <FacesOrAll of="conectSementes" label="segmentacao.sementes.conectividade" />
      <ParameterSwitch of="limitarContraste" label="segmentacao.sementes.custo" />
      {isLimited && <LargestStep />}
      <Run tool="sementes" needsNoTarget />
    </>
  )
}

function LargestStep() {
  const { t } = useI18n()
  const [custoMaximo, set] = useParameter('custoMaximo')
  const busy = useEditor(isBusy)
  return (
    <>
      <div className="line">
        <span />
        <NumberField
          label={t('segmentacao.sementes.custo')}
          value={custoMaximo}
          min={0}
          onCommit={set}
          disabled={busy}
        />
      </div>
      <Hint>{t('segmentacao.sementes.custo_dica')}</Hint>
    </>
  )
}
