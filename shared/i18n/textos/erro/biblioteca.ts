/*
 * Gives the wording for failures in the library of cards: reading, saving, copying and deleting
 * them, and forming an identifier from a title. Keys lead to Portuguese, English and Spanish texts
 * in that order, handed to `textos` as one table. Failures of the disk pass their cause on through
 * {detalhe}, while broken rules are spelled out in the text itself. {id} and {titulo} name the
 * card concerned and stand inside quotation marks that belong to the text, so the values should
 * come without their own.
 */
import { textos } from '../../familia'

/**
 * The 2 MB limit is written out in two entries, one for opening a card's file and one for code
 * that is too large, so a new limit means editing six texts. Identifiers take lower-case letters,
 * numbers and hyphens: "my-analysis-2" fits, "My Analysis" does not. A title can fail in two ways,
 * by yielding no identifier at all or by yielding none that is free. The sample line #' title:
 * keeps the English word in all three languages because it is code to be typed, and its apostrophe
 * is why those texts use double quotes.
 */
export default textos({
  'erro.biblioteca.arquivo_grande': [
    'O arquivo do cartão "{id}" passa de 2 MB e não pode ser aberto.',
    'The file of card "{id}" is larger than 2 MB and cannot be opened.',
    'El archivo de la tarjeta "{id}" supera los 2 MB y no se puede abrir.',
  ],
  'erro.biblioteca.cabecalho_sem_identificador': [
    'Não foi possível formar um identificador a partir do título. Use um título com letras ou números.',
    'No identifier could be made from the title. Use a title with letters or numbers.',
    'No se pudo formar un identificador a partir del título. Use un título con letras o números.',
  ],
  'erro.biblioteca.cabecalho_sem_titulo': [
    "O código não traz título. Comece-o com uma linha como: #' title: Minha análise.",
    "The code has no title. Begin it with a line such as: #' title: My analysis.",
    "El código no trae título. Comiéncelo con una línea como: #' title: Mi análisis.",
  ],
  'erro.biblioteca.caminho_proibido': [
    'O arquivo deste cartão está fora das pastas da biblioteca.',
    "This card's file lies outside the library's folders.",
    'El archivo de esta tarjeta está fuera de las carpetas de la biblioteca.',
  ],
  'erro.biblioteca.copia_nao_encontrada': [
    'Não há uma cópia sua com o identificador "{id}".',
    'You have no copy with the identifier "{id}".',
    'No hay una copia suya con el identificador "{id}".',
  ],
  'erro.biblioteca.copia_sem_identificador': [
    'Já existem cópias demais deste cartão. Exclua alguma antes de salvar outra.',
    'There are too many copies of this card already. Delete one before saving another.',
    'Ya existen demasiadas copias de esta tarjeta. Elimine alguna antes de guardar otra.',
  ],
  'erro.biblioteca.exclusao_falhou': [
    'Não foi possível excluir o cartão: {detalhe}',
    'The card could not be deleted: {detalhe}',
    'No se pudo eliminar la tarjeta: {detalhe}',
  ],
  'erro.biblioteca.gravacao_falhou': [
    'Não foi possível gravar o cartão: {detalhe}',
    'The card could not be saved: {detalhe}',
    'No se pudo guardar la tarjeta: {detalhe}',
  ],
  'erro.biblioteca.id_invalido': [
    'O identificador do cartão não é válido: use letras minúsculas, números e hífens.',
    "The card's identifier is not valid: use lower-case letters, numbers and hyphens.",
    'El identificador de la tarjeta no es válido: use letras minúsculas, números y guiones.',
  ],
  'erro.biblioteca.leitura_falhou': [
    'Não foi possível ler o cartão: {detalhe}',
    'The card could not be read: {detalhe}',
    'No se pudo leer la tarjeta: {detalhe}',
  ],
  'erro.biblioteca.script_do_catalogo': [
    '"{titulo}" faz parte da biblioteca do aplicativo e não pode ser excluído.',
    '"{titulo}" belongs to the application\'s library and cannot be deleted.',
    '"{titulo}" forma parte de la biblioteca de la aplicación y no se puede eliminar.',
  ],
  'erro.biblioteca.script_grande': [
    'O código passa de 2 MB. Leve os dados para um arquivo e leia-o no código.',
    'The code is larger than 2 MB. Move its data to a file and read that file in the code.',
    'El código supera los 2 MB. Lleve los datos a un archivo y léalo en el código.',
  ],
  'erro.biblioteca.script_nao_e_arquivo': [
    'O cartão "{id}" não é um arquivo comum.',
    'Card "{id}" is not an ordinary file.',
    'La tarjeta "{id}" no es un archivo común.',
  ],
  'erro.biblioteca.script_nao_encontrado': [
    'O cartão "{id}" não existe mais na biblioteca.',
    'Card "{id}" is no longer in the library.',
    'La tarjeta "{id}" ya no existe en la biblioteca.',
  ],
  'erro.biblioteca.script_vazio': ['O código está vazio.', 'The code is empty.', 'El código está vacío.'],
  'erro.biblioteca.titulo_obrigatorio': [
    'Dê um título ao novo cartão.',
    'Give the new card a title.',
    'Póngale un título a la nueva tarjeta.',
  ],
  'erro.biblioteca.titulo_sem_identificador': [
    'Não foi possível formar um identificador livre com este título. Escolha outro.',
    'No free identifier could be made from this title. Choose another.',
    'No se pudo formar un identificador libre con este título. Elija otro.',
  ],
})
