import { textos } from '../../familia'

/** What an analysis is, needs and accepts. */
export default textos({
  'laboratorio.pacote.ausente': ['Falta instalar', 'Not installed', 'Falta instalar'],
  'laboratorio.pacote.ausente_opcional': [
    'Opcional, não instalado',
    'Optional, not installed',
    'Opcional, no instalado',
  ],
  'laboratorio.pacote.desconhecido': ['Não verificado', 'Not checked', 'No verificado'],
  'laboratorio.pacote.instalado': ['Instalado', 'Installed', 'Instalado'],
  'laboratorio.pacote.instalado_versao': [
    'Instalado, {versao}',
    'Installed, {versao}',
    'Instalado, {versao}',
  ],
  'laboratorio.sobre.arquivo': ['Arquivo: {caminho}', 'File: {caminho}', 'Archivo: {caminho}'],
  'laboratorio.sobre.catalogo': ['Do catálogo', 'From the catalogue', 'Del catálogo'],
  'laboratorio.sobre.derivado': [
    'feito a partir de {origem}',
    'made from {origem}',
    'hecho a partir de {origem}',
  ],
  'laboratorio.sobre.entradas': ['O que recebe', 'What it takes', 'Qué recibe'],
  'laboratorio.sobre.modificado_em': ['Última mudança', 'Last change', 'Último cambio'],
  'laboratorio.sobre.pacotes': ['Pacotes R', 'R packages', 'Paquetes R'],
  'laboratorio.sobre.pacotes.consultando': [
    'Perguntando ao R o que está instalado…',
    'Asking R what is installed…',
    'Preguntando a R qué está instalado…',
  ],
  'laboratorio.sobre.pacotes.erro': [
    'Os pacotes não puderam ser verificados',
    'The packages could not be checked',
    'No se pudieron verificar los paquetes',
  ],
  'laboratorio.sobre.pacotes.exigidos': ['Necessários', 'Required', 'Necesarios'],
  'laboratorio.sobre.pacotes.instalar': [
    'Instalar o que falta ({n})',
    'Install what is missing ({n})',
    'Instalar lo que falta ({n})',
  ],
  'laboratorio.sobre.pacotes.instalar.dica': ['Instala: {lista}', 'Installs: {lista}', 'Instala: {lista}'],
  'laboratorio.sobre.pacotes.lista_vazia': ['nenhum', 'none', 'ninguno'],
  'laboratorio.sobre.pacotes.nenhum': [
    'Só usa o que já vem com o R.',
    'Uses only what comes with R.',
    'Solo usa lo que ya viene con R.',
  ],
  'laboratorio.sobre.pacotes.opcionais': ['Opcionais', 'Optional', 'Opcionales'],
  'laboratorio.sobre.pacotes.opcionais_inline': [
    'opcionais: {lista}',
    'optional: {lista}',
    'opcionales: {lista}',
  ],
  'laboratorio.sobre.pacotes.opcionais_nota': [
    'Sem os opcionais a análise também é executada, com menos recursos.',
    'The analysis also runs without the optional ones, with fewer features.',
    'Sin los opcionales el análisis también se ejecuta, con menos recursos.',
  ],
  'laboratorio.sobre.pacotes.sem_exigidos': [
    'Nenhum pacote é necessário.',
    'No package is required.',
    'Ningún paquete es necesario.',
  ],
  'laboratorio.sobre.pacotes.sem_r': [
    'O R não foi encontrado. Pacotes necessários: {exigidos}',
    'R was not found. Required packages: {exigidos}',
    'No se encontró R. Paquetes necesarios: {exigidos}',
  ],
  'laboratorio.sobre.pacotes.verificar': ['Verificar de novo', 'Check again', 'Verificar de nuevo'],
  'laboratorio.sobre.referencias': ['Referências', 'References', 'Referencias'],
  'laboratorio.sobre.tempo_estimado': ['Tempo estimado', 'Estimated time', 'Tiempo estimado'],
  'laboratorio.sobre.vazio.titulo': [
    'Nenhuma análise escolhida',
    'No analysis chosen',
    'Ningún análisis elegido',
  ],
  'laboratorio.sobre.vazio.texto': [
    'Escolha uma análise para saber o que ela faz, do que precisa e em que se baseia.',
    'Choose an analysis to learn what it does, what it needs and what it rests on.',
    'Elija un análisis para saber qué hace, qué necesita y en qué se basa.',
  ],
})
