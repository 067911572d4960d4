import type { ReactNode } from 'react'
import { Field, Select, useI18n } from '../../shell'
import { BACKGROUNDS, type Background } from './saveFigure'

interface FigureSettings {
  /** How many times larger than on the screen. */
  capAmpliacao: number
  /** In the person's own words. */
  capLegenda: string
}

interface FigureFormProps {
  /** The family of its texts. */
  texts: 'nifti.captura' | 'tratos.captura' | 'bancada.captura'
  settings: FigureSettings
  onChange(change: Partial<FigureSettings>): void
  intro: ReactNode
  /** What is chosen beside the magnification. */
  beside: ReactNode
  magnificationHint?: string
  /** What else goes into the figure. */
  children: ReactNode
  /** With the button that saves it. */
  end: ReactNode
}

/** How a figure is made of what is on display. */
export function FigureForm({ texts, settings, onChange, ...props }: FigureFormProps) {
  const { t } = useI18n()
  return (
    <section>
      <h3>{t(`${texts}.titulo`)}</h3>
      {props.intro}
      <div className="two">
        {props.beside}
        <Field label={t(`${texts}.ampliacao`)}>
          <Select
            title={props.magnificationHint}
            value={settings.capAmpliacao}
            options={[1, 2, 3, 4].map((times) => [times, `${times}×`])}
            onChange={(capAmpliacao) => onChange({ capAmpliacao })}
          />
        </Field>
      </div>
      {props.children}
      <Field label={t(`${texts}.legenda`)}>
        <input
          className="input"
          placeholder={t(`${texts}.legenda_espaco`)}
          value={settings.capLegenda}
          onChange={({ target }) => onChange({ capLegenda: target.value })}
        />
      </Field>
      {props.end}
    </section>
  )
}

interface PaperFieldProps {
  texts: 'tratos.captura' | 'bancada.captura'
  hint?: string
  value: Background
  onChange(capFundo: Background): void
}

/** What a figure lies on. */
export function PaperField({ texts, hint, value, onChange }: PaperFieldProps) {
  const { t } = useI18n()
  return (
    <Field label={t(`${texts}.fundo`)}>
      <Select
        title={hint}
        value={value}
        options={BACKGROUNDS.map((fundo) => [fundo, t(`${texts}.fundo_${fundo}`)])}
        onChange={onChange}
      />
    </Field>
  )
}
