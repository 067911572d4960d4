import { plain } from './names'

/** Whether a heading asks for nothing but who somebody is: "Nome do paciente" and "nomecompleto" do, "file name" doesn't. */
export function asksWho(heading: string): boolean {
  return ASKS_UNSPACED.test(heading) || onlyAsks(wordsOf(heading).join(''))
}

/** Whether a heading says whose a row is, be it by a code: "participant_id" and "caso", but not "type of patient". */
export function saysWhose(heading: string): boolean {
  const words = wordsOf(heading)
  const areOthers = words.some((word) => WHOSE.has(word)) && words.every((word) => WHOSE_OR_BESIDE.has(word))
  return areOthers || asksWho(heading)
}

/** Whether names stand beside a word, as beside "Patient" and "Telefone", but not beside "Número" and "nascimento". */
export function asksName(word: string): boolean {
  return wordsOf(word).some((one) => ASK_NAME.has(one))
}

function wordsOf(heading: string): string[] {
  const parted = heading.slice(0, 200).replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ')
  // "D.N." is "DN".
  const joined = plain(parted).replace(/(?<=\b[a-z])\.(?=[a-z]\b)/g, '')
  return joined.match(/[a-z]{2,}/g) ?? []
}

/** Whether letters are words of ours, one of which asks. Each place is looked at once, since "nomes" may be "no" and "mes", too. */
function onlyAsks(letters: string): boolean {
  // For each place that words lead to, whether one of them asks.
  const asked: (boolean | undefined)[] = [false]
  for (let start = 0; start < letters.length; start++) {
    if (asked[start] === undefined) continue
    for (let end = start + 2; end <= Math.min(start + LONGEST, letters.length); end++) {
      const word = letters.slice(start, end)
      const isBetween = LINKS.has(word) && start > 0 && end < letters.length
      if (isBetween || ANY.has(word)) asked[end] ||= asked[start] || ASKING.has(word)
    }
  }
  return asked[letters.length] === true
}

const list = (text: string) => text.trim().split(/\s+/)

/** Names, telephones, addresses, records and documents, in six languages. */
const ASKED = list(`
  nome nomes sobrenome iniciais paciente pacientes responsavel telefone celular endereco prontuario matricula filiacao carteirinha cpf rg cns
  name names surname forename lastname initials patient patients phone telephone mobile whatsapp email mail address record mrn ssn passport
  nombre nombres apellido apellidos iniciales responsable telefono movil correo direccion historia domicilio expediente cedula pasaporte dni nhc
  nom noms prenom initiales patiente courriel adresse passeport ipp
  vorname nachname zuname familienname patienten patientin telefon handy anschrift fallnummer
  cognome nominativo paziente pazienti iniziali cellulare recapito indirizzo residenza cartella
  naam registro passaporte tel cel fone cep
  postcode postal zip plz llama heissen heisst appelez chiama`)
const BIRTHS = list(`
  nascimento nascido nascida nasceu nasc aniversario birth birthday birthdate born dob nacimiento nacido nacida nacio nac cumpleanos
  naissance naiss geburtsdatum geburtstag geburt geboren geb nascita nato nata compleanno dn ddn`)
/** Who else is measured, and who belongs together. */
const PERSONS = list(`
  participante participantes sujeito voluntario voluntaria aluno aluna crianca atleta pessoa individuo caso identificacao familia
  participant participants subject subj volunteer student child athlete person individual case family fam pat pt chart
  sujeto alumno alumna nino persona identificacion
  sujet eleve enfant personne cas dossier famille
  teilnehmer proband schuler fall familie
  partecipante soggetto alunno bambino famiglia`)
const CODES = list('id codigo codice code cod numero num number nummer nr no')
/** What may stand beside them, and between. */
const BESIDE = list(`
  completo completa full first last middle given vor social data date dat dt dd mm aaaa yyyy fecha datum nm nu residencial home clinica
  study src street estudo estudio dia mes day month jour mois tag monat giorno mese what is your cual es su como se wie sie comment vous come si`)
const LINKS = new Set(list('do da de del di la el le il of the der des du and et und'))

const ASK_NAME = new Set([...ASKED, ...PERSONS])
const WHOSE = new Set([...PERSONS, ...CODES])
const WHOSE_OR_BESIDE = new Set([...WHOSE, ...BESIDE, ...LINKS])
const ASKING = new Set([...ASKED, ...BIRTHS])
const ANY = new Set([...ASKING, ...WHOSE, ...BESIDE])
const LONGEST = Math.max(...Array.from(ANY, (word) => word.length))
/** In writing that has no blanks between words. */
const ASKS_UNSPACED =
  /姓名|氏名|名前|患者|出生|生日|生年月日|电话|電話|住址|地址|身份证|病历号|이름|성명|생년월일|전화|주소/u
