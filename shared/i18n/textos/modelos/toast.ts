import { textos } from '../../familia'

/** What is told of a model's weight after an action on it. */
export default textos({
  'modelos.toast.cancelado.titulo': ['Download cancelado', 'Download cancelled', 'Descarga cancelada'],
  'modelos.toast.cancelado.mensagem': [
    '{titulo} continua disponível para baixar.',
    '{titulo} can still be downloaded.',
    '{titulo} sigue disponible para descargar.',
  ],
  'modelos.toast.cancelar_erro': [
    'O download não pôde ser cancelado',
    'The download could not be cancelled',
    'No se pudo cancelar la descarga',
  ],
  'modelos.toast.erro': [
    'O modelo não foi baixado',
    'The model was not downloaded',
    'El modelo no se descargó',
  ],
  'modelos.toast.instalar_local_erro': [
    'O modelo não foi instalado',
    'The model was not installed',
    'El modelo no se instaló',
  ],
  'modelos.toast.instalar_local_ok.titulo': ['Modelo instalado', 'Model installed', 'Modelo instalado'],
  'modelos.toast.instalar_local_ok.mensagem': [
    '{titulo}, de {pasta}',
    '{titulo}, from {pasta}',
    '{titulo}, de {pasta}',
  ],
  'modelos.toast.licenca_erro': [
    'A aceitação dos termos não foi registrada',
    'The acceptance of the terms was not recorded',
    'No se registró la aceptación de los términos',
  ],
  'modelos.toast.pronto.titulo': ['Modelo pronto para usar', 'Model ready to use', 'Modelo listo para usar'],
  'modelos.toast.pronto.mensagem': [
    '{titulo} está guardado nesta máquina.',
    '{titulo} is stored on this machine.',
    '{titulo} está guardado en este equipo.',
  ],
})
