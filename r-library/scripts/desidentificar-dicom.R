#' id: desidentificar-dicom
#' title: Desidentificar cabeçalho DICOM (perfil PS3.15)
#' summary: Faz o que se costuma chamar de anonimizar: tira dos cabeçalhos DICOM o que identifica a
#'   pessoa, conforme parte do perfil básico do PS3.15, e grava cópias com um pseudônimo estável,
#'   um relatório por atributo e a conferência do que foi gravado. Não toca nos pixels.
#' description: Texto gravado dentro da imagem e o rosto da pessoa continuam nos pixels. O relatório lista as cópias que declaram ter texto na imagem; as outras podem ter também.
#' O registro desta execução, neste computador, guarda os nomes dos arquivos de origem, que podem identificar a pessoa. O pacote de proveniência e o relatório dão a cada um deles só um número e o começo do seu resumo SHA-256.
#' Além de 71 atributos do perfil, todo outro nome de pessoa é esvaziado, toda outra data é tratada como as do perfil, e todo outro identificador é trocado. Sai também o que se digita sobre a pessoa, o pedido, a visita e o procedimento, todo comentário, os endereços de rede e os códigos da equipe e do hospital. Onde um texto que fica traz o número da pessoa, o nome do hospital, uma data ou uma palavra de algum nome do cabeçalho, há X no lugar. O resultado lista os atributos em que ficaram textos.
#' Em PET sem datas, o estudo passa a começar às 12:00:00 de 01/01/1900, e a série, as imagens e a injeção guardam a distância a ele: assim o SUV continua a poder ser calculado. Anote antes o peso da pessoa, que sai do cabeçalho.
#' category: preparacao
#' inputs: dicom | 1 | * | Os arquivos DICOM de uma pessoa, uma sessão por vez. Um só arquivo vale
#'   por todos os dessa pessoa na pasta dele
#' param: pseudonimo | Pseudônimo | string |  | required=true, help=Toma o lugar do nome e do
#'   número da pessoa. Use o mesmo em todas as sessões dela. Letras, algarismos, hífen e
#'   sublinhado.
#' param: semente | Segredo do estudo | string |  | help=Dele saem os novos identificadores: o
#'   mesmo segredo dá os mesmos. Vazio: o do projeto em cuja pasta estão os arquivos. Fora de um
#'   projeto serve o pseudônimo, e quem tiver os arquivos de origem poderá refazer a ligação.
#' param: reter_datas | Manter datas deslocadas | boolean | false | help=Ligado: todas as datas
#'   andam o mesmo número de dias, e os intervalos entre visitas continuam certos. Desligado: as
#'   datas saem.
#' param: deslocamento_dias | Deslocamento das datas (dias) | integer | 0 | help=Só vale com as
#'   datas mantidas. Precisa ser negativo e o mesmo em todas as sessões da pessoa.
#' param: reter_descricoes | Manter descrições | boolean | false | help=Mantém as descrições do
#'   estudo, da série e do protocolo. São digitadas no aparelho e já se acharam nomes de pessoas
#'   nelas.
#' param: reter_privados | Manter atributos privados | boolean | false | help=Mantém todos os
#'   atributos próprios dos fabricantes, sem conferir um a um o que significam. Algumas análises de
#'   difusão precisam deles.
#' param: conferir | Conferir as cópias | boolean | true | help=Lê de novo cada cópia e confere
#'   atributo por atributo. Se algo que devia sair ficou, nada é entregue. O nome e o número da
#'   pessoa são procurados em toda cópia, mesmo com isto desligado.
#' tags: DICOM, privacidade, pseudônimo
#' estimatedTime: alguns segundos por mil arquivos
#' references: DICOM PS3.15: Security and System Management Profiles, Annex E (Attribute Confidentiality Profiles).

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# No message, title or file name here may hold anything of the source: neither values nor the files' names.

analysis <- function() {
  pseudonym <- read_pseudonym()
  shift <- read_shift()
  person <- find_person(tv_files())
  if (stands(person$words, tv_dicom_plain(pseudonym))) {
    tv_fail("O pseudônimo repete o nome ou o número da pessoa. Escolha outro e execute de novo.")
  }
  secret <- tv_param("semente")
  if (is.null(secret)) {
    secret <- pseudonym
    tv_warn(
      "Sem o segredo do estudo, os novos identificadores saem do pseudônimo: quem tiver os arquivos de origem pode refazer a ",
      "ligação. Ponha os arquivos na pasta de um projeto ou digite um segredo."
    )
  }
  rules <- list(
    pseudonym = pseudonym, shift = shift, descriptions = tv_param("reter_descricoes"), private = tv_param("reter_privados"),
    checked = tv_param("conferir"), profile = read_profile(), types = read_types(), uids = new.env(),
    dates = new.env(), starts = new.env()
  )

  # Until all of it is checked, nothing may look like a result.
  folder <- file.path(tv_out_dir(), "incompleto")
  dir.create(folder)
  on.exit(unlink(folder, recursive = TRUE))
  done <- list()
  copies <- 0
  places <- seq_along(person$files)
  for (block in split(places, (places - 1) %/% 50)) {
    sets <- Filter(is_image, lapply(block, read_elements, person))
    plans <- lapply(sets, plan_for, rules)
    learn_uids(sets, plans, rules$uids, secret)
    for (i in seq_along(sets)) {
      copies <- copies + 1
      copy <- file.path(folder, sprintf("%05d.dcm", copies))
      person$everybody <- everybody_in(sets[[i]], plans[[i]], person)
      done[[copies]] <- rewrite(sets[[i]], plans[[i]], copy, rules, person)
      check(copy, rules, person)
    }
    tv_progress(10 + 85 * max(block) / length(places), tv_counted(copies, "cópia conferida", "cópias conferidas"))
  }
  if (copies == 0) tv_fail("Nenhum destes arquivos tem uma imagem ou medida em DICOM que possa ser copiada.")
  final <- file.path(tv_out_dir(), pseudonym)
  if (!file.rename(folder, final)) tv_not_written(final)
  # Copies without a report of what was done to them aren't delivered.
  tryCatch(report(done, final, person, copies, rules), error = function(problem) {
    unlink(final, recursive = TRUE)
    stop(problem)
  })
}

