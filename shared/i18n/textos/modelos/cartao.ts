import { textos } from '../../familia'

/** The AI models that an analysis card names. */
export default textos({
  'modelos.cartao.rotulo': ['Modelo de IA:', 'AI model:', 'Modelo de IA:'],
  'modelos.ficha.titulo.um': ['Modelo de IA', 'AI model', 'Modelo de IA'],
  'modelos.ficha.titulo.outros': ['Modelos de IA ({n})', 'AI models ({n})', 'Modelos de IA ({n})'],
  'modelos.ficha.explicacao': [
    'O peso é baixado antes de a execução começar — nunca no meio dela.',
    'The weight is downloaded before the run starts — never in the middle of it.',
    'El peso se descarga antes de que comience la ejecución — nunca en medio de ella.',
  ],
})
