import type { TextKey } from '../../shared/i18n'
import type { RScriptMeta, ScriptInputs, ScriptOption, ScriptParam } from '../../shared/scripts'
import type { Translate } from './language'

/** Cards carry their own texts; the catalogues may hold better ones, in the screen's language. */
const PREFIXO = 'catalogo.'

type Card = Pick<RScriptMeta, 'id' | 'title' | 'summary'>

export function tituloDoScript(t: Translate, card: Card): string {
  return ouOriginal(t, `${card.id}.title`, card.title)
}

export function resumoDoScript(t: Translate, card: Card): string {
  return ouOriginal(t, `${card.id}.summary`, card.summary)
}

export function scriptTime(
  t: Translate,
  card: Pick<RScriptMeta, 'id' | 'estimatedTime'>,
): string | undefined {
  return card.estimatedTime && ouOriginal(t, `${card.id}.tempo`, card.estimatedTime)
}

export function rotuloDaEntrada(t: Translate, cardId: string, inputs: ScriptInputs): string {
  return ouOriginal(t, `${cardId}.input.label`, inputs.label)
}

export function ajudaDaEntrada(t: Translate, cardId: string, inputs: ScriptInputs): string | undefined {
  return inputs.help ? ouOriginal(t, `${cardId}.input.help`, inputs.help) : undefined
}

export function rotuloDoParam(t: Translate, cardId: string, param: ScriptParam): string {
  return ouOriginal(t, `${cardId}.param.${param.name}.label`, param.label)
}

export function ajudaDoParam(t: Translate, cardId: string, param: ScriptParam): string | undefined {
  return param.help ? ouOriginal(t, `${cardId}.param.${param.name}.help`, param.help) : undefined
}

export function traduzirEntrada(t: Translate, cardId: string, inputs: ScriptInputs): ScriptInputs {
  const help = ajudaDaEntrada(t, cardId, inputs)
  return { ...inputs, label: rotuloDaEntrada(t, cardId, inputs), ...(help && { help }) }
}

export function traduzirParam(t: Translate, cardId: string, param: ScriptParam): ScriptParam {
  const help = ajudaDoParam(t, cardId, param)
  const option = ({ value, label }: ScriptOption) => ({
    value,
    label: ouOriginal(t, `${cardId}.param.${param.name}.opcao.${trechoDaOpcao(value)}`, label),
  })
  return {
    ...param,
    label: rotuloDoParam(t, cardId, param),
    ...(help && { help }),
    ...(param.options && { options: param.options.map(option) }),
  }
}

export function traduzirMeta(t: Translate, card: RScriptMeta): RScriptMeta {
  return {
    ...card,
    title: tituloDoScript(t, card),
    summary: resumoDoScript(t, card),
    estimatedTime: scriptTime(t, card),
    inputs: traduzirEntrada(t, card.id, card.inputs),
    params: card.params.map((param) => traduzirParam(t, card.id, param)),
  }
}

function trechoDaOpcao(value: string): string {
  return value.trim().toLowerCase()
}

function ouOriginal(t: Translate, key: string, original: string): string {
  const text = t((PREFIXO + key) as TextKey)
  return text.startsWith(PREFIXO) ? original : text
}
