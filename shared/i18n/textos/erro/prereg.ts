/*
 * Words the refusals met while a research plan is drafted, sealed, amended, exported or read back,
 * in three languages. The texts follow the life of a plan: a draft needs a hypothesis and an
 * outcome before sealing, and once sealed it changes only through an amendment, which needs a
 * justification, a real change and a seal that still checks. Others deal with files that cannot be
 * read or written and with analysis choices that give too many combinations. The table is handed
 * to `textos` once, and its result is what importers get.
 */
import { textos } from '../../familia'

/**
 * The limits of 400 and 4,000 characters are typed into the sentences, with the digits grouped as
 * each language does it, so a new limit means editing three strings. The combination limit comes
 * in as `{teto}`: choices with 4, 5 and 6 values make 120, and against 100 the text reads "give
 * 120 combinations, and the limit is 100". `falha_ao_gravar` promises that everything stays as it
 * was, so it fits only a write that left nothing behind. In `selo_quebrado`, `{detalhe}` follows a
 * full stop and has to be a whole sentence; elsewhere it completes a clause after a colon.
 */
export default textos({
  'erro.prereg.arquivo_ilegivel': [
    'Não foi possível ler "{arquivo}": {detalhe}',
    '"{arquivo}" could not be read: {detalhe}',
    'No se pudo leer "{arquivo}": {detalhe}',
  ],
  'erro.prereg.destino_invalido': [
    'Indique o caminho completo de um arquivo.',
    'Give the full path of a file.',
    'Indique la ruta completa de un archivo.',
  ],
  'erro.prereg.emenda_invalida': [
    'A emenda não foi registrada, porque parte dela não pode ser guardada e se perderia para sempre. Corrija: {campos}.',
    'The amendment was not recorded, because part of it cannot be kept and would be lost for good. Correct: {campos}.',
    'La enmienda no se registró, porque una parte no se puede guardar y se perdería para siempre. Corrija: {campos}.',
  ],
  'erro.prereg.emenda_sem_mudanca': [
    'A emenda não muda nada no plano em vigor.',
    'The amendment changes nothing in the plan in force.',
    'La enmienda no cambia nada en el plan vigente.',
  ],
  'erro.prereg.execucao_invalida': [
    'Para registrar uma execução no plano, informe o lote e o cartão de análise.',
    'To record a run on the plan, name its batch and its analysis card.',
    'Para registrar una ejecución en el plan, indique el lote y la tarjeta de análisis.',
  ],
  'erro.prereg.falha_ao_gravar': [
    'Nada foi gravado, e tudo ficou como estava: {detalhe}',
    'Nothing was written, and everything stays as it was: {detalhe}',
    'No se grabó nada, y todo queda como estaba: {detalhe}',
  ],
  'erro.prereg.formato_desconhecido': [
    'Este arquivo não é um plano selado exportado pelo Trevalion Lumacrest.',
    'This file is not a sealed plan exported by Trevalion Lumacrest.',
    'Este archivo no es un plan sellado exportado por Trevalion Lumacrest.',
  ],
  'erro.prereg.ja_selado': [
    'O plano "{id}" já está selado. Para mudá-lo, registre uma emenda.',
    'The plan "{id}" is already sealed. To change it, record an amendment.',
    'El plan "{id}" ya está sellado. Para cambiarlo, registre una enmienda.',
  ],
  'erro.prereg.json_invalido': [
    'Este arquivo está danificado ou não é um plano selado: {detalhe}',
    'This file is damaged or is not a sealed plan: {detalhe}',
    'Este archivo está dañado o no es un plan sellado: {detalhe}',
  ],
  'erro.prereg.multiverso_grande': [
    'As escolhas de análise dão {total} combinações, e o limite é {teto}. Retire alguns valores.',
    'The analysis choices give {total} combinations, and the limit is {teto}. Remove some values.',
    'Las opciones de análisis dan {total} combinaciones, y el límite es {teto}. Quite algunos valores.',
  ],
  'erro.prereg.nao_selado': [
    'O plano ainda é um rascunho. Sele-o primeiro.',
    'The plan is still a draft. Seal it first.',
    'El plan aún es un borrador. Séllelo primero.',
  ],
  'erro.prereg.plano_desconhecido': [
    'Não há plano com o código "{id}".',
    'There is no plan with the code "{id}".',
    'No hay ningún plan con el código "{id}".',
  ],
  'erro.prereg.plano_invalido': [
    'O plano não foi entendido: falta o conteúdo ou o código dele.',
    'The plan was not understood: its content or its code is missing.',
    'No se entendió el plan: falta su contenido o su código.',
  ],
  'erro.prereg.projeto_ausente': [
    'Diga a que projeto o plano pertence.',
    'Say to which project the plan belongs.',
    'Indique a qué proyecto pertenece el plan.',
  ],
  'erro.prereg.selo_quebrado': [
    'O plano não pode receber emendas, porque seu selo não confere. {detalhe}',
    'The plan cannot be amended, because its seal does not check. {detalhe}',
    'El plan no admite enmiendas, porque su sello no coincide. {detalhe}',
  ],
  'erro.prereg.sem_desfecho': [
    'Antes de selar, registre ao menos um desfecho.',
    'Before sealing, write down at least one outcome.',
    'Antes de sellar, registre al menos un desenlace.',
  ],
  'erro.prereg.sem_hipotese': [
    'Antes de selar, registre ao menos uma hipótese.',
    'Before sealing, write down at least one hypothesis.',
    'Antes de sellar, registre al menos una hipótesis.',
  ],
  'erro.prereg.sem_justificativa': [
    'Diga por que o plano muda: a emenda precisa de uma justificativa de até 4.000 caracteres.',
    'Say why the plan changes: an amendment needs a justification of up to 4,000 characters.',
    'Diga por qué cambia el plan: la enmienda necesita una justificación de hasta 4000 caracteres.',
  ],
  'erro.prereg.sem_multiverso': [
    'O plano não declara escolhas de análise que variem.',
    'The plan declares no analysis choices that vary.',
    'El plan no declara opciones de análisis que varíen.',
  ],
  'erro.prereg.titulo_ausente': [
    'Dê ao plano um título de até 400 caracteres.',
    'Give the plan a title of up to 400 characters.',
    'Dé al plan un título de hasta 400 caracteres.',
  ],
})
