# Where the sensors of a table lie, by a montage of their own, and which are neighbours.

# The sensors among "names" that have a place on the head: their names, "places" and "pairs" of neighbours, as
# adjacencia and fator_distancia ask for them. "path" is a table with canal, x, y and z or a recording that has the
# positions; without it the names of the 10-20 system tell them. Names without a place are listed in a warning.
tv_place_sensors <- function(names, path = NULL) {
  channels <- if (is.null(path)) {
    data.frame(label = names, x = NA_real_, y = NA_real_, z = NA_real_)
  } else if (tolower(tools::file_ext(path)) %in% c("csv", "tsv", "txt")) {
    tv_read_montage(path)
  } else {
    tv_read_signal(path, data = FALSE)$channels
  }
  head <- tv_head(channels)
  row <- tv_find_channels(names, channels$label)
  places <- head$places[row, , drop = FALSE]
  rownames(places) <- names
  lost <- is.na(places[, 1])
  # Names of another system may hit upon one of the 10-20 system by chance.
  if (all(lost) || (is.null(path) && mean(lost) > 0.5)) {
    tv_fail("Não sei onde ficam os sensores ", tv_listed(names[lost]), ". ", if (is.null(path)) {
      "Junte como segundo arquivo a montagem: uma tabela com canal, x, y e z, ou um registro que traga as posições."
    } else {
      paste0("Os nomes precisam ser os da montagem, que são: ", tv_listed(channels$label), ".")
    })
  }
  if (any(lost)) {
    tv_warn(
      "Ficaram de fora, por não terem posição", if (!is.null(path)) " na montagem", ": ",
      paste(names[lost], collapse = ", "), ". Corrija os nomes ou complete a montagem."
    )
  }
  if (any(head$source[row[!lost]] == "nome")) {
    tv_warn("A posição dos eletrodos foi suposta pelos nomes do sistema 10-20. Se foram medidas, junte a montagem.")
  }
  places <- places[!lost, , drop = FALSE]
  pairs <- neighbours(places)
  alone <- setdiff(seq_len(nrow(places)), pairs)
  if (length(alone) && nrow(places) > 1) {
    tv_warn("Sem nenhum vizinho: ", paste(rownames(places)[alone], collapse = ", "), ". Aumente o fator da distância.")
  }
  list(names = names[!lost], places = places, pairs = pairs)
}

# A table of positions as the channels of a recording: label, x, y and z (mm).
tv_read_montage <- function(path) {
  table <- tv_read_table(path)
  # Digitised points of the head are no electrodes.
  if (!is.null(table$papel)) table <- table[table$papel %in% "eletrodo", ]
  column <- function(known) stats::na.omit(match(known, tolower(names(table))))
  name <- column(c("canal", "channel", "name", "nome", "label", "electrode", "eletrodo", "sensor"))
  places <- column(c("x", "y", "z"))
  if (length(name) == 0 || length(places) < 3 || !all(vapply(table[places], is.numeric, NA))) {
    tv_fail("A montagem “", basename(path), "” precisa das colunas canal, x, y e z, com números nas três últimas.")
  }
  places <- tv_positions(table[[places[1]]], table[[places[2]]], table[[places[3]]])
  data.frame(label = as.character(table[[name[1]]]), places)
}

# Planar gradiometers share their place in pairs: these are neighbours of each other, and of whoever neighbours one.
neighbours <- function(places) {
  spot <- apply(round(places, 1), 1, paste, collapse = " ")
  spot <- match(spot, unique(spot))
  single <- places[!duplicated(spot), , drop = FALSE]
  if (tv_param("adjacencia") == "triangulacao") {
    pairs <- tv_electrode_pairs(single)
  } else {
    distance <- as.matrix(stats::dist(single))
    nearest <- apply(distance + diag(Inf, nrow(distance)), 1, min)
    pairs <- which(distance <= tv_param("fator_distancia") * stats::median(nearest), arr.ind = TRUE)
  }
  touching <- diag(nrow(single)) > 0
  touching[rbind(pairs, pairs[, 2:1, drop = FALSE])] <- TRUE
  touching <- touching[spot, spot, drop = FALSE]
  unname(which(touching & upper.tri(touching), arr.ind = TRUE))
}
