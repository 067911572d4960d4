/*
 * Holds the messages for listing, installing and updating R and Python packages, for asking CRAN
 * and PyPI about versions, and for the check that runs the analyses. Each key gives Portuguese,
 * English and Spanish text in that order, and `textos` receives the whole table. The entries work
 * at two levels: full sentences, and short lower-case reasons that are meant to sit inside a
 * sentence through slots such as `{motivo}` or `{detalhes}`. Turning a reason into a full
 * sentence, or the reverse, breaks the wording of the messages that combine them.
 */
import { textos } from '../../familia'

/**
 * The `motivo_` and `rede_` entries carry no capital or full stop because the frame supplies them:
 * `motivo_pypi_http` with status 503 inside `pypi_falha_unica` with 4 packages gives "PyPI told
 * the version of none of the 4 packages: error 503." The leading space in `e_mais` joins it to a
 * preceding list, as in "a, b and 3 more"; trimming it would run the words together. Several
 * failures come in two forms, such as `consulta_falhou` and `consulta_falhou_detalhe`, so that a
 * missing detail leaves no dangling colon. In `r_indisponivel`, {detalhe} comes first and must be
 * a finished sentence, as `r_nao_encontrado` is.
 */
export default textos({
  'erro.pacotes.compatibilidade_em_andamento': [
    'Uma verificação de compatibilidade já está em andamento.',
    'A compatibility check is already running.',
    'Ya hay una comprobación de compatibilidad en curso.',
  ],
  'erro.pacotes.compatibilidade_sem_r': [
    'A verificação precisa do R. {detalhe}',
    'The check needs R. {detalhe}',
    'La comprobación necesita R. {detalhe}',
  ],
  'erro.pacotes.consulta_falhou': [
    'O R não informou quais pacotes estão instalados.',
    'R did not say which packages are installed.',
    'R no informó qué paquetes están instalados.',
  ],
  'erro.pacotes.consulta_falhou_detalhe': [
    'O R não informou quais pacotes estão instalados: {detalhe}',
    'R did not say which packages are installed: {detalhe}',
    'R no informó qué paquetes están instalados: {detalhe}',
  ],
  'erro.pacotes.consulta_python_falhou': [
    'O Python não informou quais pacotes estão instalados.',
    'Python did not say which packages are installed.',
    'Python no informó qué paquetes están instalados.',
  ],
  'erro.pacotes.consulta_python_falhou_detalhe': [
    'O Python não informou quais pacotes estão instalados: {detalhe}',
    'Python did not say which packages are installed: {detalhe}',
    'Python no informó qué paquetes están instalados: {detalhe}',
  ],
  'erro.pacotes.cran_consulta_falhou': [
    'Não foi possível consultar o CRAN: {motivo}.',
    'CRAN could not be asked: {motivo}.',
    'No se pudo consultar CRAN: {motivo}.',
  ],
  'erro.pacotes.cran_http': [
    'O CRAN respondeu com o erro {status}.',
    'CRAN answered with error {status}.',
    'CRAN respondió con el error {status}.',
  ],
  'erro.pacotes.cran_sem_pacotes': [
    'A lista do CRAN veio sem os pacotes procurados.',
    'The list of CRAN came without the packages asked for.',
    'La lista de CRAN llegó sin los paquetes buscados.',
  ],
  'erro.pacotes.cran_tempo_esgotado': [
    'O CRAN demorou demais para responder.',
    'CRAN took too long to answer.',
    'CRAN tardó demasiado en responder.',
  ],
  'erro.pacotes.e_mais': [' e mais {n}', ' and {n} more', ' y {n} más'],
  'erro.pacotes.entrada_nao_coberta': [
    'Não há dados de exemplo para esta análise.',
    'There are no example data for this analysis.',
    'No hay datos de ejemplo para este análisis.',
  ],
  'erro.pacotes.falha_sem_mensagem': [
    'A análise falhou sem dizer por quê.',
    'The analysis failed without saying why.',
    'El análisis falló sin decir por qué.',
  ],
  'erro.pacotes.harness_incompleto': [
    'A verificação parou antes do fim: {n} de {total} análises foram verificadas.',
    'The check stopped before its end: {n} of {total} analyses were checked.',
    'La comprobación se detuvo antes del final: se comprobaron {n} de {total} análisis.',
  ],
  'erro.pacotes.harness_indisponivel': [
    'Esta instalação veio sem o programa que verifica as análises.',
    'This installation came without the program that checks the analyses.',
    'Esta instalación vino sin el programa que comprueba los análisis.',
  ],
  'erro.pacotes.harness_inicio_falhou': [
    'Não foi possível iniciar a verificação: {detalhe}',
    'The check could not be started: {detalhe}',
    'No se pudo iniciar la comprobación: {detalhe}',
  ],
  'erro.pacotes.harness_nao_executado': [
    'A verificação não pôde ser executada: {detalhe}',
    'The check could not be run: {detalhe}',
    'No se pudo ejecutar la comprobación: {detalhe}',
  ],
  'erro.pacotes.harness_sem_resultados': [
    'A verificação terminou sem resultados (código {codigo}). O motivo está no console.',
    'The check ended without results (code {codigo}). The console says why.',
    'La comprobación terminó sin resultados (código {codigo}). El motivo está en la consola.',
  ],
  'erro.pacotes.harness_sem_resultados_sem_codigo': [
    'A verificação foi encerrada antes do primeiro resultado.',
    'The check was ended before its first result.',
    'La comprobación se cerró antes del primer resultado.',
  ],
  'erro.pacotes.inicio_atualizacao_falhou': [
    'A atualização não começou: {detalhe}',
    'The update did not start: {detalhe}',
    'La actualización no comenzó: {detalhe}',
  ],
  'erro.pacotes.instalacao_em_andamento': [
    'Uma instalação de pacotes R já está em andamento. Espere que ela termine e tente de novo.',
    'R packages are already being installed. Wait for that to end and try again.',
    'Ya se están instalando paquetes de R. Espere a que termine e inténtelo de nuevo.',
  ],
  'erro.pacotes.listagem_falhou': [
    'Não foi possível listar os pacotes: {detalhe}',
    'The packages could not be listed: {detalhe}',
    'No se pudieron enumerar los paquetes: {detalhe}',
  ],
  'erro.pacotes.motivo_pypi_formato': [
    'resposta que não se entende',
    'an answer that makes no sense',
    'respuesta que no se entiende',
  ],
  'erro.pacotes.motivo_pypi_http': ['erro {status}', 'error {status}', 'error {status}'],
  'erro.pacotes.motivo_pypi_inexistente': ['pacote desconhecido', 'unknown package', 'paquete desconocido'],
  'erro.pacotes.motivo_pypi_sem_versao': [
    'resposta sem a versão',
    'an answer without the version',
    'respuesta sin la versión',
  ],
  'erro.pacotes.motivo_tempo_esgotado': [
    'demorou demais para responder',
    'took too long to answer',
    'tardó demasiado en responder',
  ],
  'erro.pacotes.nenhum_informado': [
    'Escolha ao menos um pacote.',
    'Choose at least one package.',
    'Elija al menos un paquete.',
  ],
  'erro.pacotes.nome_invalido': [
    'Nenhum pacote do R pode ter este nome: {amostra}. Nada foi instalado.',
    'No R package can have this name: {amostra}. Nothing was installed.',
    'Ningún paquete de R puede tener este nombre: {amostra}. No se instaló nada.',
  ],
  'erro.pacotes.pacote_python_ausente': [
    'Falta no Python: {detalhe}',
    'Missing in Python: {detalhe}',
    'Falta en Python: {detalhe}',
  ],
  'erro.pacotes.pacote_r_ausente': [
    'Falta um pacote do R.',
    'An R package is missing.',
    'Falta un paquete de R.',
  ],
  'erro.pacotes.pacote_r_ausente_detalhe': [
    'Falta no R: {detalhe}',
    'Missing in R: {detalhe}',
    'Falta en R: {detalhe}',
  ],
  'erro.pacotes.pasta_execucao_falhou': [
    'Não foi possível criar a pasta da verificação: {detalhe}',
    'The folder of the check could not be created: {detalhe}',
    'No se pudo crear la carpeta de la comprobación: {detalhe}',
  ],
  'erro.pacotes.pasta_falhou': [
    'Não foi possível criar a pasta dos pacotes: {detalhe}',
    'The folder of the packages could not be created: {detalhe}',
    'No se pudo crear la carpeta de los paquetes: {detalhe}',
  ],
  'erro.pacotes.pypi_falha_parcial': [
    'O PyPI não informou a versão de: {detalhes}.',
    'PyPI did not tell the version of: {detalhes}.',
    'PyPI no informó la versión de: {detalhes}.',
  ],
  'erro.pacotes.pypi_falha_total': [
    'O PyPI não informou nenhuma versão: {detalhes}.',
    'PyPI told no version at all: {detalhes}.',
    'PyPI no informó ninguna versión: {detalhes}.',
  ],
  'erro.pacotes.pypi_falha_unica': [
    'O PyPI não informou a versão de nenhum dos {pacotes} pacotes: {motivo}.',
    'PyPI told the version of none of the {pacotes} packages: {motivo}.',
    'PyPI no informó la versión de ninguno de los {pacotes} paquetes: {motivo}.',
  ],
  'erro.pacotes.python_nao_encontrado': [
    'O Python não foi encontrado neste computador.',
    'Python was not found on this computer.',
    'No se encontró Python en este equipo.',
  ],
  'erro.pacotes.r_indisponivel': [
    '{detalhe} O R pode ser baixado em {url}',
    '{detalhe} R can be downloaded from {url}',
    '{detalhe} R se puede descargar en {url}',
  ],
  'erro.pacotes.r_nao_encontrado': [
    'O R não foi encontrado neste computador.',
    'R was not found on this computer.',
    'No se encontró R en este equipo.',
  ],
  'erro.pacotes.rede_certificado': [
    'o certificado do site não é de confiança',
    'the certificate of the site is not trusted',
    'el certificado del sitio no es de confianza',
  ],
  'erro.pacotes.rede_dns': [
    'o endereço não foi encontrado; verifique a conexão com a internet',
    'the address was not found; check the internet connection',
    'no se encontró la dirección; compruebe la conexión a internet',
  ],
  'erro.pacotes.rede_inacessivel': [
    'a rede não leva até o site',
    'the network does not reach the site',
    'la red no llega hasta el sitio',
  ],
  'erro.pacotes.rede_interrompida': [
    'a conexão foi interrompida',
    'the connection was cut off',
    'se interrumpió la conexión',
  ],
  'erro.pacotes.rede_recusada': [
    'a conexão foi recusada',
    'the connection was refused',
    'se rechazó la conexión',
  ],
  'erro.pacotes.rede_sem_conexao': [
    'não há conexão com a internet',
    'there is no internet connection',
    'no hay conexión a internet',
  ],
  'erro.pacotes.rede_sem_resposta': [
    'o site não respondeu a tempo',
    'the site did not answer in time',
    'el sitio no respondió a tiempo',
  ],
  'erro.pacotes.resumo_compatibilidade': [
    'Funcionam {aprovados} de {total} análises; falharam: {falhas}; não avaliadas: {pulados}.',
    '{aprovados} of {total} analyses work; failed: {falhas}; not tried: {pulados}.',
    'Funcionan {aprovados} de {total} análisis; fallaron: {falhas}; no evaluados: {pulados}.',
  ],
  'erro.pacotes.sem_python': [
    'Precisa do Python, que ainda não está pronto neste computador.',
    'It needs Python, which is not ready on this computer yet.',
    'Necesita Python, que aún no está listo en este equipo.',
  ],
  'erro.pacotes.verificacao_falhou': [
    'Não foi possível procurar atualizações: {detalhe}',
    'Updates could not be looked for: {detalhe}',
    'No se pudieron buscar actualizaciones: {detalhe}',
  ],
})
