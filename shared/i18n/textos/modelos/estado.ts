import { textos } from '../../familia'

export default textos({
  'modelos.estado.peca': [
    '{nome} (parte {indice} de {total})',
    '{nome} (part {indice} of {total})',
    '{nome} (parte {indice} de {total})',
  ],
})
