source("support/run.R")
source("support/python.R")

folder <- tempfile("dicom-")
dir.create(folder)
sources <- ask_python("cards/desidentificar-dicom.py", "plant", folder)
sample <- function(name) grep(paste0("/", name, "/"), sources, value = TRUE, fixed = TRUE)
run <- function(files, ...) run_card("desidentificar-dicom", files, pseudonimo = "P-01", ...)
# The copies of the last run, kept from the next one.
taken <- function() {
  copies <- list.files(file.path(tv_out_dir(), "P-01"), full.names = TRUE)
  kept <- tempfile(rep("copia-", length(copies)), fileext = ".dcm")
  file.rename(copies, kept)
  unlink(file.path(tv_out_dir(), "P-01"), recursive = TRUE)
  kept
}
value <- function(path, tag) {
  set <- tv_dicom_elements(path)
  at <- match(tag, set$tags)
  bytes <- set$bytes[seq(set$from[at], length.out = set$end[at] - set$from[at] + 1)]
  gsub("^ +| +$", "", rawToChar(bytes[bytes != 0]), useBytes = TRUE)
}
DATE <- 0x00080012
UID <- 0x00080018

# Every way of writing a file, images or not: nothing that was planted is left, and nothing else is worse than it was.
copies <- vapply(sources, function(source) {
  run(source, semente = "segredo")
  taken()
}, "")
faults <- ask_python("cards/desidentificar-dicom.py", "judge", rbind(sources, copies))
if (any(nzchar(faults))) stop(paste(basename(dirname(sources)), faults, sep = ": ")[nzchar(faults)], call. = FALSE)

# The same secret gives the same identifiers, and another one others.
ct <- sample("CT_small")
again <- function(...) {
  run(ct, ...)
  value(taken(), UID)
}
stopifnot(again(semente = "segredo") == value(copies[[ct]], UID), again(semente = "outro") != value(copies[[ct]], UID))
stopifnot(again() != value(copies[[ct]], UID), grepl("Sem o segredo do estudo", tv_warnings()))

run(ct, semente = "s", reter_datas = TRUE, deslocamento_dias = -100)
stopifnot(value(taken(), DATE) == "19870315")

# In PET what has decayed since the injection can still be worked out, and no true day or time is left.
pet <- file.path(folder, "pet.dcm")
ask_python("cards/desidentificar-dicom.py", "scan", ct, pet)
run(pet, semente = "s")
pet <- c(pet, taken())
waits <- strsplit(ask_python("cards/desidentificar-dicom.py", "wait", pet), " ")
stopifnot(waits[[1]][1:2] == "3845.25", waits[[2]][1:2] == "3845.25", value(pet[2], 0x00080030) == "120000")
stopifnot(!any(waits[[2]][-(1:2)] %in% waits[[1]]), value(pet[2], 0x00400245) == "000000")

# Images of an exam that doesn't tell when it began keep their distance, and so do moments of another time zone.
frames <- file.path(folder, c("quadro-1.dcm", "quadro-2.dcm"))
for (i in 1:2) {
  ask_python(
    "cards/desidentificar-dicom.py", "fill", pet[1], frames[i], "StudyTime=", "SeriesTime=", "TimezoneOffsetFromUTC=+0000",
    c("AcquisitionTime=001344", "AcquisitionTime=001844")[i]
  )
}
run(frames, semente = "s")
frames <- taken()
stopifnot(value(frames[2], 0x00080032) == "120500", value(frames[2], 0x00181078) == "19000101135333")

# Some write a whole text where the name should be.
endless <- file.path(folder, "longo.dcm")
for (name in c(strrep("Anamaria", 700), paste(sprintf("Souza%d Lima", 1:700), collapse = " "))) {
  ask_python("cards/desidentificar-dicom.py", "fill", ct, endless, paste0("PatientName=", name), paste0("SeriesDescription=T1 ", substr(name, 1, 35)))
  run(endless, semente = "s", reter_descricoes = TRUE)
  stopifnot(grepl("^T1 [X0-9 ]+$", value(taken(), 0x0008103e)))
}

# Digits of the number that also stand in other numbers and identifiers are left there.
numbered <- file.path(folder, "numero.dcm")
ask_python("cards/desidentificar-dicom.py", "fill", ct, numbered, "PatientID=840")
run(numbered, semente = "s")
stopifnot(value(taken(), 0x00080016) == "1.2.840.10008.5.1.4.1.1.2")

# Nor is the name of the characters, without which no text could be read.
ask_python("cards/desidentificar-dicom.py", "fill", ct, numbered, "PatientID=100")
run(numbered, semente = "s")
stopifnot(value(taken(), 0x00080005) == "ISO_IR 100")