read_pseudonym <- function() {
  pseudonym <- tv_param("pseudonimo")
  if (!grepl("^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$", pseudonym)) {
    tv_fail(
      "O pseudônimo só pode ter letras sem acento, algarismos, hífen e sublinhado, até 64 ao todo. Corrija-o e execute de novo."
    )
  }
  if (pseudonym == "incompleto") tv_fail("Este pseudônimo é uma palavra que o cartão usa. Escolha outro e execute de novo.")
  pseudonym
}

# NULL when dates are not kept.
read_shift <- function() {
  if (!tv_param("reter_datas")) return(NULL)
  shift <- tv_param("deslocamento_dias")
  if (shift >= 0) {
    tv_fail(
      "Para manter as datas, o deslocamento precisa ser um número negativo de dias, o mesmo em todas as sessões da pessoa. ",
      "Corrija-o e execute de novo."
    )
  }
  shift
}

# ---- Whose files these are ----

find_person <- function(chosen) {
  tv_progress(1, "Lendo de quem são os arquivos")
  alone <- length(chosen) == 1
  first <- identity_of(chosen[1])
  if (is.null(first)) tv_fail("O primeiro arquivo escolhido não é DICOM ou está danificado. Escolha outro e execute de novo.")
  files <- if (alone) list.files(dirname(chosen), full.names = TRUE) else chosen
  files <- files[!dir.exists(files)]
  told <- rep(NA_character_, length(files))
  for (i in seq_along(files)) {
    if (i %% 100 == 0) tv_progress(1 + 9 * i / length(files), "Lendo de quem são os arquivos")
    told[i] <- c(identity_of(files[i]), NA)[1]
  }
  readable <- !is.na(told)
  if (!alone && !all(readable)) {
    tv_fail(
      "O ", which(!readable)[1], "º arquivo escolhido não é DICOM ou está danificado. Tire-o ou copie-o de novo, e execute."
    )
  }
  # Most files of a folder say the same.
  tellings <- unique(c(first, told[readable]))
  parts <- strsplit(paste0(tellings, "\n"), "\n", fixed = TRUE, useBytes = TRUE)
  people <- lapply(parts, function(part) do.call(tv_dicom_person, as.list(tv_dicom_texts(part[1:4], part[5]))))
  its <- tv_same_as_first(people)
  same <- told %in% tellings[its]
  if (!alone && !all(same)) {
    tv_fail(
      "Há arquivos de mais de uma pessoa: o ", which(!same)[1], "º escolhido difere do primeiro no nome, no número, no sexo ou na data ",
      "de nascimento. Escolha os de uma só. Se for a mesma, com dados escritos de outro modo, execute cada sessão à parte com o mesmo ",
      "pseudônimo."
    )
  }
  declared <- vapply(parts[its], `[`, "", 5)
  names <- read_all(vapply(parts[its], `[`, "", 1), declared)
  numbers <- read_all(vapply(parts[its], `[`, "", 2), declared)
  # Some write the name there too.
  named <- !grepl("[0-9]", numbers, useBytes = TRUE)
  names <- c(names, numbers[named])
  numbers <- c(numbers[!named], written_dates(vapply(people[its], `[[`, "", "birth")))
  words <- words_in(names)
  compared <- unlist(lapply(people[its], `[[`, "words"), recursive = FALSE)
  written_out <- Filter(function(word) nzchar(word$initial), compared)
  short <- grep("^..$", unlist(lapply(written_out, `[[`, "forms")), value = TRUE)
  list(
    files = files[same], alone = alone, others = sum(readable & !same), unreadable = sum(!readable),
    nameless = !any(vapply(people[its], function(one) length(one$words) > 0, NA)),
    numberless = !any(vapply(people[its], function(one) nzchar(one$number), NA)),
    words = pattern_of(words, numbers, 3), long = pattern_of(words_in(names, apart = TRUE), numbers, 5),
    numbers = pattern_of(NULL, numbers, 3), short = pattern_of(short, NULL, 2)
  )
}

# With what people are told of the file in place of its name.
read_elements <- function(place, person) {
  name <- paste0("arquivo ", place, " de ", length(person$files), if (person$alone) ", na ordem dos nomes")
  set <- tv_dicom_elements(person$files[place])
  if (is.null(set)) tv_damaged(name)
  c(set, name = name)
}

# The name, number, birth date and sex as they are stored, and in which characters, a line each.
identity_of <- function(path) {
  set <- if (tv_can_open(path)) tv_dicom_elements(path, until = 0x0010)
  if (is.null(set)) return(NULL)
  texts <- vapply(c(0x00100010, 0x00100020, 0x00100030, 0x00100040, CHARACTERS), outer_text, "", set = set)
  paste(gsub("\n", " ", texts, fixed = TRUE, useBytes = TRUE), collapse = "\n")
}

# What an element outside sequences says, "" when there is none.
outer_text <- function(set, tag) c(texts_of(set, which(set$tags == tag & set$depth == 0)), "")[1]

# The digits of dates in each order in which people write them.
written_dates <- function(dates) {
  dates <- unique(dates[nchar(dates) %in% c(6, 8)])
  unique(c(dates, sub("(.+)(..)(..)", "\\3\\2\\1", dates), sub("(.+)(..)(..)", "\\2\\3\\1", dates)))
}

# The words of names as they may stand in other texts, both plain.
words_in <- function(names, ...) {
  written <- unlist(strsplit(tolower(names), "[=\\\\]"))
  # All that ASCII has but letters, digits and "?".
  parts <- strsplit(unique(tv_dicom_plain(written)), "[\\x01-/:->@\\[-`{-~\u3000\u30fb\u00b7]+", perl = TRUE)
  words <- unique(as.character(unlist(c(parts, lapply(parts, joined, ...)))))
  # Without blanks, the last two characters mostly are what somebody is called.
  words <- c(words, sub("^.+(?=..$)", "", grep(paste0("^", UNSPACED, "{3,}$"), words, value = TRUE, perl = TRUE), perl = TRUE))
  # "Mueller" may be "M\u00fcller" elsewhere, but "Paes" is no "PAS".
  words <- unique(c(words, gsub("(?<=[ou])e(?=[a-z])|(?<=a)[ae](?=[a-z])", "", words[nchar(words) > 4], perl = TRUE)))
  words[nchar(gsub("?", "", words, fixed = TRUE), "bytes") >= 3 & !grepl(UNREAD, words, fixed = TRUE)]
}

