import { spellingsOf } from './names'

const list = (text: string) => text.trim().split(/\s+/)

/** Births, telephones, addresses, records and documents. */
const NUMBERED =
  list(`nascimento nascido nascida nasceu nascita nato nata nasc nacimiento nacido nacida nacio nac naissance naiss birth birthday birthdate
  born dob geburtsdatum geburtstag geburt geboren geb aniversario cumpleanos telefone telefono telephone telefon phone celular whatsapp
  email mail correo courriel endereco address adresse direccion anschrift
  prontuario mrn nhc cpf dni ssn passaporte passport pasaporte record registro matricula expediente cedula filiacao carteirinha`)
const NAMED =
  list(`nome nomes name names nombre nombres nom naam sobrenome surname apellido apellidos lastname prenom vorname nachname
  iniciais iniciales initials dn ddn tel cel fone movil mobile cep rg cns paciente pacientes patient patients patienten responsavel responsable`)
/** Who else is measured, and who belongs together. */
const PERSONS =
  list(`participante participantes participant participants subject subj sujeito sujeto sujet voluntario voluntaria volunteer aluno aluna alumno
  alumna student crianca nino child atleta athlete pessoa persona person individuo individual caso case cas fall proband teilnehmer identificacao
  identificacion dossier familia family familie famille famiglia`)
const CODES = list('id codigo code cod numero num number nr no')
/** What may stand beside them, and between. */
const BESIDE =
  list(`completo completa full first last middle family given social data date dt dd mm aaaa yyyy fecha nm nu residencial home
  study src estudo estudio`)
const LINKS = list('do da de del la el of the der des du and')

const NUMBERS = new Set(NUMBERED)
const WHOSE = new Set([...PERSONS, ...CODES])
const WHOSE_OR_BESIDE = new Set([...WHOSE, ...BESIDE, ...LINKS])
const ASKING = [...NUMBERED, ...NAMED].join('|')
const ANY = [ASKING, ...WHOSE, ...BESIDE].join('|')
const BETWEEN = `(${LINKS.join('|')})*`
const ONLY_ASKS = new RegExp(`^((${ANY})${BETWEEN})*(${ASKING})(${BETWEEN}(${ANY}))*$`)
/** In writing that has no blanks between words. */
const ASKS_UNSPACED =
  /姓名|氏名|名前|患者|出生|生日|生年月日|电话|電話|住址|地址|身份证|病历号|이름|성명|생년월일|전화|주소/u

/** Whether a heading asks for nothing but who somebody is: "Nome do paciente" and "nomecompleto" do, "file name" doesn't. */
export function asksWho(heading: string): boolean {
  const joined = wordsOf(heading).join('')
  return ASKS_UNSPACED.test(heading) || (joined.length < 60 && ONLY_ASKS.test(joined))
}

/** Whether a heading has a word for a birth, a telephone, an address or a record, whatever else it says. */
export function tellsNumbers(heading: string): boolean {
  return ASKS_UNSPACED.test(heading) || wordsOf(heading).some((word) => NUMBERS.has(word))
}

/** Whether a heading says whose a row is, be it by a code: "participant_id", "caso" and "rater", but not "type of patient". */
export function saysWhose(heading: string): boolean {
  const words = wordsOf(heading)
  const areOthers = words.some((word) => WHOSE.has(word)) && words.every((word) => WHOSE_OR_BESIDE.has(word))
  return areOthers || asksWho(heading)
}

function wordsOf(heading: string): string[] {
  const parted = heading.slice(0, 200).replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ')
  // "D.N." is "DN".
  const joined = spellingsOf(parted)[0]!.replace(/(?<=\b[a-z])\.(?=[a-z]\b)/g, '')
  return joined.match(/[a-z]{2,}/g) ?? []
}