# Every text is gone, or the results name its element. What people type is gone.
marked <- file.path(folder, "marcado", "a.dcm")
dir.create(dirname(marked))
for (source in c(ct, sample("MR_small_implicit"))) {
  ask_python("cards/desidentificar-dicom.py", "mark", source, marked)
  stayed <- table_named(run(marked, semente = "s"), "Textos que ficaram")$Etiqueta
  left <- ask_python("cards/desidentificar-dicom.py", "left", taken())
  typed <- grepl("(LT|ST|UT|PN)$|^.(0010|0012|0032|0038|0040),.*(SH|LO|UC)$", left)
  stopifnot(length(left) > 100, sub(" .*", "", left) %in% stayed, !typed)
}

own <- functions_of("desidentificar-dicom")

# A single text may stay.
stopifnot(nrow(own$counted(0x00080060, list(profile = own$read_profile(), types = own$read_types()))) == 1)

# The ways in which people write a name and a number into other texts.
for (case in list(
  list("Lima^Ana", "0048213", c("HC0048213", "ANA20210314", "LIMA2021", "AnaLima", "pront. 48213", "48.213", "ana_1", "\u201cAna\u201d"),
    c("anatomia", "semana", "ana\u00e9", "limite", "1048213", "482130")),
  list(c("M\u00fcller^J\u00f6rg", "Li^Na"), "", c("mueller", "MULLER", "li na", "LI_NA", "NALI"), c("li", "carolina")),
  list("MUELLER^Xiaodong", "", c("M\u00fcller", "Xiao Dong"), "x"),
  list("KUEHN^Saara", "", c("K\u00fchn", "S\u00e5ra"), "k\u00fchnheit"),
  list("OCONNOR^Muller", "", c("O'Connor", "Mueller", "O\u2019CONNOR"), "o c"),
  list("Paes^Joel", "", "PAES", c("PAS 120", "jol")),
  list("Chiriboga", "", "Vicente Chiribog", c("Chiribo", "apos a chirichir")),
  list("Magalh\u00e3es^Jo\u00e3o", "", c("JO?O", "Magalh??es"), c("jogo", "????")),
  list("MAGALH?ES+JO?O", "", c("Jo\u00e3o", "magalhaes"), c("jogo", "es")),
  list("Costa^Davi\\Neves^Rui", "", c("COSTA", "neves", "Rui"), "construir"),
  list("\u03a0\u03b1\u03c0\u03b1\u03b4\u03cc\u03c0\u03bf\u03c5\u03bb\u03bf\u03c2", "", "\u03a0\u0391\u03a0\u0391\u0394\u039f\u03a0\u039f\u03a5\u039b\u039f\u03a3", "x"),
  list("Yamada=\u5c71\u7530=\u3084\u307e\u3060", "", c("\u30e4\u30de\u30c0", "\uff94\uff8f\uff80\uff9e"), "x")
)) {
  person <- own$pattern_of(own$words_in(case[[1]]), case[[2]], 3)
  named <- own$found_in(person, case[[3]], "")
  if (!all(named)) stop("not found: ", case[[3]][!named], call. = FALSE)
  stopifnot(!own$found_in(person, case[[4]], ""))
}

# In bytes that are no text, short words of a name count side by side.
person <- own$pattern_of(own$words_in("Dias^Rita", apart = TRUE), NULL, 5)
stopifnot(own$stands(person, "name = \"dias^rita\""), !own$stands(person, "rita \001 dias"))

# Long bytes are searched in parts, and no name is lost between two.
long <- paste0(strrep(".", 9995), "dias^rita", strrep(".", 9995))
stopifnot(any(own$stands(person, own$stretches_of(long))))

# Many Chinese files don't say in which characters they are written.
chinese <- function(text) iconv(text, "UTF-8", "GB18030")
person <- own$pattern_of(own$words_in(own$read_all(chinese("Zhang=\u5f20^\u4f1f"), "")), NULL, 3)
stopifnot(own$found_in(person, chinese("\u5f20\u4f1f CT"), "ISO_IR 100"), !own$found_in(person, chinese("\u5934\u90e8 CT"), ""))

# Names are found in whatever characters they are written, and the rest of the text can still be read where one set has all.
foreign <- file.path(folder, "longe.dcm")
for (case in list(
  c("GB18030", "\u738b^\u5c0f\u4e1c", "\u5934\u90e8 \u5c0f\u4e1c", "\u5934\u90e8 XX"),
  c("\\ISO 2022 IR 87", "\u5c71\u7530^\u592a\u90ce", "\u982d\u90e8 \u5c71\u7530", "X+"),
  c("ISO 2022 IR 100\\ISO 2022 IR 144", "\u0418\u0432\u0430\u043d\u043e\u0432^\u0418\u0432\u0430\u043d", "\u0418\u0432\u0430\u043d\u043e\u0432", "X+"),
  c("ISO_IR 192", "\u738b\u5c0f\u4e1c", "\u5c0f\u4e1c", "XX"),
  c("ISO_IR 192", "Jo\u00e3o", "cr\u00c3\u00a2nio Jo\u00c3\u00a3o", "cr\u00e2nio XXXX"),
  c("ISO_IR 100", "Quir\001ino", "fr Quiri\001no", "fr XXXXXXX"),
  c("ISO_IR 100", "Concei\u00e7\u00e3o^Ana", "cr\u00e2nio C O N C E I C A O", "cr\u00e2nio X+")
)) {
  ask_python(
    "cards/desidentificar-dicom.py", "fill", ct, foreign,
    paste0(c("SpecificCharacterSet=", "PatientName=", "SeriesDescription=", "PatientID="), case[c(1:3, 2)])
  )
  run(foreign, semente = "s", reter_descricoes = TRUE)
  left <- tv_dicom_texts(value(taken(), 0x0008103e), case[1])
  if (!grepl(paste0("^", case[4], "$"), left)) stop(case[1], ": ", left, call. = FALSE)
}

