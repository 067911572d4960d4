# What a run leaves for the person: plots, tables, numbers, texts and files. Titles are Portuguese, and a
# title names its output for good: re-runs and batches compare outputs by it.

# Draws a plot into a PNG of the run. The drawing code is run once the picture is open, on white paper with
# the workbench's colours:   tv_plot("Idade por grupo", hist(age, xlab = "Idade (anos)"))
tv_plot <- function(title, drawing, description = NULL, width = 8, height = 5, file = NULL) {
  if (!tv_in_job()) {
    before <- tv_theme()
    on.exit(graphics::par(before))
    draw(title, drawing)
    return(invisible())
  }
  path <- output_path(file, title, "png")
  engine <- if (capabilities("cairo")) "cairo" else getOption("bitmapType")
  # Large letters, since the results show two plots side by side.
  grDevices::png(
    path, width, height, units = "in", res = 160, pointsize = 15, type = engine, bg = "white"
  )
  device <- grDevices::dev.cur()
  finish <- function() if (device %in% grDevices::dev.list()) grDevices::dev.off(device)
  complete <- FALSE
  on.exit(if (!complete) {
    finish()
    unlink(path)
  })
  tv_theme()
  draw(title, drawing)
  finish()
  complete <- is_whole_png(path)
  if (!complete) tv_not_written(path)
  announce("plot", title, path = path, format = "png", description = description)
  invisible(path)
}

# Shows a data frame's first rows as a table, and writes all of it as CSV. Columns are shown as they are
# named, units included.
tv_table <- function(title, data, description = NULL, file = NULL, rows = 500) {
  data <- as.data.frame(data, optional = TRUE, stringsAsFactors = FALSE)
  if (!tv_in_job()) {
    cat(title, "\n", sep = "")
    print(utils::head(data, 20), row.names = FALSE)
    announce("table", title, data = data)
    return(invisible(data))
  }
  path <- output_path(file, title, "csv")
  tv_write_csv(data, path)
  announce(
    "table", title, path = path, format = "csv", description = description, table = tv_df_to_table(data, rows)
  )
}

# A number (or a short text) that answers the question of the analysis. The most important one comes first.
tv_metric <- function(title, value, unit = NULL, description = NULL) {
  if (!is.null(unit)) title <- paste0(title, " (", unit, ")")
  if (is.logical(value)) value <- if (is.na(value)) NA_real_ else if (value) "sim" else "não"
  if (!tv_in_job()) cat(title, ": ", format(value), "\n", sep = "")
  announce("metric", title, value = unname(value), description = description)
}

# A text in plain words. The one called "Resultado" begins with what tv_warn_first() was told.
tv_text <- function(title, content, description = NULL) {
  content <- paste(c(if (title == "Resultado") tv_first_words(), content), collapse = "\n")
  if (!tv_in_job()) cat(title, "\n", content, "\n", sep = "")
  announce("text", title, content = content, format = "txt", description = description)
}

# What R prints of an object, for readers who know R.
tv_print <- function(x, title = "Saída do R") {
  tv_text(title, utils::capture.output(print(x)))
}

# A fitted model or any other R object, as an .rds file to be read again with readRDS().
tv_save_model <- function(title, model, description = NULL, file = NULL) {
  path <- output_path(file, title, "rds")
  tv_write_file(path, serialize(model, NULL), packed = TRUE)
  announce("model", title, path = path, format = "rds", description = description)
}

# Announces a file that the card wrote itself into tv_out_dir(). "over" names the input that the file belongs
# to: the viewer then opens it over that volume or recording. Without it a volume or a .tsv file belongs to the only
# input that fits; NA says that it stands alone.
tv_save_file <- function(title, path, description = NULL, over = NULL) {
  if (dirname(path) == "." && file.exists(file.path(tv_out_dir(), path))) path <- file.path(tv_out_dir(), path)
  if (!file.exists(path)) stop("The output ", path, " was not written.")
  if (!is.null(over)) {
    description <- paste(c(description, paste0("@sobre: ", if (is.na(over)) path else over)), collapse = "\n")
  }
  announce("file", title, path = path, format = tolower(tools::file_ext(path)), description = description)
}

# A data frame as a tab-separated file for other programs, with "n/a" for what is missing, as BIDS has it. "over" is that of
# tv_save_file().
tv_save_tsv <- function(title, data, file, description = NULL, over = NULL) {
  tv_write_table(data, file.path(tv_out_dir(), file), sep = "\t", quote = FALSE, na = "n/a")
  tv_save_file(title, file, description, over)
}

# A data frame as the table of a results file: column names, the first rows, and the number of all rows. Of
# broken numbers people see five digits; the CSV keeps them all.
tv_df_to_table <- function(data, rows = 500) {
  data <- as.data.frame(data, optional = TRUE, stringsAsFactors = FALSE)
  shown <- utils::head(data, rows)
  broken <- vapply(shown, is.double, NA)
  shown[broken] <- lapply(shown[broken], function(x) ifelse(abs(x) < 1e5, signif(x, 5), round(x)))
  list(columns = I(names(data)), rows = unname(shown), totalRows = nrow(data))
}

