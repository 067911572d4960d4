/*
 * Gives the reasons why a file could not be saved: no path or only a relative one, a folder that
 * is missing, closed to writing or owned by the application, content that is unusable or too
 * large, or a failure during the write itself. The sentences stand in Portuguese, English and
 * Spanish order and are exported through textos().
 */
import { textos } from '../../familia'

/**
 * In grande_demais the unit is part of the sentence, so {tamanho} and {limite} must be bare
 * numbers already in megabytes: 12 and 10 give "The content is 12 MB; at most 10 MB can be saved",
 * whereas a value of "12 MB" would print the unit twice. {pasta} names the folder, not the file,
 * and the quotes around it are already in the text.
 */
export default textos({
  'erro.gravar.caminho_relativo': [
    'Informe o caminho completo do arquivo.',
    "Give the file's full path.",
    'Indique la ruta completa del archivo.',
  ],
  'erro.gravar.caminho_vazio': [
    'Escolha onde gravar o arquivo.',
    'Choose where to save the file.',
    'Elija dónde guardar el archivo.',
  ],
  'erro.gravar.conteudo_invalido': [
    'Não há conteúdo que possa ser gravado.',
    'There is no content that can be saved.',
    'No hay contenido que se pueda guardar.',
  ],
  'erro.gravar.falhou': [
    'Não foi possível gravar o arquivo: {detalhe}',
    'The file could not be saved: {detalhe}',
    'No se pudo guardar el archivo: {detalhe}',
  ],
  'erro.gravar.grande_demais': [
    'O conteúdo tem {tamanho} MB; o limite para gravar é de {limite} MB.',
    'The content is {tamanho} MB; at most {limite} MB can be saved.',
    'El contenido tiene {tamanho} MB; el límite para guardar es de {limite} MB.',
  ],
  'erro.gravar.pasta_do_programa': [
    'Esta pasta pertence ao aplicativo. Escolha outra.',
    'This folder belongs to the application. Choose another.',
    'Esta carpeta pertenece a la aplicación. Elija otra.',
  ],
  'erro.gravar.pasta_inexistente': [
    'A pasta "{pasta}" não existe.',
    'Folder "{pasta}" does not exist.',
    'La carpeta "{pasta}" no existe.',
  ],
  'erro.gravar.sem_permissao': [
    'Sem permissão para gravar na pasta "{pasta}".',
    'You may not write to folder "{pasta}".',
    'Sin permiso para escribir en la carpeta "{pasta}".',
  ],
})
