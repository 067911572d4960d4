/*
 * Supplies the labels of the application menu and of the offline notice, in Portuguese, English
 * and Spanish.
 */
import { textos } from '../familia'

/**
 * The singular of the days left spells out the 1 and has no {n}, so it fits a count of exactly 1.
 * The plural takes its number through {n}: with n = 5 it reads “5 days left”.
 */
export default textos({
  'titulo.ajuda': ['Ajuda', 'Help', 'Ayuda'],
  'titulo.menu.configuracoes': ['Configurações', 'Settings', 'Configuración'],
  'titulo.menu.nome': ['Menu do aplicativo', 'Application menu', 'Menú de la aplicación'],
  'titulo.menu.sair': ['Sair', 'Sign out', 'Cerrar sesión'],
  'titulo.offline': ['Sem conexão', 'Offline', 'Sin conexión'],
  'titulo.offline.dias.um': ['1 dia restante', '1 day left', '1 día restante'],
  'titulo.offline.dias.outros': ['{n} dias restantes', '{n} days left', '{n} días restantes'],
  'titulo.offline.dica': [
    'O portal não responde. Você pode continuar trabalhando até o prazo acabar.',
    'The portal does not answer. You can go on working until the time runs out.',
    'El portal no responde. Puede seguir trabajando hasta que venza el plazo.',
  ],
})
