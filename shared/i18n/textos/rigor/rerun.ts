import { textos } from '../../familia'

/** What came out differently when an analysis ran again. */
export default textos({
  'rigor.rerun.arquivo': [
    'O arquivo {nome} saiu com outro conteúdo (SHA-256 {antes}… → {depois}…).',
    'The file {nome} came out with other content (SHA-256 {antes}… → {depois}…).',
    'El archivo {nome} salió con otro contenido (SHA-256 {antes}… → {depois}…).',
  ],
  'rigor.rerun.arquivo_novo': [
    'O arquivo {nome} só saiu na segunda vez.',
    'The file {nome} came out only the second time.',
    'El archivo {nome} solo salió la segunda vez.',
  ],
  'rigor.rerun.arquivo_sumiu': [
    'O arquivo {nome} não saiu na segunda vez.',
    'The file {nome} did not come out the second time.',
    'El archivo {nome} no salió la segunda vez.',
  ],
  'rigor.rerun.codigo': [
    'O código do cartão mudou desde a primeira vez (SHA-256 {antes}… → {depois}…).',
    'The code of the card has changed since the first time (SHA-256 {antes}… → {depois}…).',
    'El código de la tarjeta cambió desde la primera vez (SHA-256 {antes}… → {depois}…).',
  ],
  'rigor.rerun.edited_code': [
    'A primeira vez rodou um código editado; a segunda, o do cartão (SHA-256 {antes}… → {depois}…).',
    'The first time, edited code ran; the second time, that of the card (SHA-256 {antes}… → {depois}…).',
    'La primera vez se ejecutó un código editado; la segunda, el de la tarjeta (SHA-256 {antes}… → {depois}…).',
  ],
  'rigor.rerun.estado': [
    'A análise terminou de outro modo: antes “{antes}”, agora “{depois}”.',
    'The analysis ended differently: “{antes}” before, “{depois}” now.',
    'El análisis terminó de otro modo: antes “{antes}”, ahora “{depois}”.',
  ],
  'rigor.rerun.metrica': [
    'A medida “{nome}” era {antes} e agora é {depois}.',
    'The measure “{nome}” was {antes} and is now {depois}.',
    'La medida “{nome}” era {antes} y ahora es {depois}.',
  ],
  'rigor.rerun.metrica_nova': [
    'A medida “{nome}” ({valor}) só saiu na segunda vez.',
    'The measure “{nome}” ({valor}) came out only the second time.',
    'La medida “{nome}” ({valor}) solo salió la segunda vez.',
  ],
  'rigor.rerun.metrica_sumiu': [
    'A medida “{nome}” ({valor}) não saiu na segunda vez.',
    'The measure “{nome}” ({valor}) did not come out the second time.',
    'La medida “{nome}” ({valor}) no salió la segunda vez.',
  ],
  'rigor.rerun.rotulo': ['{rotulo} (de novo)', '{rotulo} (again)', '{rotulo} (de nuevo)'],
  'rigor.rerun.texto': [
    '“{nome}” saiu com outro conteúdo.',
    '“{nome}” came out with other content.',
    '“{nome}” salió con otro contenido.',
  ],
  'rigor.rerun.texto_novo': [
    '“{nome}” só saiu na segunda vez.',
    '“{nome}” came out only the second time.',
    '“{nome}” solo salió la segunda vez.',
  ],
  'rigor.rerun.texto_sumiu': [
    '“{nome}” não saiu na segunda vez.',
    '“{nome}” did not come out the second time.',
    '“{nome}” no salió la segunda vez.',
  ],
  'rigor.rerun.tolerancia': [
    'Medidas cuja diferença relativa é de até {tolerancia} contam como iguais para a conclusão.',
    'Measures whose relative difference is at most {tolerancia} count as equal for the conclusion.',
    'Las medidas cuya diferencia relativa es de hasta {tolerancia} cuentan como iguales para la conclusión.',
  ],
})
