import { textos } from '../familia'

/** What installing, updating and trying packages tells in its console, its jobs and its results. */
export default textos({
  'pacotes.compatibilidade.iniciando': [
    'Verificando todas as análises da biblioteca…',
    'Checking every analysis of the library…',
    'Comprobando todos los análisis de la biblioteca…',
  ],
  'pacotes.compatibilidade.preparando': ['Preparando…', 'Getting ready…', 'Preparando…'],
  'pacotes.compatibilidade.titulo': [
    'Verificação de compatibilidade',
    'Compatibility check',
    'Comprobación de compatibilidad',
  ],
  'pacotes.compatibilidade.verificados': [
    'Análises verificadas: {n}',
    'Analyses checked: {n}',
    'Análisis comprobados: {n}',
  ],
  'pacotes.compatibilidade.verificados_de': [
    '{n} de {m} análises verificadas',
    '{n} of {m} analyses checked',
    '{n} de {m} análisis comprobados',
  ],
  'pacotes.instalacao.concluida': [
    'Todos os pacotes foram instalados com sucesso.',
    'All packages were installed.',
    'Todos los paquetes se instalaron correctamente.',
  ],
  'pacotes.instalacao.faltaram': [
    'Não foi possível instalar: {pacotes}.',
    'Could not install: {pacotes}.',
    'No se pudo instalar: {pacotes}.',
  ],
  'pacotes.instalacao.motivo_no_console': [
    'O motivo está no console.',
    'The console says why.',
    'El motivo está en la consola.',
  ],
  'pacotes.instalacao.inicio': [
    'Instalando {n} pacote(s) em: {pasta}',
    'Installing {n} package(s) into: {pasta}',
    'Instalando {n} paquete(s) en: {pasta}',
  ],
  'pacotes.instalacao.rotulo.outros': [
    'Instalação de {n} pacotes R',
    'Installation of {n} R packages',
    'Instalación de {n} paquetes de R',
  ],
  'pacotes.instalacao.rotulo.um': [
    'Instalação do pacote R "{pacote}"',
    'Installation of the R package "{pacote}"',
    'Instalación del paquete de R "{pacote}"',
  ],
  'pacotes.instalacao.sem_indice': [
    'Não foi possível instalar: {pacotes}. O CRAN, de onde vêm os pacotes, não respondeu. Verifique a conexão com a internet e tente de novo.',
    'Could not install: {pacotes}. CRAN, where the packages come from, did not answer. Check the internet connection and try again.',
    'No se pudo instalar: {pacotes}. CRAN, de donde vienen los paquetes, no respondió. Compruebe la conexión a internet e inténtelo de nuevo.',
  ],
  'pacotes.instalacao.sem_make': [
    'Não foi possível instalar: {pacotes}. Falta o compilador do sistema. No Debian e no Ubuntu, instale-o com "sudo apt install r-base-dev" e tente de novo.',
    'Could not install: {pacotes}. The system has no compiler. On Debian and Ubuntu, install it with "sudo apt install r-base-dev" and try again.',
    'No se pudo instalar: {pacotes}. Falta el compilador del sistema. En Debian y Ubuntu, instálelo con "sudo apt install r-base-dev" e inténtelo de nuevo.',
  ],
  'pacotes.instalacao.sem_versao': [
    'Não foi possível instalar: {pacotes}. O CRAN não oferece uma versão para o R deste computador. Um R mais novo pode resolver.',
    'Could not install: {pacotes}. CRAN offers no version for the R on this computer. A newer R may help.',
    'No se pudo instalar: {pacotes}. CRAN no ofrece una versión para el R de este equipo. Un R más reciente puede resolverlo.',
  ],
  'pacotes.metrica.aprovados': ['Funcionam', 'Work', 'Funcionan'],
  'pacotes.metrica.com_falha': ['Falharam', 'Failed', 'Fallaron'],
  'pacotes.metrica.pulados': ['Não avaliadas', 'Not tried', 'No evaluados'],
  'pacotes.metrica.verificados': [
    'Análises da biblioteca',
    'Analyses of the library',
    'Análisis de la biblioteca',
  ],
  'pacotes.progresso.atualizando': [
    'Atualizando {n} pacote(s): {pacotes}',
    'Updating {n} package(s): {pacotes}',
    'Actualizando {n} paquete(s): {pacotes}',
  ],
  'pacotes.progresso.com_atualizacao.outros': [
    '{n} pacotes têm atualização',
    '{n} packages have an update',
    '{n} paquetes tienen actualización',
  ],
  'pacotes.progresso.com_atualizacao.um': [
    '{n} pacote tem atualização',
    '{n} package has an update',
    '{n} paquete tiene actualización',
  ],
  'pacotes.progresso.consultando_cran': [
    'Consultando as versões no CRAN…',
    'Asking CRAN for versions…',
    'Consultando las versiones en CRAN…',
  ],
  'pacotes.progresso.consultando_pypi': [
    'Consultando as versões no PyPI…',
    'Asking PyPI for versions…',
    'Consultando las versiones en PyPI…',
  ],
  'pacotes.progresso.tudo_atualizado': [
    'Nenhuma atualização disponível',
    'No updates available',
    'No hay actualizaciones disponibles',
  ],
  'pacotes.relatorio.descricao': [
    'O resultado de cada análise e as versões dos pacotes',
    'How each analysis went, and the versions of the packages',
    'El resultado de cada análisis y las versiones de los paquetes',
  ],
  'pacotes.relatorio.titulo': [
    'Relatório de compatibilidade',
    'Compatibility report',
    'Informe de compatibilidad',
  ],
})