# Numbers for sentences and labels, with the decimal comma: tv_number(0.0123) gives "0,0123". Only what would have nine
# zeros before it is written as "6,3e-14".
tv_number <- function(x, digits = 3) {
  text <- vapply(x, function(value) {
    if (!is.finite(value)) return("—")
    if (abs(value) >= 10^digits) value <- round(value)
    format(value, digits = digits, decimal.mark = ",", scientific = value != 0 && abs(value) < 1e-9, drop0trailing = TRUE)
  }, "")
  sub("^-", "\u2212", text)
}

# A time for sentences: "45 s", "6,5 min", "8 h".
tv_duration <- function(seconds) {
  if (seconds >= 7200) return(paste(tv_number(seconds / 3600), "h"))
  if (seconds >= 120) paste(tv_number(seconds / 60), "min") else paste(tv_number(seconds), "s")
}

# "a, b e c".
tv_enumeration <- function(parts) {
  if (length(parts) < 2) return(as.character(parts))
  paste(paste(utils::head(parts, -1), collapse = ", "), "e", utils::tail(parts, 1))
}

# "a, b, c", and "…" after the first "most" of a long list.
tv_listed <- function(names, most = 20) {
  paste0(paste(utils::head(names, most), collapse = ", "), if (length(names) > most) "…")
}

# "de 60" for the description of a count from which some were left out, else NULL.
tv_out_of <- function(used, all) if (used < all) paste("de", all)

# "1 canal", "3 canais".
tv_counted <- function(count, one, many) paste(count, ifelse(count == 1, one, many))

# An estimate's interval, "IC 95% de 0,008 a 0,149": both ends ("low" and "high") with the decimals that tell
# them apart. NULL when there is none. Of "ratios" far apart each end keeps its digits: "de 1,42 a 201".
tv_interval <- function(estimate, name = "IC 95%", ratios = FALSE) {
  ends <- c(estimate[["low"]], estimate[["high"]])
  if (!all(is.finite(ends))) return(NULL)
  step <- min(max(abs(ends)) / 100, if (ends[1] < ends[2]) diff(ends) / 10)
  decimals <- if (step > 0) max(0, -floor(log10(step))) else 0
  # Adding nothing takes the sign from a rounded zero.
  if (ratios && ends[1] > 0 && ends[1] < 10^(1 - decimals)) decimals <- pmax(0, 2 - floor(log10(ends)))
  ends <- sub(".", ",", sprintf("%.*f", as.integer(decimals), round(ends, decimals) + 0), fixed = TRUE)
  paste(name, "de", paste(sub("-", "\u2212", ends), collapse = " a "))
}

# "p = 0,012", "p < 0,001"
tv_p <- function(p) {
  ifelse(
    p < 0.001, "p < 0,001", paste("p =", format(round(p, 3), nsmall = 3, decimal.mark = ",", trim = TRUE))
  )
}

announce <- function(type, title, ...) {
  tv_announce(Filter(Negate(is.null), list(type = type, title = title, ...)))
}

# A path in the run's folder, named after the output's title unless the card gives a name.
output_path <- function(file, title, extension) {
  if (!is.null(file)) return(file.path(tv_out_dir(), file))
  name <- tolower(iconv(title, "UTF-8", "ASCII//TRANSLIT", sub = ""))
  name <- substr(gsub("^-+|-+$", "", gsub("[^a-z0-9]+", "-", name)), 1, 60)
  path <- file.path(tv_out_dir(), paste0(name, ".", extension))
  number <- 1
  while (file.exists(path)) {
    number <- number + 1
    path <- file.path(tv_out_dir(), paste0(name, "-", number, ".", extension))
  }
  path
}

# On a full disk R draws on as if nothing were, and the picture lacks its last chunk.
is_whole_png <- function(path) {
  if (!file.exists(path)) return(FALSE)
  con <- file(path, "rb", raw = TRUE)
  on.exit(close(con))
  seek(con, max(0, file.size(path) - 8))
  identical(readBin(con, "raw", 4), charToRaw("IEND"))
}

# Plots made as objects (ggplot2, lattice) appear only when printed; they bring their own title.
draw <- function(title, drawing) {
  graphics::par(oma = c(0, 0, 2, 0))
  if (inherits(drawing, c("gg", "trellis"))) return(print(drawing))
  fitted <- tv_fit_text(title, 0.94 * graphics::par("din")[1], font = 2, cex = 1.1)
  graphics::mtext(
    fitted$text, 3, 0.4, outer = TRUE, adj = 0.02, font = 2, cex = 1.1 * fitted$size * graphics::par("cex")
  )
}
