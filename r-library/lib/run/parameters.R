# What a card asks of the person: files and parameters.
#
# Types, defaults, limits and options stand in the card's header, which the application reads, so a card only names
# its parameters: tv_param("teste"), tv_param_num("alfa").

# The path of the n-th input file.
tv_file <- function(n = 1) {
  files <- tv_files()
  if (n > length(files)) {
    tv_fail(
      "Falta um arquivo de entrada: esta análise precisa de pelo menos ", n, " e recebeu ", length(files),
      ". Escolha os arquivos e execute de novo."
    )
  }
  files[n]
}

# The paths of all input files, in the order in which they were chosen.
tv_files <- function() as.character(unlist(tv_input("inputs")))

# The names of files, to tell them apart in sentences, titles and names of outputs. Files that are called alike
# get as many of their folders in front as it takes: sub-01-anat-T1.nii, sub-02-anat-T1.nii.
tv_file_names <- function(files = tv_files()) {
  parts <- strsplit(files, "[/\\\\]+")
  for (length in seq_len(max(lengths(parts), 1))) {
    names <- vapply(parts, function(part) paste(utils::tail(part, length), collapse = "-"), "")
    if (!anyDuplicated(names)) return(names)
  }
  make.unique(vapply(parts, utils::tail, "", 1), "-")
}

# A parameter in the type that the header declares: text, number, TRUE or FALSE, a vector for several choices.
# NULL when it was left empty and has no default, or when every choice was taken away.
tv_param <- function(name, default = NULL) {
  declared <- declaration(name)
  value <- secret(name)
  if (is.null(value)) value <- tv_input("params")[[name]]
  if (is.list(value) && length(value) == 0 && !isTRUE(declared$required)) return(NULL)
  if (is.list(value)) value <- unlist(value)
  if (length(value) == 1 && !is.logical(value) && !nzchar(trimws(value))) value <- NULL
  if (length(value) == 0) value <- if (is.null(default)) declared$default else default
  if (length(value) == 0) {
    if (isTRUE(declared$required)) tv_fail("Preencha o parâmetro “", declared$label, "” e execute de novo.")
    return(NULL)
  }
  switch(declared$type,
    number = number_within(value, declared),
    integer = as.integer(number_within(value, declared, whole = TRUE)),
    boolean = yes_or_no(value, declared),
    select = ,
    multiselect = one_of(trimws(value), declared),
    if (is.character(value)) trimws(value) else value
  )
}

# Stops when any parameter of the card is missing or wrong. tv_run() calls it, so that nobody reads a verdict and then
# that the run was refused.
tv_check_parameters <- function() {
  for (name in names(declarations())) tv_param(name)
}

# The same as a number, a whole number or TRUE/FALSE, for code without a header.
tv_param_num <- function(name, default = NULL, min = NULL, max = NULL) {
  value <- tv_param(name, default)
  if (is.null(value)) NULL else number_within(value, limits(name, min, max))
}

tv_param_int <- function(name, default = NULL, min = NULL, max = NULL) {
  value <- tv_param(name, default)
  if (is.null(value)) NULL else as.integer(number_within(value, limits(name, min, max), whole = TRUE))
}

tv_param_lgl <- function(name, default = FALSE) {
  value <- tv_param(name, default)
  if (is.null(value)) NULL else yes_or_no(value, declaration(name))
}

# The path of a file that the person typed or pasted.
tv_param_path <- function(name) {
  path <- tv_param(name)
  # Some systems copy a path with quotes around it.
  if (!is.null(path)) gsub("^\"|\"$", "", path)
}

# A text that holds several numbers, such as "4, -6, 3", "1,5 2 2" or "96 x 96 x 96", as a vector; "counts"
# are the lengths that will do. NULL when it was left empty and has no default.
tv_param_numbers <- function(name, counts) {
  text <- tv_param(name)
  if (is.null(text)) return(NULL)
  # First each comma divides numbers; if that gives too many, commas are decimal, as they are beside a semicolon.
  for (divider in c(if (!grepl(";", text)) "[,[:space:]x×*]+", "[;[:space:]x×*]+")) {
    parts <- strsplit(trimws(gsub("\u2212", "-", text)), divider)[[1]]
    numbers <- suppressWarnings(as.numeric(sub(",", ".", parts, fixed = TRUE)))
    if (length(numbers) %in% counts && all(is.finite(numbers))) return(numbers)
  }
  tv_fail(
    "O parâmetro “", declaration(name)$label, "” precisa de ", paste(counts, collapse = " ou "),
    if (max(counts) > 1) " números separados por vírgula" else " número", "; veio “", text,
    "”. Corrija o valor e execute de novo."
  )
}

