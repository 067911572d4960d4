import { textos } from '../../familia'

export default textos({
  'erro.modelos.desconhecido': [
    'O modelo "{id}" não está no catálogo deste aplicativo.',
    'The model "{id}" is not in this application\'s catalogue.',
    'El modelo "{id}" no está en el catálogo de esta aplicación.',
  ],
  'erro.modelos.falha_generica': [
    'Os pesos do modelo não estão neste computador.',
    "The model's weights are not on this computer.",
    'Los pesos del modelo no están en este equipo.',
  ],
})
