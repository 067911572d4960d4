/**
 * Which headings of a table's columns say who the rows are about. People join, shorten and lengthen the words as they
 * like: "Qual é o seu nome?", "DT_NASC", "PatientsName", "nomepaciente".
 */

const list = (text: string) => text.trim().split(/\s+/)

/** Their names are often people's, too: "Olinda". */
const PLACES = `city comunidad cidade ciudad capital municipio town country pais state estado province provincia region regiao county district distrito neighborhood neighbourhood bairro
  barrio place lugar local location locality localidade localidad comuna departamento comarca freguesia concelho parish paroquia parroquia
  village borough suburb hometown birthplace naturalidade procedencia residence residencia delegacion poblacion site centro center centre`

/** Words that identify whatever stands beside them, but for the other things of which they are said: "test name". */
const TELLING = [
  {
    words:
      list(`nome name nombre nom naam sobrenome surname apellido lastname lname firstname fname fullname forename middlename vorname
      nachname familienname geburtsname prenom cognome nominativo voornaam achternaam iniciais initials iniciales apelido nickname apodo
      namn fornamn efternamn navn fornavn etternavn nimi sukunimi imie nazwisko jmeno prijmeni nume prenume isim soyad soyadi nama
      имя фамилия отчество фио піб прізвище име prezime نام ονομα επωνυμο ονοματεπωνυμο الاسم اسم שם नाम`),
    others:
      list(`test teste prueba recall recuerdo evocacao naming learning aprendizagem fluency fluencia generation scale escala
      questionnaire questionario cuestionario question pergunta pregunta instrument instrumento form formulario file arquivo archivo fichero folder pasta
      carpeta variable variavel column coluna columna field campo drug farmaco medicamento medicacao medication medicine remedio
      brand marca product produto common comum generic generico scientific treatment tratamento tratamiento exam exame examen
      procedure procedimento surgery cirurgia project projeto proyecto study estudo estudio hospital facility
      clinic institution instituicao institucion device aparelho equipo scanner station manufacturer model modelo software protocol
      protocolo sequence sequencia secuencia series serie sample amostra muestra task tarefa tarea stimulus estimulo item object
      objeto event evento visit visita session sessao sesion condition condicao condicion group grupo arm braco brazo category
      categoria class classe species especie gene protein proteina roi area structure estrutura struct estructura atlas
      label rotulo channel canal electrode eletrodo electrodo sensor network rede red disease doenca enfermedad
      school escola escuela company empresa bids image imagem imagen map mapa metric metrica measure medida
      subscale domain dominio food alimento unit unidade ward setor department trial tache epreuve fichier essai etude face
      target alvo association exercicio ejercicio exercise cientifico cientifica popular vulgar planta plant animal файла
      experiment experimento exp run scan dataset
      team strain linhagem linaje cepa cultivar breed raza raca trait plot plate batch well assay probe compound metabolite analyte marker biomarker parameter parametro
      indicator indicador index feature component cluster contrast pathway tract bundle base campus sede polo origem origen type tipo method metodo technique tecnica room sala song musica cancion film filme movie pelicula
      book livro libro storm hurricane furacao huracan club clube ship navio barco river rio lake lago park parque airport aeroporto
      aeropuerto variety variedade variedad dog cat horse cow monkey cao gato cavalo vaca macaco perro caballo laboratory laboratorio lab
      clinica maternidade maternidad colegio liceo instituto institute universidade universidad university faculdade facultad farm fazenda finca
      quinta granja hacienda rancho apiario vessel embarcacao embarcacion estacao estacion zona zone area abrigo refuge branch sucursal filial
      agencia store loja tienda library biblioteca edificio predio building praia playa beach creek arroyo porto puerto port caleta pozo huerto
      pomar orchard parcela turma ubs author autor ${PLACES}`),
  },
  {
    words:
      list(`nascimento nascido nascida nasc nascto nascim nacim fnac birth birthdate birthday dob nacimiento nacido nacida naissance
      geburtsdatum geburtstag geboren geboortedatum nascita fodelsedatum fodd fodselsdato syntymaaika urodzenia narozeni nasterii dogum lahir рождения γεννησης الميلاد לידה`),
    others:
      list(`weight peso length comprimento estatura altura talla height head cefalico perimetro order ordem orden rank year yr
      ano anio type tipo parto delivery apgar gestational gestacional idade edad age weeks semanas season cohort coorte complication
      complicacao asphyxia asfixia hypoxia hipoxia trauma injury preterm premature prematuro prematura live vivo vivant country pais sex sexo gender genero
      assigned asignado multiple first no rate taxa tasa ${PLACES}`),
  },
  {
    words:
      list(`telefone telefono telephone telefon phone celular cellphone whatsapp email correo courriel endereco address adresse
      direccion domicilio logradouro anschrift indirizzo telefonnummer telefoon puhelin adresa adres телефон адрес τηλεφωνο διευθυνση هاتف טלפון`),
    others:
      list(`por by via uso use usage time tempo tiempo hour hora frequency frequencia frecuencia addiction dependencia vicio mirada gaze
      movimiento movimento gradiente giro lectura viento memory recall count contagem recuento model ip no na en`),
  },
  {
    words:
      list(`prontuario pront mrn rghc nhc cpf dni nif ssn curp pesel passaporte passport pasaporte carteirinha cedula responsavel
      responsable acompanhante acompanante filiacao kin паспорт cuit niss bsn personnummer versichertennummer снилс`),
    others: [],
  },
]
/** Within texts that have no blanks between words. */
const UNSPACED =
  /姓名|氏名|名前|患者名|生年月日|出生|生日|电话|電話|手机|住所|住址|地址|身份证|住院号|病历号|病案号|カルテ|이름|성명|환자명|생년월일|전화|주소|연락처/u