# The numbers of a text such as "2.5, 50, 97.5". Where semicolons or blanks divide them, as in "2,5; 50; 97,5", commas are
# decimal. NA stands for what is no number.
tv_listed_numbers <- function(text) {
  divided <- grepl(";|[0-9][[:space:]]+[0-9]", text)
  parts <- strsplit(trimws(text), if (divided) "[;[:space:]]+" else "[,[:space:]]+")[[1]]
  suppressWarnings(as.numeric(sub(",", ".", parts, fixed = TRUE)))
}

# Attaches R packages that a card cannot do without.
tv_require <- function(...) {
  packages <- c(...)
  missing <- packages[!vapply(packages, tv_has, NA)]
  if (length(missing)) {
    tv_fail(
      "Esta análise precisa de ",
      if (length(missing) > 1) {
        "pacotes do R que não estão instalados: "
      } else {
        "um pacote do R que não está instalado: "
      },
      paste(missing, collapse = ", "), ". Instale em Configurações › Pacotes e execute de novo."
    )
  }
  for (package in packages) suppressPackageStartupMessages(library(package, character.only = TRUE))
}

# Whether an R package is installed.
tv_has <- function(package) nzchar(system.file(package = package))

# A secret parameter comes in the environment, since no file may hold it. It is taken out, so that no program that this run
# starts gets it.
secret <- function(name) {
  variable <- paste0("TV_SECRET_", name)
  value <- Sys.getenv(variable, NA)
  if (!is.na(value)) {
    secrets[[name]] <- value
    Sys.unsetenv(variable)
  }
  secrets[[name]]
}

secrets <- new.env()

number_within <- function(value, declared, whole = FALSE) {
  number <- if (is.character(value)) {
    suppressWarnings(as.numeric(sub(",", ".", value, fixed = TRUE)))
  } else {
    as.numeric(value)
  }
  low <- if (is.null(declared$min)) -Inf else declared$min
  high <- if (is.null(declared$max)) Inf else declared$max
  if (length(number) == 1 && is.finite(number) && number >= low && number <= high && (!whole || number == trunc(number))) {
    return(number)
  }
  range <- paste0(
    if (is.finite(low)) paste0(" a partir de ", plain(low)),
    if (is.finite(high)) paste0(" até ", plain(high))
  )
  tv_fail(
    "O parâmetro “", declared$label, "” precisa ser um número", if (whole) " inteiro", range,
    "; veio “", paste(value, collapse = ", "), "”. Corrija o valor e execute de novo."
  )
}

yes_or_no <- function(value, declared) {
  if (is.logical(value) && !anyNA(value)) return(value[1])
  word <- tolower(iconv(as.character(value[1]), "UTF-8", "ASCII//TRANSLIT"))
  if (word %in% c("true", "1", "sim", "s", "verdadeiro", "yes", "y", "t")) return(TRUE)
  if (word %in% c("false", "0", "nao", "n", "falso", "no", "f")) return(FALSE)
  tv_fail("O parâmetro “", declared$label, "” precisa ser sim ou não; veio “", value[1], "”.")
}

one_of <- function(value, declared) {
  unknown <- setdiff(value, declared$options)
  if (length(unknown) == 0 || length(declared$options) == 0) return(value)
  tv_fail(
    "O parâmetro “", declared$label, "” não tem a opção “", unknown[1], "”. Escolha entre: ",
    paste(declared$options, collapse = ", "), "."
  )
}

limits <- function(name, min, max) {
  declared <- declaration(name)
  if (!is.null(min)) declared$min <- min
  if (!is.null(max)) declared$max <- max
  declared
}

plain <- function(number) format(number, digits = 6, decimal.mark = ",", scientific = FALSE)

# What the card's header says of a parameter.
declaration <- function(name) {
  found <- declarations()[[name]]
  if (is.null(found)) list(label = name, type = "") else found
}

# As the interface has read the card's header, by their names. Outside the application the library's catalogue says it.
declarations <- function() {
  input <- tv_input()
  # Cards ask for parameters in loops.
  if (!identical(known$input, input)) {
    declared <- if (is.null(input$declared)) declared_in_catalog() else input$declared
    declared <- lapply(declared, function(parameter) {
      parameter$options <- vapply(parameter$options, `[[`, "", "value")
      parameter
    })
    known$parameters <- stats::setNames(declared, vapply(declared, `[[`, "", "name"))
    known$input <- input
  }
  known$parameters
}

known <- new.env()

declared_in_catalog <- function() {
  id <- tv_input("script_id")
  if (is.null(id)) id <- sub("\\.R$", "", basename(c(tv_input("script"), tv_script())[1]))
  if (is.null(known$cards)) {
    known$cards <- tv_read_json(file.path(Sys.getenv("TV_LIB_DIR"), "..", "catalog.json"))$scripts
  }
  Find(function(card) card$id == id, known$cards)$params
}
