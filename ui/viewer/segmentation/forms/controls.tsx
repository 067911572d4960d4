import { type ReactNode, useId } from 'react'
import type { TextKey } from '../../../../shared/i18n'
import { Button, number, Switch, useI18n } from '../../../shell'
import { AXES, length, lengthScale, NumberField, Slider } from '../../kit'
import { planeLabel, useView } from '../../planes/view'
import { ACTIONS } from '../actions'
import { mililitros } from '../algorithms/statistics'
import type { ToolParameters } from '../parameters'
import { hasTarget, isBusy, setParameters, useEditor } from '../state'

// The lines of a tool's form. Each shows one parameter, and rests while the editor is busy.

type ParameterOf<Value> = {
  [Key in keyof ToolParameters]: ToolParameters[Key] extends Value ? Key : never
}[keyof ToolParameters]

export function useParameter<Key extends keyof ToolParameters>(key: Key) {
  const view = useView()
  const value = useEditor((state) => state.parametros[key])
  const set = (value: ToolParameters[Key]) =>
    setParameters(view, { [key]: value } as Pick<ToolParameters, Key>)
  return [value, set] as const
}

interface Line {
  label: TextKey
  hint?: TextKey
}

interface ParameterSliderProps extends Line {
  of: ParameterOf<number>
  /** Accessible name, when the label doesn't say enough. */
  name?: TextKey
  min: number
  max: number
  step: number
  /** How its value is written. */
  text(value: number): string
}

export function ParameterSlider({
  of,
  label,
  name = label,
  hint,
  text,
  min,
  max,
  step,
}: ParameterSliderProps) {
  const { t } = useI18n()
  const { pixDims } = useView().volume.header
  const [value, set] = useParameter(of)
  const busy = useEditor(isBusy)
  // Of lengths, the range is that for a human head.
  const scale = text === inMm || text === inWholeMm ? lengthScale(pixDims) : 1
  const range = { min: min * scale, max: max * scale, step: step * scale }
  const hintId = useId()
  return (
    <>
      <Slider
        label={t(label)}
        name={t(name)}
        aria-describedby={hint && hintId}
        disabled={busy}
        {...range}
        value={value}
        text={text(value)}
        onMove={set as (value: number) => void}
      />
      {hint && <Hint id={hintId}>{t(hint)}</Hint>}
    </>
  )
}

/** How much so many voxels are. */
export function useMillilitres(): (voxels: number) => number {
  const pixDims = useEditor((state) => state.estado?.pixDims)
  return (voxels) => (pixDims ? mililitros(voxels, pixDims) : 0)
}

export const inMm = (value: number) => `${length(value, 1)} mm`
export const inWholeMm = (value: number) => (Number.isInteger(value) ? `${number(value)} mm` : inMm(value))
export const withOneDecimal = (value: number) => number(value, 1)
export const whole = (value: number) => number(value)

interface SelectionProps<Value> extends Line {
  value: Value | undefined
  options: readonly (readonly [value: Value, label: string])[]
  onChoose(value: Value): void
}

export function Selection<Value>({ label, hint, value, options, onChoose }: SelectionProps<Value>) {
  const { t } = useI18n()
  const busy = useEditor(isBusy)
  const hintId = useId()
  return (
    <>
      <label className="line">
        <span>{t(label)}</span>
        <select
          className="input small"
          aria-describedby={hint && hintId}
          disabled={busy || options.length === 0}
          value={options.findIndex(([option]) => option === value)}
          onChange={({ target }) => onChoose(options[target.selectedIndex]![0])}
        >
          {options.map(([option, text], i) => (
            <option key={String(option)} value={i}>
              {text}
            </option>
          ))}
        </select>
      </label>
      {hint && <Hint id={hintId}>{t(hint)}</Hint>}
    </>
  )
}

/** Which neighbours count as connected. */
export function ConnectivityOf({ of }: { of: 'conectClique' | 'conectComponentes' }) {
  const { t } = useI18n()
  const [value, set] = useParameter(of)
  return (
    <Selection
      label="ferramentas.conectividade.rotulo"
      hint="ferramentas.conectividade.dica"
      value={value}
      options={([6, 18, 26] as const).map((count) => [count, t(`ferramentas.conectividade.c${count}`)])}
      onChoose={set}
    />
  )
}

/** The same, where edges alone don't count. */
export function FacesOrAll({ of, ...line }: Line & { of: 'conectividade' | 'conectSementes' }) {
  const { t } = useI18n()
  const [value, set] = useParameter(of)
  return (
    <Selection
      {...line}
      value={value}
      options={([6, 26] as const).map((count) => [count, t(`segmentacao.ilhas.conectividade_${count}`)])}
      onChoose={set}
    />
  )
}

/** Across which slices a tool works, by what people see in them: the file may hold them in any order. */
export function AxisOf({ of }: { of: 'eixoFatias' | 'eixoPropagar' }) {
  const view = useView()
  const { t } = useI18n()
  const [value, set] = useParameter(of)
  return (
    <Selection
      label="segmentacao.fatias.eixo"
      hint="segmentacao.fatias.eixo_dica"
      value={value}
      options={view.planes.map((plane) => [AXES[plane].slice, t(planeLabel(view, plane))])}
      onChoose={set}
    />
  )
}

interface AmountProps extends Line {
  name?: TextKey
  value: number
  min: number
  max?: number
  onCommit(value: number): void
}

/** A whole number to type. */
export function Amount({ label, name = label, hint, value, min, max, onCommit }: AmountProps) {
  const { t } = useI18n()
  const busy = useEditor(isBusy)
  return (
    <>
      <div className="line">
        <span>{t(label)}</span>
        <NumberField
          label={t(name)}
          {...{ value, min, max }}
          disabled={busy}
          onCommit={(typed) => onCommit(Math.round(typed))}
        />
      </div>
      {hint && <Hint>{t(hint)}</Hint>}
    </>
  )
}

export function ParameterSwitch({ of, label, hint }: Line & { of: ParameterOf<boolean> }) {
  const { t } = useI18n()
  const [checked, set] = useParameter(of)
  const busy = useEditor(isBusy)
  return (
    <>
      <Switch label={t(label)} checked={checked} onChange={set} disabled={busy} />
      {hint && <p className="faint">{t(hint)}</p>}
    </>
  )
}

/** Under the control that it explains. */
export function Hint({ id, children }: { id?: string; children: ReactNode }) {
  return (
    <p id={id} className="hint faint">
      {children}
    </p>
  )
}

interface RunProps {
  tool: keyof typeof ACTIONS
  disabled?: boolean
  /** Changes more than the active segment, so that there need be none. */
  needsNoTarget?: boolean
}

export function Run({ tool, disabled, needsNoTarget }: RunProps) {
  const view = useView()
  const { t } = useI18n()
  const rests = useEditor((state) => isBusy(state) || !(needsNoTarget || hasTarget(state)))
  // Not disabled by its own work, so that the focus stays.
  const runs = useEditor((state) => state.ocupadoLocal === tool)
  return (
    <Button className="run" disabled={rests || disabled} loading={runs} onClick={() => ACTIONS[tool](view)}>
      {t('acao.executar')}
    </Button>
  )
}
