import { textos } from '../../familia'

/** What the set-up says while it works; the screen's own texts stand beside. */
export default textos({
  'preparo.cancelada': [
    'Interrompida a seu pedido.',
    'Stopped at your request.',
    'Interrumpida a petición suya.',
  ],
  'preparo.cancelada_antes_de_comecar': [
    'Não começou, porque a instalação foi interrompida.',
    'Not begun, because the installation was stopped.',
    'No empezó, porque la instalación se interrumpió.',
  ],
  'preparo.codigo_de_saida': [
    'o programa terminou com o código {codigo}, sem dizer por quê',
    'the program ended with code {codigo} and did not say why',
    'el programa terminó con el código {codigo} sin decir por qué',
  ],
  'preparo.cran_indisponivel': [
    'Não foi possível ler {url}: {detalhe}. Tente de novo quando houver conexão.',
    '{url} could not be read: {detalhe}. Try again when there is a connection.',
    'No se pudo leer {url}: {detalhe}. Inténtelo de nuevo cuando haya conexión.',
  ],
  'preparo.cran_sem_pacote_mac': [
    'Em {url} não há um R para este Mac ({arquitetura}).',
    '{url} has no R for this Mac ({arquitetura}).',
    'En {url} no hay un R para este Mac ({arquitetura}).',
  ],
  'preparo.cran_sem_versao': [
    'Em {url} não há um instalador do R. A página pode ter mudado: baixe o R por ela e instale-o você mesmo.',
    '{url} names no installer of R. The page may have changed: download R there and install it yourself.',
    'En {url} no hay un instalador de R. La página puede haber cambiado: descargue R desde ella e instálelo usted mismo.',
  ],
  'preparo.download_andamento': [
    'Baixando o R {versao}: {tamanho}',
    'Downloading R {versao}: {tamanho}',
    'Descargando R {versao}: {tamanho}',
  ],
  'preparo.download_interrompido': [
    'O R não pôde ser baixado de {url}: {detalhe}. Nada ficou pela metade; tente de novo.',
    'R could not be downloaded from {url}: {detalhe}. Nothing was left half done; try again.',
    'No se pudo descargar R de {url}: {detalhe}. Nada quedó a medias; inténtelo de nuevo.',
  ],
  'preparo.download_md5': [
    'O arquivo {arquivo} chegou diferente do que o site oficial publica e foi apagado. Tente de novo; se acontecer outra vez, avise quem cuida da sua rede.',
    'The file {arquivo} arrived different from what the official site publishes, and was deleted. Try again; if it happens once more, tell whoever looks after your network.',
    'El archivo {arquivo} llegó distinto del que publica el sitio oficial y se borró. Inténtelo de nuevo; si vuelve a ocurrir, avise a quien administra su red.',
  ],
  'preparo.falha_inesperada': [
    'A etapa parou por um erro inesperado: {detalhe}',
    'The step stopped because of an unexpected error: {detalhe}',
    'La etapa se detuvo por un error inesperado: {detalhe}',
  ],
  'preparo.http_status': [
    'o site respondeu com o erro {status}',
    'the site answered with error {status}',
    'el sitio respondió con el error {status}',
  ],
  'preparo.ja_em_andamento': [
    'A instalação já está em andamento.',
    'The installation is already under way.',
    'La instalación ya está en curso.',
  ],
  'preparo.job_sem_motivo': [
    'a instalação parou sem dizer por quê',
    'the installation stopped without saying why',
    'la instalación se detuvo sin decir por qué',
  ],
  'preparo.job_tempo_esgotado': [
    'passou de uma hora e meia. A instalação continua e aparece em Histórico; confira esta etapa mais tarde',
    'it has taken more than an hour and a half. The installation goes on and stands in History; check this step later',
    'pasó de una hora y media. La instalación continúa y aparece en Historial; compruebe esta etapa más tarde',
  ],
  'preparo.pacotes_py_ainda_faltam': [
    'A instalação terminou, mas ainda faltam: {valor1}.',
    'The installation has ended, but these are still missing: {valor1}.',
    'La instalación terminó, pero aún faltan: {valor1}.',
  ],
  'preparo.pacotes_py_completos': [
    '{total} pacotes instalados',
    '{total} packages installed',
    '{total} paquetes instalados',
  ],
  'preparo.pacotes_py_conferindo': [
    'Vendo quais pacotes do Python já existem…',
    'Looking which Python packages are there…',
    'Viendo qué paquetes de Python ya existen…',
  ],
  'preparo.pacotes_py_dependem_do_ambiente': ['Espera pelo Python.', 'Waits for Python.', 'Espera a Python.'],
  'preparo.pacotes_py_faltando': [
    'Falta instalar: {valor1}',
    'To be installed: {valor1}',
    'Falta instalar: {valor1}',
  ],
  'preparo.pacotes_py_instalando': ['Instalando {valor1}', 'Installing {valor1}', 'Instalando {valor1}'],
  'preparo.pacotes_r_ainda_faltam': [
    'A instalação terminou, mas ainda faltam: {valor1}.',
    'The installation has ended, but these are still missing: {valor1}.',
    'La instalación terminó, pero aún faltan: {valor1}.',
  ],
  'preparo.pacotes_r_compilados': [
    'No Linux cada pacote é compilado aqui: ao todo pode levar mais de uma hora.',
    'On Linux each package is compiled here: all of them can take more than an hour.',
    'En Linux cada paquete se compila aquí: en total puede llevar más de una hora.',
  ],
  'preparo.pacotes_r_completos': [
    '{total} pacotes instalados',
    '{total} packages installed',
    '{total} paquetes instalados',
  ],
  'preparo.pacotes_r_conferindo': [
    'Vendo quais pacotes do R já existem…',
    'Looking which R packages are there…',
    'Viendo qué paquetes de R ya existen…',
  ],
  'preparo.pacotes_r_dependem_do_r': ['Espera pelo R.', 'Waits for R.', 'Espera a R.'],
  'preparo.pacotes_r_falhou': [
    'Não foi possível instalar {valor1}: {detalhe}',
    '{valor1} could not be installed: {detalhe}',
    'No se pudo instalar {valor1}: {detalhe}',
  ],
  'preparo.pacotes_r_faltando': [
    'Falta instalar: {valor1}',
    'To be installed: {valor1}',
    'Falta instalar: {valor1}',
  ],
  'preparo.pacotes_r_instalando': [
    'Instalando {valor1}, parte {atual} de {total}.',
    'Installing {valor1}, part {atual} of {total}.',
    'Instalando {valor1}, parte {atual} de {total}.',
  ],
  'preparo.pacotes_r_opcionais_pendentes': [
    'Ficaram de fora estes, que poucas análises usam: {valor1}. A aba Pacotes das Configurações também os instala.',
    'Left out are these, which few analyses use: {valor1}. The Packages tab of Settings installs them too.',
    'Quedaron fuera estos, que pocos análisis usan: {valor1}. La pestaña Paquetes de Configuración también los instala.',
  ],
  'preparo.python_ausente': [
    'Falta criar um ambiente só do aplicativo. O Python que você já usa fica como está.',
    "An environment of the application's own is still to be made. The Python that you use stays as it is.",
    'Falta crear un entorno solo de la aplicación. El Python que usted ya usa queda como está.',
  ],
  'preparo.python_conferindo': ['Procurando o Python…', 'Looking for Python…', 'Buscando Python…'],
  'preparo.python_criando_ambiente': [
    'Criando o ambiente do aplicativo em {pasta}',
    "Making the application's environment in {pasta}",
    'Creando el entorno de la aplicación en {pasta}',
  ],
  'preparo.python_nao_confirmado': [
    'O ambiente foi criado em {pasta}, mas não funciona. {detalhe}',
    'The environment was made in {pasta}, but does not work. {detalhe}',
    'El entorno se creó en {pasta}, pero no funciona. {detalhe}',
  ],
  'preparo.python_pronto': [
    '{valor1}, em um ambiente só do aplicativo',
    "{valor1}, in an environment of the application's own",
    '{valor1}, en un entorno solo de la aplicación',
  ],
  'preparo.r_conferindo_depois': [
    'Vendo se o R instalado responde…',
    'Looking whether the installed R answers…',
    'Viendo si el R instalado responde…',
  ],
  'preparo.r_descobrindo_versao': [
    'Procurando a versão mais nova do R…',
    'Looking for the newest version of R…',
    'Buscando la versión más nueva de R…',
  ],
  'preparo.r_embarcado': [
    '{valor1}, que vem com o aplicativo',
    '{valor1}, which comes with the application',
    '{valor1}, que viene con la aplicación',
  ],
  'preparo.r_encontrado': ['{valor1}, em {caminho}', '{valor1}, in {caminho}', '{valor1}, en {caminho}'],
  'preparo.r_instalador_falhou': [
    'O instalador parou antes do fim. Confira a conexão com a internet e tente de novo. O que ele disse por último: {detalhe}',
    'The installer stopped before the end. Check the internet connection and try again. The last it said: {detalhe}',
    'El instalador se detuvo antes del final. Compruebe la conexión a internet e inténtelo de nuevo. Lo último que dijo: {detalhe}',
  ],
  'preparo.r_ja_instalado': [
    'Se o R já estiver neste computador, indique-o em Configurações, R.',
    'If R is already on this computer, name it in Settings, R.',
    'Si R ya está en este equipo, indíquelo en Configuración, R.',
  ],
  'preparo.r_linux_atualizando_indice': [
    'A lista de programas do sistema está desatualizada. Atualizando-a; a senha pode ser pedida outra vez.',
    "The system's list of programs is out of date. Bringing it up to date; the password may be asked for again.",
    'La lista de programas del sistema está desactualizada. Actualizándola; puede pedirse la contraseña otra vez.',
  ],
  'preparo.r_linux_instalando': [
    'Instalando o R. O sistema pede a senha de administrador; depois leva alguns minutos.',
    "Installing R. The system asks for the administrator's password; then it takes a few minutes.",
    'Instalando R. El sistema pide la contraseña de administrador; después tarda unos minutos.',
  ],
  'preparo.r_linux_sem_gerenciador': [
    'O aplicativo não conhece a forma de instalar programas deste Linux. Instale o R como os outros programas e tente de novo.',
    'The application does not know how this Linux installs programs. Install R like the other programs, then try again.',
    'La aplicación no conoce la forma de instalar programas de este Linux. Instale R como los demás programas e inténtelo de nuevo.',
  ],
  'preparo.r_linux_sem_pkexec': [
    'O R não está neste computador, e o aplicativo não tem aqui como pedir a senha de administrador.',
    "R is not on this computer, and the application has no way here to ask for the administrator's password.",
    'R no está en este equipo, y la aplicación no tiene aquí cómo pedir la contraseña de administrador.',
  ],
  'preparo.r_mac_pergunta': [
    'O Trevalion Lumacrest precisa da senha de administrador para instalar o R.',
    "Trevalion Lumacrest needs the administrator's password to install R.",
    'Trevalion Lumacrest necesita la contraseña de administrador para instalar R.',
  ],
  'preparo.r_mac_sem_assinatura': [
    'O pacote do R chegou sem uma assinatura que o macOS reconheça, e por isso não foi instalado. Tente de novo ou instale o R pelo site oficial.',
    'The package of R arrived without a signature that macOS recognises, and so was not installed. Try again, or install R from the official site.',
    'El paquete de R llegó sin una firma que macOS reconozca, y por eso no se instaló. Inténtelo de nuevo o instale R desde el sitio oficial.',
  ],
  'preparo.r_nao_confirmado': [
    'A instalação terminou, mas o R não respondeu. {detalhe}',
    'The installation has ended, but R did not answer. {detalhe}',
    'La instalación terminó, pero R no respondió. {detalhe}',
  ],
  'preparo.r_nao_iniciou': [
    'O instalador não começou: {detalhe}.',
    'The installer did not begin: {detalhe}.',
    'El instalador no empezó: {detalhe}.',
  ],
  'preparo.r_outra_pessoa_arquivo': [
    'Quem administra o computador pode abrir este instalador.',
    'Whoever administers the computer can open this installer.',
    'Quien administra el equipo puede abrir este instalador.',
  ],
  'preparo.r_outra_pessoa_comando': [
    'Quem administra o computador pode rodar este comando em um terminal.',
    'Whoever administers the computer can run this command in a terminal.',
    'Quien administra el equipo puede ejecutar este comando en una terminal.',
  ],
  'preparo.r_pedindo_senha_mac': [
    'Instalando o R {versao}. O macOS pede a senha de administrador; depois leva alguns minutos.',
    "Installing R {versao}. macOS asks for the administrator's password; then it takes a few minutes.",
    'Instalando R {versao}. macOS pide la contraseña de administrador; después tarda unos minutos.',
  ],
  'preparo.r_permissao_recusada': [
    'O sistema não recebeu a permissão de um administrador.',
    "The system did not get an administrator's permission.",
    'El sistema no recibió el permiso de un administrador.',
  ],
  'preparo.r_plano_linux': [
    'O R ainda não está neste computador. O sistema o instala depois de pedir a senha de administrador.',
    "R is not on this computer yet. The system installs it after asking for the administrator's password.",
    'R aún no está en este equipo. El sistema lo instala después de pedir la contraseña de administrador.',
  ],
  'preparo.r_plano_mac_pkg': [
    'O R ainda não está neste computador. Ele vem do site oficial, e o macOS pede a senha de administrador para instalá-lo.',
    "R is not on this computer yet. It comes from the official site, and macOS asks for the administrator's password to install it.",
    'R aún no está en este equipo. Viene del sitio oficial, y macOS pide la contraseña de administrador para instalarlo.',
  ],
  'preparo.r_plano_windows': [
    'O R ainda não está neste computador. Ele vem do site oficial, e o Windows pode pedir permissão para instalá-lo.',
    'R is not on this computer yet. It comes from the official site, and Windows may ask for permission to install it.',
    'R aún no está en este equipo. Viene del sitio oficial, y Windows puede pedir permiso para instalarlo.',
  ],
  'preparo.r_plataforma_desconhecida': [
    'O aplicativo não sabe instalar o R neste sistema. Instale-o pelo site oficial e tente de novo.',
    'The application does not know how to install R on this system. Install it from the official site, then try again.',
    'La aplicación no sabe instalar R en este sistema. Instálelo desde el sitio oficial e inténtelo de nuevo.',
  ],
  'preparo.r_procurando': ['Procurando o R…', 'Looking for R…', 'Buscando R…'],
  'preparo.r_rodando_instalador_windows': [
    'Instalando o R {versao}. O Windows pode pedir permissão; depois leva alguns minutos.',
    'Installing R {versao}. Windows may ask for permission; then it takes a few minutes.',
    'Instalando R {versao}. Windows puede pedir permiso; después tarda unos minutos.',
  ],
  'preparo.r_sem_elevacao': [
    'O sistema não conseguiu pedir a permissão de um administrador.',
    "The system could not ask for an administrator's permission.",
    'El sistema no pudo pedir el permiso de un administrador.',
  ],
  'preparo.r_sistema_termina': [
    'O sistema já está instalando o R e termina primeiro: interromper agora deixaria programas pela metade.',
    'The system is already installing R and finishes first: stopping now would leave programs half installed.',
    'El sistema ya está instalando R y termina primero: interrumpir ahora dejaría programas a medias.',
  ],
})
