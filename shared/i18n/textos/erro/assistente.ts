/*
 * Supplies the messages for an assistant that reads a folder as context and proposes either a card
 * or code for the Playground. The entries follow the request through its stages: the description
 * typed, the current code sent along, the folder chosen, the context drawn from it and the answer
 * that comes back. Each one pairs a key with Portuguese, English and Spanish texts, in that order,
 * and `textos` receives the whole table. Most texts also tell the user what to do next, so a
 * change in behaviour can make a text wrong even when its key still fits.
 */
import { textos } from '../../familia'

/**
 * Only the entry for a folder that is gone takes a value, {pasta}; the others are complete
 * sentences. The size messages give no figure, so the limits can change without touching them.
 * Folder problems are kept apart because the remedy differs: a path that is not complete, a file
 * chosen in place of its folder, a folder outside the permitted ones, which must be imported as a
 * project, and one with nothing to describe. The text for an unusable answer promises that the
 * request is still there, so the screen showing it has to keep what was typed.
 */
export default textos({
  'erro.assistente.codigo_atual_invalido': [
    'O código atual precisa ser um texto.',
    'The current code must be text.',
    'El código actual debe ser un texto.',
  ],
  'erro.assistente.codigo_atual_longo': [
    'O código atual é longo demais para o assistente. Envie só o trecho que quer mudar.',
    'The current code is too long for the assistant. Send only the part you want to change.',
    'El código actual es demasiado largo para el asistente. Envíe solo la parte que quiere cambiar.',
  ],
  'erro.assistente.contexto_grande': [
    'A pasta tem arquivos, tabelas ou colunas demais para servir de contexto. Escolha uma pasta menor.',
    'The folder has too many files, tables or columns to serve as context. Choose a smaller folder.',
    'La carpeta tiene demasiados archivos, tablas o columnas para servir de contexto. Elija una carpeta más pequeña.',
  ],
  'erro.assistente.contexto_invalido': [
    'O contexto da pasta não pôde ser lido. Leia a pasta novamente.',
    'The context of the folder could not be read. Read the folder again.',
    'No se pudo leer el contexto de la carpeta. Vuelva a leer la carpeta.',
  ],
  'erro.assistente.destino_invalido': [
    'Escolha se o assistente deve propor um cartão ou código para o Playground.',
    'Choose whether the assistant should propose a card or code for the Playground.',
    'Elija si el asistente debe proponer una tarjeta o código para el Playground.',
  ],
  'erro.assistente.pasta_fora_das_pastas': [
    'O assistente só lê as pastas do aplicativo e as dos seus projetos. Para usar esta, importe-a como projeto.',
    'The assistant only reads the folders of the application and those of your projects. To use this one, import it as a project.',
    'El asistente solo lee las carpetas de la aplicación y las de sus proyectos. Para usar esta, impórtela como proyecto.',
  ],
  'erro.assistente.pasta_nao_e_diretorio': [
    'Isto é um arquivo. Escolha a pasta em que ele está.',
    'This is a file. Choose the folder in which it lies.',
    'Esto es un archivo. Elija la carpeta en la que está.',
  ],
  'erro.assistente.pasta_nao_encontrada': [
    'A pasta "{pasta}" não existe mais ou não pode ser lida.',
    'Folder "{pasta}" is no longer there or cannot be read.',
    'La carpeta "{pasta}" ya no existe o no se puede leer.',
  ],
  'erro.assistente.pasta_vazia': [
    'A pasta não tem arquivos que possam ser descritos.',
    'The folder has no files that could be described.',
    'La carpeta no tiene archivos que se puedan describir.',
  ],
  'erro.assistente.resposta_invalida': [
    'O assistente respondeu algo que não dá para usar. Seu pedido continua aqui: tente de novo.',
    'The assistant answered something that cannot be used. Your request is still here: try again.',
    'El asistente respondió algo que no se puede usar. Su pedido sigue aquí: inténtelo de nuevo.',
  ],
  'erro.assistente.pasta_invalida': [
    'Escolha uma pasta deste computador, pelo caminho completo.',
    'Choose a folder of this computer, by its full path.',
    'Elija una carpeta de este equipo, por su ruta completa.',
  ],
  'erro.assistente.pedido_invalido': [
    'O pedido ao assistente não está no formato esperado.',
    'The request to the assistant is not in the expected form.',
    'La solicitud al asistente no tiene el formato esperado.',
  ],
  'erro.assistente.prompt_longo': [
    'A descrição é longa demais. Resuma o que você quer analisar.',
    'The description is too long. Summarise what you want to analyse.',
    'La descripción es demasiado larga. Resuma lo que quiere analizar.',
  ],
  'erro.assistente.prompt_obrigatorio': [
    'Descreva o que você quer analisar.',
    'Describe what you want to analyse.',
    'Describa lo que quiere analizar.',
  ],
})