# Short words two at a time, which letters touch there: "AnaLima". "Li" alone is in many texts, and "Li Na" in few.
joined <- function(words, apart = FALSE) {
  # A name has few of them.
  short <- utils::head(words[is_short(words) & nchar(words) > 1], 20)
  pairs <- expand.grid(one = short, other = short, stringsAsFactors = FALSE)
  all_tiny <- all(nchar(words) == 2)
  pairs <- pairs[pairs$one != pairs$other & (all_tiny | nchar(pairs$one) > 2 | nchar(pairs$other) > 2), ]
  c(paste0(pairs$one, pairs$other), if (apart || all_tiny) paste(pairs$one, pairs$other))
}

is_short <- function(words) nchar(words, "bytes") < 5 & !grepl(UNSPACED, words, perl = TRUE)

UNSPACED <- "[\\p{Han}\\p{Hiragana}\\p{Katakana}\\p{Hangul}\\p{Thai}]"
# A letter of any other writing.
SPACED <- "[^\\P{L}\\p{Han}\\p{Hiragana}\\p{Katakana}\\p{Hangul}\\p{Thai}]"

# Latin names as others may write them: "M\u00fcller" as "Mueller", "OConnor" as "O'Connor", and "Xiaodong" as "Xiao Dong". On either
# side "?" may stand for letters with accents.
spellings_of <- function(words) {
  words <- chartr("?", "L", words)
  marked <- gsub("(?<=a)(?=[b-df-z])", "A", gsub("(?<=[ou])(?=[a-df-z])", "E", words, perl = TRUE), perl = TRUE)
  between <- gsub("(?<=.)(?=[a-z])", "['\u2019]?", marked, perl = TRUE)
  long <- nchar(words) > 5
  between[long] <- gsub("['", "[- '", between[long], fixed = TRUE)
  lost <- gsub("([aceinou])", "(?:\\1|[?]+)", between)
  gsub("L", "[aceinou?]+", gsub("A", "[ae]?", gsub("E", "e?", lost, fixed = TRUE), fixed = TRUE), fixed = TRUE)
}

# Many elements hold 16 letters, and cut off what is longer: "Vicente Chiribog".
cut_off <- function(word) {
  left <- 4:min(15, nchar(word) - 1)
  paste0("(?<=^.{", 16 - left, "})(?<!", SPACED, ")", substring(word, 1, left), "$")
}

# Short words count unless letters touch them: "Ana" is in "ANA2021", and no part of "anatomia". Numbers count unless digits do.
# Where no blanks part words, one character may be a name.
pattern_of <- function(words, numbers, shortest) {
  # What goes on without end is looked for in pieces, and goes with all that follows one.
  endless <- c(words[nchar(words) > LONGEST], tv_dicom_plain(numbers[nchar(numbers) > LONGEST]))
  words <- words[nchar(words) <= LONGEST]
  numbers <- numbers[nchar(numbers) <= LONGEST]
  words <- words[nchar(words, "bytes") >= shortest]
  numbers <- tv_dicom_plain(numbers[nchar(numbers, "bytes") >= shortest])
  # "Li Na" may be "LI_NA" elsewhere, or "Li^Na".
  quoted <- function(texts) paste0("\\Q", gsub(" ", "\\E[ _.,^-]{1,2}\\Q", texts, fixed = TRUE), "\\E", recycle0 = TRUE)
  short <- is_short(words) | grepl("[ ?]", words)
  latin <- grepl("^[a-z?]{4,}$", words)
  cut <- unlist(lapply(grep("^[a-z]{5,}$", words, value = TRUE), cut_off))
  words <- ifelse(latin, spellings_of(words), quoted(words))
  parts <- c(
    cut,
    paste0(quoted(unique(unlist(lapply(endless, pieces_of)))), "[\\p{L}\\p{N}]*", recycle0 = TRUE),
    words[!short],
    paste0("(?<!", SPACED, ")", words[short], "(?!", SPACED, ")", recycle0 = TRUE),
    paste0("(?<![0-9])", c(quoted(numbers), digits_of(numbers)), "(?![0-9])", recycle0 = TRUE)
  )
  if (length(parts) == 0) return("(?!)")
  # A single expression can't hold the thousands of words that somebody wrote in place of a name.
  paste(tapply(parts, cumsum(nchar(parts)) %/% 2000, paste, collapse = "|"), collapse = NEXT)
}

# Parts a pattern's expressions.
NEXT <- "\036"
expressions_in <- function(pattern) strsplit(pattern, NEXT, fixed = TRUE)[[1]]

LONGEST <- 64
pieces_of <- function(word) substring(word, seq(1, nchar(word) - 15, 16), seq(16, nchar(word), 16))

# HC0048213 is also written 48213 or 48.213: patterns of the digits that say as much alone.
digits_of <- function(numbers) {
  numbers <- c(numbers, gsub("[ ./-]", "", numbers, useBytes = TRUE))
  digits <- unlist(regmatches(numbers, gregexpr("[0-9]+", numbers, useBytes = TRUE)))
  digits <- unique(sub("^0+", "", digits))
  digits <- digits[nchar(digits) >= 5]
  paste0("0*", gsub("(?<=.)(?=.)", "[ ./-]?", digits, perl = TRUE), recycle0 = TRUE)
}

# ---- What becomes of each element ----

read_profile <- function() {
  path <- file.path(Sys.getenv("TV_LIB_DIR"), "data", "dicom-profile.txt")
  profile <- utils::read.table(path, sep = "|", colClasses = "character", col.names = c(
    "label", "keyword", "type", "code", "action", "option", "kept"
  ))
  chosen <- c(datas = tv_param("reter_datas"), descricoes = tv_param("reter_descricoes"))
  takes <- profile$option %in% names(chosen)[chosen]
  profile$action[takes] <- ifelse(profile$kept[takes] == "manter", "escolhido", profile$kept[takes])
  profile$tag <- as.numeric(paste0("0x", gsub("\\W", "", profile$label)))
  profile
}

read_types <- function() {
  lines <- tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "dicom-types.txt"))
  parts <- strsplit(lines[!startsWith(lines, "#")], " ")
  elements <- unlist(lapply(parts, `[`, -1))
  keyword <- substring(elements, 10)
  data.frame(
    type = rep(vapply(parts, `[`, "", 1), lengths(parts) - 1), tag = as.numeric(paste0("0x", substr(elements, 1, 8))), keyword,
    # What a device says of itself.
    device = grepl("Manufacturer|ModelName|Software|ImplementationVersion|SequenceName|PrivateCreator", keyword)
  )
}

