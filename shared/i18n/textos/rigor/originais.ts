/*
 * The refusal shown when a file would be saved in a folder of original data; {destino} names the
 * place to use instead.
 */
import { textos } from '../../familia'

export default textos({
  'rigor.originais.recusa': [
    'A pasta {pasta} guarda dados originais, que não devem mudar. Grave o arquivo em {destino}.',
    'The folder {pasta} holds original data, which must not change. Save the file at {destino}.',
    'La carpeta {pasta} guarda datos originales, que no deben cambiar. Guarde el archivo en {destino}.',
  ],
})