const NUMBERS = list('numero num nro nu n no number nummer nr')
const CODES = list('id codigo cod code identifier identificador identificacao')
/** Who measures, treats or teaches others. */
const WORKERS =
  list(`medico medica physician doctor nurse enfermeiro enfermeira enfermero enfermera terapeuta therapist avaliador avaliadora evaluador evaluadora
  rater examinador examinadora examiner observador observadora observer professor professora profesor profesora teacher docente interviewer
  entrevistador entrevistadora treinador treinadora entrenador entrenadora coach operador operadora operator technician tecnico tester
  supervisor supervisora`)
const PEOPLE = [
  ...WORKERS,
  ...list(`paciente patient patienten pacient pac pacte pcte pt participante participant sujeito sujeto subject pessoa persona person voluntario
  volunteer mae madre mother pai padre father conjuge spouse filho filha hijo hija child crianca nino nina familiar parente relative
  cuidador cuidadora caregiver guardian tutor tutora aluno aluna alumno alumna student atleta athlete respondente respondent entrevistado
  entrevistada dono dueno owner wer quem quien who contato contacto contact 被験者 対象者 参加者 受试者`),
]

/** More of them. Beside other words they tell nothing, as in "Surgeon Volume". */
const STAFF = new Set(
  list(`anestesista anesthetist arztin befunder betreuer bewerter chirurg chirurgien chirurgienne chirurgin cirujana cirujano cirurgiao clinician coder
  codificador codificadora dentist dentista digitador digitadora encargada encargado evaluateur evaluatrice examinateur examinatrice infirmier
  infirmiere investigador investigadora investigator judge juez jueza juge juiz juiza lector lectora leitor leitora medecin nutricionista
  nutritionist operateur operatrice pesquisador pesquisadora reader referent researcher staff surgeon untersucher untersucherin`),
)
/** "Neurologista", "psicóloga" and "physiotherapist", but not "neurologia". */
const PROFESSION = /olog(ista?|[aeo]|ue|in)$|iatr(a|e|ist)$|terapeuta$|therapist$|arzt$/

