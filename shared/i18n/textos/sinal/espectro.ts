/*
 * Words the spectrum panel of one trace: its controls, the peak and band readings, the note on the
 * Welch estimate, and the messages shown in place of a result. Those messages separate waiting
 * (reading samples, then calculating) from having nothing to show: no trace chosen, a channel that
 * carries codes, or a window that is too short. Montage and filter hints say that the spectrum
 * belongs to the trace as displayed, not to the raw channel. The label of the spectrogram's canvas
 * lives here too, under its own key prefix, so a search for “sinal.espectro.” alone misses it.
 */
import { textos } from '../../familia'

/**
 * The limits 0.5 Hz and 128 samples are written into the sentences, not passed as values, so a
 * change to either in the calculation has to be repeated here in three languages; 0.5 Hz stands in
 * both the peak and the band hint. At 256 Hz, 128 samples last half a second. In “welch”,
 * {segmentos} counts segments that overlap by half: 1024 samples cut into segments of 256 advance
 * by 128 and give 7, shown as “7 × 256 samples at 256 Hz”. {tipo} in “sem_conteudo_mensagem” needs
 * a plural noun, because the sentence says “one of the {tipo}”.
 */
export default textos({
  'sinal.espectro.alternar': ['Espectro', 'Spectrum', 'Espectro'],
  'sinal.espectro.fechar': ['Fechar o espectro', 'Close the spectrum', 'Cerrar el espectro'],
  'sinal.espectro.foco_rotulo': ['Traço', 'Trace', 'Trazo'],
  'sinal.espectro.foco_aria': ['Traço analisado', 'Analysed trace', 'Trazo analizado'],
  'sinal.espectro.ate': ['até', 'up to', 'hasta'],
  'sinal.espectro.fmax_aria': [
    'Maior frequência mostrada',
    'Highest frequency shown',
    'Mayor frecuencia mostrada',
  ],
  'sinal.espectro.pico': ['Pico: {valor} Hz', 'Peak: {valor} Hz', 'Pico: {valor} Hz'],
  'sinal.espectro.pico_titulo': [
    'A frequência com mais potência, a partir de 0,5 Hz',
    'The frequency with most power, from 0.5 Hz on',
    'La frecuencia con más potencia, a partir de 0,5 Hz',
  ],
  'sinal.espectro.banda_titulo': [
    'Parte da potência que está na banda {banda}, de 0,5 Hz até o limite mostrado',
    'Share of the power that lies in the {banda} band, from 0.5 Hz to the limit shown',
    'Parte de la potencia que está en la banda {banda}, de 0,5 Hz hasta el límite mostrado',
  ],
  'sinal.espectro.welch': [
    'Welch: {segmentos} × {amostras} amostras a {taxa} Hz',
    'Welch: {segmentos} × {amostras} samples at {taxa} Hz',
    'Welch: {segmentos} × {amostras} muestras a {taxa} Hz',
  ],
  'sinal.espectro.welch_titulo': [
    'Média dos espectros de segmentos que se sobrepõem pela metade, com janela de Hann',
    'Mean of the spectra of half-overlapping segments, with a Hann window',
    'Promedio de los espectros de segmentos superpuestos a la mitad, con ventana de Hann',
  ],
  'sinal.espectro.calculando': ['Calculando…', 'Calculating…', 'Calculando…'],
  'sinal.espectro.carregando': [
    'Lendo as amostras do traço…',
    'Reading the trace’s samples…',
    'Leyendo las muestras del trazo…',
  ],
  'sinal.espectro.montagem_titulo': [
    'O espectro é do traço nesta montagem',
    'The spectrum is that of the trace in this montage',
    'El espectro es el del trazo en este montaje',
  ],
  'sinal.espectro.filtros_titulo': [
    'O espectro é do traço com estes filtros',
    'The spectrum is that of the trace with these filters',
    'El espectro es el del trazo con estos filtros',
  ],
  'sinal.espectro.canvas_aria': [
    'Densidade de potência por frequência',
    'Power density over frequency',
    'Densidad de potencia por frecuencia',
  ],
  'sinal.espectrograma.canvas_aria': [
    'Densidade de potência ao longo do tempo',
    'Power density over time',
    'Densidad de potencia a lo largo del tiempo',
  ],
  'sinal.espectro.erro_titulo': [
    'O espectro não foi calculado',
    'The spectrum was not calculated',
    'El espectro no se calculó',
  ],
  'sinal.espectro.sem_foco_titulo': ['Nenhum traço escolhido', 'No trace chosen', 'Ningún trazo elegido'],
  'sinal.espectro.sem_foco_mensagem': [
    'Clique num traço para ver seu espectro.',
    'Click on a trace to see its spectrum.',
    'Haga clic en un trazo para ver su espectro.',
  ],
  'sinal.espectro.sem_conteudo_titulo': [
    'Este canal não tem espectro',
    'This channel has no spectrum',
    'Este canal no tiene espectro',
  ],
  'sinal.espectro.sem_conteudo_mensagem': [
    '{canal} está entre os {tipo}: traz códigos, não um sinal.',
    '{canal} is one of the {tipo}: it carries codes, not a signal.',
    '{canal} está entre los {tipo}: trae códigos, no una señal.',
  ],
  'sinal.espectro.curto_titulo': ['Trecho curto demais', 'Window too short', 'Tramo demasiado corto'],
  'sinal.espectro.curto_mensagem': [
    'O espectro precisa de 128 amostras. Escolha uma janela mais longa.',
    'The spectrum needs 128 samples. Choose a longer window.',
    'El espectro necesita 128 muestras. Elija una ventana más larga.',
  ],
})
