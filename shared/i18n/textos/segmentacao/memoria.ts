import { textos } from '../../familia'

/** What a tool that could not end says, and one that may need much. */
export default textos({
  'segmentacao.aviso.interrompida': [
    'A ferramenta não chegou ao fim. A máscara está como antes.',
    'The tool didn’t finish. The mask is as it was before.',
    'La herramienta no terminó. La máscara está como antes.',
  ],
  'segmentacao.aviso.sem_memoria': [
    'Faltou memória e a ferramenta não chegou ao fim. A máscara está como antes; salve-a, feche outros arquivos e tente de novo.',
    'There wasn’t enough memory and the tool didn’t finish. The mask is as it was before; save it, close other files and try again.',
    'Faltó memoria y la herramienta no terminó. La máscara está como antes; guárdela, cierre otros archivos e inténtelo de nuevo.',
  ],
  'segmentacao.sementes.memoria_confirmar': ['Crescer assim mesmo', 'Grow anyway', 'Crecer de todos modos'],
  'segmentacao.sementes.memoria_texto': [
    'Neste volume, o crescimento pode ocupar até {tamanho} de memória. Com 6 vizinhos ocupa menos.',
    'In this volume, the growth may take up to {tamanho} of memory. With 6 neighbours it takes less.',
    'En este volumen, el crecimiento puede ocupar hasta {tamanho} de memoria. Con 6 vecinos ocupa menos.',
  ],
  'segmentacao.sementes.memoria_titulo': [
    'Crescer com tanta memória?',
    'Grow with so much memory?',
    '¿Crecer con tanta memoria?',
  ],
})
