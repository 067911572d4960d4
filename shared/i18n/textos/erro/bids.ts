/*
 * Words the problems met when a folder is opened as a BIDS dataset, from a path that is missing or
 * not complete to a folder that cannot be read. Each key holds Portuguese, English and Spanish
 * texts in that order. Two entries are not whole messages but reasons, meant to complete another
 * text.
 */
import { textos } from '../../familia'

/**
 * The `motivo_` entries start in lower case and end with a full stop, while the texts ending in
 * {detalhe} have none, so they join into one sentence: "The dataset's folder could not be read:
 * access is denied." `pasta_ausente` asks for a choice; `motivo_pasta_ausente` says the folder
 * does not exist.
 */
export default textos({
  'erro.bids.abrir_pasta_falhou': [
    'Não foi possível abrir a pasta do conjunto de dados: {detalhe}',
    "The dataset's folder could not be opened: {detalhe}",
    'No se pudo abrir la carpeta del conjunto de datos: {detalhe}',
  ],
  'erro.bids.caminho_caracteres': [
    'O caminho da pasta contém caracteres proibidos.',
    "The folder's path contains forbidden characters.",
    'La ruta de la carpeta contiene caracteres prohibidos.',
  ],
  'erro.bids.caminho_relativo': [
    'Informe o caminho completo da pasta.',
    "Give the folder's full path.",
    'Indique la ruta completa de la carpeta.',
  ],
  'erro.bids.ler_pasta_falhou': [
    'Não foi possível ler a pasta do conjunto de dados: {detalhe}',
    "The dataset's folder could not be read: {detalhe}",
    'No se pudo leer la carpeta del conjunto de datos: {detalhe}',
  ],
  'erro.bids.motivo_pasta_ausente': [
    'a pasta não existe.',
    'the folder does not exist.',
    'la carpeta no existe.',
  ],
  'erro.bids.motivo_sem_permissao': [
    'sem permissão de acesso.',
    'access is denied.',
    'sin permiso de acceso.',
  ],
  'erro.bids.nao_e_dataset': [
    'Esta pasta não parece um conjunto BIDS: faltam o arquivo dataset_description.json e pastas de participantes (sub-…).',
    'This folder does not look like a BIDS dataset: it has neither a dataset_description.json file nor participant folders (sub-…).',
    'Esta carpeta no parece un conjunto BIDS: faltan el archivo dataset_description.json y carpetas de participantes (sub-…).',
  ],
  'erro.bids.nao_e_pasta': [
    'O caminho informado não é uma pasta.',
    'The path given is not a folder.',
    'La ruta indicada no es una carpeta.',
  ],
  'erro.bids.pasta_ausente': [
    'Escolha a pasta do conjunto de dados.',
    "Choose the dataset's folder.",
    'Elija la carpeta del conjunto de datos.',
  ],
})
