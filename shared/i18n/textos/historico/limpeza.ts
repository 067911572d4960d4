import { textos } from '../../familia'

export default textos({
  'historico.limpeza.acima_do_teto': [
    'A execução mais recente ocupa {tamanho}, mais do que o teto de {teto} do histórico. Ela foi mantida.',
    'The latest run takes {tamanho}, more than the {teto} ceiling of the history. It was kept.',
    'La ejecución más reciente ocupa {tamanho}, más que el tope de {teto} del historial. Se conservó.',
  ],
  'historico.limpeza.resumo.outros': [
    '{n} execuções antigas removidas: {liberado} liberados, {ocupado} ocupados, teto de {teto}.',
    '{n} old runs removed: {liberado} freed, {ocupado} in use, ceiling of {teto}.',
    '{n} ejecuciones antiguas eliminadas: {liberado} liberados, {ocupado} ocupados, tope de {teto}.',
  ],
  'historico.limpeza.resumo.um': [
    '{n} execução antiga removida: {liberado} liberados, {ocupado} ocupados, teto de {teto}.',
    '{n} old run removed: {liberado} freed, {ocupado} in use, ceiling of {teto}.',
    '{n} ejecución antigua eliminada: {liberado} liberados, {ocupado} ocupados, tope de {teto}.',
  ],
})
