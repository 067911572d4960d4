import { textos } from '../../familia'

/** The dialog with a model's own terms. */
export default textos({
  'modelos.aceite.titulo': [
    'Termos de uso do modelo',
    "The model's terms of use",
    'Términos de uso del modelo',
  ],
  'modelos.aceite.porque': [
    'Os autores do modelo põem condições próprias, além das do aplicativo.',
    "The model's authors set conditions of their own, besides those of the application.",
    'Los autores del modelo ponen condiciones propias, además de las de la aplicación.',
  ],
  'modelos.aceite.campo_modelo': ['Modelo', 'Model', 'Modelo'],
  'modelos.aceite.campo_licenca': ['Licença', 'Licence', 'Licencia'],
  'modelos.aceite.campo_origem': ['Origem', 'Source', 'Origen'],
  'modelos.aceite.campo_tamanho': ['Tamanho', 'Size', 'Tamaño'],
  'modelos.aceite.texto_integral': ['Texto completo:', 'Full text:', 'Texto completo:'],
  'modelos.aceite.abrir_dica': ['Abre no navegador', 'Opens in the browser', 'Se abre en el navegador'],
  'modelos.aceite.academico_titulo': ['Só para pesquisa', 'For research only', 'Solo para investigación'],
  'modelos.aceite.academico': [
    'Uso clínico ou comercial pede outro acordo com os autores.',
    'Clinical or commercial use needs another agreement with the authors.',
    'El uso clínico o comercial requiere otro acuerdo con los autores.',
  ],
  'modelos.aceite.registro': [
    'O aceite fica registrado com a data e acompanha os pesos.',
    'The acceptance is recorded with its date and stays with the weights.',
    'La aceptación queda registrada con la fecha y acompaña a los pesos.',
  ],
  'modelos.aceite.confirmar': [
    'Aceitar e baixar {tamanho}',
    'Accept and download {tamanho}',
    'Aceptar y descargar {tamanho}',
  ],
  'modelos.aceite.confirmar_dica': [
    'Registra o aceite e baixa os pesos, se ainda não estiverem aqui',
    'Records the acceptance and downloads the weights, unless they are here already',
    'Registra la aceptación y descarga los pesos, si aún no están aquí',
  ],
})
