import { textos } from '../../familia'

/** Starting a run, why it can't start, and following its console. */
export default textos({
  'laboratorio.aba.codigo': ['Código', 'Code', 'Código'],
  'laboratorio.aba.codigo_modificado': ['Código (editado)', 'Code (edited)', 'Código (editado)'],
  'laboratorio.aba.console': ['Console', 'Console', 'Consola'],
  'laboratorio.aba.parametros': ['Parâmetros', 'Parameters', 'Parámetros'],
  'laboratorio.aba.resultados': ['Resultados', 'Results', 'Resultados'],
  'laboratorio.aba.sobre': ['Sobre', 'About', 'Acerca de'],
  'laboratorio.bloqueio.codigo': [
    'Escolha com qual código repetir a análise',
    'Choose which code to repeat the analysis with',
    'Elija con qué código repetir el análisis',
  ],
  'laboratorio.bloqueio.em_andamento': [
    'Esta execução está em andamento. Para começar outra, escolha outra análise na lista.',
    'This run is in progress. To start another, choose another analysis from the list.',
    'Esta ejecución está en curso. Para empezar otra, elija otro análisis de la lista.',
  ],
  'laboratorio.bloqueio.entradas': [
    'Esta análise recebe {faixa}',
    'This analysis takes {faixa}',
    'Este análisis recibe {faixa}',
  ],
  'laboratorio.bloqueio.parametros': [
    'Corrija os parâmetros marcados',
    'Correct the marked parameters',
    'Corrija los parámetros marcados',
  ],
  'laboratorio.bloqueio.preencha': ['Preencha: {campos}', 'Fill in: {campos}', 'Complete: {campos}'],
  'laboratorio.bloqueio.sem_r': ['O R não foi encontrado', 'R was not found', 'No se encontró R'],
  'laboratorio.bloqueio.sem_script': ['Escolha uma análise', 'Choose an analysis', 'Elija un análisis'],
  'laboratorio.cancelar.dica': ['Interromper esta execução', 'Stop this run', 'Interrumpir esta ejecución'],
  'laboratorio.console.ir_fim': ['Ir ao fim', 'Go to the end', 'Ir al final'],
  'laboratorio.console.ir_fim.dica': [
    'Voltar a acompanhar as linhas novas',
    'Follow the new lines again',
    'Volver a seguir las líneas nuevas',
  ],
  'laboratorio.console.limpar': ['Limpar', 'Clear', 'Limpiar'],
  'laboratorio.console.limpar.dica': [
    'Apagar estas linhas da tela; o console gravado com a execução não muda',
    'Clear these lines from the screen; the console stored with the run stays',
    'Borrar estas líneas de la pantalla; la consola guardada con la ejecución no cambia',
  ],
  'laboratorio.console.linhas.um': ['{n} linha', '{n} line', '{n} línea'],
  'laboratorio.console.linhas.outros': ['{n} linhas', '{n} lines', '{n} líneas'],
  'laboratorio.console.linhas_pausada': [
    '{linhas}, parado aqui',
    '{linhas}, held here',
    '{linhas}, detenido aquí',
  ],
  'laboratorio.console.sem_execucao': ['Nenhuma execução', 'No run', 'Ninguna ejecución'],
  'laboratorio.console.vazio.titulo': ['Console vazio', 'Empty console', 'Consola vacía'],
  'laboratorio.console.vazio.texto': [
    'O que o R escrever durante a execução aparece aqui.',
    'What R writes during the run appears here.',
    'Lo que R escriba durante la ejecución aparece aquí.',
  ],
  'laboratorio.executar.dica': ['Executar (Ctrl+Enter)', 'Run (Ctrl+Enter)', 'Ejecutar (Ctrl+Enter)'],
  'laboratorio.pronto': ['Pronto para executar', 'Ready to run', 'Listo para ejecutar'],
  'laboratorio.r.ausente.titulo': ['O R não foi encontrado', 'R was not found', 'No se encontró R'],
  'laboratorio.r.ausente.texto': [
    'As análises são executadas pelo R. Instale-o ou indique onde ele está.',
    'Analyses are run by R. Install it or say where it is.',
    'Los análisis los ejecuta R. Instálelo o indique dónde está.',
  ],
  'laboratorio.r.procurar': ['Procurar de novo', 'Look again', 'Buscar de nuevo'],
  'laboratorio.toast.abrir_erro': ['Não foi possível abrir', 'It could not be opened', 'No se pudo abrir'],
  'laboratorio.toast.cancelar_erro': [
    'Não foi possível cancelar',
    'It could not be cancelled',
    'No se pudo cancelar',
  ],
  'laboratorio.toast.copia_salva.titulo': ['Código salvo', 'Code saved', 'Código guardado'],
  'laboratorio.toast.copia_salva.texto': ['Em “{titulo}”.', 'In “{titulo}”.', 'En “{titulo}”.'],
  'laboratorio.toast.execucao_erro': [
    'A execução não começou',
    'The run did not start',
    'La ejecución no comenzó',
  ],
  'laboratorio.toast.instalacao_iniciada.titulo': [
    'Instalando pacotes R',
    'Installing R packages',
    'Instalando paquetes R',
  ],
  'laboratorio.toast.instalacao_iniciada.texto': [
    'Acompanhe pelo console. No fim, a aba Sobre mostra o que foi instalado.',
    'Follow it in the console. At the end, the About tab shows what was installed.',
    'Sígala en la consola. Al final, la pestaña Acerca de muestra lo que se instaló.',
  ],
  'laboratorio.toast.instalar_erro': [
    'A instalação não começou',
    'The installation did not start',
    'La instalación no comenzó',
  ],
  'laboratorio.toast.localizar_erro': [
    'Não foi possível mostrar na pasta',
    'It could not be shown in its folder',
    'No se pudo mostrar en la carpeta',
  ],
  'laboratorio.toast.salvar_erro': [
    'O código não foi salvo',
    'The code was not saved',
    'El código no se guardó',
  ],
  'laboratorio.toast.selecao_ajustada.titulo': ['Arquivos demais', 'Too many files', 'Demasiados archivos'],
  'laboratorio.toast.selecao_ajustada.texto': [
    'Esta análise recebe {faixa}. Ficaram os últimos escolhidos.',
    'This analysis takes {faixa}. The last ones chosen were kept.',
    'Este análisis recibe {faixa}. Quedaron los últimos elegidos.',
  ],
  'laboratorio.toast.seletor_erro': [
    'Os arquivos não puderam ser escolhidos',
    'The files could not be chosen',
    'No se pudieron elegir los archivos',
  ],
})
