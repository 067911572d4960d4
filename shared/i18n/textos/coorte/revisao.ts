/*
 * Supplies the wording for a blind review, in which scans are judged by their measures while codes
 * stand in for names. The texts follow the user's path: with no queue, three steps explain how to
 * produce one; with queues, one is chosen and its cases are decided; once decisions are saved, the
 * last text leads to the key file and to the tab where exclusions are recorded. The key warning
 * belongs before that end, since opening the file early would show whose scan each code is and
 * undo the blinding.
 */
import { textos } from '../../familia'

/**
 * The numbered steps depend on their order: the second says “that table”, meaning the one made in
 * the first, and “the button below”, labelled by the “acao” text. The analysis name is written out
 * inside the empty-queue text, so renaming the analysis means editing it here in three languages.
 * The queue option is the same in every language because it only joins values: qc.tsv, 10:30 and
 * “12 cases” give “qc.tsv · 10:30 · 12 cases”. That last part carries its own noun, which the
 * “itens” forms provide for one or several.
 */
export default textos({
  'coorte.revisao.titulo': ['Revisão às cegas', 'Blind review', 'Revisión a ciegas'],
  'coorte.revisao.atualizar': ['Atualizar', 'Refresh', 'Actualizar'],
  'coorte.revisao.explicacao': [
    'Decida sobre cada exame pelas medidas, sem saber de quem ele é.',
    'Decide on each scan by its measures, without knowing whose it is.',
    'Decida sobre cada examen por las medidas, sin saber de quién es.',
  ],
  'coorte.revisao.vazio.titulo': [
    'Nenhuma fila para revisar',
    'No queue to review',
    'Ninguna cola por revisar',
  ],
  'coorte.revisao.vazio.texto': [
    'A fila sai da análise “Controle de qualidade de coorte”, que sorteia a ordem e troca os nomes por códigos.',
    'The queue comes from the analysis “Cohort quality control”, which shuffles the order and replaces names with codes.',
    'La cola sale del análisis “Control de calidad de cohorte”, que sortea el orden y cambia los nombres por códigos.',
  ],
  'coorte.revisao.vazio.passo1': [
    'Rode a análise de qualidade em cada exame e copie as medidas que os Resultados mostram para uma só tabela: uma linha por exame, com o participante e a sessão.',
    'Run the quality analysis on each scan and copy the measures that its Results show into a single table: a row per scan, with the participant and the session.',
    'Ejecute el análisis de calidad en cada examen y copie las medidas que muestran los Resultados en una sola tabla: una fila por examen, con el participante y la sesión.',
  ],
  'coorte.revisao.vazio.passo2': [
    'Abra a análise pelo botão abaixo e rode-a com essa tabela.',
    'Open the analysis with the button below and run it with that table.',
    'Abra el análisis con el botón de abajo y ejecútelo con esa tabla.',
  ],
  'coorte.revisao.vazio.passo3': [
    'Volte a esta aba: a fila aparece aqui. Decida caso a caso e grave as decisões.',
    'Come back to this tab: the queue appears here. Decide case by case and save the decisions.',
    'Vuelva a esta pestaña: la cola aparece aquí. Decida caso por caso y guarde las decisiones.',
  ],
  'coorte.revisao.vazio.acao': ['Abrir a análise', 'Open the analysis', 'Abrir el análisis'],
  'coorte.revisao.escolher': ['Fila', 'Queue', 'Cola'],
  'coorte.revisao.escolher_dica': [
    'Sai uma a cada vez que a análise de qualidade roda.',
    'One comes out each time the quality analysis runs.',
    'Sale una cada vez que se ejecuta el análisis de calidad.',
  ],
  'coorte.revisao.erro.titulo': [
    'A lista de execuções não pôde ser lida, e pode haver filas nela',
    'The list of runs could not be read, and may hold queues',
    'No se pudo leer la lista de ejecuciones, y puede haber colas en ella',
  ],
  'coorte.revisao.opcao': [
    '{tabela} · {quando} · {itens}',
    '{tabela} · {quando} · {itens}',
    '{tabela} · {quando} · {itens}',
  ],
  'coorte.revisao.tabela': [
    'Esta fila saiu da tabela {tabela}.',
    'This queue came from the table {tabela}.',
    'Esta cola salió de la tabla {tabela}.',
  ],
  'coorte.revisao.itens.um': ['{n} caso', '{n} case', '{n} caso'],
  'coorte.revisao.itens.outros': ['{n} casos', '{n} cases', '{n} casos'],
  'coorte.revisao.chave.titulo': [
    'Deixe a chave para o fim',
    'Leave the key for the end',
    'Deje la clave para el final',
  ],
  'coorte.revisao.chave.texto': [
    '{arquivo} diz de quem é cada código. Abra-o só quando todos os casos estiverem decididos.',
    '{arquivo} says whose each code is. Open it only once all cases are decided.',
    '{arquivo} dice de quién es cada código. Ábralo solo cuando todos los casos estén decididos.',
  ],
  'coorte.revisao.gravado.titulo': ['Decisões gravadas', 'Decisions saved', 'Decisiones guardadas'],
  'coorte.revisao.gravado.texto': [
    'Estão em {caminho}. Decidida a fila inteira, abra {arquivo} nos resultados da execução de {cartao} e registre na aba {aba} quem sai do estudo.',
    'They are in {caminho}. Once the whole queue is decided, open {arquivo} in the results of the run of {cartao} and record in the tab {aba} who leaves the study.',
    'Están en {caminho}. Decidida la cola entera, abra {arquivo} en los resultados de la ejecución de {cartao} y registre en la pestaña {aba} quién sale del estudio.',
  ],
})
