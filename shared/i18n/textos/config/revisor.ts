import { textos } from '../../familia'

/** Who signs the reviews of masks. */
export default textos({
  'config.revisor.titulo': ['Quem revisa', 'Reviewer', 'Quién revisa'],
  'config.revisor.texto': [
    'Cada revisão de máscara leva o nome de quem a fez.',
    'Each mask review carries the name of whoever made it.',
    'Cada revisión de máscara lleva el nombre de quien la hizo.',
  ],
  'config.revisor.falta.titulo': ['Falta salvar um nome', 'No name saved yet', 'Falta guardar un nombre'],
  'config.revisor.falta.texto': [
    'Sem ele, cada revisão de máscara começa perguntando quem revisa.',
    'Without one, each mask review begins by asking who reviews.',
    'Sin él, cada revisión de máscara empieza preguntando quién revisa.',
  ],
  'config.revisor.nome': ['Nome', 'Name', 'Nombre'],
  'config.revisor.nome_dica': [
    'Como deve aparecer nos registros.',
    'As it should appear in the records.',
    'Como debe aparecer en los registros.',
  ],
  'config.revisor.email': ['E-mail', 'E-mail', 'Correo electrónico'],
  'config.revisor.email_dica': ['Opcional.', 'Optional.', 'Opcional.'],
  'config.revisor.email_invalido': [
    'Confira o e-mail: falta alguma parte, como em nome@instituicao.br.',
    'Check the e-mail: a part is missing, as in name@institution.org.',
    'Revise el correo: falta alguna parte, como en nombre@institucion.org.',
  ],
  'config.revisor.gravar': ['Salvar', 'Save', 'Guardar'],
  'config.revisor.limpar': ['Limpar', 'Clear', 'Limpiar'],
  'config.revisor.gravado': ['Salvo', 'Saved', 'Guardado'],
  'config.revisor.onde': [
    'Fica só neste computador e acompanha os registros das revisões.',
    'Stays on this computer and goes with the records of the reviews.',
    'Queda solo en este equipo y acompaña los registros de las revisiones.',
  ],
  'config.revisor.erro.titulo': ['O nome não foi salvo', 'The name was not saved', 'El nombre no se guardó'],
  'config.revisor.erro.texto': [
    'A janela não tem onde guardá-lo. Reinicie o aplicativo e tente de novo.',
    'The window has nowhere to keep it. Restart the application and try again.',
    'La ventana no tiene dónde guardarlo. Reinicie la aplicación e inténtelo de nuevo.',
  ],
  'config.revisor.toast.titulo': ['Nome salvo', 'Name saved', 'Nombre guardado'],
  'config.revisor.toast.texto': [
    'As próximas revisões são de {nome}.',
    'The next reviews are by {nome}.',
    'Las próximas revisiones son de {nome}.',
  ],
})
