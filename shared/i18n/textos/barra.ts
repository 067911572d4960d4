/*
 * Holds short status texts about open files, downloads, script runs, the R installation and the
 * session, plus a credit line. Each key maps to three strings in the order Portuguese, English,
 * Spanish, and the whole table goes through textos before it is exported.
 */
import { textos } from '../familia'

/**
 * Position alone tells the languages apart, so a swapped pair still type-checks as strings.
 * Placeholder names stay the same in all three, as {versao} does in the English text. Singular
 * entries have the 1 written in, while plural ones carry {n}: three open files read “3 open
 * files”.
 */
export default textos({
  'barra.abertos.um': ['1 arquivo aberto', '1 open file', '1 archivo abierto'],
  'barra.abertos.outros': ['{n} arquivos abertos', '{n} open files', '{n} archivos abiertos'],
  'barra.baixando.um': ['Baixando 1 arquivo', 'Downloading 1 file', 'Descargando 1 archivo'],
  'barra.baixando.outros': ['Baixando {n} arquivos', 'Downloading {n} files', 'Descargando {n} archivos'],
  'barra.credito.dica': [
    'Desenvolvido pelo Grupo de Pesquisas Solvane — Mivo/Vostra',
    'Developed by the Solvane Research Group — Mivo/Vostra',
    'Desarrollado por el Grupo de Investigación Solvane — Mivo/Vostra',
  ],
  'barra.execucao.fila': ['{n} na fila', '{n} queued', '{n} en cola'],
  'barra.execucao.uma': [
    'Executando: {script} ({pct}%)',
    'Running: {script} ({pct}%)',
    'Ejecutando: {script} ({pct}%)',
  ],
  'barra.execucao.varias': ['{n} execuções em andamento', '{n} runs in progress', '{n} ejecuciones en curso'],
  'barra.portal.dica': ['Portal: {portal}', 'Portal: {portal}', 'Portal: {portal}'],
  'barra.r.ausente': ['R não encontrado', 'R not found', 'R no encontrado'],
  'barra.r.configurar': ['Configure o caminho do R', 'Set the path to R', 'Configure la ruta de R'],
  'barra.r.detectado': ['R {versao} detectado', 'R {versao} detected', 'R {versao} detectado'],
  'barra.r.procurando': ['Procurando o R…', 'Looking for R…', 'Buscando R…'],
  'barra.sessao.conectado': ['Conectado ao portal', 'Connected to the portal', 'Conectado al portal'],
  'barra.sessao.offline': ['Sessão offline', 'Offline session', 'Sesión sin conexión'],
})
