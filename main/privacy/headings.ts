/**
 * Which headings of a table's columns say who the rows are about. People join, shorten and lengthen the words as they
 * like: "Nome completo", "DT_NASC", "Patient's first name", "nomepaciente".
 */

const list = (text: string) => text.trim().split(/\s+/)

/** Who is meant. Alone each of them heads a column of names or numbers. */
const PERSON = list('paciente patient pac pcte participante_nome')
const OTHERS =
  list(`participante participant sujeito sujeto subject pessoa persona person voluntario volunteer mae madre
  mother pai padre father conjuge spouse filho filha hijo hija child aluno aluna crianca nino nina familiar parente relative
  cuidador cuidadora caregiver guardian medico medica physician doctor`)
const NAME = list('nome nomes name names nombre nombres nm')
const WHOLE_NAMES =
  list(`sobrenome sobrenomes surname surnames apellido apellidos lastname firstname fullname forename
  iniciais initials iniciales apelido nickname`)
const OF_NAME = list(
  'completo completa full first last middle given family maiden social civil proprio legal primeiro ultimo',
)
const BIRTH = list('nascimento nascido nascida nasc nascto nascim birth nacimiento nac nacido nacida')
const OF_BIRTH = list(
  'data dt date fecha fec f d dia day dd mm aa aaaa yy yyyy local lugar place cidade city ciudad municipio',
)
const RECORD = list('prontuario pront record registro reg mrn matricula historia nhc rghc nhs')
const OF_RECORD =
  list(`numero num nro no n number nr id codigo cod code medical medico hospitalar hospital hc clinico clinica
  identifier identificador identificacao identificacion`)
const CONTACT =
  list(`telefone telefones telefono tel fone phone celular cel mobile movil whatsapp whats email emails mail correo
  endereco enderecos address addresses direccion domicilio residencia rua logradouro calle cep zip`)
const OF_CONTACT =
  list(`contato contacto contact numero num number residencial casa home trabalho work comercial trabajo principal
  eletronico electronico electronic postal completo completa full codigo code e
  app cell street emergency emergencia`)
const DOCUMENTS = list(
  'cpf rg cns dni nie nif ssn passaporte passport pasaporte documento cartao carteira tarjeta security',
)
const OF_DOCUMENT = list('sus nacional saude salud sanitaria identidade identidad social')
/** Alone, these name people or dates as well. */
const ALONE = list('birthdate birthday dob dn responsavel responsables responsable')

const FILLERS = list(
  'o a os as do da de dos das del la el los las of the s to para e y and ou or no na 1 2 3 i ii',
)

const KNOWN = new Set(
  [
    ...[
      PERSON,
      OTHERS,
      NAME,
      WHOLE_NAMES,
      OF_NAME,
      BIRTH,
      OF_BIRTH,
      RECORD,
      OF_RECORD,
      CONTACT,
      OF_CONTACT,
      DOCUMENTS,
      OF_DOCUMENT,
    ],
    ALONE,
  ]
    .flat()
    .filter((word) => word.length > 1),
)

/** Each kind with the words that may stand beside it; another word makes something else of it, as in "name recall". */
const KINDS = [
  { core: WHOLE_NAMES, beside: [NAME, OF_NAME] },
  { core: NAME, beside: [OF_NAME] },
  { core: BIRTH, beside: [OF_BIRTH] },
  { core: RECORD, beside: [OF_RECORD] },
  { core: CONTACT, beside: [OF_CONTACT] },
  { core: DOCUMENTS, beside: [OF_RECORD, OF_DOCUMENT] },
  { core: ALONE, beside: [OF_RECORD, OF_NAME, OF_BIRTH] },
  { core: PERSON, beside: [OF_RECORD] },
].map(({ core, beside }) => ({
  core: new Set(core),
  // "Telefone da mãe" is as telling as "telefone".
  allowed: new Set([core, ...beside, PERSON, OTHERS, ALONE, FILLERS].flat()),
}))

export function identifiesPeople(heading: string): boolean {
  const words = wordsOf(heading)
  return KINDS.some(
    ({ core, allowed }) => words.some((word) => core.has(word)) && words.every((word) => allowed.has(word)),
  )
}

function wordsOf(heading: string): string[] {
  return heading
    .slice(0, 200)
    .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)
    .flatMap((word) => (KNOWN.has(word) ? word : (parted(word) ?? word)))
}

/** "nomecompleto" as its two words, "datanascimento" as its own; null for what isn't made of known ones. */
function parted(word: string): string[] | null {
  for (let end = word.length - 2; end >= 2; end--) {
    const start = word.slice(0, end)
    const rest = word.slice(end)
    if (!KNOWN.has(start)) continue
    const others = KNOWN.has(rest) ? [rest] : parted(rest)
    if (others) return [start, ...others]
  }
  return null
}
