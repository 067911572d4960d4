import { Button, useI18n } from '../../../shell'
import { length, sample } from '../../kit'
import { useView } from '../../planes/view'
import { aplicarContorno, calcularContorno, descartarContorno } from '../actions'
import { hasTarget, isBusy, useEditor } from '../state'
import { inMm, inWholeMm, ParameterSlider, useMillilitres, whole, withOneDecimal } from './controls'

export function ContourForm() {
  const { t } = useI18n()
  return (
    <>
      <p>{t('ferramentas.contorno.instrucao')}</p>
      <ParameterSlider
        of="raioTraco"
        label="ferramentas.contorno.raio_traco"
        name="ferramentas.contorno.raio_traco_aria"
        min={0.5}
        max={10}
        step={0.5}
        text={inMm}
      />
      <ParameterSlider
        of="vizinhancaContorno"
        label="ferramentas.contorno.vizinhanca"
        name="ferramentas.contorno.vizinhanca_aria"
        hint="ferramentas.contorno.vizinhanca_dica"
        min={1}
        max={30}
        step={1}
        text={inWholeMm}
      />
      <ParameterSlider
        of="toleranciaContorno"
        label="ferramentas.tolerancia.rotulo"
        min={0}
        max={6}
        step={0.1}
        text={withOneDecimal}
      />
      <ParameterSlider
        of="suavizarContorno"
        label="ferramentas.contorno.suavizar"
        name="ferramentas.contorno.suavizar_aria"
        min={0}
        max={5}
        step={1}
        text={whole}
      />
      <ParameterSlider
        of="margemContorno"
        label="ferramentas.contorno.margem"
        name="ferramentas.contorno.margem_aria"
        min={-5}
        max={5}
        step={0.5}
        text={inMm}
      />
      <Proposal />
    </>
  )
}

function Proposal() {
  const view = useView()
  const { t, tn } = useI18n()
  const inMillilitres = useMillilitres()
  const hasScribble = useEditor((state) => state.scribbled !== null)
  const proposal = useEditor((state) => state.contorno)
  const canWrite = useEditor(hasTarget)
  const busy = useEditor(isBusy)
  return (
    <>
      <p role="status">
        {proposal
          ? t('ferramentas.contorno.previa', {
              voxels: tn('mascara.voxels', proposal.voxels),
              volume: length(inMillilitres(proposal.voxels), 2),
              inf: sample(proposal.inf),
              sup: sample(proposal.sup),
            })
          : t(hasScribble ? 'ferramentas.contorno.aguardando' : 'ferramentas.contorno.sem_traco')}
      </p>
      <div className="buttons">
        <Button
          variant="primary"
          disabled={busy || !canWrite || !proposal}
          onClick={() => aplicarContorno(view)}
        >
          {t('ferramentas.contorno.aplicar')}
        </Button>
        <Button disabled={busy || !hasScribble} onClick={() => calcularContorno(view)}>
          {t('ferramentas.contorno.recalcular')}
        </Button>
        <Button
          variant="subtle"
          disabled={busy || !(hasScribble || proposal)}
          onClick={() => descartarContorno(view)}
        >
          {t('ferramentas.contorno.descartar')}
        </Button>
      </div>
      <p className="faint">{t('ferramentas.contorno.aplicar_dica')}</p>
    </>
  )
}
