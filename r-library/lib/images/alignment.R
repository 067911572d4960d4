# What the registration cards do and show: a volume brought to lie on a reference.

# Finds how the second input lies on the first, writes the transform and the volume in its new place, and
# shows both.
tv_align <- function(kind) {
  name <- c(rigido = "rígida", afim = "afim")[[kind]]
  tv_progress(2, "Lendo os volumes")
  reference <- tv_read_volume(tv_file(1))
  tv_progress(8)
  moving <- tv_read_volume(tv_file(2))
  tv_progress(15, "Procurando o alinhamento")
  found <- tv_register(reference, moving, kind, function(share) tv_progress(15 + 60 * share))

  tv_metric(
    "Informação mútua normalizada", found$similarity,
    description = "Quanto um volume diz sobre o outro: 1 é nada, 2 é tudo. Compara registros do mesmo par."
  )
  tv_metric("Informação mútua normalizada antes do registro", found$before)
  tv_metric(
    "Deslocamento médio", round(found$moved, 6), "mm", "Quanto o volume andou, em média, de onde o cabeçalho o punha."
  )
  if (kind == "afim") tell_growth(det(found$matrix[1:3, 1:3]), basename(moving$path))
  tv_text("Resultado", paste0(
    "“", basename(moving$path), "” foi alinhado a “", basename(reference$path), "” e andou em média ", tv_number(found$moved, 2),
    " mm. Confira no mosaico se as bordas continuam de um quadrado ao outro."
  ))
  tv_table(
    paste("Transformação", name), transform_table(found$matrix, kind),
    paste0(
      "Em torno da origem do mundo: primeiro a ", if (kind == "afim") "escala, depois a ",
      "rotação, depois a translação."
    )
  )
  file <- c(rigido = "transformacao-rigida.json", afim = "transformacao-afim.json")[[kind]]
  tv_save_transform(paste("Matriz da transformação", name), found$matrix, file, reference, moving)

  if (tv_param("salvar")) {
    tv_progress(75, "Levando o volume à grade da referência")
    moved <- tv_resample(
      moving, reference, found$matrix, tv_param("interpolacao"), tv_param("preencher"),
      function(share) tv_progress(75 + 12 * share)
    )
    tv_progress(87, "Gravando")
    tv_save_moved(
      "Volume alinhado", moved$data, tv_derived_name(moving$path, "alinhado", reference$path), reference, moving,
      type = if (is.double(moved$data)) "float32"
    )
  }
  tv_progress(94, "Desenhando")
  slices <- tv_param("n_cortes")
  tv_plot("Referência e volume alinhado em xadrez", height = 6, {
    tv_draw_checkerboard(reference, moving, found$matrix, slices)
  })
  tv_plot("Antes do registro", tv_draw_checkerboard(reference, moving, n = slices), height = 6)
}

# Heads differ in volume, but not by half.
tell_growth <- function(factor, name) {
  percent <- 100 * (factor - 1)
  tv_metric("Mudança de volume", percent, "%")
  if (factor < 0.5 || factor > 2) {
    tv_warn(
      "Para alinhar “", name, "” o volume dele mudou ", tv_number(percent), "%, mais do que diferenças entre ",
      "pessoas explicam. Confira o mosaico e o tamanho dos voxels nos cabeçalhos."
    )
  }
}

transform_table <- function(matrix, kind) {
  parts <- tv_transform_parts(matrix)
  table <- data.frame(
    Eixo = c("x (para a direita)", "y (para a frente)", "z (para cima)"), parts$translation, parts$rotation,
    parts$scale
  )
  names(table)[-1] <- c("Translação (mm)", "Rotação (graus)", "Escala")
  if (kind == "afim") table else table[-4]
}

# Axial slices of the reference with the other volume in every second square: edges that run on from square to
# square show that the two lie well.
tv_draw_checkerboard <- function(reference, moving, transform = diag(4), n = 12) {
  fixed <- axial_slices(reference, n)
  moved <- tv_resample(moving, fixed, transform)
  side <- max(fixed$dim[1:2] * fixed$spacing[1:2]) / 8
  square <- function(axis) ((seq_len(fixed$dim[axis]) - 1) * fixed$spacing[axis]) %/% side
  other <- rep(outer(square(1), square(2), `+`) %% 2 == 1, fixed$dim[3])
  picture <- brightness(fixed$data)
  picture[other] <- brightness(moved$data)[other]
  fixed$data <- picture
  tv_draw_slices(fixed, window = c(0, 1), places = seq_len(fixed$dim[3]))
}

# A few slices as a thin volume, evenly spaced from the lowest to the highest tissue.
axial_slices <- function(volume, n) {
  turned <- tv_to_ras(volume)
  data <- turned$data
  few <- data[seq(1, dim(data)[1], by = 3), seq(1, dim(data)[2], by = 3), , drop = FALSE]
  known <- few[is.finite(few)]
  filled <- if (length(known)) which(apply(few > tv_otsu(known), 3, any, na.rm = TRUE))
  if (length(filled) == 0) filled <- seq_len(dim(data)[3])
  low <- min(filled)
  high <- max(filled)
  n <- min(n, high - low + 1)
  step <- max(1, (high - low) %/% (n + 1))
  places <- low + (high - low - step * (n - 1)) %/% 2 + step * (seq_len(n) - 1)
  turned$data <- data[, , places, drop = FALSE]
  turned$dim[3] <- n
  turned$affine[, 4] <- turned$affine %*% c(0, 0, places[1] - 1, 1)
  turned$affine[, 3] <- turned$affine[, 3] * step
  turned$spacing[3] <- turned$spacing[3] * step
  turned
}

# From 0 to 1, between the darkest and the brightest but for a few extreme voxels.
brightness <- function(data) {
  limits <- stats::quantile(data, c(0.01, 0.995), names = FALSE, na.rm = TRUE)
  (data - limits[1]) / max(diff(limits), 1e-9)
}