# Types of which a text may be.
TEXTS <- c("SH", "LO", "UC", "ST", "LT", "UT", "CS", "AE", "AS", "UR")

# Types that can't tell a person, though the digits of the number may stand there.
NUMBERS <- c(
  "DS", "IS", "US", "SS", "UL", "SL", "UV", "SV", "FL", "FD", "AT", "OF", "OD", "OL", "OV", "UI", "kind", "DA", "TM", "DT", "AS"
)

# An action for each element, and what it is by type.
plan_for <- function(set, rules) {
  tags <- set$tags
  type <- set$types
  entry <- match(tags, rules$types$tag)
  known <- rules$types$type[entry]
  untold <- !is.na(known) & (type %in% c("", "UN") | known == "kind")
  type[untold] <- known[untold]
  group <- tags %/% 65536
  private <- group %% 2 == 1
  leaf <- set$last == seq_along(tags) & group != 0xfffe
  action <- rep("manter", length(tags))
  typed <- type %in% c("LT", "ST", "UT") & !private | type %in% c("SH", "LO", "UC") & group %in% TYPED
  action[type == "PN" | typed] <- "zerar"
  action[type == "UI"] <- "uid"
  # Devices and servers are called after their hospital.
  action[type %in% c("AE", "UR")] <- "remover"
  action[type %in% c("DA", "DT")] <- if (is.null(rules$shift)) "zerar" else "deslocar"
  action[type == "TM"] <- if (is.null(rules$shift)) "zerar" else "escolhido"
  # What a file must have can't be left empty.
  demanding <- needs_all(set)
  filled <- set$end >= set$from
  if (demanding) action[action == "zerar" & filled] <- "substituir"
  row <- match(tags, rules$profile$tag)
  listed <- !is.na(row)
  action[listed] <- rules$profile$action[row[listed]]
  if (demanding) action[listed & action == "remover" & grepl("D", rules$profile$code[row]) & filled] <- "substituir"
  times <- if (is.null(rules$shift)) paced(set, rules$starts) else rep(NA_character_, length(tags))
  action[!is.na(times)] <- "acompanhar"
  action[!leaf & !action %in% "remover"] <- "manter"
  # Codes that say who the staff and the hospital are.
  action[known %in% "SQ"] <- "remover"
  action[known %in% "SQ2"] <- "zerar"
  action[tags %% 65536 == 0 & group != 2 | group %/% 256 %in% DRAWN | tags %in% CLAIMS] <- "remover"
  if (!rules$private) action[private] <- "remover"
  creator <- private & tags %% 65536 %in% 0x10:0xff
  for (i in which(action %in% c("remover", "zerar") & set$last > seq_along(tags))) leaf[i:set$last[i]] <- FALSE
  list(action = action, type = type, leaf = leaf, private = private, times = times, device = rules$types$device[entry] %in% TRUE | creator)
}

# Groups in which people type: on the patient, a trial, the order, the visit and the procedure.
TYPED <- c(0x10, 0x12, 0x32, 0x38, 0x40)
# Curves and planes over the image, whose groups begin with these.
DRAWN <- c(0x50, 0x60)
# What somebody did to the header before, in codes that may claim more of the profile, and signatures, which no longer hold and name
# who signed.
CLAIMS <- c(0x00120064, 0x4ffe0001, 0xfffafffa)

# Plain images do without dates of their own. Those of the enhanced kind, PET, documents and curves may not.
needs_all <- function(set) 0x52009229 %in% set$tags || !0x00280010 %in% set$tags || is_pet(set)

# Of one slice, of many, and of many that were single ones.
is_pet <- function(set) {
  any(texts_of(set, which(set$tags == 0x00080016 & set$depth == 0)) %in% paste0("1.2.840.10008.5.1.4.1.1.", c("128", "130", "128.1")))
}

# Lists of files name everybody; whole documents within a file can't be searched.
is_image <- function(set) !any(c(0x00041220, 0x00420011) %in% set$tags)

# In PET what has decayed since the injection follows from the times. So the study begins at noon of the first day of 1900, and
# series, images and injection are as long before or after it as they were: their new texts, and NA for all other elements. Where
# a file doesn't tell when the study began, the next best time counts, and all of the exam go by that of its first file.
paced <- function(set, starts) {
  new <- rep(NA_character_, length(set$tags))
  outside <- set$depth == 0 & set$end >= set$from
  if (!is_pet(set)) return(new)
  days <- match(DAYS, ifelse(outside, set$tags, NA))
  times <- match(DAYS + 16, ifelse(outside, set$tags, NA))
  day <- day_of(texts_of_known(set, days))
  time <- seconds_of(texts_of_known(set, times))
  first <- which(!is.na(time))[1]
  if (is.na(first)) return(new)
  since <- function(day, time) ifelse(is.na(day) | is.na(at$day), 0, day - at$day) * 86400 + time - at$time + 43200
  exam <- paste("exam", exam_of(set))
  if (is.null(starts[[exam]])) starts[[exam]] <- list(day = day[first], time = time[first])
  at <- starts[[exam]]

  hours <- which(set$tags %in% c(DAYS + 16, INJECTED) & set$end >= set$from)
  new[hours] <- time_text(since(NA, seconds_of(texts_of(set, hours))))
  known <- !is.na(days) & !is.na(time)
  new[days[known]] <- day_text(since(day, time)[known])
  moments <- which(set$tags %in% MOMENTS & set$end >= set$from)
  texts <- texts_of(set, moments)
  texts[!grepl("^[0-9]{8}[0-9.:]*([+-][0-9]{4})?$", texts, useBytes = TRUE)] <- ""
  # Those of another time zone than the file's are told in the file's.
  ahead <- zone_of(texts) - zone_of(outer_text(set, 0x00080201))
  texts <- sub("[+-].*", "", texts)
  seconds <- since(day_of(substr(texts, 1, 8)), seconds_of(substring(texts, 9))) - ifelse(is.na(ahead), 0, ahead)
  new[moments] <- ifelse(is.na(seconds), NA, paste0(day_text(seconds), time_text(seconds)))
  new
}

