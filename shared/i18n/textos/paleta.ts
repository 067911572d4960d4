import { textos } from '../familia'

export default textos({
  'paleta.abrir': ['Buscar ou ir para…', 'Search or go to…', 'Buscar o ir a…'],
  'paleta.abrir.dica': [
    'Ir a qualquer tela, análise, modelo ou ação',
    'Go to any screen, analysis, model or action',
    'Ir a cualquier pantalla, análisis, modelo o acción',
  ],
  'paleta.atalho': ['Ctrl {tecla}', 'Ctrl {tecla}', 'Ctrl {tecla}'],
})
