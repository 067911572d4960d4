import { textos } from '../../familia'

/** What is worth knowing about a recording that opens. */
export default textos({
  'aviso.sinal.marcadores_ate': [
    'Os marcadores foram lidos só até {segundos} s do registro: depois disso, nenhum aparece.',
    'Markers were read only up to {segundos} s into the recording: none are shown after that.',
    'Los marcadores se leyeron solo hasta los {segundos} s del registro: después no aparece ninguno.',
  ],
  'aviso.sinal.marcadores_nao_lidos': [
    'Os marcadores não aparecem: "{arquivo}" está faltando ou não pôde ser lido.',
    'Markers are not shown: "{arquivo}" is missing or could not be read.',
    'Los marcadores no aparecen: "{arquivo}" falta o no se pudo leer.',
  ],
  'aviso.sinal.pausa': ['Pausa de {segundos} s', 'Pause of {segundos} s', 'Pausa de {segundos} s'],
  'aviso.sinal.registro_curto': [
    'O arquivo anuncia {anunciado} s e contém {encontrado} s: a gravação foi interrompida ou a cópia está incompleta.',
    'The file announces {anunciado} s and holds {encontrado} s: the recording was interrupted or the copy is incomplete.',
    'El archivo anuncia {anunciado} s y contiene {encontrado} s: la grabación se interrumpió o la copia está incompleta.',
  ],
})
