import { useEffect } from 'react'
import { useI18n } from '../../../shell'
import { useView } from '../../planes/view'
import { useEditor } from '../state'
import { ctrlRemoves, followClickMode } from './clickMode'
import { ConnectivityOf, inMm, ParameterSlider, ParameterSwitch, withOneDecimal } from './controls'

export function ClickForm() {
  const view = useView()
  const { t } = useI18n()
  const modo = useEditor((state) => state.modoClique)
  useEffect(() => followClickMode(view), [view])
  return (
    <>
      <p>{t('ferramentas.clique.instrucao')}</p>
      <ParameterSlider
        of="raioClique"
        label="ferramentas.clique.raio"
        name="ferramentas.clique.raio_aria"
        hint="ferramentas.clique.raio_dica"
        min={1}
        max={40}
        step={0.5}
        text={inMm}
      />
      <ParameterSlider
        of="toleranciaClique"
        label="ferramentas.tolerancia.rotulo"
        hint="ferramentas.tolerancia.dica"
        min={0}
        max={6}
        step={0.1}
        text={withOneDecimal}
      />
      <ConnectivityOf of="conectClique" />
      <ParameterSwitch
        of="cliqueSoCorte"
        label="ferramentas.clique.so_corte"
        hint="ferramentas.clique.so_corte_dica"
      />
      <p className="faint">
        {t('ferramentas.clique.modos_dica', { tecla: ctrlRemoves() ? 'Alt/Ctrl' : 'Alt' })}
      </p>
      <p role="status">
        {t('ferramentas.clique.modo_armado', { modo: t(`ferramentas.clique.modo_${modo}`) })}
      </p>
    </>
  )
}
