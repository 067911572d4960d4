import { textos } from '../../familia'

export default textos({
  'historico.buscas.alerta.espelhamento_desligado': [
    'Elas não são enviadas ao seu histórico no portal.',
    'They are not sent to your history on the portal.',
    'No se envían a su historial en el portal.',
  ],
  'historico.buscas.alerta.espelhamento_ligado': [
    'Cada busca também vai para o seu histórico no portal.',
    'Each search also goes to your history on the portal.',
    'Cada búsqueda va también a su historial en el portal.',
  ],
  'historico.buscas.alerta.nota': [
    'Isso se muda em Configurações, Aparência.',
    'You can change this under Settings, Appearance.',
    'Esto se cambia en Configuración, Apariencia.',
  ],
  'historico.buscas.alerta.texto': [
    'Somem quando ela fecha.',
    'They disappear when it closes.',
    'Desaparecen cuando se cierra.',
  ],
  'historico.buscas.alerta.titulo': [
    'As buscas desta janela',
    'The searches of this window',
    'Las búsquedas de esta ventana',
  ],
  'historico.buscas.atualizar_dica': ['Lê a lista de novo', 'Reads the list again', 'Lee la lista de nuevo'],
  'historico.buscas.col.acoes': ['Ações', 'Actions', 'Acciones'],
  'historico.buscas.col.modalidade': ['Modalidade', 'Modality', 'Modalidad'],
  'historico.buscas.col.quando': ['Quando', 'When', 'Cuándo'],
  'historico.buscas.col.resultados': ['Resultados', 'Results', 'Resultados'],
  'historico.buscas.col.termo': ['Palavras', 'Words', 'Palabras'],
  'historico.buscas.contagem.outros': ['{n} buscas', '{n} searches', '{n} búsquedas'],
  'historico.buscas.contagem.um': ['{n} busca', '{n} search', '{n} búsqueda'],
  'historico.buscas.nenhuma': ['Nenhuma busca', 'No searches', 'Ninguna búsqueda'],
  'historico.buscas.repetir': ['Repetir a busca', 'Search again', 'Repetir la búsqueda'],
  'historico.buscas.repetir_dica': [
    'Procura de novo em Explorar',
    'Searches again in Explore',
    'Busca de nuevo en Explorar',
  ],
  'historico.buscas.sem_palavras': ['sem palavras', 'no words', 'sin palabras'],
  'historico.buscas.sem_palavras_dica': [
    'Busca só por modalidade',
    'A search by modality alone',
    'Búsqueda solo por modalidad',
  ],
  'historico.buscas.todas': ['todas', 'all', 'todas'],
  'historico.buscas.vazio.explorar': ['Procurar dados', 'Search for data', 'Buscar datos'],
  'historico.buscas.vazio.portal': ['Histórico no portal', 'History on the portal', 'Historial en el portal'],
  'historico.buscas.vazio.texto': [
    'As buscas que você fizer em Explorar ficam aqui até a janela fechar. As mais antigas podem estar no portal.',
    'The searches that you make in Explore stay here until the window closes. Older ones may be on the portal.',
    'Las búsquedas que haga en Explorar quedan aquí hasta cerrar la ventana. Las más antiguas pueden estar en el portal.',
  ],
  'historico.buscas.vazio.titulo': [
    'Nenhuma busca nesta janela',
    'No searches in this window',
    'Ninguna búsqueda en esta ventana',
  ],
})
