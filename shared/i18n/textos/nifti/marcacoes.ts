import { textos } from '../../familia'

/** Points, lines, angles and areas marked on a volume. */
export default textos({
  'nifti.marcacoes.carregadas': [
    'Marcações abertas: {n}',
    'Annotations opened: {n}',
    'Marcaciones abiertas: {n}',
  ],
  'nifti.marcacoes.carregar': ['Abrir…', 'Open…', 'Abrir…'],
  'nifti.marcacoes.dica': [
    'Escolha o tipo, comece uma nova marcação e clique os seus pontos em qualquer plano. No teclado, Enter em um plano marca onde está a cruz.',
    'Choose the kind, start a new annotation and click its points on any plane. On the keyboard, Enter in a plane marks where the cross-hair is.',
    'Elija el tipo, empiece una nueva marcación y haga clic en sus puntos en cualquier plano. Con el teclado, Intro en un plano marca donde está la cruz.',
  ],
  'nifti.marcacoes.erro_carregar': [
    'As marcações não foram abertas',
    'The annotations were not opened',
    'No se abrieron las marcaciones',
  ],
  'nifti.marcacoes.exportadas': [
    'Tabela salva em {arquivo}',
    'Table saved in {arquivo}',
    'Tabla guardada en {arquivo}',
  ],
  'nifti.marcacoes.exportar': ['Exportar tabela', 'Export table', 'Exportar tabla'],
  'nifti.marcacoes.ir': [
    'Ir ao corte desta marcação',
    'Go to the slice of this annotation',
    'Ir al corte de esta marcación',
  ],
  'nifti.marcacoes.nao_salvas': [
    'As marcações de {arquivo} não foram salvas.',
    'The annotations of {arquivo} have not been saved.',
    'Las marcaciones de {arquivo} no se han guardado.',
  ],
  'nifti.marcacoes.nova': ['Nova marcação', 'New annotation', 'Nueva marcación'],
  'nifti.marcacoes.pontos_marcados.outros': [
    '{n} pontos marcados. Clique em um plano.',
    '{n} points marked. Click on a plane.',
    '{n} puntos marcados. Haga clic en un plano.',
  ],
  'nifti.marcacoes.pontos_marcados.um': [
    '{n} ponto marcado. Clique em um plano.',
    '{n} point marked. Click on a plane.',
    '{n} punto marcado. Haga clic en un plano.',
  ],
  'nifti.marcacoes.remover': ['Remover', 'Remove', 'Quitar'],
  'nifti.marcacoes.salvar': ['Salvar', 'Save', 'Guardar'],
  'nifti.marcacoes.salvas': [
    'Marcações salvas em {arquivo}',
    'Annotations saved in {arquivo}',
    'Marcaciones guardadas en {arquivo}',
  ],
  'nifti.marcacoes.substituir_texto': [
    'As marcações feitas até agora não foram salvas e dariam lugar às do arquivo.',
    'The annotations made so far have not been saved and would give way to those of the file.',
    'Las marcaciones hechas hasta ahora no se han guardado y darían lugar a las del archivo.',
  ],
  'nifti.marcacoes.substituir_titulo': [
    'Abrir outras marcações?',
    'Open other annotations?',
    '¿Abrir otras marcaciones?',
  ],
  'nifti.marcacoes.tipo': ['Tipo', 'Kind', 'Tipo'],
  'nifti.marcacoes.tipo.angulo': ['Ângulo', 'Angle', 'Ángulo'],
  'nifti.marcacoes.tipo.linha': ['Linha', 'Line', 'Línea'],
  'nifti.marcacoes.tipo.poligono': ['Polígono', 'Polygon', 'Polígono'],
  'nifti.marcacoes.tipo.ponto': ['Ponto', 'Point', 'Punto'],
  'nifti.marcacoes.tipo.regiao': ['Região', 'Region', 'Región'],
  'nifti.marcacoes.titulo': ['Marcações', 'Annotations', 'Marcaciones'],
  'nifti.marcacoes.vazio': [
    'Ainda não há marcações neste volume.',
    'This volume has no annotations yet.',
    'Este volumen todavía no tiene marcaciones.',
  ],
})
