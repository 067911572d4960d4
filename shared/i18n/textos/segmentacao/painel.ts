import { textos } from '../../familia'

export default textos({
  'segmentacao.painel.titulo': ['Editor de segmentos', 'Segment editor', 'Editor de segmentos'],
})
