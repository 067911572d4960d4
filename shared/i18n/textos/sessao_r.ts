import { textos } from '../familia'

/** Notices that the live R session writes into the console of the playground. */
export default textos({
  'sessao_r.aviso.interrompendo': ['Interrompendo…', 'Interrupting…', 'Interrumpiendo…'],
  'sessao_r.aviso.nao_para': [
    'O R não ouviu a interrupção e continua o comando. Só “Reiniciar” ou “Encerrar” o para, e os objetos da sessão se perdem.',
    'R has not heard the interruption and goes on with the command. Only “Restart” or “End” stops it, and the objects of the session are lost.',
    'R no oyó la interrupción y sigue con el comando. Solo “Reiniciar” o “Cerrar” lo detiene, y los objetos de la sesión se pierden.',
  ],
  'sessao_r.aviso.reiniciando': [
    'Reiniciando o R (tentativa {tentativa} de {total})…',
    'Restarting R (attempt {tentativa} of {total})…',
    'Reiniciando R (intento {tentativa} de {total})…',
  ],
  'sessao_r.aviso.tempo_esgotado': [
    'O comando passou de {n} minutos e será interrompido. Cálculos longos cabem melhor no Laboratório.',
    'The command went past {n} minutes and will be interrupted. Long computations fit better in the Lab.',
    'El comando pasó de {n} minutos y se interrumpirá. Los cálculos largos encajan mejor en el Laboratorio.',
  ],
  'sessao_r.aviso.tempo_passou': [
    'O comando passou de {n} minutos e continua. Só “Reiniciar” ou “Encerrar” o para, e os objetos da sessão se perdem.',
    'The command went past {n} minutes and goes on. Only “Restart” or “End” stops it, and the objects of the session are lost.',
    'El comando pasó de {n} minutos y continúa. Solo “Reiniciar” o “Cerrar” lo detiene, y los objetos de la sesión se pierden.',
  ],
  'sessao_r.aviso.windows_sem_interrupcao': [
    'No Windows, interromper um comando encerra o R. Os objetos se perdem, e uma nova sessão começa.',
    'On Windows, interrupting a command ends R. The objects are lost, and a new session begins.',
    'En Windows, interrumpir un comando cierra R. Los objetos se pierden y empieza una sesión nueva.',
  ],
})
