import { textos } from '../../familia'

/** Refusals of a request before any work is done. Some checks elsewhere share the texts that name {campo}. */
export default textos({
  'erro.ipc.abrir_item_falhou': [
    'O sistema não conseguiu abrir o item: {detalhe}',
    'The system could not open the item: {detalhe}',
    'El sistema no pudo abrir el elemento: {detalhe}',
  ],
  'erro.ipc.caminho_fora_das_pastas': [
    'Só é possível abrir itens da pasta de trabalho, das execuções, dos seus scripts e dos downloads.',
    'Only items in the workspace, runs, your scripts and downloads folders can be opened.',
    'Solo se pueden abrir elementos de las carpetas de trabajo, de ejecuciones, de sus scripts y de descargas.',
  ],
  'erro.ipc.caminho_relativo': [
    'Informe o caminho completo em "{campo}", a partir da raiz do disco.',
    'Give the full path in "{campo}", starting at the root of the disk.',
    'Indique la ruta completa en "{campo}", desde la raíz del disco.',
  ],
  'erro.ipc.canais_demais': [
    'Escolha no máximo {limite} canais por vez.',
    'Choose at most {limite} channels at a time.',
    'Elija como máximo {limite} canales a la vez.',
  ],
  'erro.ipc.canais_invalidos': [
    'Informe a lista de canais a ler.',
    'Give the list of channels to read.',
    'Indique la lista de canales que se deben leer.',
  ],
  'erro.ipc.caractere_proibido': [
    'O campo "{campo}" contém um caractere que não pode ser usado.',
    'The field "{campo}" contains a character that cannot be used.',
    'El campo "{campo}" contiene un carácter que no se puede usar.',
  ],
  'erro.ipc.codigo_do_script_longo': [
    'O código do script é longo demais para ser salvo.',
    "The script's code is too long to be saved.",
    'El código del script es demasiado largo para guardarlo.',
  ],
  'erro.ipc.codigo_do_script_nao_e_texto': [
    'O código do script precisa ser um texto.',
    "The script's code must be text.",
    'El código del script debe ser un texto.',
  ],
  'erro.ipc.codigo_enviado_longo': [
    'O código editado é longo demais para ser executado.',
    'The edited code is too long to be run.',
    'El código editado es demasiado largo para ejecutarlo.',
  ],
  'erro.ipc.comando_longo': [
    'O comando tem {tamanho} caracteres; a sessão R aceita até {limite}. Salve-o como script e execute-o no Laboratório.',
    'The command has {tamanho} characters; the R session takes up to {limite}. Save it as a script and run it in the Lab.',
    'El comando tiene {tamanho} caracteres; la sesión de R acepta hasta {limite}. Guárdelo como script y ejecútelo en el Laboratorio.',
  ],
  'erro.ipc.dados_invalidos': [
    'Os dados de "{campo}" não estão no formato esperado.',
    'The data of "{campo}" are not in the expected form.',
    'Los datos de "{campo}" no tienen el formato esperado.',
  ],
  'erro.ipc.ecossistema_invalido': [
    'Só é possível atualizar pacotes do R ou do Python.',
    'Only R or Python packages can be updated.',
    'Solo se pueden actualizar paquetes de R o de Python.',
  ],
  'erro.ipc.endereco_invalido': [
    'Este não é um endereço completo da web.',
    'This is not a complete web address.',
    'Esta no es una dirección web completa.',
  ],
  'erro.ipc.entradas_relativas': [
    'Informe o caminho completo de cada arquivo de entrada.',
    'Give the full path of each input file.',
    'Indique la ruta completa de cada archivo de entrada.',
  ],
  'erro.ipc.esperada_lista': [
    'O campo "{campo}" precisa ser uma lista.',
    'The field "{campo}" must be a list.',
    'El campo "{campo}" debe ser una lista.',
  ],
  'erro.ipc.esperado_inteiro': [
    'O campo "{campo}" precisa ser um número inteiro.',
    'The field "{campo}" must be a whole number.',
    'El campo "{campo}" debe ser un número entero.',
  ],
  'erro.ipc.esperado_numero': [
    'O campo "{campo}" precisa ser um número.',
    'The field "{campo}" must be a number.',
    'El campo "{campo}" debe ser un número.',
  ],
  'erro.ipc.esperado_texto': [
    'O campo "{campo}" precisa ser um texto.',
    'The field "{campo}" must be text.',
    'El campo "{campo}" debe ser un texto.',
  ],
  'erro.ipc.estado_sessao_indisponivel': [
    'Não foi possível verificar sua conta. Entre novamente.',
    'Your account could not be checked. Sign in again.',
    'No se pudo comprobar su cuenta. Inicie sesión de nuevo.',
  ],
  'erro.ipc.execucao_nao_encontrada': [
    'Esta execução não existe mais neste computador.',
    'This run no longer exists on this computer.',
    'Esta ejecución ya no existe en este equipo.',
  ],
  'erro.ipc.falha_generica': [
    'Algo deu errado e não há mais detalhes. Tente novamente.',
    'Something went wrong and there are no further details. Try again.',
    'Algo salió mal y no hay más detalles. Inténtelo de nuevo.',
  ],
  'erro.ipc.filtros_invalidos': [
    'Os tipos de arquivo do seletor não estão no formato esperado.',
    'The file types of the dialog are not in the expected form.',
    'Los tipos de archivo del selector no tienen el formato esperado.',
  ],
  'erro.ipc.fora_do_intervalo': [
    'O campo "{campo}" precisa ficar entre {minimo} e {maximo}.',
    'The field "{campo}" must lie between {minimo} and {maximo}.',
    'El campo "{campo}" debe estar entre {minimo} y {maximo}.',
  ],
  'erro.ipc.identificador_invalido': [
    'O campo "{campo}" só aceita letras sem acento, números, ponto, hífen e sublinhado, e começa com letra ou número.',
    'The field "{campo}" takes only unaccented letters, digits, points, hyphens and underscores, and begins with a letter or digit.',
    'El campo "{campo}" solo acepta letras sin acento, números, puntos, guiones y guiones bajos, y empieza por una letra o un número.',
  ],
  'erro.ipc.lista_de_pacotes_vazia': [
    'Escolha ao menos um pacote.',
    'Choose at least one package.',
    'Elija al menos un paquete.',
  ],
  'erro.ipc.lista_longa': [
    'A lista "{campo}" aceita no máximo {limite} itens.',
    'The list "{campo}" takes at most {limite} items.',
    'La lista "{campo}" acepta como máximo {limite} elementos.',
  ],
  'erro.ipc.nome_de_pacote_invalido': [
    '"{pacote}" não é um nome de pacote válido.',
    '"{pacote}" is not a valid package name.',
    '"{pacote}" no es un nombre de paquete válido.',
  ],
  'erro.ipc.nome_objeto_r_invalido': [
    'O nome do objeto R começa com uma letra e só usa letras sem acento, números, ponto e sublinhado.',
    'The name of an R object begins with a letter and uses only unaccented letters, digits, points and underscores.',
    'El nombre del objeto de R empieza por una letra y solo usa letras sin acento, números, puntos y guiones bajos.',
  ],
  'erro.ipc.parametros_demais': [
    'Há parâmetros demais nesta execução.',
    'There are too many parameters in this run.',
    'Hay demasiados parámetros en esta ejecución.',
  ],
  'erro.ipc.pedido_invalido': [
    'O pedido não está no formato esperado.',
    'The request is not in the expected form.',
    'La solicitud no tiene el formato esperado.',
  ],
  'erro.ipc.protocolo_proibido': [
    'Só endereços http e https podem ser abertos no navegador.',
    'Only http and https addresses can be opened in the browser.',
    'Solo se pueden abrir en el navegador direcciones http y https.',
  ],
  'erro.ipc.python_indisponivel': [
    'Não foi possível verificar o Python deste computador.',
    "This computer's Python could not be checked.",
    'No se pudo comprobar el Python de este equipo.',
  ],
  'erro.ipc.sem_sessao': [
    'Entre na sua conta para continuar.',
    'Sign in to your account to continue.',
    'Inicie sesión en su cuenta para continuar.',
  ],
  'erro.ipc.senha_longa': [
    'A senha é longa demais.',
    'The password is too long.',
    'La contraseña es demasiado larga.',
  ],
  'erro.ipc.senha_obrigatoria': ['Informe a senha.', 'Enter the password.', 'Introduzca la contraseña.'],
  'erro.ipc.sessao_r_indisponivel': [
    'Não foi possível consultar a sessão R.',
    'The R session could not be reached.',
    'No se pudo consultar la sesión de R.',
  ],
  'erro.ipc.texto_longo': [
    'O texto de "{campo}" é longo demais.',
    'The text of "{campo}" is too long.',
    'El texto de "{campo}" es demasiado largo.',
  ],
  'erro.ipc.texto_vazio': [
    'Preencha o campo "{campo}".',
    'Fill in the field "{campo}".',
    'Rellene el campo "{campo}".',
  ],
})
