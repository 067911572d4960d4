import { textos } from '../../familia'

/** One run in full, and what can be done with it. */
export default textos({
  'resultados.detalhe.estado_dica': ['Estado da execução', 'State of the run', 'Estado de la ejecución'],
  'resultados.detalhe.inicio': ['{data}', '{data}', '{data}'],
  'resultados.detalhe.inicio_dica': ['Quando começou', 'When it started', 'Cuándo comenzó'],
  'resultados.detalhe.duracao': ['{tempo}', '{tempo}', '{tempo}'],
  'resultados.detalhe.duracao_dica': ['Quanto tempo levou', 'How long it took', 'Cuánto tardó'],
  'resultados.detalhe.saida': ['Saída {codigo}', 'Exit {codigo}', 'Salida {codigo}'],
  'resultados.detalhe.saida_dica': [
    'Código com que o R terminou; 0 quer dizer sem erros',
    'Code that R ended with; 0 means without errors',
    'Código con el que terminó R; 0 significa sin errores',
  ],

  'resultados.ia.ficha.titulo': ['Ficha do modelo', 'Model sheet', 'Ficha del modelo'],
  'resultados.ia.ficha.abrir': ['Abrir', 'Open', 'Abrir'],
  'resultados.ia.ficha.abrir_dica': [
    'Abrir a ficha gravada com esta execução',
    'Open the sheet recorded with this run',
    'Abrir la ficha guardada con esta ejecución',
  ],
  'resultados.ia.ficha.registrado': [
    'Registrada {data} · versão {versao}',
    'Recorded {data} · version {versao}',
    'Registrada {data} · versión {versao}',
  ],
  'resultados.ia.ficha.licenca': ['Licença {licenca}', 'License {licenca}', 'Licencia {licenca}'],
  'resultados.ia.ficha.peso': ['{arquivo} ({tamanho})', '{arquivo} ({tamanho})', '{arquivo} ({tamanho})'],
  'resultados.ia.ficha.sem_peso': [
    'não estava neste computador',
    'was not on this computer',
    'no estaba en este equipo',
  ],
  'resultados.ia.ficha.sha_local': ['SHA-256 {resumo}', 'SHA-256 {resumo}', 'SHA-256 {resumo}'],
  'resultados.ia.ficha.sha_ausente': ['sem SHA-256', 'no SHA-256', 'sin SHA-256'],

  'resultados.acao.exportar': ['Exportar relatório', 'Export report', 'Exportar informe'],
  'resultados.acao.exportar_dica': [
    'Gravar um relatório HTML na pasta da execução e abri-lo',
    "Write an HTML report into the run's folder and open it",
    'Guardar un informe HTML en la carpeta de la ejecución y abrirlo',
  ],
  'resultados.acao.abrir_pasta': ['Abrir pasta', 'Open folder', 'Abrir carpeta'],
  'resultados.acao.reexecutar': ['Executar de novo', 'Run again', 'Ejecutar de nuevo'],
  'resultados.acao.reexecutar_dica': [
    'Abrir esta análise no Laboratório com os mesmos arquivos e parâmetros',
    'Open this analysis in the Lab with the same files and parameters',
    'Abrir este análisis en el Laboratorio con los mismos archivos y parámetros',
  ],
  'resultados.acao.cancelar_dica': [
    'Interromper esta execução',
    'Stop this run',
    'Interrumpir esta ejecución',
  ],
  'resultados.acao.excluir': ['Excluir', 'Delete', 'Eliminar'],
  'resultados.acao.excluir_dica': [
    'Apagar esta execução e tudo o que ela produziu',
    'Delete this run and all that it produced',
    'Borrar esta ejecución y todo lo que produjo',
  ],

  'resultados.progresso.executando_script': [
    'Executando a análise',
    'Running the analysis',
    'Ejecutando el análisis',
  ],
  'resultados.progresso.nota': [
    'Você pode sair desta tela: a execução continua.',
    'You can leave this screen: the run goes on.',
    'Puede salir de esta pantalla: la ejecución continúa.',
  ],
  'resultados.falhou.titulo': ['A execução falhou', 'The run failed', 'La ejecución falló'],
  'resultados.falhou.sem_mensagem': [
    'O R terminou sem dizer o motivo.',
    'R ended without saying why.',
    'R terminó sin decir el motivo.',
  ],
  'resultados.falhou.nota': [
    'O console completo está no arquivo console.txt, na pasta da execução.',
    "The whole console is in the file console.txt, in the run's folder.",
    'La consola completa está en el archivo console.txt, en la carpeta de la ejecución.',
  ],
  'resultados.cancelada.titulo': [
    'A execução foi cancelada',
    'The run was cancelled',
    'La ejecución se canceló',
  ],
  'resultados.cancelada.texto': [
    'O que ela já tinha produzido continua aqui.',
    'What it had already produced is still here.',
    'Lo que ya había producido sigue aquí.',
  ],

  'resultados.parametros.titulo': ['Parâmetros', 'Parameters', 'Parámetros'],
  'resultados.parametros.vazio': [
    'A execução não recebeu parâmetros.',
    'The run was given no parameters.',
    'La ejecución no recibió parámetros.',
  ],
  'resultados.tabela.parametro': ['Parâmetro', 'Parameter', 'Parámetro'],
  'resultados.tabela.identificador': ['Identificador', 'Identifier', 'Identificador'],
  'resultados.tabela.valor': ['Valor', 'Value', 'Valor'],
  'resultados.valor.sim': ['sim', 'yes', 'sí'],
  'resultados.valor.nao': ['não', 'no', 'no'],

  'resultados.entradas.titulo': ['Entradas', 'Inputs', 'Entradas'],
  'resultados.entradas.vazio': [
    'A execução não recebeu arquivos.',
    'The run was given no files.',
    'La ejecución no recibió archivos.',
  ],
  'resultados.acao.mostrar_pasta': ['Mostrar na pasta', 'Show in folder', 'Mostrar en la carpeta'],
  'resultados.acao.abrir_visualizador': ['Abrir no visualizador', 'Open in the viewer', 'Abrir en el visor'],
  'resultados.pasta_resultado': ['Pasta da execução:', "Run's folder:", 'Carpeta de la ejecución:'],

  'resultados.excluir.titulo': ['Excluir esta execução?', 'Delete this run?', '¿Eliminar esta ejecución?'],
  'resultados.excluir.mensagem_antes': [
    'A pasta e tudo o que ela contém serão apagados:',
    'The folder and all it holds will be deleted:',
    'Se borrarán la carpeta y todo lo que contiene:',
  ],
  'resultados.excluir.mensagem_depois': [
    'Os arquivos de entrada não são tocados.',
    'The input files are not touched.',
    'Los archivos de entrada no se tocan.',
  ],
  'resultados.excluir.feitos_a_mao.um': [
    'Nela há {n} arquivo que alguém fez ou alterou depois da execução: {arquivos}.',
    'It holds {n} file that somebody made or changed after the run: {arquivos}.',
    'En ella hay {n} archivo que alguien hizo o modificó después de la ejecución: {arquivos}.',
  ],
  'resultados.excluir.feitos_a_mao.outros': [
    'Nela há {n} arquivos que alguém fez ou alterou depois da execução: {arquivos}.',
    'It holds {n} files that somebody made or changed after the run: {arquivos}.',
    'En ella hay {n} archivos que alguien hizo o modificó después de la ejecución: {arquivos}.',
  ],
  'resultados.excluir.usada.um': [
    '{n} outra execução partiu de arquivos desta pasta.',
    '{n} other run started from files in this folder.',
    '{n} otra ejecución partió de archivos de esta carpeta.',
  ],
  'resultados.excluir.usada.outros': [
    '{n} outras execuções partiram de arquivos desta pasta.',
    '{n} other runs started from files in this folder.',
    '{n} otras ejecuciones partieron de archivos de esta carpeta.',
  ],
  'resultados.excluir.confirmar': ['Excluir execução', 'Delete run', 'Eliminar ejecución'],
  'resultados.excluir.excluindo': ['Excluindo…', 'Deleting…', 'Eliminando…'],

  'resultados.toast.relatorio_erro': [
    'O relatório não foi exportado',
    'The report was not exported',
    'El informe no se exportó',
  ],
  'resultados.toast.relatorio_sem_execucao': [
    'Escolha uma execução para exportar o relatório',
    'Choose a run to export its report',
    'Elija una ejecución para exportar su informe',
  ],
  'resultados.em_portugues': [
    'O que o R escreve está em português.',
    'What R writes is in Portuguese.',
    'Lo que escribe R está en portugués.',
  ],
  'resultados.toast.relatorio_cedo': [
    'O relatório pode ser exportado quando a execução terminar',
    'The report can be exported when the run has ended',
    'El informe se puede exportar cuando la ejecución termine',
  ],
  'resultados.toast.relatorio.titulo': ['Relatório exportado', 'Report exported', 'Informe exportado'],
  'resultados.toast.relatorio.aberto': ['Aberto: {caminho}', 'Opened: {caminho}', 'Abierto: {caminho}'],
  'resultados.toast.relatorio.salvo': ['Gravado em {caminho}', 'Saved in {caminho}', 'Guardado en {caminho}'],
  'resultados.toast.terminou.succeeded': ['Execução concluída', 'Run completed', 'Ejecución completada'],
  'resultados.toast.terminou.failed': ['A execução falhou', 'The run failed', 'La ejecución falló'],
  'resultados.toast.lote.concluido': ['Lote concluído', 'Batch completed', 'Lote completado'],
  'resultados.toast.lote.erro': ['O lote falhou', 'The batch failed', 'El lote falló'],
  'resultados.toast.lote.contagem': [
    '{analise} · {coorte} · deram certo {certos} de {total}',
    '{analise} · {coorte} · {certos} of {total} succeeded',
    '{analise} · {coorte} · salieron bien {certos} de {total}',
  ],
  'resultados.toast.terminou.ver': ['Ver resultados', 'See results', 'Ver resultados'],
  'resultados.toast.pasta_erro': [
    'Não foi possível abrir a pasta',
    'The folder could not be opened',
    'No se pudo abrir la carpeta',
  ],
  'resultados.toast.localizar_erro': [
    'Não foi possível mostrar o arquivo na pasta',
    'The file could not be shown in its folder',
    'No se pudo mostrar el archivo en la carpeta',
  ],
  'resultados.toast.abrir_erro': [
    'Não foi possível abrir o arquivo',
    'The file could not be opened',
    'No se pudo abrir el archivo',
  ],
  'resultados.toast.entradas.titulo': [
    'As entradas não foram levadas',
    'The inputs were not taken along',
    'Las entradas no se llevaron',
  ],
  'resultados.toast.entradas.mensagem': [
    'Escolha os arquivos e os parâmetros de novo no Laboratório.',
    'Choose the files and the parameters again in the Lab.',
    'Elija de nuevo los archivos y los parámetros en el Laboratorio.',
  ],
  'resultados.toast.cancelamento.titulo': [
    'Cancelamento pedido',
    'Cancellation requested',
    'Cancelación solicitada',
  ],
  'resultados.toast.cancelamento.mensagem': [
    'O R para assim que puder.',
    'R stops as soon as it can.',
    'R se detiene en cuanto pueda.',
  ],
  'resultados.toast.excluida.titulo': ['Execução excluída', 'Run deleted', 'Ejecución eliminada'],
  'resultados.toast.excluida.mensagem': [
    'A pasta com os resultados foi apagada.',
    'The folder with the results was deleted.',
    'Se borró la carpeta con los resultados.',
  ],
  'resultados.toast.excluir_erro': [
    'A execução não foi excluída',
    'The run was not deleted',
    'La ejecución no se eliminó',
  ],
  'resultados.toast.excluir_erro.mensagem': [
    'Ela continua na lista. Feche os arquivos dela que estiverem abertos e tente de novo.',
    'It is still in the list. Close any of its files that are open and try again.',
    'Sigue en la lista. Cierre sus archivos que estén abiertos e inténtelo de nuevo.',
  ],
})
