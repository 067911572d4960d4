import { textos } from '../../familia'

export default textos({
  'erro.disco.cheio': ['o disco está cheio.', 'the disk is full.', 'el disco está lleno.'],
  'erro.disco.cota': [
    'a sua cota neste disco está esgotada.',
    'your quota on this disk is used up.',
    'su cuota en este disco está agotada.',
  ],
  'erro.disco.falha': [
    'o disco respondeu com um erro. Ele pode estar com defeito ou mal conectado.',
    'the disk answered with an error. It may be faulty or badly connected.',
    'el disco respondió con un error. Puede estar dañado o mal conectado.',
  ],
  'erro.disco.rascunho': [
    'Este trabalho não salvo não existe mais.',
    'This unsaved work no longer exists.',
    'Este trabajo sin guardar ya no existe.',
  ],
  'erro.disco.sem_permissao': [
    'falta permissão para gravar nesse lugar.',
    'there is no permission to write there.',
    'falta permiso para escribir en ese lugar.',
  ],
  'erro.disco.so_leitura': [
    'o disco só permite leitura.',
    'the disk can only be read.',
    'el disco es de solo lectura.',
  ],
  'erro.disco.sem_resposta': [
    '{pasta} não responde. Verifique a rede e tente de novo: o que está em outros discos continua disponível.',
    '{pasta} does not answer. Check the network and try again: what is on other disks remains available.',
    '{pasta} no responde. Compruebe la red e inténtelo de nuevo: lo que está en otros discos sigue disponible.',
  ],
  'erro.disco.sumiu': [
    '{caminho} não existe mais.',
    '{caminho} no longer exists.',
    '{caminho} ya no existe.',
  ],
  'erro.disco.preferencias': [
    'A mudança não foi guardada: {detalhe}',
    'The change was not saved: {detalhe}',
    'El cambio no se guardó: {detalhe}',
  ],
  'erro.disco.projetos': [
    'O arquivo {caminho} está danificado ou não abre ({detalhe}).',
    'The file {caminho} is damaged or does not open ({detalhe}).',
    'El archivo {caminho} está dañado o no se abre ({detalhe}).',
  ],
  'erro.disco.projeto': [
    'O projeto continua na lista: {detalhe}',
    'The project is still in the list: {detalhe}',
    'El proyecto sigue en la lista: {detalhe}',
  ],
})
