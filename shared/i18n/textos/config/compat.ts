import { textos } from '../../familia'

/** Running every card of the library, and what came of it. */
export default textos({
  'config.compat.titulo': [
    'As análises rodam neste computador?',
    'Do the analyses run on this computer?',
    '¿Funcionan los análisis en este equipo?',
  ],
  'config.compat.descricao_antes': [
    'Roda cada análise da Biblioteca com um exemplo pequeno.',
    'Runs each analysis of the Library on a small example.',
    'Ejecuta cada análisis de la Biblioteca con un ejemplo pequeño.',
  ],
  'config.compat.descricao_destaque': [
    'Nenhum arquivo seu é usado.',
    'None of your files are used.',
    'No se usa ningún archivo suyo.',
  ],
  'config.compat.descricao_depois': [
    'Leva alguns minutos, e você pode continuar trabalhando.',
    'It takes a few minutes, and you can go on working.',
    'Tarda unos minutos, y usted puede seguir trabajando.',
  ],
  'config.compat.acao.verificar': ['Conferir todas', 'Check them all', 'Comprobar todos'],
  'config.compat.acao.bloqueada_dica': [
    'Espere a instalação terminar',
    'Wait until the installation ends',
    'Espere a que termine la instalación',
  ],
  'config.compat.acao.interromper_dica': [
    'Para a conferência; nada fica para trás',
    'Stops the check; it leaves nothing behind',
    'Detiene la comprobación; no deja nada atrás',
  ],
  'config.compat.iniciar_erro': [
    'Não foi possível começar a conferência',
    'Could not start the check',
    'No se pudo empezar la comprobación',
  ],
  'config.compat.progresso': ['{porcentagem} feito', '{porcentagem} done', '{porcentagem} hecho'],
  'config.compat.console_vazio': [
    'A primeira análise está rodando…',
    'The first analysis is running…',
    'El primer análisis se está ejecutando…',
  ],
  'config.compat.verificado_em': [
    '{quando}, em {duracao}',
    '{quando}, in {duracao}',
    '{quando}, en {duracao}',
  ],
  'config.compat.tag_aprovado': ['Nenhuma falhou', 'None failed', 'Ninguno falló'],
  'config.compat.tag_falhas.um': ['{n} falhou', '{n} failed', '{n} falló'],
  'config.compat.tag_falhas.outros': ['{n} falharam', '{n} failed', '{n} fallaron'],
  'config.compat.metrica.executados': ['Na Biblioteca', 'In the Library', 'En la Biblioteca'],
  'config.compat.metrica.aprovados': ['Deram resultado', 'Gave a result', 'Dieron resultado'],
  'config.compat.metrica.falharam': ['Falharam', 'Failed', 'Fallaron'],
  'config.compat.tudo_ok_titulo': ['Nenhuma análise falhou', 'No analysis failed', 'Ningún análisis falló'],
  'config.compat.tudo_ok_texto': [
    'Todas as que puderam ser conferidas deram resultado.',
    'All that could be checked gave a result.',
    'Todos los que se pudieron comprobar dieron resultado.',
  ],
  'config.compat.erro_nao_informado': [
    'A análise não disse o motivo.',
    'The analysis did not say why.',
    'El análisis no dijo por qué.',
  ],
  'config.compat.abrir_lab': ['Abrir', 'Open', 'Abrir'],
  'config.compat.abrir_lab_dica': [
    'Abre {script} no Laboratório',
    'Opens {script} in the Lab',
    'Abre {script} en el Laboratorio',
  ],
  'config.compat.nao_avaliados.um': ['{n} não foi conferida', '{n} was not checked', '{n} no se comprobó'],
  'config.compat.nao_avaliados.outros': [
    '{n} não foram conferidas',
    '{n} were not checked',
    '{n} no se comprobaron',
  ],
  'config.compat.motivo_nao_informado': ['sem motivo informado', 'no reason given', 'sin motivo indicado'],
  'config.compat.versoes_observadas': ['Com', 'With', 'Con'],
  'config.compat.sem_relatorio_titulo': [
    'A última conferência não deixou resultado',
    'The last check left no result',
    'La última comprobación no dejó resultado',
  ],
  'config.compat.aviso.erro': [
    'Ela falhou sem dizer por quê. O console dela está em Resultados.',
    'It failed without saying why. Its console is under Results.',
    'Falló sin decir por qué. Su consola está en Resultados.',
  ],
  'config.compat.aviso.interrompida': [
    'Ela foi interrompida antes do fim.',
    'It was stopped before its end.',
    'Se interrumpió antes del final.',
  ],
  'config.compat.aviso.sem_relatorio': [
    'Ela terminou, mas o relatório não foi encontrado.',
    'It ended, but its report was not found.',
    'Terminó, pero no se encontró el informe.',
  ],
  'config.compat.abrir_resultados': ['Ver em Resultados', 'See under Results', 'Ver en Resultados'],
  'config.compat.nota_texto': [
    'Passar aqui quer dizer que a análise roda, não que o resultado sirva para os seus dados.',
    'Passing here means that the analysis runs, not that its result suits your data.',
    'Pasar aquí significa que el análisis funciona, no que el resultado sirva para sus datos.',
  ],
})
