import { textos } from '../familia'

export default textos({
  'estado.carregando': ['Carregando…', 'Loading…', 'Cargando…'],
  'estado.indisponivel': [
    'Esta parte do aplicativo ainda não está disponível.',
    'This part of the application is not available yet.',
    'Esta parte de la aplicación aún no está disponible.',
  ],
  'estado.progresso': ['Progresso', 'Progress', 'Progreso'],
})
