import { textos } from '../../familia'

export default textos({
  'erro.modelos.desconhecido': [
    'O modelo "{id}" não está no catálogo deste aplicativo.',
    'The model "{id}" is not in this application\'s catalogue.',
    'El modelo "{id}" no está en el catálogo de esta aplicación.',
  ],
})