# Of study, series, acquisition and image. Sixteen further on are their times.
DAYS <- 0x00080020 + 0:3
INJECTED <- c(0x00181072, 0x00181073)
# Day and time of acquisition, injection, frames and what their decay is corrected to. The last are GE's own: of the scan, and of the
# dose measured, given and left over.
MOMENTS <- c(
  0x0008002a, 0x00181078, 0x00181079, 0x00189074, 0x00189151, 0x00189701, 0x0009100d, 0x00091039, 0x0009103b, 0x0009103d
)

# The seconds by which times that end in "+0100" are ahead of universal time; NA for others.
zone_of <- function(texts) ifelse(grepl("-", texts, fixed = TRUE), -1, 1) * seconds_of(sub(".*[+-]", "", texts))

texts_of_known <- function(set, places) ifelse(is.na(places), "", texts_of(set, ifelse(is.na(places), 1, places)))

day_of <- function(texts) as.numeric(as.Date(gsub(".", "", texts, fixed = TRUE), "%Y%m%d"))

seconds_of <- function(texts) {
  digits <- gsub(":", "", texts, fixed = TRUE)
  digits[!grepl("^[0-9]{2}([0-9]{2}([0-9]{2}([.][0-9]+)?)?)?$", digits, useBytes = TRUE)] <- NA
  part <- function(from, to) as.numeric(paste0("0", substr(digits, from, to)))
  ifelse(is.na(digits), NA, part(1, 2) * 3600 + part(3, 4) * 60 + part(5, 99))
}

day_text <- function(seconds) format(as.Date("1900-01-01") + floor(round(seconds, 6) / 86400), "%Y%m%d")

time_text <- function(seconds) {
  rest <- round(seconds, 6) %% 86400
  text <- sprintf("%02.0f%02.0f%09.6f", rest %/% 3600, rest %/% 60 %% 60, rest %% 60)
  ifelse(is.na(rest), NA, sub("[.]0+$", "", text))
}

dummy_of <- function(type) {
  switch(type, DA = "19000101", TM = "000000", DT = "19000101000000", "REMOVED")
}

# The values of elements as texts, byte by byte.
texts_of <- function(set, places) {
  bytes <- set$bytes
  from <- set$from
  end <- set$end
  texts <- vapply(places, function(i) {
    if (end[i] < from[i]) return("")
    value <- bytes[from[i]:end[i]]
    value[value == 0] <- as.raw(32)
    rawToChar(value)
  }, "")
  gsub("^ +| +$", "", texts, useBytes = TRUE)
}

# ---- New values ----

is_standard <- function(uids) grepl("^1\\.2\\.840\\.10008(\\.|$)", uids)

learn_uids <- function(sets, plans, known, secret) {
  old <- unlist(Map(function(set, plan) texts_of(set, which(plan$action == "uid")), sets, plans))
  old <- unique(unlist(strsplit(as.character(old), "\\", fixed = TRUE, useBytes = TRUE)))
  old <- setdiff(old[nzchar(old) & !is_standard(old)], names(known))
  if (length(old) == 0) return(invisible())
  new <- paste0("2.25.", decimal_of(substr(tv_hmac(secret, old), 1, 32)))
  for (i in seq_along(old)) known[[old[i]]] <- new[i]
}

# Hexadecimal numbers of 128 bits in decimal digits.
decimal_of <- function(digits) {
  limbs <- matrix(0, length(digits), 7)
  for (i in 1:8) {
    carry <- strtoi(substr(digits, 4 * i - 3, 4 * i), 16)
    for (k in 1:7) {
      sum <- limbs[, k] * 65536 + carry
      limbs[, k] <- sum %% 1e6
      carry <- sum %/% 1e6
    }
  }
  text <- do.call(paste0, lapply(7:1, function(k) sprintf("%06.0f", limbs[, k])))
  sub("^0+(?=.)", "", text, perl = TRUE)
}

new_uid <- function(text, known) {
  parts <- strsplit(text, "\\", fixed = TRUE, useBytes = TRUE)[[1]]
  own <- nzchar(parts) & !is_standard(parts)
  parts[own] <- unlist(mget(parts[own], known))
  paste(parts, collapse = "\\")
}

# A date that is not told to the day can't be moved by days.
moved <- function(text, shift) {
  if (grepl("[^ -~]", text, useBytes = TRUE)) return("")
  parts <- gsub("^([0-9]{4})[.]([0-9]{2})[.]([0-9]{2})$", "\\1\\2\\3", strsplit(text, "\\", fixed = TRUE)[[1]])
  days <- as.Date(ifelse(grepl("^[0-9]{8}", parts), substr(parts, 1, 8), NA), "%Y%m%d") + shift
  paste(ifelse(is.na(days), "", paste0(format(days, "%Y%m%d"), substring(parts, 9))), collapse = "\\")
}

new_value <- function(action, type, text, rules) {
  value <- switch(action,
    zerar = "", pseudonimo = rules$pseudonym, substituir = dummy_of(type), uid = new_uid(text, rules$uids),
    deslocar = moved(text, rules$shift), acompanhar = text
  )
  if (action %in% c("deslocar", "acompanhar") && nzchar(value)) rules$dates[[value]] <- TRUE
  padded(value, if (type == "UI") 0 else 32)
}

padded <- function(text, filler = 32) {
  bytes <- charToRaw(text)
  if (length(bytes) %% 2 == 1) c(bytes, as.raw(filler)) else bytes
}

# What is looked for in the texts that stay: whose file it is, whom else it names, and what else tells who that is.
everybody_in <- function(set, plan, person) {
  declared <- declared_in(set)
  names <- unique(texts_of(set, which(plan$type == "PN")))
  others <- unique(texts_of(set, which(set$tags %in% TELLING)))
  dates <- unique(substr(texts_of(set, which(plan$type %in% c("DA", "DT"))), 1, 8))
  # "14/03/21"
  dates <- c(dates, substring(dates, 3))
  once(c(names, "", others, "", dates, "", declared), {
    others <- unique(unlist(strsplit(read_all(others, declared), "\\", fixed = TRUE)))
    paste(
      person$words, pattern_of(words_in(read_all(names, declared)), NULL, 3), pattern_of(NULL, c(others, written_dates(dates)), 5),
      sep = NEXT
    )
  })
}

