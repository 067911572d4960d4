/*
 * Texts for asking whether to go ahead with an action that would stop analyses still running. Each
 * action has a title that asks and a short label that confirms, and the `saida.execucao` and
 * `saida.execucoes` sentences give the reason for asking.
 */
import { textos } from '../familia'

/**
 * One analysis can be named through {nome}, while the counted sentences take {n}: with 3 the
 * plural form reads “3 analyses have not finished yet and will be stopped.” Spanish keeps
 * “análisis” in both forms, but its verbs change, so the singular and plural entries cannot be
 * merged.
 */
export default textos({
  'saida.close.titulo': ['Fechar mesmo assim?', 'Close anyway?', '¿Cerrar de todos modos?'],
  'saida.close.confirmar': ['Fechar', 'Close', 'Cerrar'],
  'saida.convert.titulo': [
    'Converter de novo mesmo assim?',
    'Convert again anyway?',
    '¿Convertir de nuevo de todos modos?',
  ],
  'saida.convert.confirmar': ['Converter', 'Convert', 'Convertir'],
  'saida.reread.titulo': [
    'Ler de novo mesmo assim?',
    'Read it again anyway?',
    '¿Leer de nuevo de todos modos?',
  ],
  'saida.reread.confirmar': ['Ler de novo', 'Read again', 'Leer de nuevo'],
  'saida.reload.titulo': ['Recarregar mesmo assim?', 'Reload anyway?', '¿Recargar de todos modos?'],
  'saida.reload.confirmar': ['Recarregar', 'Reload', 'Recargar'],
  'saida.sign-out.titulo': [
    'Sair da conta mesmo assim?',
    'Sign out anyway?',
    '¿Cerrar la sesión de todos modos?',
  ],
  'saida.sign-out.confirmar': ['Sair da conta', 'Sign out', 'Cerrar sesión'],
  'saida.quit.titulo': [
    'Fechar o Trevalion Lumacrest mesmo assim?',
    'Close Trevalion Lumacrest anyway?',
    '¿Cerrar Trevalion Lumacrest de todos modos?',
  ],
  'saida.quit.confirmar': ['Fechar', 'Close', 'Cerrar'],
  'saida.execucao': [
    'A análise “{nome}” ainda não terminou e será interrompida.',
    'The analysis “{nome}” has not finished yet and will be stopped.',
    'El análisis “{nome}” aún no ha terminado y se interrumpirá.',
  ],
  'saida.execucoes.um': [
    '{n} análise ainda não terminou e será interrompida.',
    '{n} analysis has not finished yet and will be stopped.',
    '{n} análisis aún no ha terminado y se interrumpirá.',
  ],
  'saida.execucoes.outros': [
    '{n} análises ainda não terminaram e serão interrompidas.',
    '{n} analyses have not finished yet and will be stopped.',
    '{n} análisis aún no han terminado y se interrumpirán.',
  ],
})
