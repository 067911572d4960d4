import { textos } from '../familia'

/** What the installation of Python packages tells in its console, its job and its results. */
export default textos({
  'python.artefato.instalados.descricao': [
    'Com os que vieram junto',
    'With those that came along',
    'Con los que vinieron incluidos',
  ],
  'python.artefato.instalados.titulo': ['Pacotes instalados', 'Packages installed', 'Paquetes instalados'],
  'python.artefato.inventario.descricao': [
    'O que há em {pasta}',
    'What there is in {pasta}',
    'Lo que hay en {pasta}',
  ],
  'python.artefato.inventario.titulo': [
    'Pacotes do ambiente Python',
    'Packages of the Python environment',
    'Paquetes del entorno Python',
  ],
  'python.artefato.registro.descricao': [
    'Tudo o que os programas escreveram',
    'All that the programs wrote',
    'Todo lo que escribieron los programas',
  ],
  'python.artefato.registro.titulo': ['Console', 'Console', 'Consola'],
  'python.cancelamento': [
    'Interrupção pedida. Encerrando o programa…',
    'Stop requested. Ending the program…',
    'Interrupción solicitada. Cerrando el programa…',
  ],
  'python.console.comando': ['$ {comando}', '$ {comando}', '$ {comando}'],
  'python.console.truncado': [
    '[…console longo demais: o restante não foi guardado…]',
    '[…console too long: the rest was not kept…]',
    '[…consola demasiado larga: el resto no se guardó…]',
  ],
  'python.erro.tempo_limite': [
    'O programa passou do limite de {n} minutos e foi encerrado.',
    'The program passed its limit of {n} minutes and was ended.',
    'El programa superó el límite de {n} minutos y se cerró.',
  ],
  'python.job.ambiente.rotulo': [
    'Criar ou reparar o ambiente Python',
    'Create or repair the Python environment',
    'Crear o reparar el entorno Python',
  ],
  'python.job.ambiente.titulo': ['Ambiente Python', 'Python environment', 'Entorno Python'],
  'python.job.pacote.rotulo_um': ['Instalar {pacote}', 'Install {pacote}', 'Instalar {pacote}'],
  'python.job.pacote.rotulo_varios': [
    'Instalar {n} pacotes do Python',
    'Install {n} Python packages',
    'Instalar {n} paquetes de Python',
  ],
  'python.job.pacotes.titulo': ['Pacotes do Python', 'Python packages', 'Paquetes de Python'],
  'python.passo.atualizando_pip': [
    'Atualizar o instalador de pacotes (pip)',
    'Update the package installer (pip)',
    'Actualizar el instalador de paquetes (pip)',
  ],
  'python.passo.concluido': ['Concluído', 'Done', 'Terminado'],
  'python.passo.instalando': ['Instalar {pacotes}', 'Install {pacotes}', 'Instalar {pacotes}'],
  'python.passo.instalando_basicos': [
    'Instalar os {n} pacotes básicos: {pacotes}',
    'Install the {n} basic packages: {pacotes}',
    'Instalar los {n} paquetes básicos: {pacotes}',
  ],
  'python.passo.instalando_indice': [
    'Instalar {pacotes}, de {indice}',
    'Install {pacotes}, from {indice}',
    'Instalar {pacotes}, de {indice}',
  ],
  'python.passo.inventario': [
    'Listar o que está instalado',
    'List what is installed',
    'Enumerar lo que está instalado',
  ],
  'python.passo.preparando_ambiente': [
    'Preparar o ambiente em {pasta}',
    'Prepare the environment in {pasta}',
    'Preparar el entorno en {pasta}',
  ],
  'python.passo.recriando_ambiente': [
    'Refazer o ambiente em {pasta}',
    'Make the environment in {pasta} anew',
    'Rehacer el entorno en {pasta}',
  ],
  'python.piso.item': ['{pacote} (Python {piso})', '{pacote} (Python {piso})', '{pacote} (Python {piso})'],
  'python.piso.pulados': [
    'Ficaram de fora por precisarem de um Python mais novo que o {encontrado}: {pacotes}. Instale um atual a partir de {url} e repare o ambiente.',
    'Left out, because they need a newer Python than {encontrado}: {pacotes}. Install a current one from {url} and repair the environment.',
    'Quedaron fuera por necesitar un Python más nuevo que {encontrado}: {pacotes}. Instale uno actual desde {url} y repare el entorno.',
  ],
  'python.status.cancelado': [
    'Instalação interrompida.',
    'Installation stopped.',
    'Instalación interrumpida.',
  ],
  'python.status.falha': [
    'A instalação falhou. {detalhe}',
    'The installation failed. {detalhe}',
    'La instalación falló. {detalhe}',
  ],
  'python.status.sucesso': ['Tudo instalado.', 'Everything is installed.', 'Todo instalado.'],
  'python.tabela.pacote': ['Pacote', 'Package', 'Paquete'],
  'python.tabela.versao': ['Versão', 'Version', 'Versión'],
})
