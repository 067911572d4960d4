# Which columns of a table would tell a blind reviewer whose a row is, or in which group. The review in the window goes by
# the same rule and the same list.

# Whether the name of each column is one that identifies: a word of data/identifying-names.txt, alone or as the first or the
# last of several.
tv_identifying <- function(names) {
  roots <- readLines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "identifying-names.txt"))
  keys <- tv_column_key(names)
  several <- grepl("_", keys, fixed = TRUE)
  first <- sub("_.*", "", keys)
  last <- sub(".*_", "", keys)
  !keys %in% tv_queue_columns & (keys %in% roots | several & (first %in% roots | last %in% roots))
}

# Whether a column only numbers people or rows: whole numbers in an unbroken row, in any order.
tv_counts_rows <- function(values) {
  values <- values[!is.na(values)]
  is.numeric(values) && length(values) > 2 && !anyDuplicated(values) && all(values == trunc(values)) &&
    diff(range(values)) == length(values) - 1
}

# The names of columns in small letters without accents, their words parted by "_": "Código cego" gives "codigo_cego".
tv_column_key <- function(names) {
  plain <- gsub("[\u0300-\u036f]", "", chartr(ACCENTED, UNACCENTED, tolower(names)), perl = TRUE)
  gsub("^_|_$", "", gsub("[^a-z0-9]+", "_", plain, perl = TRUE))
}

# The number of the column that has the first of the "known" keys that any has; NA when none has one.
tv_known_column <- function(names, known) {
  found <- match(known, tv_column_key(names))
  found[!is.na(found)][1]
}

# The columns of a review's queue that are no measures.
tv_queue_columns <- c("ordem", "codigo_cego", "metricas_atipicas")

# iconv() writes accents in another way on each system.
ACCENTED <- "àáâãäåçèéêëìíîïñòóôõöùúûüýÿāăąćĉċčďēĕėęěĝğġģĥĩīĭįĵķĺļľńņňōŏőŕŗřśŝşšţťũūŭůűųŵŷźżž"
UNACCENTED <- "aaaaaaceeeeiiiinooooouuuuyyaaaccccdeeeeegggghiiiijklllnnnooorrrssssttuuuuuuwyzzz"
