import type { ComponentType } from 'react'
import { useEditor } from '../state'
import type { Tool } from '../tools'
import { BrushForm } from './BrushForm'
import { ClickForm } from './ClickForm'
import { ContourForm } from './ContourForm'
import { PropagationForm } from './PropagationForm'
import { SeedsForm } from './SeedsForm'
import { ComponentsForm, IslandsForm, LogicForm, MarginForm, SlicesForm, SmoothingForm } from './segmentForms'
import { ThresholdForm } from './ThresholdForm'
import './forms.css'

const FORMS: Partial<Record<Tool, ComponentType>> = {
  pincel: BrushForm,
  borracha: BrushForm,
  clique: ClickForm,
  contorno: ContourForm,
  limiar: ThresholdForm,
  ilhas: IslandsForm,
  preencher_fatias: SlicesForm,
  propagar: PropagationForm,
  componentes: ComponentsForm,
  sementes: SeedsForm,
  margem: MarginForm,
  suavizar: SmoothingForm,
  logica: LogicForm,
}

/** What the chosen tool can be set to, and the buttons that start its work. */
export function ToolForm() {
  const ferramenta = useEditor((state) => state.ferramenta)
  const Form = FORMS[ferramenta]
  return (
    Form && (
      <div className="tool-form">
        <Form />
      </div>
    )
  )
}
