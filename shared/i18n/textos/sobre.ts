/*
 * Gives the credits sentence, addressed to researchers in neuroimaging and biomedical signals, in
 * Portuguese, English and Spanish.
 */
import { textos } from '../familia'

export default textos({
  'sobre.creditos': [
    'Feito por pesquisadores, para pesquisadores de neuroimagem e sinais biomédicos.',
    'Made by researchers, for researchers in neuroimaging and biomedical signals.',
    'Hecho por investigadores, para investigadores en neuroimagen y señales biomédicas.',
  ],
})
