# Which columns of a table would tell a blind reviewer whose a row is, or in which group. The review in the window goes by
# the same rule and the same list.

# Whether the name of each column is one that identifies: a word of data/identifying-names.txt, alone or as the first or the
# last of several.
tv_identifying <- function(names) {
  roots <- tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "identifying-names.txt"))
  keys <- tv_column_key(names)
  several <- grepl("_", keys, fixed = TRUE)
  first <- sub("_.*", "", keys)
  last <- sub(".*_", "", keys)
  !keys %in% tv_queue_columns & (keys %in% roots | several & (first %in% roots | last %in% roots))
}

# Whether a column only numbers people or rows: whole numbers in an unbroken row, in any order, or with gaps, but so close
# that of measures some would be alike.
tv_counts_rows <- function(values) {
  values <- values[!is.na(values)]
  n <- length(values)
  if (!is.numeric(values) || n < 3 || anyDuplicated(values) || any(values != trunc(values))) return(FALSE)
  span <- diff(range(values)) + 1
  span == n || sum(log1p(-(seq_len(n) - 1) / span)) < log(1e-4)
}

# The names of columns in small letters without accents, their words parted by "_": "Código cego" gives "codigo_cego".
tv_column_key <- function(names) {
  gsub("^_|_$", "", gsub("[^a-z0-9]+", "_", tv_without_accents(names), perl = TRUE))
}

# Texts in small letters without accents.
tv_without_accents <- function(text) gsub("[\u0300-\u036f]", "", chartr(ACCENTED, UNACCENTED, tolower(text)), perl = TRUE)

# The number of the column that has the first of the "known" keys that any has; NA when none has one.
tv_known_column <- function(names, known) {
  found <- match(known, tv_column_key(names))
  found[!is.na(found)][1]
}

# Whether each column is called by one of the "words" (keys, too), alone or beside what tells a code from a measure: "Centro",
# "centro_id" and "Código do centro", but not "idade do paciente".
tv_called <- function(names, words) {
  mark <- "(id|ids|cod|codigo|code|codes|n|no|num|numero|number|nr|nome|name|nombre|label|rotulo)"
  words <- paste0("(", paste(words, collapse = "|"), ")")
  grepl(paste0("^(", mark, "_)?((do|da|de|del|of)_)?", words, "(_", mark, ")?(_[0-9]+)?$"), tv_column_key(names))
}

# The columns of a review's queue that are no measures.
tv_queue_columns <- c("ordem", "codigo_cego", "metricas_atipicas")

# iconv() writes accents in another way on each system.
ACCENTED <- paste0(
  "àáâãäåçèéêëìíîïñòóôõöùúûüýÿāăąćĉċčďēĕėęěĝğġģĥĩīĭįĵķĺļľńņňōŏőŕŗřśŝşšţťũūŭůűųŵŷźżž",
  "ạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹơư"
)
UNACCENTED <- paste0(
  "aaaaaaceeeeiiiinooooouuuuyyaaaccccdeeeeegggghiiiijklllnnnooorrrssssttuuuuuuwyzzz",
  "aaaaaaaaaaaaeeeeeeeeiioooooooooooouuuuuuuyyyyou"
)