# The numbers of the order, the admission and the person elsewhere, the hospital's name, and the person's address and telephone.
TELLING <- c(0x00080050, 0x00080080, 0x00100020, 0x00101000, 0x00101040, 0x00102154, 0x00380010)

CHARACTERS <- 0x00080005
declared_in <- function(set) c(unique(texts_of(set, which(set$tags == CHARACTERS))), "")

# Most files of a folder say the same: what follows from some texts is worked out once.
once <- function(texts, result) {
  key <- paste(texts, collapse = "\n")
  at <- match(key, KNOWN$keys)
  if (!is.na(at)) return(KNOWN$results[[at]])
  KNOWN$results <- c(KNOWN$results, list(result))
  KNOWN$keys <- c(KNOWN$keys, key)
  result
}

KNOWN <- new.env()

# In which characters texts may be written: many files say nothing of it, or something wrong. What reads as UTF-8 hardly ever is
# anything else.
characters_in <- function(texts, declared) unique(c(declared, if (!all(validUTF8(texts))) tv_dicom_characters))

# All that texts may say. Control characters may part words or stand within them.
read_all <- function(texts, declared) {
  texts <- unique(repaired(c(texts, gsub(CONTROL, " ", texts, useBytes = TRUE))))
  unique(as.character(unlist(lapply(texts, function(text) read_in(text, characters_in(text, declared))))))
}

CONTROL <- "[\x01-\x08\x0e-\x1a\x1c-\x1f]"

# Texts without what earlier software did to them: "Jo\ufffdo" is "Jo?o" here, and UTF-8 that was taken for Latin 1 and written anew
# can be read again.
repaired <- function(texts) {
  odd <- grepl("[^\t-\r\x1b -~]", texts, useBytes = TRUE)
  if (!any(odd)) return(texts)
  some <- gsub("\xef\xbf\xbd", "?", gsub(CONTROL, "", texts[odd], useBytes = TRUE), fixed = TRUE, useBytes = TRUE)
  for (set in c("latin1", "CP1252")) {
    once <- iconv(some, "UTF-8", set, mark = FALSE)
    twice <- !is.na(once) & validUTF8(once)
    some[twice] <- once[twice]
  }
  replace(texts, odd, some)
}

# Texts as each set of characters reads them. What a set doesn't have was not lost before.
read_in <- function(texts, characters) {
  read <- lapply(characters, function(set) tv_dicom_texts(texts, set))
  if (all(validUTF8(texts))) read else lapply(read, gsub, pattern = "?", replacement = UNREAD, fixed = TRUE)
}

UNREAD <- "\ufffd"

# Whether a pattern stands in texts, however they are written.
found_in <- function(pattern, texts, declared) {
  read <- function(some) {
    readings <- readings_of(texts[some], characters_in(texts[some], declared))
    Reduce(`|`, lapply(readings, stands, pattern = pattern))
  }
  clear <- validUTF8(texts)
  found <- logical(length(texts))
  for (some in list(clear, !clear)) {
    if (any(some)) found[some] <- once(c(pattern, declared, texts[some]), read(some))
  }
  found
}

readings_of <- function(texts, characters) {
  read <- read_in(texts, characters)
  # Of UTF-8 that was cut, or stands among other bytes, the rest can be read.
  if (!all(validUTF8(texts))) read <- c(read, list(iconv(texts, "UTF-8", "UTF-8", sub = " ")))
  read <- unique(lapply(unique(read), function(texts) tv_dicom_plain(gsub(NO_LETTER, " ", texts, perl = TRUE, useBytes = TRUE))))
  # "S O U Z A", and two bytes a letter, of which one was zero.
  spaced <- lapply(read, function(texts) gsub("(?<![^ ])([^ ]) (?=[^ ]( |$))", "\\1", texts, perl = TRUE))
  unique(c(read, spaced))
}

# A long text in stretches that overlap by more than a name takes: the time that R needs for one grows with the square of its length.
stretches_of <- function(text) {
  bytes <- charToRaw(text)
  from <- seq(1, max(1, length(bytes) - 500), 10000)
  vapply(from, function(i) rawToChar(bytes[i:min(length(bytes), i + 10499)]), "")
}

# U+FFFE, U+FFFF and what lies beyond U+10FFFF: iconv() lets them pass as UTF-8, but tolower() stops at them.
NO_LETTER <- "\\xef\\xbf[\\xbe\\xbf]|\\xf4[\\x90-\\xbf][\\x80-\\xbf]{2}|[\\xf5-\\xff][\\x80-\\xbf]*"

# Elements in which somebody's name or the person's number stands, and the patterns that found it there. Bytes that are no text can't be
# covered, and are searched in copies only ("bytes").
naming <- function(set, plan, person, bytes = FALSE) {
  places <- which(plan$leaf & !plan$type %in% NUMBERS & plan$action %in% c("manter", "escolhido") & set$end > set$from)
  # Without the name of its characters no text could be read.
  places <- setdiff(places, c(set$pixels, which(set$tags == CHARACTERS)))
  texts <- texts_of(set, places)
  # In bytes that are no text, names are written as elsewhere, and a short word turns up by chance. There "?" is a number.
  binary <- grepl(CONTROL, texts, useBytes = TRUE) & !plan$type[places] %in% TEXTS
  texts[binary] <- gsub("?", "\x01", texts[binary], fixed = TRUE, useBytes = TRUE)
  texts[!binary] <- repaired(texts[!binary])
  declared <- declared_in(set)
  # An operator may be called "Philips Service": what a device says of itself stays, and so do codes.
  labels <- set$tags[places] %in% LABELS
  device <- plan$device[places]
  pattern <- ifelse(device | plan$type[places] == "CS" & !labels, person$words, person$everybody)
  pattern[labels] <- paste(pattern[labels], person$short, sep = NEXT)
  hit <- logical(length(places))
  for (one in unique(pattern)) {
    own <- pattern == one & !binary
    hit[own] <- found_in(one, texts[own], declared)
  }
  # Every file begins with two bytes for its version.
  if (bytes && any(nchar(texts[binary], "bytes") > 2)) {
    stretches <- lapply(texts[binary], stretches_of)
    found <- Reduce(`|`, lapply(readings_of(unlist(stretches), declared), stands, pattern = person$long))
    hit[binary] <- seq_along(stretches) %in% rep(seq_along(stretches), lengths(stretches))[found]
  }
  # The person may be called so too: there one word alone tells of nobody.
  hit[device & hit] <- vapply(texts[device & hit], function(text) {
    several <- function(reading) {
      each <- expressions_in(person$words)
      found <- unlist(lapply(each, function(one) regmatches(reading, gregexpr(one, reading, perl = TRUE))))
      rest <- Reduce(function(text, one) gsub(one, " ", text, perl = TRUE), each, reading)
      length(unique(found)) > 1 || stands(person$words, rest)
    }
    found_in(person$numbers, text, declared) || any(vapply(readings_of(text, characters_in(text, declared)), several, NA))
  }, NA)
  list(places = places[hit], pattern = pattern[hit])
}

