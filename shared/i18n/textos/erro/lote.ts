/*
 * Supplies the wording, in Portuguese, English and Spanish, for a batch that cannot start, an item
 * of it that fails, or a resume with nothing left to do. The whole table goes through `textos`
 * once, when the module loads, and the result is the default export. Each key leads to three
 * strings whose position alone tells the language, so a swapped pair would show the wrong language
 * without breaking the array's shape. Values that change from case to case stand as named
 * placeholders in braces, spelled alike in the three strings. Several messages also name the way
 * out, such as resuming the batch, building the cohort again or splitting it.
 */
import { textos } from '../../familia'

/**
 * A placeholder renamed here has to change in all three strings and wherever its value is
 * supplied. Quotation marks around names belong to the text, so a value comes without them;
 * `{arquivos}` has none and stands for several names at once. `{teto}` is the largest size still
 * accepted: with 500, the text says "more than 500 items", so exactly 500 must pass. A card
 * without parameters has its own message because `parametro_desconhecido` needs a `{proximo}` to
 * suggest, which such a card cannot give. Both say that nothing was run, which holds only if
 * parameters are checked before the first item starts.
 */
export default textos({
  'erro.lote.arquivo_ausente': [
    'O arquivo de "{papel}" não está mais em "{arquivo}". Devolva-o ao lugar e retome o lote.',
    'The file for "{papel}" is no longer at "{arquivo}". Put it back and resume the batch.',
    'El archivo de "{papel}" ya no está en "{arquivo}". Devuélvalo a su lugar y reanude el lote.',
  ],
  'erro.lote.cartao_com_segredo': [
    'O cartão "{cartao}" usa o segredo do estudo, que um lote guardaria junto dos resultados. Rode-o no Laboratório, uma pessoa por vez.',
    'The card "{cartao}" uses the study\'s secret, which a batch would keep beside its results. Run it in the Lab, one person at a time.',
    'La tarjeta "{cartao}" usa el secreto del estudio, que un lote guardaría junto a los resultados. Ejecútela en el Laboratorio, una persona a la vez.',
  ],
  'erro.lote.coorte_desconhecida': [
    'Não há coorte com o código "{id}".',
    'There is no cohort with the code "{id}".',
    'No hay ninguna cohorte con el código "{id}".',
  ],
  'erro.lote.coorte_vazia': [
    'A coorte não tem participantes.',
    'The cohort has no participants.',
    'La cohorte no tiene participantes.',
  ],
  'erro.lote.em_andamento': [
    'Este lote já está rodando.',
    'This batch is already running.',
    'Este lote ya se está ejecutando.',
  ],
  'erro.lote.execucao_sem_resultado': [
    'A análise terminou sem resultado nem explicação. Retome o lote para tentar de novo.',
    'The analysis ended without a result or an explanation. Resume the batch to try again.',
    'El análisis terminó sin resultado ni explicación. Reanude el lote para intentarlo de nuevo.',
  ],
  'erro.lote.itens_demais': [
    'O lote teria mais de {teto} itens. Divida a coorte.',
    'The batch would have more than {teto} items. Split the cohort.',
    'El lote tendría más de {teto} elementos. Divida la cohorte.',
  ],
  'erro.lote.pasta_de_trabalho_ausente': [
    'A pasta de trabalho não está em "{pasta}". Conecte o disco em que ela fica, ou escolha outra nas Configurações, e rode o lote de novo.',
    'The workspace folder is not at "{pasta}". Connect the drive that holds it, or choose another one in Settings, and run the batch again.',
    'La carpeta de trabajo no está en "{pasta}". Conecte el disco que la contiene, o elija otra en Configuración, y ejecute el lote de nuevo.',
  ],
  'erro.lote.lote_desconhecido': [
    'Não há lote com o código "{id}".',
    'There is no batch with the code "{id}".',
    'No hay ningún lote con el código "{id}".',
  ],
  'erro.lote.mapeamento_vazio': [
    'Diga que arquivo de cada sessão alimenta cada entrada do cartão.',
    'Say which file of each session feeds which input of the card.',
    'Indique qué archivo de cada sesión alimenta cada entrada de la tarjeta.',
  ],
  'erro.lote.nada_a_retomar': [
    'Não há o que retomar: todos os itens têm resultado.',
    'There is nothing to resume: every item has its result.',
    'No hay nada que reanudar: todos los elementos tienen resultado.',
  ],
  'erro.lote.papel_ausente': [
    'Falta "{papel}" nesta sessão de {participante}. Se o arquivo existe, confira seu nome e monte a coorte de novo.',
    '"{papel}" is missing from this session of {participante}. If the file exists, check its name and build the cohort again.',
    'Falta "{papel}" en esta sesión de {participante}. Si el archivo existe, compruebe su nombre y vuelva a formar la cohorte.',
  ],
  'erro.lote.papel_repetido': [
    'Esta sessão de {participante} tem mais de um arquivo de "{papel}": {arquivos}. Rode um lote com um desses nomes no lugar de "{papel}".',
    'This session of {participante} has more than one file of "{papel}": {arquivos}. Run a batch with one of these names in place of "{papel}".',
    'Esta sesión de {participante} tiene más de un archivo de "{papel}": {arquivos}. Ejecute un lote con uno de estos nombres en lugar de "{papel}".',
  ],
  'erro.lote.parametro_desconhecido': [
    'O cartão "{cartao}" não tem o parâmetro "{parametro}", e nada rodou. O mais parecido que ele tem é "{proximo}".',
    'The card "{cartao}" has no parameter "{parametro}", and nothing was run. The closest that it has is "{proximo}".',
    'La tarjeta "{cartao}" no tiene el parámetro "{parametro}", y no se ejecutó nada. El más parecido que tiene es "{proximo}".',
  ],
  'erro.lote.participante_fora_da_coorte': [
    '{participante} não está mais na coorte.',
    '{participante} is no longer in the cohort.',
    '{participante} ya no está en la cohorte.',
  ],
  'erro.lote.protocolo_desconhecido': [
    'Não há protocolo com o código "{id}", ou não nessa versão.',
    'There is no protocol with the code "{id}", or not in that version.',
    'No hay ningún protocolo con el código "{id}", o no en esa versión.',
  ],
  'erro.lote.protocolo_invalido': [
    'Informe o protocolo. Um novo precisa de um nome.',
    'Name the protocol. A new one needs a name.',
    'Indique el protocolo. Uno nuevo necesita un nombre.',
  ],
  'erro.lote.protocolo_sem_passos': [
    'O protocolo precisa de ao menos um passo com um cartão de análise.',
    'The protocol needs at least one step with an analysis card.',
    'El protocolo necesita al menos un paso con una tarjeta de análisis.',
  ],
  'erro.lote.requisicao_invalida': [
    'Informe a coorte e o cartão de análise, ou o código do lote.',
    'Name the cohort and the analysis card, or the code of the batch.',
    'Indique la cohorte y la tarjeta de análisis, o el código del lote.',
  ],
  'erro.lote.resultado_removido': [
    'As tabelas deste resultado foram apagadas. Retome o lote para refazê-las.',
    'The tables of this result were deleted. Resume the batch to make them again.',
    'Las tablas de este resultado se borraron. Reanude el lote para rehacerlas.',
  ],
  'erro.lote.sem_parametros': [
    'O cartão "{cartao}" não tem parâmetros, e o pedido traz "{parametro}". Nada rodou.',
    'The card "{cartao}" has no parameters, and the request brings "{parametro}". Nothing was run.',
    'La tarjeta "{cartao}" no tiene parámetros, y la solicitud trae "{parametro}". No se ejecutó nada.',
  ],
  'erro.lote.sem_sessao': [
    'A coorte não tem arquivos de {participante}.',
    'The cohort has no files of {participante}.',
    'La cohorte no tiene archivos de {participante}.',
  ],
})
