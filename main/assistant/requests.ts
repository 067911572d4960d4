import { isAbsolute, normalize } from 'node:path'
import { CHANNELS } from '../../bridge/channels'
import { type AssistantRequest, MAX_PROMPT_ASSISTENTE } from '../../shared/assistant'
import { isRecord, textoDe } from '../../shared/values'
import { MAX_CAMINHO, recusar, registrarResult, withoutUndefined } from '../app'
import { generate, scanFolder, status } from '.'
import { validarContextoDoAssistente } from './context-rules'

const MAX_CODIGO_ASSISTENTE = 60_000
const DESTINOS_ASSISTENTE = ['card', 'playground'] as const

export function registrarAssistente(): void {
  registrarResult(CHANNELS.assistantStatus, status)
  registrarResult(CHANNELS.assistantScan, ([pasta]) => scanFolder(exigirPastaDoAssistente(pasta)))
  registrarResult(CHANNELS.assistantGenerate, ([pedido]) => generate(validarPedidoDoAssistente(pedido)))
}

function exigirPastaDoAssistente(valor: unknown): string {
  if (typeof valor !== 'string') recusar('erro.assistente.pasta_invalida')
  const pasta = valor.trim()
  if (pasta.length > MAX_CAMINHO || pasta.includes('\0') || !isAbsolute(pasta)) {
    recusar('erro.assistente.pasta_invalida', undefined, 'invalid-path')
  }
  return normalize(pasta)
}

/** Built anew, member by member: nothing else of what the page sent may leave this machine. */
function validarPedidoDoAssistente(valor: unknown): AssistantRequest {
  if (!isRecord(valor)) recusar('erro.assistente.pedido_invalido')
  const { prompt, destino, contexto, codigoAtual } = valor
  return withoutUndefined({
    prompt: parsePrompt(prompt),
    destino:
      DESTINOS_ASSISTENTE.find((conhecido) => conhecido === destino) ??
      recusar('erro.assistente.destino_invalido', undefined, 'invalid-destination'),
    contexto: contexto === null || contexto === undefined ? null : validarContextoDoAssistente(contexto),
    codigoAtual: parseCurrentCode(codigoAtual),
  })
}

function parsePrompt(valor: unknown): string {
  const prompt = textoDe(valor)
  if (!prompt) recusar('erro.assistente.prompt_obrigatorio', undefined, 'invalid-prompt')
  if (prompt.length > MAX_PROMPT_ASSISTENTE) {
    recusar('erro.assistente.prompt_longo', undefined, 'prompt-too-long')
  }
  return prompt
}

function parseCurrentCode(valor: unknown): string | undefined {
  if (valor === null || valor === undefined) return undefined
  if (typeof valor !== 'string') recusar('erro.assistente.codigo_atual_invalido', undefined, 'invalid-code')
  if (valor.length > MAX_CODIGO_ASSISTENTE) {
    recusar('erro.assistente.codigo_atual_longo', undefined, 'code-too-long')
  }
  return valor.trim() ? valor : undefined
}
