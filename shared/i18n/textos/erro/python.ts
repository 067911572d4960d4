/*
 * Supplies the sentences shown when Python cannot be found, checked or run, or when installing its
 * packages fails, in three languages. Some entries are complete messages, while others are
 * fragments meant to stand inside or after another one, which is why a few begin in lower case.
 * The texts separate the interpreter on the computer from the environment the application creates
 * with it, because the remedies differ: install or point to a Python for the first, create or
 * repair in Settings for the second. The module only passes the table to `textos` and exports the
 * result.
 */
import { textos } from '../../familia'

/**
 * `codigo_de_saida` and `indice_nao_respondeu` start in lower case so that they can follow a
 * colon, as in `passo_falhou`: with code 1 the end reads "failed: the program ended with code 1
 * and did not say why". `{versao}` comes after the word Python and takes a bare number such as
 * 3.10, but `{encontrado}` stands alone and must carry the name, as "Python 3.8"; mixing them up
 * doubles or loses the word. `versao_antiga_pacotes` says "a newer one" without a noun, so it
 * makes sense only after a sentence that names Python. `nao_verificado` means not looked at yet,
 * not absent.
 */
export default textos({
  'erro.python.ambiente_ausente': [
    'O ambiente Python do aplicativo ainda não existe ou está incompleto. Crie ou repare o ambiente em Configurações › Python e tente de novo.',
    "The application's Python environment does not exist yet or is incomplete. Create or repair it in Settings › Python, then try again.",
    'El entorno Python de la aplicación aún no existe o está incompleto. Créelo o repárelo en Configuración › Python e inténtelo de nuevo.',
  ],
  'erro.python.cancelada_pelo_pesquisador': [
    'A instalação foi interrompida a seu pedido.',
    'The installation was stopped at your request.',
    'La instalación se interrumpió a petición suya.',
  ],
  'erro.python.caminho_ausente': [
    'Informe o caminho completo do Python.',
    'Give the full path of Python.',
    'Indique la ruta completa de Python.',
  ],
  'erro.python.codigo_de_saida': [
    'o programa terminou com o código {codigo}, sem dizer por quê',
    'the program ended with code {codigo} and did not say why',
    'el programa terminó con el código {codigo} sin decir por qué',
  ],
  'erro.python.deteccao_falhou': [
    'Não foi possível procurar o Python neste computador. Procure de novo ou indique o interpretador em Configurações.',
    'Python could not be looked for on this computer. Search again, or choose the interpreter in Settings.',
    'No se pudo buscar Python en este equipo. Busque de nuevo o indique el intérprete en Configuración.',
  ],
  'erro.python.executavel_invalido': [
    '"{caminho}" não é um programa que possa ser executado.',
    '"{caminho}" is not a program that can be run.',
    '"{caminho}" no es un programa que se pueda ejecutar.',
  ],
  'erro.python.falha_inesperada': [
    'A operação com o Python parou por um erro inesperado: {detalhe}',
    'The Python operation stopped because of an unexpected error: {detalhe}',
    'La operación con Python se detuvo por un error inesperado: {detalhe}',
  ],
  'erro.python.indice_nao_respondeu': [
    'o índice de pacotes do Python não respondeu. Confira a conexão com a internet e tente de novo.',
    'the Python package index did not answer. Check the internet connection and try again.',
    'el índice de paquetes de Python no respondió. Compruebe la conexión a internet e inténtelo de nuevo.',
  ],
  'erro.python.interpretador_ausente': [
    'Para criar o ambiente é preciso o Python {versao} ou superior, e nenhum foi encontrado. Instale-o a partir de {url} ou indique onde ele está.',
    'Creating the environment needs Python {versao} or later, and none was found. Install it from {url}, or say where it is.',
    'Para crear el entorno se necesita Python {versao} o superior, y no se encontró ninguno. Instálelo desde {url} o indique dónde está.',
  ],
  'erro.python.nao_e_interpretador': [
    'O programa "{caminho}" não respondeu como um Python.',
    'The program "{caminho}" did not answer as Python does.',
    'El programa "{caminho}" no respondió como un Python.',
  ],
  'erro.python.nao_encontrado': [
    'Nenhum Python foi encontrado neste computador. Instale o Python {versao} ou superior a partir de {url} ou indique onde ele está.',
    'No Python was found on this computer. Install Python {versao} or later from {url}, or say where it is.',
    'No se encontró ningún Python en este equipo. Instale Python {versao} o superior desde {url} o indique dónde está.',
  ],
  'erro.python.nao_verificado': [
    'O Python deste computador ainda não foi verificado.',
    'Python has not been checked on this computer yet.',
    'Aún no se ha verificado Python en este equipo.',
  ],
  'erro.python.nenhum_pacote': [
    'Escolha ao menos um pacote do Python para instalar.',
    'Choose at least one Python package to install.',
    'Elija al menos un paquete de Python para instalar.',
  ],
  'erro.python.nome_invalido': [
    'Isto não pode ser o nome de um pacote do Python: {amostra}',
    'This cannot be the name of a Python package: {amostra}',
    'Esto no puede ser el nombre de un paquete de Python: {amostra}',
  ],
  'erro.python.operacao_em_andamento': [
    'Outra instalação do Python está em andamento. Espere que ela termine ou interrompa-a.',
    'Another Python installation is under way. Wait until it ends, or stop it.',
    'Hay otra instalación de Python en curso. Espere a que termine o interrúmpala.',
  ],
  'erro.python.passo_falhou': [
    'Falhou a etapa “{passo}”: {detalhe}',
    'The step “{passo}” failed: {detalhe}',
    'Falló el paso “{passo}”: {detalhe}',
  ],
  'erro.python.pasta_falhou': [
    'Não foi possível criar a pasta da instalação: {detalhe}',
    'The folder of the installation could not be created: {detalhe}',
    'No se pudo crear la carpeta de la instalación: {detalhe}',
  ],
  'erro.python.processo_nao_iniciou': [
    'Não foi possível iniciar "{exe}": {detalhe}',
    '"{exe}" could not be started: {detalhe}',
    'No se pudo iniciar "{exe}": {detalhe}',
  ],
  'erro.python.todos_fora_do_piso': [
    'O ambiente usa o {encontrado}, antigo demais para o que foi pedido: {pacotes}. Instale um Python atual a partir de {url} e repare o ambiente.',
    'The environment uses {encontrado}, which is too old for what was asked: {pacotes}. Install a current Python from {url} and repair the environment.',
    'El entorno usa {encontrado}, demasiado antiguo para lo solicitado: {pacotes}. Instale un Python actual desde {url} y repare el entorno.',
  ],
  'erro.python.versao_antiga': [
    'Foi encontrado o {encontrado}, mas é preciso o Python {versao} ou superior. Instale-o a partir de {url} ou indique onde ele está.',
    '{encontrado} was found, but Python {versao} or later is needed. Install it from {url}, or say where it is.',
    'Se encontró {encontrado}, pero se necesita Python {versao} o superior. Instálelo desde {url} o indique dónde está.',
  ],
  'erro.python.versao_antiga_pacotes': [
    'Precisam de um mais novo: {pacotes}.',
    'These need a newer one: {pacotes}.',
    'Necesitan uno más nuevo: {pacotes}.',
  ],
})