# What people call layers, contents, structures and plans. Only there "Ng" is mostly somebody: elsewhere two letters abbreviate.
LABELS <- c(0x00700002, 0x00700080, 0x00700081, 0x30060002, 0x30060004, 0x300a0002, 0x300a0003)

stands <- function(pattern, texts) Reduce(`|`, lapply(expressions_in(pattern), grepl, texts, perl = TRUE))

# The bytes of texts with X where the pattern stands, or all over where only that helps.
covered <- function(texts, pattern, declared) {
  texts <- repaired(texts)
  for (set in characters_in(texts, declared)) {
    unsure <- set %in% declared | !validUTF8(texts)
    if (!any(unsure)) next
    readable <- tv_dicom_texts(texts, set)
    for (i in which(unsure & stands(pattern, tv_dicom_plain(readable)))) {
      texts[i] <- c(tv_dicom_written(crossed_out(readable[i], pattern), texts[i], set), texts[i])[1]
    }
  }
  left <- found_in(pattern, texts, declared)
  texts[left] <- strrep("X", nchar(texts[left], "bytes"))
  lapply(texts, padded)
}

crossed_out <- function(text, pattern) {
  letters <- strsplit(text, "")[[1]]
  plain <- tv_dicom_plain(letters)
  repeat {
    text <- paste(plain, collapse = "")
    # What touches a name may be another.
    one <- Find(function(one) stands(one, text), expressions_in(pattern))
    if (is.null(one)) return(paste(letters, collapse = ""))
    found <- gregexpr(one, text, perl = TRUE)[[1]]
    hit <- rep(seq_along(plain), nchar(plain))[sequence(attr(found, "match.length"), found)]
    letters[hit] <- "X"
    plain[hit] <- " "
  }
}

# Writes a copy and tells what was done with which elements.
rewrite <- function(set, plan, copy, rules, person) {
  action <- plan$action
  action[set$tags %in% MARKS] <- "remover"
  values <- vector("list", length(action))
  changed <- which(plan$leaf & action %in% c("zerar", "pseudonimo", "substituir", "uid", "deslocar", "acompanhar"))
  texts <- texts_of(set, changed)
  for (i in seq_along(changed)) {
    at <- changed[i]
    values[[at]] <- new_value(action[at], plan$type[at], if (action[at] == "acompanhar") plan$times[at] else texts[i], rules)
  }
  named <- naming(set, plan, person)
  for (pattern in unique(named$pattern)) {
    places <- named$places[named$pattern == pattern]
    texts <- texts_of(set, places)
    # Thousands of images in a file mostly say the same.
    values[places] <- covered(unique(texts), pattern, declared_in(set))[match(texts, unique(texts))]
    action[places] <- "cobrir"
  }
  keep <- action != "remover"
  for (i in which(action == "zerar" & set$last > seq_along(action))) {
    keep[(i + 1):set$last[i]] <- FALSE
    values[[i]] <- raw(0)
  }
  tv_write_dicom(set, copy, keep, values, marks(rules), set$name)
  told <- plan$action != "manter" & !set$tags %in% MARKS | action == "cobrir"
  stayed <- plan$leaf & action %in% c("manter", "escolhido", "cobrir") & (plan$type %in% TEXTS | plan$private) & set$end >= set$from
  burnt <- "YES" %in% texts_of(set, which(set$tags == 0x00280301 & set$depth == 0)) || has_plane_in_pixels(set)
  list(tags = set$tags[told], actions = action[told], stayed = set$tags[stayed], burnt = burnt, exam = exam_of(set))
}

exam_of <- function(set) outer_text(set, 0x0020000d)

# Old files keep planes over the image in bits of its pixels.
has_plane_in_pixels <- function(set) {
  group <- set$tags %/% 65536
  of <- function(element) group[group %/% 256 == 0x60 & set$tags %% 65536 == element]
  length(setdiff(of(0x10), of(0x3000))) > 0
}

MARKS <- c(0x00120062, 0x00120063)

marks <- function(rules) {
  method <- c(
    "Trevalion Lumacrest: part of the DICOM PS3.15 basic profile", "Header only, some texts kept",
    if (!is.null(rules$shift)) "Shifted dates kept", if (rules$descriptions) "Descriptions kept",
    if (rules$private) "Private attributes kept unchecked"
  )
  list(
    list(tag = MARKS[1], type = "CS", value = padded("YES")),
    list(tag = MARKS[2], type = "LO", value = padded(paste(method, collapse = "\\")))
  )
}

# ---- What was written ----

check <- function(copy, rules, person) {
  set <- tv_dicom_elements(copy)
  if (is.null(set)) tv_fail("Uma das cópias não pôde ser lida de volta, e nada foi entregue. Execute de novo.")
  plan <- plan_for(set, rules)
  left <- naming(set, plan, person, bytes = TRUE)$places
  if (length(left)) {
    tv_fail(
      "O nome ou o número da pessoa continuaria em ", tv_listed(unique(labels_of(set$tags[left])), 5), ", e nada foi entregue. ",
      if (rules$private) "Desligue “Manter atributos privados” e execute de novo." else
        "Estes arquivos guardam o nome de um modo que o cartão não sabe tirar."
    )
  }
  if (!rules$checked) return(invisible())
  places <- which(plan$leaf & !plan$action %in% c("manter", "escolhido", "marcar"))
  texts <- texts_of(set, places)
  right <- mapply(function(action, type, text) {
    switch(action,
      zerar = !nzchar(text), pseudonimo = text == rules$pseudonym, substituir = text == dummy_of(type),
      uid = grepl("^((2\\.25|1\\.2\\.840\\.10008)[.0-9]*(\\\\|$))*$", text),
      deslocar = , acompanhar = !nzchar(text) || !is.null(rules$dates[[text]]), FALSE
    )
  }, plan$action[places], plan$type[places], texts)
  within <- set$last - seq_along(set$last)
  wrong <- c(places[!as.logical(right)], which(plan$action == "remover" | plan$action == "zerar" & within > 1))
  if (length(wrong) || !all(MARKS %in% set$tags)) {
    tv_fail(
      "A conferência achou numa cópia o que devia ter saído (", tv_listed(unique(labels_of(set$tags[wrong])), 5),
      "), e nada foi entregue."
    )
  }
}

