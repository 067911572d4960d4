import { textos } from '../familia'

/** What a localisation of sources can't claim. */
export default textos({
  'catalogo.eeg-localizacao-de-fonte.limite.molde': [
    'As posições dos eletrodos são de MOLDE, construídas por geometria sobre uma esfera padrão — não são as posições medidas na cabeça do seu sujeito, e nem o tamanho nem a forma da cabeça dele entraram na conta. Trocar digitalização por molde desloca o pico tipicamente de 5 a 15 mm, mais que a distância entre dois giros vizinhos.',
    'The electrode positions are a TEMPLATE, built by geometry on a standard sphere: they are not the positions measured on your participant, and neither the size nor the shape of that head was taken into account. Using a template in place of digitised positions typically moves the peak by 5 to 15 mm, more than the distance between two neighbouring gyri.',
    'Las posiciones de los electrodos son de MOLDE, construidas por geometría sobre una esfera estándar: no son las medidas en la cabeza de su participante, y ni el tamaño ni la forma de esa cabeza entraron en la cuenta. Cambiar la digitalización por un molde desplaza el pico típicamente de 5 a 15 mm, más que la distancia entre dos giros vecinos.',
  ],
  'catalogo.eeg-localizacao-de-fonte.limite.poucos_eletrodos': [
    'Este registro tem {n} eletrodos. Com tão poucos, o mapa sai suave e plausível, mas carrega pouca informação espacial; para localizar fontes recomendam-se 64 ou mais.',
    'This recording has {n} electrodes. With so few the map looks smooth and plausible but carries little spatial information; 64 or more are recommended for locating sources.',
    'Este registro tiene {n} electrodos. Con tan pocos el mapa sale suave y plausible, pero lleva poca información espacial; para localizar fuentes se recomiendan 64 o más.',
  ],
  'catalogo.fonte-dipolo.limite.dois_dipolos': [
    'Dois dipolos quase sempre ajustam melhor que um: são doze parâmetros contra seis. Isso não prova que haja duas fontes.',
    'Two dipoles almost always fit better than one: twelve parameters against six. That does not prove that there are two sources.',
    'Dos dipolos casi siempre ajustan mejor que uno: son doce parámetros contra seis. Eso no prueba que haya dos fuentes.',
  ],
  'catalogo.fonte-dipolo.limite.excentricidade': [
    'Um dipolo muito profundo, ou encostado no limite do cérebro, é mal condicionado: um pouco de ruído o leva longe.',
    'A very deep dipole, or one against the boundary of the brain, is ill-conditioned: a little noise moves it far.',
    'Un dipolo muy profundo, o pegado al límite del cerebro, está mal condicionado: un poco de ruido lo lleva lejos.',
  ],
  'catalogo.fonte-dipolo.limite.hipotese': [
    'O ajuste supõe uma única fonte pontual e não testa essa hipótese. Não serve para decisão cirúrgica.',
    'The fit assumes a single point source and does not test that assumption. It is not for surgical decisions.',
    'El ajuste supone una única fuente puntual y no comprueba esa hipótesis. No sirve para decisiones quirúrgicas.',
  ],
  'catalogo.fonte-dipolo.limite.residuo': [
    'O diagnóstico é o mapa do resíduo, não a variância explicada: um resíduo com forma diz que falta uma fonte.',
    'The map of the residual is the diagnosis, not the explained variance: a residual with a pattern says that a source is missing.',
    'El diagnóstico es el mapa del residuo, no la varianza explicada: un residuo con forma dice que falta una fuente.',
  ],
  'catalogo.fonte-dipolo.limite.trajetoria': [
    'Posições que saltam pela cabeça entre amostras vizinhas dizem que não há uma fonte única.',
    'Positions that jump across the head between neighbouring samples say that there is no single source.',
    'Posiciones que saltan por la cabeza entre muestras vecinas dicen que no hay una fuente única.',
  ],
  'catalogo.fonte-dipolo.limite.variancia': [
    'Variância explicada alta não prova que a fonte seja uma só.',
    'A high explained variance does not prove that there is a single source.',
    'Una varianza explicada alta no prueba que la fuente sea una sola.',
  ],
  'catalogo.fonte-inversa.limite.epilepsia': [
    'Não use este mapa para localizar foco epileptogênico com fim de decisão cirúrgica. A especificidade agrupada na literatura fica entre 45% e 54%.',
    'Do not use this map to locate an epileptogenic focus for a surgical decision. The pooled specificity in the literature lies between 45% and 54%.',
    'No use este mapa para localizar un foco epileptógeno con fines de decisión quirúrgica. La especificidad agrupada en la literatura está entre el 45% y el 54%.',
  ],
  'catalogo.fonte-inversa.limite.resolucao': [
    'Com os 19 eletrodos do sistema 10-20 clínico a razão de subdeterminação passa de 1000:1. O mapa sai bonito e é pouco confiável. A resolução espacial do EEG de fonte é da ordem de centímetros.',
    'With the 19 electrodes of the clinical 10-20 system the ratio of underdetermination exceeds 1000:1. The map looks beautiful and is hardly reliable. The spatial resolution of EEG sources is of the order of centimetres.',
    'Con los 19 electrodos del sistema 10-20 clínico la razón de subdeterminación supera 1000:1. El mapa sale bonito y es poco fiable. La resolución espacial del EEG de fuentes es del orden de centímetros.',
  ],
  'catalogo.fonte-inversa.limite.sloreta': [
    'A propriedade de erro zero de localização do sLORETA vale apenas sob ruído zero e fonte única pontual. Fora dessas condições, não vale.',
    'The zero localisation error of sLORETA holds only without any noise and for a single point source. Outside these conditions it does not hold.',
    'La propiedad de error cero de localización de sLORETA vale solo con ruido cero y una única fuente puntual. Fuera de esas condiciones, no vale.',
  ],
  'catalogo.fonte-inversa.limite.subdeterminado': [
    'O problema inverso é subdeterminado: há milhares de dipolos para dezenas de sensores e a solução não é única. A regularização escolhe uma entre infinitas soluções que explicam os dados igualmente bem. Isso não é um detalhe técnico, é a natureza do método.',
    'The inverse problem is underdetermined: there are thousands of dipoles for dozens of sensors, and the solution is not unique. Regularisation picks one of infinitely many solutions that explain the data equally well. That is no technical detail, it is the nature of the method.',
    'El problema inverso está subdeterminado: hay miles de dipolos para decenas de sensores y la solución no es única. La regularización elige una entre infinitas soluciones que explican los datos igual de bien. Eso no es un detalle técnico, es la naturaleza del método.',
  ],
})
