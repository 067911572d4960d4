# The functions of the Playground. Like the library below them they are attached, out of reach of rm().

local(envir = new.env(parent = parent.env(globalenv())), {
  # Reads a volume, a recording, a surface or a table, or the folder of a converted file.
  pg_ler <- function(caminho) {
    path <- path.expand(caminho)
    if (!file.exists(path)) {
      tv_fail("Não encontrei “", caminho, "”. Confira o caminho; um ~ no começo é a sua pasta pessoal.")
    }
    if (dir.exists(path)) {
      converted <- file.path(path, c("sinal.json", "malha.json", "conversao.json"))
      converted <- converted[file.exists(converted)]
      if (length(converted) == 0 && !grepl("\\.ds$", path)) {
        tv_fail("A pasta “", basename(path), "” não tem um arquivo convertido. Escolha o arquivo que quer ler.")
      }
      path <- c(converted, path)[1]
    }
    name <- tolower(basename(path))
    is <- function(pattern) grepl(paste0("\\.(", pattern, ")(\\.gz)?$"), name)
    if (name == "conversao.json") {
      pg_ler(file.path(dirname(path), tv_read_json(path)$files$principal))
    } else if (name == "malha.json") {
      structure(tv_read_mesh(path), class = "pg_superficie")
    } else if (is("nii|hdr|img")) {
      tv_read_nifti(path)
    } else if (is("mgh|mgz|nrrd|nhdr|mnc")) {
      tv_read_foreign_volume(path)
    } else if (is("csv|tsv|txt")) {
      tv_read_table(path, whole = TRUE)
    } else if (is("gii") || grepl("^[lr]h\\.|\\.(pial|white|inflated|sphere|curv|annot|surf)$", name)) {
      structure(c(tv_read_surface(path), list(path = path)), class = "pg_superficie")
    } else if (is(SIGNALS) || name == "sinal.json" || startsWith(name, "c,rf")) {
      pg_ler_sinal(path)
    } else {
      tv_fail("pg_ler() não lê “", basename(path), "”. Lê volumes, gravações, superfícies e tabelas.")
    }
  }

  SIGNALS <- "edf|rec|bdf|vhdr|vmrk|eeg|dat|seg|avg|set|fdt|fif|ds|res4|meg4|sqd|con|snirf|nirs|wl1|wl2"

  pg_ler_sinal <- function(caminho) structure(tv_read_signal(path.expand(caminho)), class = "pg_sinal")

  # Says what an object holds.
  pg_resumo <- function(objeto) {
    kind <- kind_of(objeto)
    switch(kind,
      volume = tell_volume(objeto), signal = tell_signal(objeto), surface = tell_surface(objeto),
      table = tell_table(objeto), utils::str(objeto, give.attr = FALSE, list.len = 20, vec.len = 5)
    )
    invisible(objeto)
  }

  # A slice as a matrix that lies as pg_mostrar() shows it: its first index runs from the person's right to the left (of a
  # sagittal slice, from the back to the front), its second upwards. Slices count from the left, the back and the feet,
  # however the file stores them.
  pg_corte <- function(img, eixo = "axial", indice = NULL, volume = 1) {
    turned <- turned_volume(img, volume)
    axis <- axis_of(eixo)
    count <- turned$dim[axis]
    if (is.null(indice)) indice <- (count + 1) %/% 2
    if (!is_place(indice, count)) {
      tv_fail("O volume tem ", count, " cortes no eixo ", eixo, ": peça um de 1 a ", count, ".")
    }
    slice <- switch(axis, turned$data[indice, , ], turned$data[, indice, ], turned$data[, , indice])
    slice <- matrix(slice, turned$dim[-axis][1])
    if (axis > 1) slice <- slice[rev(seq_len(nrow(slice))), , drop = FALSE]
    structure(slice, mm = turned$spacing[-axis])
  }

  # Draws one slice of a volume, or several without "indice"; channels of a recording; a matrix; numbers.
  pg_mostrar <- function(x, eixo = "axial", indice = NULL, volume = 1, ...) {
    before <- tv_theme()
    on.exit(graphics::par(before))
    switch(kind_of(x),
      volume = show_slices(x, eixo, indice, volume, ...), signal = show_signal(x, ...),
      surface = tv_fail("Superfícies são vistas no Visualizador; pg_resumo() diz o que esta tem."),
      table = show_table(x), show_numbers(x, ...)
    )
    invisible(x)
  }

  # Counts the values in bars of equal width. The empty surroundings of a volume would hide all else.
  pg_hist <- function(x, bins = 80) {
    values <- values_of(x)
    empty <- values == 0
    if (kind_of(x) == "volume" && any(!empty) && mean(empty) > 0.2) {
      cat("Sem os ", format(sum(empty), big.mark = ".", decimal.mark = ","), " voxels de valor 0.\n", sep = "")
      values <- values[!empty]
    }
    before <- tv_theme()
    on.exit(graphics::par(before))
    graphics::par(mar = c(4.2, 4.6, 1, 1.2))
    tv_draw_histogram(values, if (kind_of(x) == "volume") "Intensidade" else "Valor", bins)
    invisible(x)
  }

  # What lies above a threshold: up to 1 it is a share of the 99th percentile, else an intensity.
  pg_mascara <- function(img, limiar) {
    img <- one_volume(img, 1)
    if (!is.numeric(limiar) || length(limiar) != 1 || is.na(limiar)) {
      tv_fail("O limiar é um número: até 1, a parte do percentil 99; acima disso, uma intensidade.")
    }
    top <- tv_describe(values_of(img), 0.99)[["q99"]]
    limit <- if (limiar <= 1) limiar * top else limiar
    inside <- !is.na(img$data) & img$data > limit
    img$data <- array(as.integer(inside), img$dim)
    cat(
      "Acima de ", tv_number(limit, 4), ": ", tv_counted(sum(inside), "voxel", "voxels"), ", ",
      tv_number(sum(inside) * prod(img$spacing) / 1000), " mL\n", sep = ""
    )
    img
  }

  # A row for each set of numbers: a volume, the columns of a table, the channels of a recording.
  pg_estatisticas <- function(x, mascara = NULL) {
    sets <- switch(kind_of(x),
      signal = as.data.frame(x$data, optional = TRUE),
      table = x[tv_numeric_cols(x)],
      list(within(x, mascara))
    )
    if (length(sets) == 0) tv_fail("A tabela não tem colunas de números.")
    rows <- lapply(sets, function(values) {
      values <- finite(values)
      if (length(values) == 0) return(rep(NA_real_, 8))
      tv_describe(values, c(0.25, 0.5, 0.75))[c("n", "mean", "sd", "min", "q25", "q50", "q75", "max")]
    })
    table <- as.data.frame(do.call(rbind, rows))
    names(table) <- c("n", "media", "desvio", "minimo", "quartil1", "mediana", "quartil3", "maximo")
    if (!is.null(names(sets))) rownames(table) <- names(sets)
    structure(table, class = c("pg_estatisticas", "data.frame"))
  }

  # Writes a volume, also one that was changed, on its own grid.
  pg_salvar_nifti <- function(img, caminho) {
    path <- path.expand(caminho)
    if (kind_of(img) != "volume") tv_fail("Só volumes são gravados como NIfTI.")
    if (!grepl("\\.nii(\\.gz)?$", path)) path <- paste0(path, ".nii.gz")
    if (!dir.exists(dirname(path))) {
      tv_fail("A pasta “", dirname(path), "” não existe. Crie-a antes ou escolha outra.")
    }
    if (file.exists(path) && normalizePath(path) == normalizePath(img$path, mustWork = FALSE)) {
      tv_fail("“", basename(path), "” é o arquivo de onde este volume veio. Grave com outro nome.")
    }
    tv_write_nifti(img$data, path, img)
    cat("Gravado em ", path, "\n", sep = "")
    invisible(path)
  }

  # What the quick help beside the editor shows, in its words, which the application hands over. The console may be narrow.
  pg_ajuda <- function() {
    words <- getOption("trevalion.ajuda")
    cat(paste0(names(words$funcoes), "\n    ", words$funcoes, "\n"), words$nota, "\n", sep = "")
  }

  # Nobody can answer R's own, which would then trace all later code.
  browser <- function(...) cat("browser() espera por respostas no terminal do R. Aqui, mostre os valores com print().\n")

  # R's own would also close the connection through which the session gets its commands.
  closeAllConnections <- function() {
    while (sink.number()) sink()
    for (number in setdiff(getAllConnections(), of_session)) close(getConnection(number))
  }
  of_session <- getAllConnections()

  kind_of <- function(x) {
    if (inherits(x, "tv_nifti")) {
      if (!identical(as.numeric(dim(x$data)[1:3]), as.numeric(x$dim))) {
        tv_fail(
          "Os dados foram recortados e perderam o lugar no espaço. Em vez de recortar, ponha 0 no que fica de fora; ",
          "um recorte sozinho também é mostrado: pg_mostrar(img$data[, , 40])."
        )
      }
      "volume"
    } else if (is.data.frame(x)) {
      "table"
    } else if (inherits(x, "pg_superficie")) {
      "surface"
    } else if (is.list(x) && is.matrix(x$data) && !is.null(x$rate)) {
      "signal"
    } else {
      "other"
    }
  }

  axis_of <- function(eixo) {
    axes <- c(sagital = 1, coronal = 2, axial = 3)
    chosen <- if (is.character(eixo) && length(eixo) == 1) pmatch(tolower(eixo), names(axes)) else NA
    if (is.na(chosen)) tv_fail("O eixo é \"axial\", \"coronal\" ou \"sagital\".")
    axes[[chosen]]
  }

  is_place <- function(place, count) {
    is.numeric(place) && length(place) == 1 && !is.na(place) && place >= 1 && place <= count
  }

  one_volume <- function(img, volume) {
    if (kind_of(img) != "volume") tv_fail("Isto não é um volume. Leia um com pg_ler(\"arquivo.nii.gz\").")
    count <- dim(img$data)[4]
    if (is.na(count)) return(img)
    if (!is_place(volume, count)) tv_fail("A série tem ", count, " volumes: peça um de 1 a ", count, ".")
    size <- prod(img$dim)
    img$data <- array(img$data[(volume - 1) * size + seq_len(size)], img$dim)
    img$volumes <- 1
    img
  }

  turned_volume <- function(img, volume) tv_to_ras(one_volume(img, volume))

  values_of <- function(x) {
    values <- switch(kind_of(x),
      volume = , signal = x$data, table = unlist(x[tv_numeric_cols(x)], use.names = FALSE),
      x
    )
    if (!is.numeric(values) && !is.logical(values)) tv_fail("Isto não tem números para contar.")
    values <- finite(values)
    if (length(values) == 0) tv_fail("Isto não tem nenhum número.")
    values
  }

  # Copies as little as it can: a volume has millions of values.
  finite <- function(values) {
    known <- is.finite(values)
    if (all(known)) as.vector(values) else values[known]
  }

  within <- function(x, mask) {
    if (is.null(mask)) return(values_of(x))
    if (kind_of(x) != "volume") tv_fail("Só um volume tem máscara.")
    inside <- if (kind_of(mask) == "volume") mask$data else mask
    if (kind_of(mask) == "volume") tv_same_grid(list(x, mask))
    if (length(inside) != prod(x$dim)) tv_fail("A máscara não tem a grade do volume.")
    inside <- which(!is.na(inside) & inside != 0)
    if (length(inside) == 0) tv_fail("A máscara está vazia. Um limiar mais baixo deixa passar mais.")
    values_of(matrix(x$data, prod(x$dim))[inside, ])
  }

  tell_volume <- function(x) {
    print(x)
    values <- values_of(x)
    cat(
      "Eixos: ", tv_axis_letters(x), if (isTRUE(x$volumes > 1 && x$tr > 0)) paste0("; um volume a cada ", tv_number(x$tr), " s"),
      "\nIntensidades: de ", tv_number(min(values)), " a ", tv_number(max(values)), ", média ", tv_number(mean(values)), "\n",
      sep = ""
    )
  }

  tell_signal <- function(x) {
    seconds <- nrow(x$data) / x$rate
    cat(
      "Registro “", basename(x$path), "”: ", tv_counted(ncol(x$data), "canal", "canais"), ", ",
      if (seconds < 120) paste(tv_number(seconds), "s") else paste(tv_number(seconds / 60), "min"), " a ",
      tv_number(x$rate), " Hz, ", tv_counted(nrow(x$events), "evento", "eventos"), "\n",
      "Canais: ", tv_listed(colnames(x$data)), "\n", sep = ""
    )
  }

  tell_surface <- function(x) {
    cat(
      "Superfície", if (length(x$path)) paste0(" “", basename(x$path), "”"), ": ", NROW(x$vertices), " vértices, ",
      NROW(x$faces), " faces, ", tv_counted(length(x$maps), "mapa", "mapas"),
      if (length(x$maps)) paste0(" (", tv_listed(vapply(x$maps, `[[`, "", "name")), ")"), "\n", sep = ""
    )
  }

  tell_table <- function(x) {
    cat("Tabela: ", tv_counted(nrow(x), "linha", "linhas"), ", ", tv_counted(ncol(x), "coluna", "colunas"), "\n", sep = "")
    for (name in utils::head(names(x), 50)) {
      column <- x[[name]]
      known <- column[!is.na(column)]
      what <- if (length(known) == 0) {
        "vazia"
      } else if (is.numeric(column)) {
        paste("de", tv_number(min(known)), "a", tv_number(max(known)))
      } else {
        tv_listed(unique(as.character(known)), 5)
      }
      missing <- sum(is.na(column))
      cat("  ", name, ": ", what, if (missing) paste0(" (", missing, " sem valor)"), "\n", sep = "")
    }
    if (ncol(x) > 50) cat("  e mais ", ncol(x) - 50, " colunas\n", sep = "")
  }

  show_slices <- function(x, plane, place, volume, ...) {
    x <- one_volume(x, volume)
    plane <- c("sagital", "coronal", "axial")[axis_of(plane)]
    count <- tv_to_ras(replace(x, "data", list(NULL)))$dim[axis_of(plane)]
    if (!is.null(place) && !is_place(place, count)) {
      cat("O volume tem ", count, " cortes neste eixo; este é o do meio.\n", sep = "")
      place <- (count + 1) %/% 2
    }
    graphics::par(bg = "black")
    tv_draw_slices(x, plane, places = place, ...)
  }

  # The first seconds of some channels, below one another.
  show_signal <- function(x, segundos = 10, canais = NULL) {
    data <- if (is.null(canais)) x$data else x$data[, canais, drop = FALSE]
    shown <- data[seq_len(min(nrow(data), round(segundos * x$rate))), seq_len(min(20, ncol(data))), drop = FALSE]
    if (ncol(data) > ncol(shown)) cat("Mostra 20 de ", ncol(data), " canais; escolha outros com canais = c(…).\n", sep = "")
    centred <- sweep(shown, 2, apply(shown, 2, stats::median, na.rm = TRUE))
    reach <- apply(abs(centred), 2, stats::quantile, 0.99, na.rm = TRUE, names = FALSE)
    reach[!is.finite(reach) | reach == 0] <- 1
    time <- x$start + (seq_len(nrow(shown)) - 1) / x$rate
    tv_frame_rows(colnames(shown), range(time), "Tempo (s)")
    for (i in seq_len(ncol(shown))) {
      graphics::lines(time, ncol(shown) + 1 - i + 0.45 * pmax(-1.2, pmin(1.2, centred[, i] / reach[i])), lwd = 0.8, col = tv_palette(1))
    }
  }

  show_table <- function(x) {
    names <- tv_numeric_cols(x)
    if (length(names) == 0) tv_fail("A tabela não tem colunas de números.")
    names <- utils::head(names, 12)
    columns <- ceiling(sqrt(length(names)))
    before <- graphics::par(mfrow = c(ceiling(length(names) / columns), columns))
    on.exit(graphics::par(before))
    for (name in names) tv_draw_histogram(x[[name]][is.finite(x[[name]])], name, 20)
  }

  show_numbers <- function(x, ...) {
    if (!is.numeric(x) && !is.logical(x)) tv_fail("Isto não tem o que desenhar.")
    if (!is.matrix(x)) return(graphics::plot(x, type = "l", xlab = "Posição", ylab = "Valor", ...))
    mm <- if (is.null(attr(x, "mm"))) c(1, 1) else attr(x, "mm")
    graphics::par(mar = rep(0.5, 4))
    graphics::image(
      mm[1] * seq_len(nrow(x)), mm[2] * seq_len(ncol(x)), unclass(x), col = grDevices::grey.colors(256, 0, 1), asp = 1,
      axes = FALSE, xlab = "", ylab = "", ...
    )
  }

  # Narrow enough for the console.
  print_statistics <- function(x, ...) {
    print.data.frame(x, digits = 4, row.names = .row_names_info(x) > 0)
    invisible(x)
  }
  registerS3method("print", "pg_estatisticas", print_statistics, baseenv())
  for (class in c("pg_sinal", "pg_superficie")) {
    registerS3method("print", class, function(x, ...) pg_resumo(x), baseenv())
  }
  if ("playground" %in% search()) detach("playground", character.only = TRUE)
  attach(mget(ls(pattern = "^pg_|^browser$|^closeAll")), name = "playground", warn.conflicts = FALSE)
})
