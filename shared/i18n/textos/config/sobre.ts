import { textos } from '../../familia'

/** The application, who makes it and where the data come from. */
export default textos({
  'config.sobre.resumo': [
    'Bancada de neuroimagem e sinais biomédicos para quem pesquisa.',
    'A workbench for neuroimaging and biomedical signals, for people who do research.',
    'Banco de trabajo de neuroimagen y señales biomédicas para quien investiga.',
  ],
  'config.sobre.versao': ['Versão {versao}', 'Version {versao}', 'Versión {versao}'],
  'config.sobre.execucao_dev': ['Em desenvolvimento', 'Development run', 'En desarrollo'],
  'config.sobre.ambiente.titulo': ['Ambiente', 'Environment', 'Entorno'],
  'config.sobre.ambiente.carregando': [
    'Consultando o ambiente…',
    'Looking up the environment…',
    'Consultando el entorno…',
  ],
  'config.sobre.ambiente.aplicativo': ['Aplicativo', 'Application', 'Aplicación'],
  'config.sobre.ambiente.janela_desc': [
    'Janela, menus e diálogos',
    'Window, menus and dialogs',
    'Ventana, menús y diálogos',
  ],
  'config.sobre.ambiente.programas_desc': [
    'Arquivos, execuções e rede',
    'Files, runs and network',
    'Archivos, ejecuciones y red',
  ],
  'config.sobre.ambiente.pagina_desc': ['O que você vê', 'What you see', 'Lo que usted ve'],
  'config.sobre.ambiente.sistema': ['Sistema', 'System', 'Sistema'],
  'config.sobre.ambiente.distribuicao': ['Distribuição', 'Distribution', 'Distribución'],
  'config.sobre.ambiente.instalada': ['Instalada', 'Installed', 'Instalada'],
  'config.sobre.ambiente.instalada_desc': [
    'Pronta para o uso diário',
    'Ready for daily use',
    'Lista para el uso diario',
  ],
  'config.sobre.ambiente.desenvolvimento': ['Desenvolvimento', 'Development', 'Desarrollo'],
  'config.sobre.ambiente.desenvolvimento_desc': [
    'Iniciada a partir do código',
    'Started from the source code',
    'Iniciada desde el código',
  ],
  'config.sobre.logo_solvane': [
    'Grupo de Pesquisas Solvane',
    'Solvane Research Group',
    'Grupo de Investigación Solvane',
  ],
  'config.sobre.logo_mivo': [
    'Programa de pós-graduação Mivo',
    'Mivo graduate programme',
    'Programa de posgrado Mivo',
  ],
  'config.sobre.creditos': [
    'Feito pelo Grupo de Pesquisas Solvane com Mivo, Ortessia e Vostra.',
    'Made by the Solvane Research Group with Mivo, Ortessia and Vostra.',
    'Hecho por el Grupo de Investigación Solvane con Mivo, Ortessia y Vostra.',
  ],
  'config.sobre.dados.titulo': [
    'De onde vêm os dados',
    'Where the data come from',
    'De dónde vienen los datos',
  ],
  'config.sobre.dados.texto_1': [
    'Os conjuntos de dados públicos vêm do',
    'The public datasets come from',
    'Los conjuntos de datos públicos vienen de',
  ],
  'config.sobre.dados.texto_2': [
    ', onde quem os publica abre mão dos direitos com a licença',
    ', where those who publish them waive their rights under the licence',
    ', donde quienes los publican renuncian a sus derechos con la licencia',
  ],
  'config.sobre.dados.texto_3': [
    'e os organiza no padrão',
    'and arrange them in the standard',
    'y los organizan en el estándar',
  ],
  'config.sobre.dados.texto_4': [
    'que o aplicativo lê e escreve.',
    'that the application reads and writes.',
    'que la aplicación lee y escribe.',
  ],
  'config.sobre.dados.aviso_antes': [
    'O aplicativo é para pesquisa.',
    'The application is for research.',
    'La aplicación es para investigación.',
  ],
  'config.sobre.dados.aviso_destaque': [
    'Não é um dispositivo médico',
    'It is not a medical device',
    'No es un dispositivo médico',
  ],
  'config.sobre.dados.aviso_depois': [
    ', e nada do que mostra serve de diagnóstico.',
    ', and nothing that it shows is a diagnosis.',
    ', y nada de lo que muestra sirve de diagnóstico.',
  ],
  'config.sobre.link.portal': ['Portal', 'Portal', 'Portal'],
  'config.sobre.link.openneuro': ['OpenNeuro', 'OpenNeuro', 'OpenNeuro'],
  'config.sobre.link.bids': ['Padrão BIDS', 'BIDS standard', 'Estándar BIDS'],
  'config.sobre.link.cran': ['Pacotes do R (CRAN)', 'R packages (CRAN)', 'Paquetes de R (CRAN)'],
})
