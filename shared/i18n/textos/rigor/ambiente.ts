import { textos } from '../../familia'

/** What changed between the software of two runs. */
export default textos({
  'rigor.ambiente.app_versao': [
    'O aplicativo passou da versão {antes} para a {depois}.',
    'The application went from version {antes} to {depois}.',
    'La aplicación pasó de la versión {antes} a la {depois}.',
  ],
  'rigor.ambiente.pacote_py': [
    'O pacote Python {nome} passou da versão {antes} para a {depois}.',
    'Python package {nome} went from version {antes} to {depois}.',
    'El paquete de Python {nome} pasó de la versión {antes} a la {depois}.',
  ],
  'rigor.ambiente.pacote_py_novo': [
    'O pacote Python {nome} {versao} não estava instalado antes.',
    'Python package {nome} {versao} was not installed before.',
    'El paquete de Python {nome} {versao} no estaba instalado antes.',
  ],
  'rigor.ambiente.pacote_py_sumiu': [
    'O pacote Python {nome} {versao} não está mais instalado.',
    'Python package {nome} {versao} is no longer installed.',
    'El paquete de Python {nome} {versao} ya no está instalado.',
  ],
  'rigor.ambiente.pacote_r': [
    'O pacote R {nome} passou da versão {antes} para a {depois}.',
    'R package {nome} went from version {antes} to {depois}.',
    'El paquete de R {nome} pasó de la versión {antes} a la {depois}.',
  ],
  'rigor.ambiente.pacote_r_novo': [
    'O pacote R {nome} {versao} não estava instalado antes.',
    'R package {nome} {versao} was not installed before.',
    'El paquete de R {nome} {versao} no estaba instalado antes.',
  ],
  'rigor.ambiente.pacote_r_sumiu': [
    'O pacote R {nome} {versao} não está mais instalado.',
    'R package {nome} {versao} is no longer installed.',
    'El paquete de R {nome} {versao} ya no está instalado.',
  ],
  'rigor.ambiente.plataforma': [
    'A plataforma mudou de {antes} para {depois}.',
    'The platform changed from {antes} to {depois}.',
    'La plataforma cambió de {antes} a {depois}.',
  ],
  'rigor.ambiente.python_versao': [
    'O Python passou da versão {antes} para a {depois}.',
    'Python went from version {antes} to {depois}.',
    'Python pasó de la versión {antes} a la {depois}.',
  ],
  'rigor.ambiente.r_versao': [
    'O R passou da versão {antes} para a {depois}.',
    'R went from version {antes} to {depois}.',
    'R pasó de la versión {antes} a la {depois}.',
  ],
  'rigor.ambiente.sem_registro': [
    'Faltam as versões do R, do Python e dos pacotes: a execução não as deixou registradas.',
    'The versions of R, Python and the packages are missing: the run left no record of them.',
    'Faltan las versiones de R, Python y los paquetes: la ejecución no las dejó registradas.',
  ],
  'rigor.ambiente.receita_sem_pacotes': [
    'Nenhum pacote foi registrado.',
    'No package was recorded.',
    'No se registró ningún paquete.',
  ],
})
