# What a run looks for in all its files before the card reads them: images of a scanner, and companions (masks, tables, gradients,
# transforms, fields) of another person than the one at hand.

# Tells first when a file that the run was given names another person than the first one that names somebody. A card that takes any
# number of files is about several people.
tv_warn_of_companions <- function(files = if (!takes_many()) c(tv_files(), typed_files())) {
  if (length(files) < 2) return(invisible())
  told <- lapply(files, names_told)
  known <- which(vapply(told, function(names) any(tv_people_beside(names, names) %in% "same"), NA))
  for (i in known[-1]) {
    pairs <- expand.grid(own = told[[known[1]]], other = told[[i]], stringsAsFactors = FALSE)
    people <- tv_people_beside(pairs$other, pairs$own, alike = TRUE)
    if ("same" %in% people || !"another" %in% people) next
    names <- pairs[match("another", people), ]
    tv_warn_first(
      "Pelos nomes, ", called(files[i], names$other), " é de outra pessoa que ", called(files[known[1]], names$own),
      ". Se não é de propósito, escolha o arquivo certo e execute de novo."
    )
  }
}

# A file, with the name that tells whose it is where it has another one.
called <- function(file, name) {
  name <- tv_name_with_person(name)
  paste0("“", basename(file), "”", if (name != basename(file)) paste0(" (", name, ")"))
}

takes_many <- function() any(grepl("^[^|]*\\|[^|]*\\| *\\* *(\\||$)", declared_inputs()))

# Stops when a card that reads volumes is given a scanner's images. Most would miss a series or a table, and not say what they got.
tv_check_images <- function() if (any(grepl("^[^|]*nifti", declared_inputs()))) tv_refuse_dicom(tv_files())

# What the card's header says of its files.
declared_inputs <- function() {
  script <- c(tv_input("script"), tv_script())[1]
  lines <- if (file.exists(script)) tv_read_lines(script, n = 100, warn = FALSE)
  sub("^#' inputs:", "", grep("^#' inputs:", lines, value = TRUE))
}

# The parameters that are files.
typed_files <- function() {
  typed <- unlist(Filter(function(value) is.character(value) && length(value) == 1, as.list(tv_input("params"))))
  typed <- gsub("^\"|\"$", "", trimws(as.character(typed)))
  typed[grepl("[/\\\\]", typed) & file.exists(typed)]
}

# A file's name, and those of the files that it was made from, as far as it or a record beside it tells them.
names_told <- function(path) {
  record_in <- function(file) {
    if (!tv_is_filled(file) || file.size(file) > 5e6) return(NULL)
    tryCatch(as.list(tv_read_json(file)), error = function(e) NULL)
  }
  converted <- record_in(file.path(dirname(path), "origem.json"))
  own <- if (grepl("\\.json$", path, ignore.case = TRUE)) record_in(path)
  field <- record_in(file.path(dirname(path), "campo-deformacao.json"))
  if (!basename(path) %in% c(field$campo_direto, field$campo_inverso)) field <- NULL
  told <- unlist(c(converted[1], lapply(list(own, field), function(record) record[c("movel", "referencia", "origem")])))
  c(path, told[vapply(told, is.character, NA)])
}