/** Short or manifold words, which identify only where nothing else than such companions stands beside them. */
const ALONE = [
  {
    words:
      list(`paciente patient patienten pac pacte pcte nm medico medica physician doctor solicitante usuario usuaria username login
      paziente proband pacjent пациент ασθενης المريض 患者 病人`),
    beside: list(
      'completo completa full first last middle given family maiden social civil primeiro ultimo referring requesting',
    ),
  },
  {
    words: list('nac dn geb born naiss ddn рожд'),
    beside: list(
      'data dt date datum fecha fec fch дата on am f d dia day dd mm aa aaaa yy yyyy local lugar place',
    ),
  },
  {
    words: list(
      'record registro reg matricula nhs rg cns nie documento cartao tarjeta dossier expediente ficha rut',
    ),
    beside: list(
      'medical med hospitalar hospital hosp hc clinico clinica sus nacional saude salud identidade identidad social',
    ),
  },
  {
    words: list(
      'tel tfno tlf fone mobile mobil movil cellulare cel mail rua street calle cep zip postcode postal plz',
    ),
    beside: list('contato contacto contact residencial home casa work trabalho trabajo emergency emergencia'),
  },
  { words: list('historia'), needed: [...NUMBERS, 'clinica'], beside: [] },
  { words: list('security'), needed: ['social'], beside: [] },
  { words: list('card'), needed: list('health insurance'), beside: [] },
  {
    words: list('contact contato contacto'),
    beside: list('emergency emergencia preferido preferred details info dados datos forma'),
  },
  { words: ['pat'], needed: [...NUMBERS, ...CODES], beside: [] },
  // "Né(e) le".
  { words: list('ne'), needed: ['le'], beside: [] },
  {
    words: NUMBERS,
    needed: list(
      'hospital hosp hospitalar chart case unit admission accession atendimento internacao convenio insurance sus sns nhs utente afiliacion',
    ),
    beside: [],
  },
].map(({ words, needed, beside }) => ({
  words: new Set(words),
  needed: needed && new Set(needed),
  companions: new Set([words, needed ?? [], beside, NUMBERS, CODES, PEOPLE].flat()),
}))

/** What may stand between a word and the thing of which it is said. */
const LINKS = new Set(
  list('os as do da de dos das del la el los las of the to ao al at seu sua su your ou or and'),
)

const KINDS = TELLING.map(({ words, others }) => ({ words: new Set(words), others: new Set(others) }))
const PERSONS = new Set(PEOPLE)
const BY = new Set(['by', 'por', 'par', 'von'])
const OF_PLACES = new Set(list(PLACES))
const OF_THINGS = KINDS[0]!.others
/** Many of them are called after somebody: "Jack Russell" and "Fernão Pires". */
const OF_KINDS = new Set(
  list(`species especie taxon breed raza raca race ethnicity ethnic etnia cultivar variety variedad variedade casta cepa strain linhagem linaje
  brand marca make manufacturer fabricante vendor supplier fornecedor proveedor`),
)
const VARIABLES = new Set(list('variable variavel var column coluna columna field campo'))
const DESCRIPTIONS = new Set(
  list(
    'description descricao descripcion definition definicao definicion meaning significado label rotulo etiqueta',
  ),
)
/** Also written for several: "PatientsName". */
const ONES = new Set([...PEOPLE, ...TELLING.flatMap(({ words }) => words)])
const KNOWN = new Set(
  [
    ...KINDS.flatMap(({ words, others }) => [...words, ...others]),
    ...ALONE.flatMap(({ companions }) => [...companions]),
  ].filter((word) => word.length > 1),
)

/** A heading with a telling word identifies people, unless it is known to be said of something else. */
export function identifiesPeople(heading: string): boolean {
  // "DoB" and "WhatsApp" are one word, "nomeCompleto" is two.
  const parted = heading.replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
  return UNSPACED.test(heading) || [heading, parted].some(tellsOfPeople)
}

function tellsOfPeople(heading: string): boolean {
  const words = wordsOf(heading).filter((word) => word.length > 1 && !LINKS.has(word))
  const tells = words.some((word, i) =>
    KINDS.some(({ words: telling, others }) => {
      const beside = [words[i - 1] ?? '', words[i + 1] ?? '']
      return (
        telling.has(word) &&
        (beside.some((one) => PERSONS.has(one)) ||
          !beside.some((one) => others.has(one) || others.has(one.replace(/s$/, ''))))
      )
    }),
  )
  return (
    tells ||
    ALONE.some(
      ({ words: own, needed, companions }) =>
        words.some((word) => own.has(word)) &&
        (!needed || words.some((word) => needed.has(word))) &&
        words.every((word) => companions.has(word)),
    )
  )
}

/** Whether a column is about somebody, be it by a code. */
export function speaksOfPeople(heading: string): boolean {
  return wordsOf(heading).some((word) => PERSONS.has(word)) || asksForPeople(heading)
}

/** Whether somebody's name follows a word, as it does "rater" and "by", but not "mother" in "mother_white". */
export function isBeforeNames(word: string): boolean {
  return wordsOf(word).some((one) => BY.has(one) || isWorker(one))
}

