import { textos } from '../../familia'

/** What is saved as a picture. */
export default textos({
  'tratos.captura.ampliacao': ['Ampliação', 'Magnification', 'Ampliación'],
  'tratos.captura.ampliacao_ajuda': [
    'A vista é desenhada de novo nesse tamanho, com mais detalhe',
    'The view is drawn anew at that size, with more detail',
    'La vista se dibuja de nuevo a ese tamaño, con más detalle',
  ],
  'tratos.captura.ampliacao_reduzida': [
    'Ampliação de {pedida}× pedida, {usada}× usada: mais não cabe neste computador',
    'Magnification {pedida}× asked for, {usada}× used: more does not fit on this computer',
    'Ampliación de {pedida}× pedida, {usada}× usada: más no cabe en este equipo',
  ],
  'tratos.captura.botao': ['Figura', 'Figure', 'Figura'],
  'tratos.captura.contagem': ['Contagem de feixes', 'Streamline count', 'Recuento de trayectos'],
  'tratos.captura.dica': [
    'Desenha a vista de novo, maior, com a legenda do que ela mostra.',
    'Draws the view anew, larger, with a caption of what it shows.',
    'Dibuja la vista de nuevo, más grande, con la leyenda de lo que muestra.',
  ],
  'tratos.captura.erro': ['A figura não foi gravada', 'The figure was not saved', 'La figura no se guardó'],
  'tratos.captura.escala': ['Barra de escala', 'Scale bar', 'Barra de escala'],
  'tratos.captura.fundo': ['Fundo', 'Background', 'Fondo'],
  'tratos.captura.fundo_branco': ['Branco', 'White', 'Blanco'],
  'tratos.captura.fundo_dica': [
    'Transparente serve para pôr a figura sobre outro fundo',
    'Transparent is for placing the figure on another ground',
    'Transparente sirve para poner la figura sobre otro fondo',
  ],
  'tratos.captura.fundo_tela': ['O da tela', 'As on screen', 'El de la pantalla'],
  'tratos.captura.fundo_transparente': ['Transparente', 'Transparent', 'Transparente'],
  'tratos.captura.interrompida': [
    'O desenho dos feixes foi interrompido antes de ficar completo, e nada foi gravado. Tente de novo ou escolha uma ampliação menor.',
    'Drawing the streamlines was interrupted before they were complete, and nothing was saved. Try again, or choose a smaller magnification.',
    'El dibujo de los trayectos se interrumpió antes de completarse y no se guardó nada. Inténtelo de nuevo o elija una ampliación menor.',
  ],
  'tratos.captura.legenda': [
    'Texto seu, no fim da legenda',
    'Your own text, at the end of the caption',
    'Texto suyo, al final de la leyenda',
  ],
  'tratos.captura.legenda_espaco': [
    'Figura 2, participante 07',
    'Figure 2, participant 07',
    'Figura 2, participante 07',
  ],
  'tratos.captura.orientacao': ['Letras dos lados', 'Letters of the sides', 'Letras de los lados'],
  'tratos.captura.orientacao_dica': [
    'Só quando a vista está quase reta: de outro modo nenhuma letra seria certa',
    'Only while the view is nearly straight: otherwise no letter would be right',
    'Solo cuando la vista está casi recta: de otro modo ninguna letra sería correcta',
  ],
  'tratos.captura.procedencia': [
    'Arquivo, amostragem, escolha, vista e cor entram sempre na legenda.',
    'File, sampling, choice, view and colour always stand in the caption.',
    'El archivo, el muestreo, la selección, la vista y el color entran siempre en la leyenda.',
  ],
  'tratos.captura.salvar': ['Gravar PNG', 'Save PNG', 'Guardar PNG'],
  'tratos.captura.salvo': [
    'Figura gravada em {arquivo}',
    'Figure saved in {arquivo}',
    'Figura guardada en {arquivo}',
  ],
  'tratos.captura.sem_contexto': [
    'O navegador não conseguiu montar a figura: falta memória.',
    'The browser could not put the figure together: memory is short.',
    'El navegador no pudo componer la figura: falta memoria.',
  ],
  'tratos.captura.sem_memoria': [
    'A placa gráfica não tem memória livre para a figura. Feche outras vistas em 3D e tente de novo.',
    'The graphics card has no memory left for the figure. Close other 3D views and try again.',
    'La tarjeta gráfica no tiene memoria libre para la figura. Cierre otras vistas en 3D e inténtelo de nuevo.',
  ],
  'tratos.captura.sem_vista': [
    'Não há vista para gravar',
    'There is no view to save',
    'No hay vista que guardar',
  ],
  'tratos.captura.titulo': ['Figura', 'Figure', 'Figura'],
  'tratos.figura.amostra': [
    'Amostra: {mostrados} de {total} feixes, 1 em cada {passo}',
    'Sample: {mostrados} of {total} streamlines, 1 in {passo}',
    'Muestra: {mostrados} de {total} trayectos, 1 de cada {passo}',
  ],
  'tratos.figura.completo': [
    'Arquivo inteiro: {total} feixes',
    'Whole file: {total} streamlines',
    'Archivo entero: {total} trayectos',
  ],
  'tratos.figura.contagem': [
    'Desenhados: {feixes} feixes',
    'Drawn: {feixes} streamlines',
    'Dibujados: {feixes} trayectos',
  ],
  'tratos.figura.cor_direcao': [
    'Cor: direção (vermelho esquerda–direita, verde frente–trás, azul cima–baixo)',
    'Colour: direction (red left–right, green front–back, blue up–down)',
    'Color: dirección (rojo izquierda–derecha, verde delante–detrás, azul arriba–abajo)',
  ],
  'tratos.figura.cor_escalar': ['Cor: {escalar}', 'Colour: {escalar}', 'Color: {escalar}'],
  'tratos.figura.cor_uniforme': ['Cor: uniforme', 'Colour: uniform', 'Color: uniforme'],
  'tratos.figura.selecao': [
    'Regiões: {selecionados} de {desenhados} feixes escolhidos',
    'Regions: {selecionados} of {desenhados} streamlines chosen',
    'Regiones: {selecionados} de {desenhados} trayectos elegidos',
  ],
})