# Others who are named are covered too, but not in what the device says of itself.
named <- file.path(folder, "outros.dcm")
ask_python(
  "cards/desidentificar-dicom.py", "fill", ct, named, "PatientName=Philips^Rosa", "OperatorsName=Philips Service",
  "ReferringPhysicianName=Costa^Davi", "Manufacturer=Philips Medical Systems", "SeriesDescription=T1 p/ dr. Costa2 048213 05.01.1970 5/1/70 05/01/70",
  "PatientID=0048213", "PatientBirthDate=19700105", "PatientAddress=Rua Xis 148", "PatientTelephoneNumbers=+351 912 345 067",
  "StudyDescription=Rua Xis 148, +351 912 345 067"
)
run(named, semente = "s", reter_descricoes = TRUE)
named <- taken()
stopifnot(value(named, 0x00080070) == "Philips Medical Systems", value(named, 0x0008103e) == "T1 p/ dr. XXXXX2 XXXXXX XXXXXXXXXX 5/1/70 XXXXXXXX")
stopifnot(grepl("^[X ,+]+$", value(named, 0x00081030)))

# Two letters are a name in what people call a thing, and abbreviate in descriptions. There others are covered, too.
short <- file.path(folder, "curto.dcm")
ask_python(
  "cards/desidentificar-dicom.py", "fill", ct, short, "PatientName=Ng^Ana de^^Dr", "OperatorsName=Bennett", "ContentLabel=NG DE 2 BENNETT",
  "SeriesDescription=T1 NG"
)
run(short, semente = "s", reter_descricoes = TRUE)
short <- taken()
stopifnot(value(short, 0x00700080) == "XX DE 2 XXXXXXX", value(short, 0x0008103e) == "T1 NG")

# One file stands for all of that person's in its folder. No message names what the files are called.
mr <- sample("MR_small")
together <- file.path(folder, "juntos")
dir.create(together)
file.copy(c(ct, mr), file.path(together, c("a-Souza.dcm", "b-Souza.dcm")))
file.copy("/usr/lib/python3/dist-packages/pydicom/data/test_files/MR_small.dcm", file.path(together, "c.dcm"))
writeLines("notas", file.path(together, "notas.txt"))
files <- list.files(together, full.names = TRUE)
results <- run(files[1], semente = "s")
stopifnot(length(taken()) == 2, grepl("1 arquivo de outras pessoas", text_named(results)), !grepl("Souza", tv_to_json(results)))
stopifnot(grepl("danificado: 1 arquivo da pasta", text_named(results)))

# Where nothing tells people apart, the first lines say so.
nobody <- file.path(folder, "anonimos", c("a.dcm", "b.dcm"))
dir.create(dirname(nobody[1]))
born <- function(...) {
  dates <- paste0("PatientBirthDate=", c(...))
  for (i in 1:2) ask_python("cards/desidentificar-dicom.py", "fill", ct, nobody[i], "PatientName=ANONYMOUS", "PatientID=", dates[i])
  text_named(run(nobody[1], semente = "s"))
}
stopifnot(startsWith(born("", ""), "Nenhum destes arquivos traz nome nem número"), length(taken()) == 2)
stopifnot(grepl("1 arquivo de outras pessoas", born("19700105", "19800403")), length(taken()) == 1)

refused <- function(pattern, files, ...) {
  expect_refusal(pattern, "desidentificar-dicom", files, ...)
  stopifnot(length(list.files(tv_out_dir(), "P-01|incompleto")) == 0)
}
refused("mais de uma pessoa: o 3º", files[1:3], pseudonimo = "P-01")
refused("4º arquivo escolhido não é DICOM", files[c(1, 2, 1, 4)], pseudonimo = "P-01")
refused("número negativo", ct, pseudonimo = "P-01", reter_datas = TRUE)
refused("repete o nome", ct, pseudonimo = "souza-1")
refused("só pode ter letras", ct, pseudonimo = "../x")
# Bytes that are no text can't be covered.
refused("continuaria em \\(0099,1003\\).*Desligue", ct, pseudonimo = "P-01", reter_privados = TRUE)
short <- file.path(folder, "cortado", "a.dcm")
dir.create(dirname(short))
file.copy(ct, file.path(dirname(short), "b.dcm"))
writeBin(readBin(ct, "raw", file.size(ct) - 1000), short)
refused("arquivo 1 de 2, na ordem dos nomes” está truncado", short, pseudonimo = "P-01")
