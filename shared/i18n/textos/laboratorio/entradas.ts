import { textos } from '../../familia'

/** The files that an analysis runs on. */
export default textos({
  'laboratorio.entradas.abrir_visualizador': [
    'Abrir no visualizador',
    'Open in the viewer',
    'Abrir en el visor',
  ],
  'laboratorio.entradas.aceita_dica': [
    'Esta análise aceita: {tipos}',
    'This analysis accepts: {tipos}',
    'Este análisis acepta: {tipos}',
  ],
  'laboratorio.entradas.ausentes.titulo': [
    'Arquivo não encontrado',
    'File not found',
    'Archivo no encontrado',
  ],
  'laboratorio.entradas.ausentes.texto.um': [
    '{n} arquivo da lista foi movido ou apagado. Remova-o ou escolha-o de novo.',
    '{n} file of the list was moved or deleted. Remove it or choose it again.',
    '{n} archivo de la lista fue movido o borrado. Quítelo o elíjalo de nuevo.',
  ],
  'laboratorio.entradas.ausentes.texto.outros': [
    '{n} arquivos da lista foram movidos ou apagados. Remova-os ou escolha-os de novo.',
    '{n} files of the list were moved or deleted. Remove them or choose them again.',
    '{n} archivos de la lista fueron movidos o borrados. Quítelos o elíjalos de nuevo.',
  ],
  'laboratorio.entradas.dos_dados': ['Dos meus dados', 'From my data', 'De mis datos'],
  'laboratorio.entradas.dos_dados.dica': [
    'Escolher os arquivos em “Meus dados” e voltar com eles',
    'Choose the files in “My data” and come back with them',
    'Elegir los archivos en “Mis datos” y volver con ellos',
  ],
  'laboratorio.entradas.escolher': ['Escolher', 'Choose', 'Elegir'],
  'laboratorio.entradas.invalidos.titulo': [
    'Tipo de arquivo inesperado',
    'Unexpected kind of file',
    'Tipo de archivo inesperado',
  ],
  'laboratorio.entradas.invalidos.texto.um': [
    '{n} arquivo não é do tipo que esta análise lê ({tipos}). Ele será enviado assim mesmo.',
    '{n} file is not of the kind that this analysis reads ({tipos}). It will be sent all the same.',
    '{n} archivo no es del tipo que este análisis lee ({tipos}). Se enviará de todos modos.',
  ],
  'laboratorio.entradas.invalidos.texto.outros': [
    '{n} arquivos não são do tipo que esta análise lê ({tipos}). Eles serão enviados assim mesmo.',
    '{n} files are not of the kind that this analysis reads ({tipos}). They will be sent all the same.',
    '{n} archivos no son del tipo que este análisis lee ({tipos}). Se enviarán de todos modos.',
  ],
  'laboratorio.entradas.limpar': ['Remover todos', 'Remove all', 'Quitar todos'],
  'laboratorio.entradas.nao_encontrado': ['Não encontrado', 'Not found', 'No encontrado'],
  'laboratorio.entradas.demais.um': [
    '{n} arquivo a mais: uma execução recebe até {maximo}',
    '{n} file too many: a run takes up to {maximo}',
    '{n} archivo de más: una ejecución recibe hasta {maximo}',
  ],
  'laboratorio.entradas.demais.outros': [
    '{n} arquivos a mais: uma execução recebe até {maximo}',
    '{n} files too many: a run takes up to {maximo}',
    '{n} archivos de más: una ejecución recibe hasta {maximo}',
  ],
  'laboratorio.entradas.quantidade.titulo': [
    'Quantidade de arquivos',
    'Number of files',
    'Cantidad de archivos',
  ],
  'laboratorio.entradas.quantidade.texto': [
    'Esta análise recebe {faixa}; {selecionados}.',
    'This analysis takes {faixa}; {selecionados}.',
    'Este análisis recibe {faixa}; {selecionados}.',
  ],
  'laboratorio.entradas.remover': ['Remover da lista', 'Remove from the list', 'Quitar de la lista'],
  'laboratorio.entradas.resumo': [
    '{rotulo} · {faixa} · {tipos}',
    '{rotulo} · {faixa} · {tipos}',
    '{rotulo} · {faixa} · {tipos}',
  ],
  'laboratorio.entradas.selecionados.um': ['{n} arquivo escolhido', '{n} file chosen', '{n} archivo elegido'],
  'laboratorio.entradas.selecionados.outros': [
    '{n} arquivos escolhidos',
    '{n} files chosen',
    '{n} archivos elegidos',
  ],
  'laboratorio.entradas.tipo_nao_aceito': ['{tipo}', '{tipo}', '{tipo}'],
  'laboratorio.entradas.titulo': ['Entradas', 'Inputs', 'Entradas'],
  'laboratorio.entradas.vazio': [
    'Nenhum arquivo escolhido ainda.',
    'No file chosen yet.',
    'Ningún archivo elegido todavía.',
  ],
  'laboratorio.filtro.aceitos': ['Arquivos aceitos', 'Accepted files', 'Archivos aceptados'],
  'laboratorio.filtro.todos': ['Todos os arquivos', 'All files', 'Todos los archivos'],
})
