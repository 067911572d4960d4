import { textos } from '../../familia'

export default textos({
  'visualizador.contatos.bancada': ['Bancada', 'Bench', 'Banco'],
  'visualizador.contatos.bancada_dica': [
    'Conferir os contatos um a um',
    'Check the contacts one by one',
    'Revisar los contactos uno a uno',
  ],
  'visualizador.contatos.porque': [
    'Aberta na bancada porque é uma tabela de contatos intracranianos.',
    'Opened in the bench because it is a table of intracranial contacts.',
    'Abierta en el banco porque es una tabla de contactos intracraneales.',
  ],
  'visualizador.contatos.tabela': ['Tabela', 'Table', 'Tabla'],
  'visualizador.contatos.tabela_dica': [
    'Ver {arquivo} como ele é',
    'See {arquivo} as it is',
    'Ver {arquivo} tal como es',
  ],
})
