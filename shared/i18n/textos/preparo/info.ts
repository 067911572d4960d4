import { textos } from '../../familia'

/** What the application offers, one card at a time, read while the set-up works. */
export default textos({
  'preparo.info.titulo': ['Enquanto isso', 'Meanwhile', 'Mientras tanto'],
  'preparo.info.titulo.pronto': [
    'O que você encontra aqui',
    'What you will find here',
    'Lo que encontrará aquí',
  ],
  'preparo.info.indicador': ['{n} de {total}', '{n} of {total}', '{n} de {total}'],
  'preparo.info.anterior': ['Anterior', 'Previous', 'Anterior'],
  'preparo.info.proximo': ['Próximo', 'Next', 'Siguiente'],

  'preparo.info.analises.titulo': [
    'Análises que se deixam ler',
    'Analyses you can read',
    'Análisis que se dejan leer',
  ],
  'preparo.info.analises.texto': [
    'Cada uma é um script de R aberto. Leia como ela calcula, mude o que precisar e guarde a sua versão ao lado da original.',
    'Each is an open R script. Read how it calculates, change what you need, and keep your version beside the original.',
    'Cada uno es un script de R abierto. Lea cómo calcula, cambie lo que necesite y guarde su versión junto a la original.',
  ],
  'preparo.info.segmentacao.titulo': [
    'Do primeiro traço ao volume',
    'From the first stroke to the volume',
    'Del primer trazo al volumen',
  ],
  'preparo.info.segmentacao.texto': [
    'Pinte uma lesão corte a corte ou deixe que uma ferramenta a complete, e veja quantos mililitros ela ocupa. Todo passo pode ser desfeito.',
    'Paint a lesion slice by slice, or let a tool complete it, and see how many millilitres it fills. Every step can be undone.',
    'Pinte una lesión corte a corte o deje que una herramienta la complete, y vea cuántos mililitros ocupa. Todo paso puede deshacerse.',
  ],
  'preparo.info.tresd.titulo': [
    'O cérebro por todos os lados',
    'The brain from every side',
    'El cerebro por todos los lados',
  ],
  'preparo.info.tresd.texto': [
    'Gire um volume, corte-o onde interessa e veja a segmentação no lugar em que ela está.',
    'Turn a volume, cut it open where it matters, and see the segmentation in its place.',
    'Gire un volumen, córtelo donde interesa y vea la segmentación en el lugar en que está.',
  ],
  'preparo.info.marcacoes.titulo': [
    'Medidas que se guardam',
    'Measurements that are kept',
    'Medidas que se guardan',
  ],
  'preparo.info.marcacoes.texto': [
    'Marque pontos, distâncias, ângulos e regiões. Eles vão para um arquivo à parte: a sua imagem fica como está.',
    'Mark points, distances, angles and regions. They go into a file of their own: your image stays as it is.',
    'Marque puntos, distancias, ángulos y regiones. Van a un archivo aparte: su imagen queda como está.',
  ],
  'preparo.info.modelos.titulo': [
    'Modelos de IA no seu computador',
    'AI models on your own computer',
    'Modelos de IA en su propio equipo',
  ],
  'preparo.info.modelos.texto': [
    'Eles calculam aqui, e as suas imagens não saem daqui. O modelo propõe; você confere e corrige.',
    'They calculate here, and your images do not leave. The model proposes; you review and correct.',
    'Calculan aquí, y sus imágenes no salen de aquí. El modelo propone; usted revisa y corrige.',
  ],
  'preparo.info.registro.titulo': [
    'Cada resultado diz de onde veio',
    'Every result says where it came from',
    'Cada resultado dice de dónde vino',
  ],
  'preparo.info.registro.texto': [
    'Código, parâmetros, versões e arquivos de entrada ficam anotados em cada execução. Rode-a outra vez e compare.',
    'Code, parameters, versions and input files are noted with every run. Run it again and compare.',
    'Código, parámetros, versiones y archivos de entrada quedan anotados en cada ejecución. Ejecútela otra vez y compare.',
  ],
  'preparo.info.idiomas.titulo': [
    'Português, inglês, espanhol',
    'Portuguese, English, Spanish',
    'Portugués, inglés, español',
  ],
  'preparo.info.idiomas.texto': [
    'Troque de idioma quando quiser, em Configurações, Aparência. As análises também falam os três.',
    'Change the language whenever you like, in Settings, Appearance. The analyses speak all three too.',
    'Cambie de idioma cuando quiera, en Configuración, Apariencia. Los análisis también hablan los tres.',
  ],
  'preparo.info.limite.titulo': [
    'Para pesquisa, não para diagnóstico',
    'For research, not for diagnosis',
    'Para investigación, no para diagnóstico',
  ],
  'preparo.info.limite.texto': [
    'O aplicativo não é um dispositivo médico, e nada do que mostra serve de diagnóstico.',
    'The application is not a medical device, and nothing that it shows is a diagnosis.',
    'La aplicación no es un dispositivo médico, y nada de lo que muestra sirve de diagnóstico.',
  ],
})
