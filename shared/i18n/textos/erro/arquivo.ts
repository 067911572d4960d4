import { textos } from '../../familia'

/** Files, folders and projects that cannot be read. */
export default textos({
  'erro.arquivo.abertos_demais': [
    'Muitos arquivos abertos ao mesmo tempo. Tente novamente.',
    'Too many files are open at once. Try again.',
    'Hay demasiados archivos abiertos a la vez. Inténtelo de nuevo.',
  ],
  'erro.arquivo.ausente': [
    'Arquivo ou pasta não encontrado.',
    'File or folder not found.',
    'Archivo o carpeta no encontrados.',
  ],
  'erro.arquivo.caminho_caracteres': [
    'Caminho inválido: contém caracteres proibidos.',
    'Invalid path: it holds forbidden characters.',
    'Ruta no válida: contiene caracteres prohibidos.',
  ],
  'erro.arquivo.caminho_nao_e_texto': [
    'Caminho inválido: era esperado um texto.',
    'Invalid path: a text was expected.',
    'Ruta no válida: se esperaba un texto.',
  ],
  'erro.arquivo.caminho_relativo': [
    'Caminho inválido: informe um caminho absoluto.',
    'Invalid path: give an absolute path.',
    'Ruta no válida: indique una ruta absoluta.',
  ],
  'erro.arquivo.caminho_vazio': ['Caminho vazio.', 'The path is empty.', 'Ruta vacía.'],
  'erro.arquivo.e_pasta': [
    'O caminho informado é uma pasta, não um arquivo.',
    'This path is a folder, not a file.',
    'La ruta indicada es una carpeta, no un archivo.',
  ],
  'erro.arquivo.incomum': [
    'O caminho informado não é um arquivo comum.',
    'This path is not an ordinary file.',
    'La ruta indicada no es un archivo común.',
  ],
  'erro.arquivo.ler': [
    'Não foi possível ler o arquivo: {detalhe}',
    'The file could not be read: {detalhe}',
    'No se pudo leer el archivo: {detalhe}',
  ],
  'erro.arquivo.ler_tabela': [
    'Não foi possível ler a tabela: {detalhe}',
    'The table could not be read: {detalhe}',
    'No se pudo leer la tabla: {detalhe}',
  ],
  'erro.arquivo.listar': [
    'Não foi possível listar a pasta: {detalhe}',
    'The folder could not be listed: {detalhe}',
    'No se pudo listar la carpeta: {detalhe}',
  ],
  'erro.arquivo.nao_e_arquivo': [
    'O caminho informado não é um arquivo.',
    'This path is not a file.',
    'La ruta indicada no es un archivo.',
  ],
  'erro.arquivo.nao_e_pasta': [
    'O caminho informado não é uma pasta.',
    'This path is not a folder.',
    'La ruta indicada no es una carpeta.',
  ],
  'erro.arquivo.sem_permissao': [
    'Sem permissão de acesso ao caminho informado.',
    'No permission to access this path.',
    'Sin permiso de acceso a la ruta indicada.',
  ],
  'erro.arquivo.tabela_binaria': [
    'O arquivo não parece ser uma tabela de texto (conteúdo binário).',
    'The file does not seem to be a text table (its content is binary).',
    'El archivo no parece ser una tabla de texto (contenido binario).',
  ],
  'erro.arquivo.tabela_sem_cabecalho': [
    'Não foi possível identificar o cabeçalho da tabela.',
    'The header of the table could not be made out.',
    'No se pudo identificar el encabezado de la tabla.',
  ],
  'erro.arquivo.tabela_vazia': ['O arquivo está vazio.', 'The file is empty.', 'El archivo está vacío.'],
})
