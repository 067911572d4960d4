import { textos } from '../../familia'

/** A card of the Library, in short and in full. */
export default textos({
  'biblioteca.cartao.dica': [
    '{titulo} — abrir a ficha completa',
    '{titulo} — open the full sheet',
    '{titulo} — abrir la ficha completa',
  ],
  'biblioteca.cartao.minha_copia_dica': [
    'Cópia editável, salva no seu computador',
    'Editable copy, saved on your computer',
    'Copia editable, guardada en su equipo',
  ],
  'biblioteca.cartao.tempo_dica': [
    'Tempo estimado de execução',
    'Estimated running time',
    'Tiempo estimado de ejecución',
  ],
  'biblioteca.etiqueta.minha_copia': ['Minha cópia', 'My copy', 'Mi copia'],

  'biblioteca.pacotes.rotulo': ['Pacotes:', 'Packages:', 'Paquetes:'],
  'biblioteca.pacotes.sem_extras': [
    'Sem pacotes extras — usa apenas o R base.',
    'No extra packages — uses base R only.',
    'Sin paquetes extra — usa solo el R base.',
  ],
  'biblioteca.pacotes.instalado': [
    '{pacote} está instalado',
    '{pacote} is installed',
    '{pacote} está instalado',
  ],
  'biblioteca.pacotes.nao_instalado': [
    '{pacote} não está instalado',
    '{pacote} is not installed',
    '{pacote} no está instalado',
  ],
  'biblioteca.pacotes.nao_verificado': [
    'Instalação não verificada',
    'Installation not checked',
    'Instalación no verificada',
  ],

  'biblioteca.ficha.excluir': ['Excluir', 'Delete', 'Eliminar'],
  'biblioteca.ficha.excluir_dica': [
    'Apagar esta cópia do computador',
    'Delete this copy from the computer',
    'Borrar esta copia del equipo',
  ],
  'biblioteca.ficha.duplicar': ['Duplicar para editar', 'Duplicate to edit', 'Duplicar para editar'],
  'biblioteca.ficha.duplicar_dica': [
    'Criar uma cópia editável deste script',
    'Create an editable copy of this script',
    'Crear una copia editable de este script',
  ],
  'biblioteca.ficha.abrir_lab': ['Abrir no Laboratório', 'Open in the Lab', 'Abrir en el Laboratorio'],
  'biblioteca.ficha.abrir_lab_dica': [
    'Levar esta análise para o Laboratório R',
    'Take this analysis to the R Lab',
    'Llevar este análisis al Laboratorio R',
  ],
  'biblioteca.ficha.catalogo': ['Catálogo', 'Catalogue', 'Catálogo'],
  'biblioteca.ficha.catalogo_dica': [
    'Script do catálogo — somente leitura',
    'Script of the catalogue — read-only',
    'Script del catálogo — solo lectura',
  ],
  'biblioteca.ficha.pronta': ['Pronta para executar', 'Ready to run', 'Listo para ejecutar'],
  'biblioteca.ficha.faltando.um': ['1 pacote faltando', '1 package missing', 'Falta 1 paquete'],
  'biblioteca.ficha.faltando.outros': ['{n} pacotes faltando', '{n} packages missing', 'Faltan {n} paquetes'],
  'biblioteca.ficha.entradas': ['Entradas esperadas', 'Expected inputs', 'Entradas esperadas'],
  'biblioteca.ficha.parametros': ['Parâmetros', 'Parameters', 'Parámetros'],
  'biblioteca.ficha.sem_parametros': [
    'Esta análise não pede parâmetros: basta escolher os arquivos de entrada e executar.',
    'This analysis asks for no parameters: just choose the input files and run it.',
    'Este análisis no pide parámetros: basta con elegir los archivos de entrada y ejecutarlo.',
  ],
  'biblioteca.ficha.pacotes': ['Pacotes R exigidos', 'Required R packages', 'Paquetes de R exigidos'],
  'biblioteca.ficha.opcionais': [
    'Opcionais — ampliam o resultado, mas não impedem a execução:',
    'Optional — they add to the result, but the analysis runs without them:',
    'Opcionales — amplían el resultado, pero no impiden la ejecución:',
  ],
  'biblioteca.ficha.faltam.titulo': [
    'Faltam pacotes para executar esta análise',
    'Packages are missing to run this analysis',
    'Faltan paquetes para ejecutar este análisis',
  ],
  'biblioteca.ficha.faltam.texto': [
    'Instale {pacotes} pela tela de configurações antes de executar.',
    'Install {pacotes} from the settings screen before running.',
    'Instale {pacotes} desde la pantalla de configuración antes de ejecutar.',
  ],
  'biblioteca.ficha.referencias': ['Referências', 'References', 'Referencias'],
  'biblioteca.ficha.referencia_dica': [
    'Abrir no navegador padrão',
    'Open in the default browser',
    'Abrir en el navegador predeterminado',
  ],
  'biblioteca.ficha.rodape_id': ['Identificador:', 'Identifier:', 'Identificador:'],
  'biblioteca.ficha.rodape_derivado': ['derivado de', 'derived from', 'derivado de'],
  'biblioteca.ficha.rodape_atualizado': [
    'atualizado em {data}',
    'updated on {data}',
    'actualizado el {data}',
  ],

  'biblioteca.tabela.parametro': ['Parâmetro', 'Parameter', 'Parámetro'],
  'biblioteca.tabela.identificador': ['Identificador', 'Identifier', 'Identificador'],
  'biblioteca.tabela.tipo': ['Tipo', 'Type', 'Tipo'],
  'biblioteca.tabela.padrao': ['Padrão', 'Default', 'Predeterminado'],
  'biblioteca.tabela.ajuda': ['Ajuda', 'Help', 'Ayuda'],

  'biblioteca.entradas.qualquer_quantidade': [
    'Qualquer quantidade de arquivos',
    'Any number of files',
    'Cualquier cantidad de archivos',
  ],
  'biblioteca.entradas.pelo_menos.um': ['Pelo menos 1 arquivo', 'At least 1 file', 'Al menos 1 archivo'],
  'biblioteca.entradas.pelo_menos.outros': [
    'Pelo menos {n} arquivos',
    'At least {n} files',
    'Al menos {n} archivos',
  ],
  'biblioteca.entradas.nenhuma': [
    'Não recebe arquivos de entrada',
    'Takes no input files',
    'No recibe archivos de entrada',
  ],
  'biblioteca.entradas.exatamente.um': ['Exatamente 1 arquivo', 'Exactly 1 file', 'Exactamente 1 archivo'],
  'biblioteca.entradas.exatamente.outros': [
    'Exatamente {n} arquivos',
    'Exactly {n} files',
    'Exactamente {n} archivos',
  ],
  'biblioteca.entradas.ate.um': ['Até 1 arquivo', 'Up to 1 file', 'Hasta 1 archivo'],
  'biblioteca.entradas.ate.outros': ['Até {n} arquivos', 'Up to {n} files', 'Hasta {n} archivos'],
  'biblioteca.entradas.faixa.um': [
    'De {min} a {n} arquivo',
    'From {min} to {n} file',
    'De {min} a {n} archivo',
  ],
  'biblioteca.entradas.faixa.outros': [
    'De {min} a {n} arquivos',
    'From {min} to {n} files',
    'De {min} a {n} archivos',
  ],
  'biblioteca.entradas.qualquer_tipo': [
    'Qualquer tipo de arquivo',
    'Any kind of file',
    'Cualquier tipo de archivo',
  ],

  'biblioteca.valor.sim': ['Sim', 'Yes', 'Sí'],
  'biblioteca.valor.nao': ['Não', 'No', 'No'],
  'biblioteca.param.opcoes': ['Opções: {lista}.', 'Options: {lista}.', 'Opciones: {lista}.'],
  'biblioteca.param.faixa': [
    'Faixa: {minimo} a {maximo}.',
    'Range: {minimo} to {maximo}.',
    'Rango: {minimo} a {maximo}.',
  ],
  'biblioteca.param.obrigatorio': ['Obrigatório.', 'Required.', 'Obligatorio.'],
  'biblioteca.param.tipo.string': ['Texto', 'Text', 'Texto'],
  'biblioteca.param.tipo.number': ['Número', 'Number', 'Número'],
  'biblioteca.param.tipo.integer': ['Número inteiro', 'Whole number', 'Número entero'],
  'biblioteca.param.tipo.boolean': ['Sim / Não', 'Yes / No', 'Sí / No'],
  'biblioteca.param.tipo.select': ['Escolha única', 'Single choice', 'Elección única'],
  'biblioteca.param.tipo.multiselect': ['Escolha múltipla', 'Multiple choice', 'Elección múltiple'],
  'biblioteca.param.tipo.column': ['Coluna da tabela', 'Column of the table', 'Columna de la tabla'],
  'biblioteca.param.tipo.columns': ['Colunas da tabela', 'Columns of the table', 'Columnas de la tabla'],
})
