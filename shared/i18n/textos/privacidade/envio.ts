import { textos } from '../../familia'

/** What a request to the assistant carries, item by item, and the consent to it. */
export default textos({
  'privacidade.egresso.bloqueado': [
    'O pedido não foi enviado, porque parece conter dados que identificam alguém: {achados}. Retire-os e tente de novo.',
    'The request was not sent, because it seems to hold data that identify somebody: {achados}. Remove them and try again.',
    'El pedido no se envió, porque parece contener datos que identifican a alguien: {achados}. Quítelos e inténtelo de nuevo.',
  ],
  'privacidade.envio.confirmacao_necessaria': [
    'O pedido não foi enviado: ele leva valores das suas tabelas e só sai com o seu acordo. Iriam: {itens}. Código deste envio: {digesto}.',
    'The request was not sent: it carries values of your tables and leaves only with your agreement. It would carry: {itens}. Code of this request: {digesto}.',
    'El pedido no se envió: lleva valores de sus tablas y solo sale con su acuerdo. Llevaría: {itens}. Código de este envío: {digesto}.',
  ],
  'privacidade.envio.digesto': [
    'Código deste envio: {digesto}',
    'Code of this request: {digesto}',
    'Código de este envío: {digesto}',
  ],
  'privacidade.envio.enviar': ['Enviar', 'Send', 'Enviar'],
  'privacidade.envio.item.amostra': [
    'primeiras linhas de {tabelas} tabela(s), com “…” no lugar de textos livres: {linhas}',
    'first lines of {tabelas} table(s), with “…” in place of free texts: {linhas}',
    'primeras líneas de {tabelas} tabla(s), con “…” en lugar de textos libres: {linhas}',
  ],
  'privacidade.envio.item.arquivos': [
    'nomes, tipos e tamanhos de {n} arquivo(s)',
    'names, kinds and sizes of {n} file(s)',
    'nombres, tipos y tamaños de {n} archivo(s)',
  ],
  'privacidade.envio.item.bids': [
    'contagem BIDS: {sujeitos} participante(s) e {sessoes} sessão(ões)',
    'BIDS counts: {sujeitos} participant(s) and {sessoes} session(s)',
    'recuento BIDS: {sujeitos} participante(s) y {sessoes} sesión(es)',
  ],
  'privacidade.envio.item.codigo': [
    'o código do editor, com {caracteres} caracteres',
    "the editor's code, {caracteres} characters",
    'el código del editor, con {caracteres} caracteres',
  ],
  'privacidade.envio.item.colunas': [
    '{colunas} nome(s) de coluna de {tabelas} tabela(s)',
    '{colunas} column name(s) of {tabelas} table(s)',
    '{colunas} nombre(s) de columna de {tabelas} tabla(s)',
  ],
  'privacidade.envio.item.faixas': [
    'o menor e o maior valor de {colunas} coluna(s)',
    'the smallest and the largest value of {colunas} column(s)',
    'el menor y el mayor valor de {colunas} columna(s)',
  ],
  'privacidade.envio.item.niveis': [
    '{valores} valor(es) distintos de {colunas} coluna(s)',
    '{valores} distinct value(s) of {colunas} column(s)',
    '{valores} valor(es) distintos de {colunas} columna(s)',
  ],
  'privacidade.envio.item.pasta': [
    'o nome da pasta: {nome}',
    "the folder's name: {nome}",
    'el nombre de la carpeta: {nome}',
  ],
  'privacidade.envio.item.prompt': [
    'o seu pedido, com {caracteres} caracteres',
    'your request, {caracteres} characters',
    'su pedido, con {caracteres} caracteres',
  ],
  'privacidade.envio.item.resumos': [
    'a estrutura de {n} arquivo(s)',
    'the structure of {n} file(s)',
    'la estructura de {n} archivo(s)',
  ],
  'privacidade.envio.pergunta': [
    'Este pedido leva valores das suas tabelas para fora deste computador. Enviar?',
    'This request carries values of your tables out of this computer. Send it?',
    'Este pedido lleva valores de sus tablas fuera de este equipo. ¿Enviarlo?',
  ],
  'privacidade.envio.titulo': ['Enviar ao assistente', 'Send to the assistant', 'Enviar al asistente'],
})
