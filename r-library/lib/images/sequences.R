# Which file holds which MRI sequence of an exam.

# The files of the four sequences that tumour models read, by sequence: t1c (after contrast), t1, t2, flair.
# Each is the file that its parameter names ("mapa_t1c" and so on: 1 to 4, or nenhum), else the one whose name
# tells it. Sequences that are not there are left out. A card that reads fewer declares only their parameters.
tv_sequences <- function(files = tv_files()) {
  if (length(files) == 0) tv_file()
  chosen <- Filter(length, lapply(c(t1c = "mapa_t1c", t1 = "mapa_t1", t2 = "mapa_t2", flair = "mapa_flair"), tv_param))
  typed <- chosen[!chosen %in% c("auto", "nenhum")]
  found <- lapply(typed, function(number) {
    if (as.integer(number) > length(files)) {
      tv_fail(
        "Uma sequência foi marcada como o arquivo ", number, ", mas há só ", length(files),
        ". Corrija a escolha e execute de novo."
      )
    }
    files[as.integer(number)]
  })
  # Each pattern looks only at what the ones before it left: after T1 with contrast, T1 is what still says so.
  for (sequence in names(PATTERNS)) {
    if (!identical(chosen[[sequence]], "auto")) next
    left <- setdiff(files, unlist(found))
    named <- left[grepl(PATTERNS[[sequence]], sub(PERSON_AND_VISIT, "", basename(left)), ignore.case = TRUE, perl = TRUE)]
    if (length(named) > 1) {
      tv_fail(
        "Mais de um arquivo parece ser ", LABELS[[sequence]], ": ", paste0("“", basename(named), "”", collapse = ", "),
        ". Diga nos parâmetros qual é cada um, ou tire os que sobram."
      )
    }
    if (length(named)) found[[sequence]] <- named
  }
  if (anyDuplicated(unlist(found))) {
    tv_fail("Um mesmo arquivo foi escolhido para duas sequências. Corrija os parâmetros e execute de novo.")
  }
  unknown <- setdiff(files, unlist(found))
  if (length(unknown)) {
    tv_fail(
      "Não sei que sequência é ", paste0("“", basename(unknown), "”", collapse = ", "),
      ". Diga nos parâmetros qual arquivo é cada sequência e execute de novo."
    )
  }
  warn_of_others(files)
  unlist(found)[intersect(names(LABELS), names(found))]
}

# Prepared exams share a grid: only the names tell when files of two are mixed.
warn_of_others <- function(files) {
  differ <- vapply(tv_bids_entities(files)[c("sub", "ses")], function(ids) length(unique(stats::na.omit(ids))) > 1, NA)
  if (any(differ)) {
    tv_warn(
      "Pelo nome, os arquivos são de ", if (differ[["sub"]]) "pessoas" else "visitas", " diferentes: ",
      paste0("“", basename(files), "”", collapse = ", "), ". Confira se são do mesmo exame."
    )
  }
}

# A sequence's name as people say it.
tv_sequence_label <- function(sequence) unname(LABELS[sequence])

# What they are called says nothing of the sequence: sub-cat2_ses-T1.
PERSON_AND_VISIT <- "^(sub-[^_]+_)?(ses-[^_]+_)?"

PATTERNS <- list(
  flair = "flair|t2f(?![a-z])", t1c = "t1[-_ ]?(ce|c|gd|gad|post|pos)(?![a-z])|(^|_)ce-[a-z0-9]+.*t1|ce-gad(?!.*t2)|p.{1,2}s[-_ ]contraste",
  t2 = "t2(?!star|f(?![a-z])|-?_?flair|\\*)", t1 = "t1"
)

LABELS <- c(t1c = "T1 com contraste", t1 = "T1", t2 = "T2", flair = "FLAIR")