/** Whether people stand below a heading: it is "rater" and no more, or says by whom, as "scored by". */
export function asksForPeople(heading: string): boolean {
  const words = wordsOf(heading)
  const arePeople = words.every((word) => PERSONS.has(word) || isWorker(word))
  return BY.has(words.at(-1) ?? '') || (words.length > 0 && arePeople)
}

function isWorker(word: string): boolean {
  return WORKERS.includes(word) || STAFF.has(word) || PROFESSION.test(word)
}

/** Whether a column lists things that have names, as "hospital" and "song" do. */
export function speaksOfThings(heading: string): boolean {
  return wordsOf(heading).some((word) => OF_THINGS.has(word) || OF_THINGS.has(word.replace(/s$/, '')))
}

const BIRTH = KINDS[1]!.words
const OF_ANIMALS = new Set(
  list(`animal animais animales mouse mice rat rats camundongo raton rata cage gaiola jaula litter ninhada camada breed brinco caravana
  cow vaca calf bezerro bezerra ternero ternera lamb cordeiro cordero piglet leitao lechon dog cao perro cat gato`),
)

/** Whether a heading asks when animals were born. */
export function asksBirthOfAnimals(heading: string, headings: unknown[]): boolean {
  const has = (text: unknown, some: Set<string>) =>
    typeof text === 'string' && wordsOf(text).some((word) => some.has(word))
  return has(heading, BIRTH) && headings.some((one) => has(one, OF_ANIMALS))
}

/** Whether a column tells breeds, brands and the like, and nobody. */
export function speaksOfKinds(heading: string): boolean {
  return wordsOf(heading).some((word) => OF_KINDS.has(word))
}

/** Whether a heading stands above what a code book says of each variable. */
export function describesVariables(heading: string, headings: string[]): boolean {
  const has = (text: string, some: Set<string>) => wordsOf(text).some((word) => some.has(word))
  return has(heading, DESCRIPTIONS) && headings.some((one) => has(one, VARIABLES))
}

/** Whether a column names places, and nobody. */
export function speaksOfPlaces(heading: string): boolean {
  const words = wordsOf(heading)
  return words.some((word) => OF_PLACES.has(word)) && !words.some((word) => PERSONS.has(word))
}

/** Whether a text is such a heading and nothing else: people are called "Nascimento", too. */
export function isHeadingOfPeople(text: string): boolean {
  return (
    identifiesPeople(text) &&
    wordsOf(text).every((word) => word.length < 2 || LINKS.has(word) || KNOWN.has(word))
  )
}

function wordsOf(heading: string): string[] {
  return (
    heading
      .slice(0, 200)
      .replace(/n[°º]|#/gi, ' number ')
      // This one grades tumours.
      .replace(/(?<!\p{L})WHO(?=[ _]\p{L})/gu, '')
      .normalize('NFKD')
      .replace(/\p{M}/gu, '')
      .toLowerCase()
      .replace(/ı/g, 'i')
      .replace(/(?<!\p{L})(\p{L})\.\s?(?=\p{L}(?!\p{L}))/gu, '$1')
      .replace(/e[ -]mail/g, 'email')
      // In French it is a number.
      .replace(/nombre(?=[ _]d(e[ _]|['’])\p{L}{3,}s(?!\p{L}))/gu, 'numero')
      .split(/[^\p{L}\p{N}]+/u)
      .filter(Boolean)
      .map((word) => {
        const one = word.replace(/s?\d*$/, '')
        return ONES.has(one) && !KNOWN.has(word) ? one : word
      })
      .flatMap((word) => (KNOWN.has(word) ? word : (parted(word) ?? word)))
  )
}

/** "numerodoprontuariodopaciente" has 28 letters. */
const LONGEST = 40

/** "nomecompleto" as its two words, "datanascimento" as its own; null for what isn't made of known ones. */
function parted(word: string): string[] | null {
  // Each further letter of "aaaa…" multiplies the ways of taking it apart.
  if (word.length > LONGEST) return null
  for (let end = word.length - 2; end >= 2; end--) {
    const start = word.slice(0, end)
    const rest = word.slice(end)
    if (!KNOWN.has(start)) continue
    const others = KNOWN.has(rest) ? [rest] : parted(rest)
    if (others) return [start, ...others]
  }
  return null
}
