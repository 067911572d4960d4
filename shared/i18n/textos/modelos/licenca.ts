import { textos } from '../../familia'

/** The text file that lies beside a model's weights and tells their terms. */
export default textos({
  'modelos.licenca.cabecalho': [
    'TERMOS DE USO DOS PESOS DESTE MODELO',
    "TERMS OF USE OF THIS MODEL'S WEIGHTS",
    'TÉRMINOS DE USO DE LOS PESOS DE ESTE MODELO',
  ],
  'modelos.licenca.campo_modelo': ['Modelo', 'Model', 'Modelo'],
  'modelos.licenca.campo_origem': ['Origem', 'Source', 'Origen'],
  'modelos.licenca.campo_licenca': ['Licença', 'Licence', 'Licencia'],
  'modelos.licenca.campo_endereco': [
    'Endereço dos termos',
    'Address of the terms',
    'Dirección de los términos',
  ],
  'modelos.licenca.campo_uso_comercial': ['Uso comercial', 'Commercial use', 'Uso comercial'],
  'modelos.licenca.campo_aceite': [
    'Termos aceitos neste computador em',
    'Terms accepted on this computer on',
    'Términos aceptados en este equipo el',
  ],
  'modelos.licenca.uso_permitido': ['permitido', 'allowed', 'permitido'],
  'modelos.licenca.uso_proibido': ['não permitido', 'not allowed', 'no permitido'],
  'modelos.licenca.sem_aceite': [
    'sem registro de aceite',
    'no acceptance on record',
    'sin registro de aceptación',
  ],
  'modelos.licenca.nao_conhecido': [
    'não conhecido nesta versão do aplicativo',
    'not known to this version of the application',
    'no conocido en esta versión de la aplicación',
  ],
  'modelos.licenca.aviso_academico': [
    'Estes pesos podem ser usados em pesquisa e ensino, não em atividade comercial. A restrição acompanha os pesos: vale também para quem receber uma cópia deles.',
    'These weights may be used for research and teaching, not for commercial activity. The restriction goes with the weights: it also binds whoever receives a copy of them.',
    'Estos pesos pueden usarse en investigación y docencia, no en actividades comerciales. La restricción acompaña a los pesos: rige también para quien reciba una copia de ellos.',
  ],
  'modelos.licenca.texto_original': [
    'Texto original dos termos:',
    'Original text of the terms:',
    'Texto original de los términos:',
  ],
  'modelos.licenca.texto_indisponivel': [
    'O texto não foi obtido quando os pesos foram instalados. Endereço: {endereco}',
    'The text was not obtained when the weights were installed. Address: {endereco}',
    'El texto no se obtuvo cuando se instalaron los pesos. Dirección: {endereco}',
  ],
})