labels_of <- function(tags) sprintf("(%04X,%04X)", as.integer(tags %/% 65536), as.integer(tags %% 65536))

ACTIONS <- c(
  remover = "removido", zerar = "esvaziado", pseudonimo = "trocado pelo pseudônimo", uid = "identificador trocado",
  deslocar = "data deslocada", acompanhar = "contado do começo do estudo, às 12:00:00",
  substituir = "trocado por um valor neutro", escolhido = "mantido por escolha",
  cobrir = "nome ou número coberto com X"
)

report <- function(done, folder, person, copies, rules) {
  treated <- counted(unlist(lapply(done, `[[`, "tags")), rules, unlist(lapply(done, `[[`, "actions")))
  stayed <- counted(unlist(lapply(done, `[[`, "stayed")), rules)
  burnt <- vapply(done, `[[`, NA, "burnt")

  exams <- length(unique(vapply(done, `[[`, "", "exam")))
  if (person$nameless && if (person$numberless) copies > 1 else exams > 1) {
    tv_warn_first(
      if (person$numberless) "Nenhum destes arquivos traz nome nem número de pessoa: nada neles diz se são de uma só. " else
        "Nenhum destes arquivos traz nome de pessoa: só o número, que um projeto inteiro pode ter, diz que os exames são de uma só. ",
      "Confira antes de usar as cópias."
    )
  }
  tv_metric("Cópias", copies)
  tv_text("Resultado", c(
    paste0(tv_counted(copies, "cópia está", "cópias estão"), " na pasta “", basename(folder), "” desta execução, com os pixels iguais."),
    if (rules$checked) "Cada cópia foi lida de novo e conferida atributo por atributo.",
    paste0(
      "O número da pessoa, as datas do cabeçalho, com seis ou oito algarismos, e as palavras de todos os nomes nele, a partir de três ",
      "letras ou algarismos, foram procurados nos textos de cada cópia e não estão lá. Só o que o aparelho diz de si e códigos podem ter uma palavra igual à de um nome."
    ),
    if (nrow(stayed)) {
      paste0(
        "Ficaram textos em ", tv_counted(nrow(stayed), "atributo", "atributos"), ", que “Textos que ficaram” lista: do perfil básico do ",
        "PS3.15 o cartão faz só uma parte. Leia-os nas cópias antes de publicar."
      )
    },
    if (rules$private) {
      paste0(
        "Os atributos privados ficaram, sem conferência do que cada fabricante guarda neles. Nos que não são texto só se procuraram o ",
        "número, a data de nascimento e o nome da pessoa, a partir de cinco letras ou algarismos, e duas palavras menores do nome lado a lado."
      )
    },
    if (rules$descriptions) "As descrições do estudo, da série e do protocolo ficaram, por escolha.",
    if (person$others) paste0("Na pasta há ", tv_counted(person$others, "arquivo", "arquivos"), " de outras pessoas, que ficaram de fora."),
    if (person$unreadable) {
      paste0(
        "Sem cópia, por não ser DICOM, não abrir ou estar danificado: ", tv_counted(person$unreadable, "arquivo", "arquivos"), " da pasta."
      )
    },
    if (length(person$files) > copies) {
      paste0(tv_counted(length(person$files) - copies, "arquivo não foi copiado", "arquivos não foram copiados"), ": índices e documentos.")
    },
    "Texto gravado dentro da imagem e o rosto da pessoa não foram tirados."
  ))
  if (any(burnt)) {
    tv_warn(tv_counted(sum(burnt), "cópia declara", "cópias declaram"), " ter texto gravado na imagem. Olhe-as antes de publicar.")
    tv_table("Cópias que declaram texto na imagem", data.frame(Arquivo = sprintf("%05d.dcm", which(burnt))))
  }
  tv_table("O que foi feito por atributo", treated)
  if (nrow(stayed)) tv_table("Textos que ficaram", stayed)
  tv_save_file("Primeira cópia", file.path(folder, "00001.dcm"), over = NA)
}

# How often each element was met, and each with which action. Private ones are counted by group.
counted <- function(tags, rules, actions = rep("", length(tags))) {
  private <- tags %/% 65536 %% 2 == 1
  tags[private] <- tags[private] %/% 65536 * 65536
  rows <- paste(tags, actions)
  each <- which(!duplicated(rows))
  times <- tabulate(match(rows, rows[each]))
  order <- order(tags[each])
  each <- each[order]
  tags <- tags[each]
  entry <- match(tags, rules$types$tag)
  other <- c(PN = "outro nome de pessoa", DA = "outra data", DT = "outra data", TM = "outra hora", UI = "outro identificador")
  keyword <- rules$profile$keyword[match(tags, rules$profile$tag)]
  keyword <- ifelse(is.na(keyword), rules$types$keyword[entry], keyword)
  keyword <- ifelse(keyword %in% c(NA, ""), other[rules$types$type[entry]], keyword)
  keyword[private[each]] <- "atributos privados"
  table <- data.frame(
    Etiqueta = ifelse(private[each], sub(",0000", ",…", labels_of(tags)), labels_of(tags)),
    Atributo = ifelse(is.na(keyword), "", keyword), Tratamento = unname(ACTIONS[actions[each]]), Vezes = times[order]
  )
  if (all(actions == "")) table$Tratamento <- NULL
  table
}

# What R itself says of an error quotes what it was given.
without_quotes <- function(work) {
  tryCatch(suppressWarnings(work), error = function(problem) {
    if (inherits(problem, "tv_failure") || grepl("cannot allocate", conditionMessage(problem), fixed = TRUE)) stop(problem)
    tv_fail(
      "Um destes arquivos guarda os dados de um modo que o cartão não sabe tratar, e nada foi entregue. Execute com menos arquivos ",
      "para achar qual é."
    )
  })
}

tv_run(without_quotes(analysis()))
