import { textos } from '../../familia'

/** Texts that the back end writes into cards and their headers. */
export default textos({
  'biblioteca.copia.sufixo': ['{titulo} (editado)', '{titulo} (edited)', '{titulo} (editado)'],
  'biblioteca.entrada.padrao': ['Arquivos de entrada', 'Input files', 'Archivos de entrada'],
  'biblioteca.entrada.tipos': [
    'Arquivos de entrada ({tipos})',
    'Input files ({tipos})',
    'Archivos de entrada ({tipos})',
  ],
})
