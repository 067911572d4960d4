/*
 * Supplies the wording for building a cohort from a BIDS project, from the choice of project to
 * the result with its caveats, in Portuguese, English and Spanish order. The name, the clinical
 * table and the site column each come with a hint on what happens when the user leaves them alone:
 * the dataset's own name, the project's participants.tsv, or a column picked by its name.
 */
import { textos } from '../../familia'

/**
 * The two caveat texts split by count: “um” spells the number out and has no marker, while
 * “outros” needs {n}, so 3 gives “with 3 caveats”. The clinical table hint tells users that
 * columns are recognised by their values and that sub-017, P17 and 17 name one person; it must
 * stay in step with how codes are matched. The site hint quotes sample column names, and the
 * English one has “center” where the others have “centro”.
 */
export default textos({
  'coorte.montar.titulo': ['Montar coorte', 'Build cohort', 'Formar cohorte'],
  'coorte.montar.explicacao': [
    'Lê os participantes, as sessões e os arquivos de um projeto BIDS. Nada é copiado nem mudado.',
    'Reads the participants, sessions and files of a BIDS project. Nothing is copied or changed.',
    'Lee los participantes, las sesiones y los archivos de un proyecto BIDS. Nada se copia ni se cambia.',
  ],
  'coorte.montar.projeto': ['Projeto', 'Project', 'Proyecto'],
  'coorte.montar.projeto_vazio': [
    'Não há projeto nenhum. Registre antes em Meus dados a pasta do seu conjunto BIDS.',
    'There is no project. First register the folder of your BIDS dataset in My data.',
    'No hay ningún proyecto. Registre antes en Mis datos la carpeta de su conjunto BIDS.',
  ],
  'coorte.montar.nome': ['Nome', 'Name', 'Nombre'],
  'coorte.montar.nome_dica': [
    'Sem nome, vale o do conjunto de dados.',
    'Without a name, the dataset’s own is used.',
    'Sin nombre, vale el del conjunto de datos.',
  ],
  'coorte.montar.tabela': ['Tabela clínica', 'Clinical table', 'Tabla clínica'],
  'coorte.montar.tabela_dica': [
    'Opcional: o participants.tsv do projeto já é lido. Uma linha por pessoa ou por visita. Os valores dizem qual coluna traz as pessoas e qual traz as sessões: sub-017, P17 e 17 são a mesma pessoa.',
    'Optional: the project’s participants.tsv is read anyway. One row per person or per visit. The values tell which column holds the people and which the sessions: sub-017, P17 and 17 are the same person.',
    'Opcional: el participants.tsv del proyecto ya se lee. Una fila por persona o por visita. Los valores dicen qué columna trae a las personas y cuál las sesiones: sub-017, P17 y 17 son la misma persona.',
  ],
  'coorte.montar.tabela_nenhuma': ['Nenhuma', 'None', 'Ninguna'],
  'coorte.montar.escolher_tabela': ['Escolher', 'Choose', 'Elegir'],
  'coorte.montar.filtro_tabela': ['Tabelas', 'Tables', 'Tablas'],
  'coorte.montar.sitio': ['Coluna do sítio', 'Site column', 'Columna del sitio'],
  'coorte.montar.sitio_dica': [
    'Onde cada exame foi feito.',
    'Where each scan was made.',
    'Dónde se hizo cada examen.',
  ],
  'coorte.montar.sitio_auto': [
    'Escolhida pelo nome: site, centro, scanner…',
    'Chosen by its name: site, center, scanner…',
    'Elegida por el nombre: site, centro, scanner…',
  ],
  'coorte.montar.ressalvas.um': [
    'A coorte está montada, com uma ressalva',
    'The cohort is built, with one caveat',
    'La cohorte está formada, con una salvedad',
  ],
  'coorte.montar.ressalvas.outros': [
    'A coorte está montada, com {n} ressalvas',
    'The cohort is built, with {n} caveats',
    'La cohorte está formada, con {n} salvedades',
  ],
})
