import { useShallow } from 'zustand/react/shallow'
import { useI18n } from '../../../shell'
import { length } from '../../kit'
import { otherSegment, otherSegments, useEditor } from '../state'
import {
  Amount,
  AxisOf,
  ConnectivityOf,
  FacesOrAll,
  inMm,
  ParameterSlider,
  Run,
  Selection,
  useMillilitres,
  useParameter,
  whole,
} from './controls'

// The tools that work on the whole active segment at the press of a button.

const ISLANDS = ['maior', 'remover_menores', 'preencher_buracos'] as const
const SMOOTHINGS = ['mediana', 'abertura', 'fechamento', 'gaussiana'] as const
const OPERATIONS = ['uniao', 'intersecao', 'subtracao', 'copiar'] as const

export function IslandsForm() {
  const { t } = useI18n()
  const [modo, setMode] = useParameter('modoIlhas')
  const [minVoxels, setFewest] = useParameter('minVoxels')
  return (
    <>
      <Selection
        label="segmentacao.ilhas.modo"
        hint={`segmentacao.ilhas.${modo}.ajuda`}
        value={modo}
        options={ISLANDS.map((modo) => [modo, t(`segmentacao.ilhas.${modo}`)])}
        onChoose={setMode}
      />
      {modo === 'remover_menores' && (
        <Amount
          label="segmentacao.ilhas.min_voxels"
          name="segmentacao.ilhas.min_voxels_aria"
          value={minVoxels}
          min={1}
          onCommit={setFewest}
        />
      )}
      <FacesOrAll
        of="conectividade"
        label="segmentacao.ilhas.conectividade"
        hint="segmentacao.ilhas.conectividade_dica"
      />
      <Run tool="ilhas" />
    </>
  )
}

export function SlicesForm() {
  return (
    <>
      <AxisOf of="eixoFatias" />
      <Run tool="preencher_fatias" />
    </>
  )
}

export function ComponentsForm() {
  const { t } = useI18n()
  const [fewest, setFewest] = useParameter('minVoxelsComponentes')
  const inMillilitres = useMillilitres()
  return (
    <>
      <p>{t('ferramentas.componentes.instrucao')}</p>
      <ConnectivityOf of="conectComponentes" />
      <Amount
        label="ferramentas.componentes.min_voxels"
        hint="ferramentas.componentes.min_voxels_dica"
        value={fewest}
        min={0}
        onCommit={setFewest}
      />
      <p>{t('ferramentas.componentes.min_volume', { volume: length(inMillilitres(fewest), 3) })}</p>
      <Run tool="componentes" />
      <p className="faint">{t('ferramentas.componentes.aviso')}</p>
    </>
  )
}

export function MarginForm() {
  const { t } = useI18n()
  const [margemMm] = useParameter('margemMm')
  const thickest = useEditor(({ estado }) => Math.max(...(estado?.pixDims ?? [0])))
  return (
    <>
      <ParameterSlider
        of="margemMm"
        label="segmentacao.margem.mm"
        name="segmentacao.margem.mm_aria"
        hint="segmentacao.margem.mm_dica"
        min={-20}
        max={20}
        step={0.5}
        text={inMm}
      />
      {margemMm !== 0 && Math.abs(margemMm) < thickest && (
        <p className="warn">⚠ {t('segmentacao.margem.fina', { espessura: length(thickest, 2) })}</p>
      )}
      <Run tool="margem" disabled={margemMm === 0} />
    </>
  )
}

export function SmoothingForm() {
  const { t } = useI18n()
  const [modo, setMode] = useParameter('modoSuavizar')
  return (
    <>
      <Selection
        label="segmentacao.suavizar.modo"
        hint={`segmentacao.suavizar.${modo}.ajuda`}
        value={modo}
        options={SMOOTHINGS.map((modo) => [modo, t(`segmentacao.suavizar.${modo}`)])}
        onChoose={setMode}
      />
      <ParameterSlider
        of="raioSuavizar"
        label="segmentacao.suavizar.raio"
        name="segmentacao.suavizar.raio_aria"
        hint="segmentacao.suavizar.raio_dica"
        min={1}
        max={10}
        step={1}
        text={whole}
      />
      <Run tool="suavizar" />
    </>
  )
}

export function LogicForm() {
  const { t } = useI18n()
  const [operation, setOperation] = useParameter('opLogica')
  const [, setOther] = useParameter('outroSegmento')
  const others = useEditor(useShallow(otherSegments))
  const other = useEditor(otherSegment)
  return (
    <>
      <Selection
        label="segmentacao.logica.outro"
        value={other?.id}
        options={others.map(({ id, nome }) => [id, nome])}
        onChoose={setOther}
      />
      {!other && <p className="warn">⚠ {t('segmentacao.logica.sem_outro')}</p>}
      <Selection
        label="segmentacao.logica.operacao"
        hint={`segmentacao.logica.${operation}.ajuda`}
        value={operation}
        options={OPERATIONS.map((operation) => [operation, t(`segmentacao.logica.${operation}`)])}
        onChoose={setOperation}
      />
      <p className="faint">{t('segmentacao.logica.aviso_exclusivo')}</p>
      <Run tool="logica" disabled={!other} />
    </>
  )
}
