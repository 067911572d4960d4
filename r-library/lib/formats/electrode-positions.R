# Files that say where electrodes and landmarks were digitised: ASA (.elc), BESA and EGI (.sfp), CapTrak (.bvct), tables, and
# the coordinates in a BrainVision header.

# The positions of a file: list(names, places (a matrix x, y, z), unit ("mm", "cm", "m", "adimensional", or NA when the file
# doesn't tell it) and format). "format" is one of those, or "auto" to recognise it.
tv_read_electrodes <- function(path, format = "auto") {
  if (format == "auto") format <- format_of(path)
  read <- switch(format,
    elc = read_elc, sfp = read_sfp, bvct = read_captrak, tabela = read_position_table, registro = read_header
  )
  found <- read(path)
  known <- rowSums(!is.finite(found$places)) == 0
  if (!any(known)) {
    tv_fail(
      "“", basename(path), "” não traz nenhuma posição de eletrodo que eu consiga ler como ",
      c(elc = ".elc", sfp = ".sfp", bvct = ".bvct", tabela = "tabela", registro = "cabeçalho de registro")[[format]],
      ". Confira o arquivo e o parâmetro “Formato do arquivo”."
    )
  }
  if (any(!known)) tv_warn("Sem posição no arquivo, ficaram de fora: ", tv_listed(found$names[!known]), ".")
  list(
    names = found$names[known], places = unname(found$places[known, , drop = FALSE]),
    unit = if (is.null(found$unit)) NA else found$unit, format = format
  )
}

format_of <- function(path) {
  ending <- tolower(tools::file_ext(path))
  if (ending %in% c("elc", "sfp", "bvct")) return(ending)
  if (ending == "vhdr") return("registro")
  text <- paste(text_lines(path), collapse = "\n")
  if (grepl("<CapTrak", text, fixed = TRUE)) {
    "bvct"
  } else if (grepl("(^|\n)\\s*(NumberPositions|UnitPosition|Positions)", text)) {
    "elc"
  } else {
    "tabela"
  }
}

text_lines <- function(path) {
  lines <- tv_read_lines(path, warn = FALSE)
  lines[!validUTF8(lines)] <- iconv(lines[!validUTF8(lines)], "CP1252", "UTF-8")
  trimws(sub("^\ufeff", "", lines))
}

# Some programs write decimal commas.
numbers <- function(text) suppressWarnings(as.numeric(chartr(",", ".", text)))

triples <- function(fields) t(vapply(fields, function(each) numbers(each[1:3]), numeric(3)))

read_elc <- function(path) {
  lines <- text_lines(path)
  lines <- lines[lines != "" & !startsWith(lines, "#")]
  unit <- sub("^UnitPosition\\s+", "", grep("^UnitPosition", lines, value = TRUE))
  from <- grep("^Positions", lines)
  if (length(from) == 0) return(list(names = "", places = matrix(NA_real_, 1, 3)))
  labels <- grep("^Labels", lines)
  last <- if (length(labels)) labels[1] - 1 else length(lines)
  rows <- grep("[0-9]", utils::head(lines, last)[-seq_len(from[1])], value = TRUE)
  # Newer files name each position in its line.
  named <- grepl(":", rows)
  places <- triples(strsplit(trimws(sub("^[^:]*:", "", rows)), "\\s+"))
  names <- trimws(sub(":.*", "", rows))
  if (!all(named)) {
    listed <- if (length(labels)) unlist(strsplit(lines[seq_along(lines) > labels[1]], "\\s+"))
    names <- listed[seq_along(rows)]
    names[is.na(names)] <- paste0("#", which(is.na(names)))
  }
  list(names = names, places = places, unit = if (length(unit)) known_unit(unit[1]))
}

known_unit <- function(text) {
  c(mm = "mm", millimeter = "mm", cm = "cm", m = "m", meter = "m")[tolower(trimws(text))]
}

read_sfp <- function(path) {
  fields <- strsplit(text_lines(path), "\\s+")
  fields <- fields[lengths(fields) >= 4]
  list(names = vapply(fields, `[`, "", 1), places = triples(lapply(fields, `[`, 2:4)))
}

read_captrak <- function(path) {
  text <- paste(text_lines(path), collapse = " ")
  each <- regmatches(text, gregexpr("<CapTrakElectrode>.*?</CapTrakElectrode>", text, perl = TRUE))[[1]]
  part <- function(name) {
    found <- regexpr(paste0("(?<=<", name, ">)[^<]*"), each, perl = TRUE)
    values <- rep(NA_character_, length(each))
    values[found > 0] <- regmatches(each, found)
    trimws(values)
  }
  list(names = part("Name"), places = cbind(numbers(part("X")), numbers(part("Y")), numbers(part("Z"))), unit = "mm")
}

read_position_table <- function(path) {
  table <- tv_read_table(path)
  keys <- tv_column_key(names(table))
  column <- function(known) tv_known_column(names(table), known)
  name <- column(c("nome", "name", "eletrodo", "electrode", "canal", "channel", "label", "rotulo"))
  axes <- vapply(c("x", "y", "z"), function(axis) column(paste0(axis, c("", "_mm", "_cm", "_m"))), 0L)
  if (is.na(name) || anyNA(axes)) {
    tv_fail(
      "A tabela “", basename(path), "” precisa de uma coluna com o nome do eletrodo e das colunas x, y e z. Ela tem: ",
      tv_listed(names(table)), "."
    )
  }
  unit <- sub("^x_?", "", keys[axes[1]])
  list(
    names = as.character(table[[name]]), places = do.call(cbind, lapply(axes, function(at) numbers(as.character(table[[at]])))),
    unit = if (unit != "") unit
  )
}

read_header <- function(path) {
  channels <- tv_read_signal(path, data = FALSE)$channels
  places <- as.matrix(channels[c("x", "y", "z")])
  radius <- sqrt(rowSums(places^2))
  # On a model head all lie equally far from its middle.
  model <- any(is.finite(radius)) && diff(range(radius, na.rm = TRUE)) < 1e-3
  list(names = channels$label, places = if (model) places / stats::median(radius, na.rm = TRUE) else places, unit = if (model) "adimensional" else "mm")
}
