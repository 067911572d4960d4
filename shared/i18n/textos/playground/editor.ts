import { textos } from '../../familia'

/** Writing R, its answers in the console, and the card that stands there before anything has happened. */
export default textos({
  'playground.boasvindas.titulo': [
    'Experimente com os seus dados',
    'Try things out on your data',
    'Experimente con sus datos',
  ],
  'playground.boasvindas.subtitulo': [
    'Um R aberto ao lado das suas imagens.',
    'An open R beside your images.',
    'Un R abierto junto a sus imágenes.',
  ],
  'playground.boasvindas.texto.antes': [
    'Escreva R, execute e veja a resposta na hora.',
    'Write R, run it and see the answer at once.',
    'Escriba R, ejecútelo y vea la respuesta al momento.',
  ],
  'playground.boasvindas.texto.destaque': [
    'Nada se perde entre um comando e outro:',
    'Nothing is lost between one command and the next:',
    'Nada se pierde entre un comando y otro:',
  ],
  'playground.boasvindas.texto.depois': [
    'os objetos ficam na memória até você encerrar a sessão.',
    'the objects stay in memory until you end the session.',
    'los objetos quedan en la memoria hasta que cierre la sesión.',
  ],
  'playground.boasvindas.exemplo': ['Para começar', 'To begin with', 'Para empezar'],
  'playground.boasvindas.iniciar': ['Iniciar o R', 'Start R', 'Iniciar R'],
  'playground.boasvindas.iniciar.dica': ['Abre um R vazio', 'Opens an empty R', 'Abre un R vacío'],
  'playground.boasvindas.iniciar.sem_r': [
    'O R não foi encontrado neste computador',
    'R was not found on this computer',
    'No se encontró R en este equipo',
  ],
  'playground.boasvindas.copiar_exemplo': [
    'Pôr o exemplo no editor',
    'Put the example into the editor',
    'Poner el ejemplo en el editor',
  ],
  'playground.boasvindas.nota.antes': ['Já com o R aberto,', 'Once R is open,', 'Con R ya abierto,'],
  'playground.boasvindas.nota.depois': [
    'lista as funções feitas para imagens e sinais.',
    'lists the functions made for images and signals.',
    'muestra las funciones hechas para imágenes y señales.',
  ],

  'playground.editor.executar.dica': [
    'Executa a seleção ou, sem ela, tudo',
    'Runs the selection or, without one, everything',
    'Ejecuta la selección o, sin ella, todo',
  ],
  'playground.editor.limpar_apos': ['Limpar ao executar', 'Clear when run', 'Limpiar al ejecutar'],
  'playground.editor.atalho_executar': ['executa', 'runs', 'ejecuta'],
  'playground.editor.atalho_historico': ['comandos anteriores', 'earlier commands', 'comandos anteriores'],
  'playground.editor.limpar': ['Limpar', 'Clear', 'Limpiar'],
  'playground.editor.limpar.dica': ['Esvazia o editor', 'Empties the editor', 'Vacía el editor'],

  'playground.console.titulo': ['Console', 'Console', 'Consola'],
  'playground.console.linhas.um': ['{n} linha', '{n} line', '{n} línea'],
  'playground.console.linhas.outros': ['{n} linhas', '{n} lines', '{n} líneas'],
  'playground.console.linhas_pausada': [
    '{linhas}, parado aqui',
    '{linhas}, held here',
    '{linhas}, detenido aquí',
  ],
  'playground.console.historico.um': ['Esquecer {n} comando', 'Forget {n} command', 'Olvidar {n} comando'],
  'playground.console.historico.outros': [
    'Esquecer {n} comandos',
    'Forget {n} commands',
    'Olvidar {n} comandos',
  ],
  'playground.console.historico.dica': [
    'Apaga os comandos guardados, que a seta para cima traz de volta',
    'Deletes the stored commands, which the up arrow brings back',
    'Borra los comandos guardados, que la flecha hacia arriba recupera',
  ],
  'playground.console.ir_fim': ['Ir ao fim', 'Go to the end', 'Ir al final'],
  'playground.console.ir_fim.dica': [
    'Mostra a última linha e segue as próximas',
    'Shows the last line and follows the next ones',
    'Muestra la última línea y sigue las próximas',
  ],
  'playground.console.limpar': ['Limpar', 'Clear', 'Limpiar'],
  'playground.console.vazio.titulo': ['Nada no console', 'Nothing in the console', 'Nada en la consola'],
  'playground.console.vazio.texto': [
    'Aqui aparecem os comandos executados e o que o R responde.',
    'The commands that you run and what R answers appear here.',
    'Aquí aparecen los comandos ejecutados y lo que responde R.',
  ],
})
