import { textos } from '../../familia'

/** How a model's weights stand on this machine, in a tag and its tooltip. */
export default textos({
  'modelos.estado.ausente': ['{tamanho}', '{tamanho}', '{tamanho}'],
  'modelos.estado.ausente_dica': [
    'Ainda não está neste computador. Tamanho do download: {tamanho}',
    'Not on this computer yet. Size of the download: {tamanho}',
    'Aún no está en este equipo. Tamaño de la descarga: {tamanho}',
  ],
  'modelos.estado.baixando': ['baixando {pct}%', 'downloading {pct}%', 'descargando {pct}%'],
  'modelos.estado.baixando_dica': ['{feito} de {total}', '{feito} of {total}', '{feito} de {total}'],
  'modelos.estado.peca': [
    '{nome} (parte {indice} de {total})',
    '{nome} (part {indice} of {total})',
    '{nome} (parte {indice} de {total})',
  ],
  'modelos.estado.pronto': ['pronto, {tamanho}', 'ready, {tamanho}', 'listo, {tamanho}'],
  'modelos.estado.pronto_dica': ['Em {caminho}', 'In {caminho}', 'En {caminho}'],
  'modelos.estado.erro': ['o download falhou', 'the download failed', 'la descarga falló'],
  'modelos.estado.erro_dica': [
    'O último download não terminou. Ele continua de onde parou quando você o pedir de novo.',
    'The last download did not finish. It goes on from where it stopped when you ask for it again.',
    'La última descarga no terminó. Sigue desde donde se detuvo cuando usted la pida de nuevo.',
  ],
  'modelos.estado.local': ['de uma pasta', 'from a folder', 'desde una carpeta'],
  'modelos.estado.local_dica': [
    'Ainda não está neste computador. Instala-se de uma pasta. Origem: {fonte}. Como é feito: {receita}.',
    'Not on this computer yet. It is installed from a folder. Source: {fonte}. How it is made: {receita}.',
    'Aún no está en este equipo. Se instala desde una carpeta. Origen: {fonte}. Cómo se hace: {receita}.',
  ],
})
