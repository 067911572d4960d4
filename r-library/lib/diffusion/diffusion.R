# A diffusion acquisition as the diffusion cards take it, and its maps.

# Reads the series of the run's input and its gradient table, with the parameters that these cards share:
# arquivo_bval, arquivo_bvec, b0_max and limiar_mascara. Stops unless it has volumes without diffusion and so
# many different directions. A mask file takes the place of limiar_mascara. Gives
#
#   volume    the series, with its data only when "whole" asks for them
#   table     see tv_read_gradients()
#   b0        the mean of the volumes without diffusion
#   inside    the places (from 1, along the array) of the voxels where b0 is bright enough
#   signals   their values: a row for each voxel, a column for each volume
tv_read_diffusion <- function(directions = 6, tolerance = 100, mask = NULL, whole = FALSE) {
  volume <- tv_read_nifti(tv_file())
  name <- basename(volume$path)
  if (volume$volumes < 2) {
    tv_fail("“", name, "” é um volume só, e uma aquisição de difusão é uma série 4D. Escolha a série inteira.")
  }
  table <- tv_read_gradients(
    volume, tv_param("arquivo_bval"), tv_param("arquivo_bvec"), tv_param("b0_max"), tolerance
  )
  if (table$scaled) {
    tv_warn(
      "As direções de “", basename(table$files[["bvec"]]), "” não têm comprimento 1: os valores de b foram ",
      "multiplicados pelo quadrado do comprimento."
    )
  }
  check_table(table, directions)

  data <- matrix(volume$data, ncol = volume$volumes)
  if (!whole) volume["data"] <- list(NULL)
  b0 <- rowMeans(data[, table$shell == 0, drop = FALSE])
  bright <- b0[is.finite(b0) & b0 > 0]
  if (length(bright) == 0) {
    tv_fail("Os volumes sem difusão de “", name, "” estão vazios. Copie o arquivo de novo.")
  }
  if (is.null(mask)) {
    inside <- which(b0 > tv_param("limiar_mascara") * tv_describe(bright, 0.98)[["q98"]])
  } else {
    mask <- tv_read_mask(mask)
    tv_same_grid(list(volume, mask))
    inside <- which(mask$data & b0 > 0)
  }
  signals <- data[inside, , drop = FALSE]
  finite <- is.finite(rowSums(signals))
  if (!all(finite)) {
    tv_warn(sum(!finite), " voxels têm valores que não são números (NaN ou infinito) e ficam fora das contas.")
    inside <- inside[finite]
    signals <- signals[finite, , drop = FALSE]
  }
  list(volume = volume, table = table, b0 = array(b0, volume$dim), inside = inside, signals = signals)
}

# Values of the voxels inside as a volume, 0 elsewhere; a matrix becomes a series.
tv_diffusion_map <- function(diffusion, values) {
  size <- diffusion$volume$dim
  map <- matrix(0, prod(size), NCOL(values))
  map[diffusion$inside, ] <- values
  array(map, c(size, if (NCOL(values) > 1) NCOL(values)))
}

# How many different directions each shell has.
tv_directions_of_shells <- function(table) {
  vapply(seq_along(table$shells), function(shell) {
    tv_unique_directions(table$directions[table$shell == shell, , drop = FALSE])
  }, 0)
}

# The acquisition in words: "3 volumes sem difusão e 30 direções com b = 1000 s/mm²".
tv_describe_shells <- function(table) {
  without <- sum(table$shell == 0)
  b <- tv_number(round(table$shells), 5)
  parts <- c(
    paste(without, if (without == 1) "volume sem difusão" else "volumes sem difusão"),
    if (length(b) > 4) {
      paste0(sum(table$shell > 0), " com ", length(b), " valores de b entre ", b[1], " e ", b[length(b)], " s/mm²")
    } else {
      paste0(tv_directions_of_shells(table), " direções com b = ", b, " s/mm²")
    }
  )
  tv_enumeration(parts)
}

check_table <- function(table, directions) {
  if (!any(table$shell == 0)) {
    tv_fail(
      "Nenhum volume tem b até ", tv_number(tv_param("b0_max")), " s/mm²; o menor é ", tv_number(min(table$b), 5),
      ". Aumente o maior b que conta como b0."
    )
  }
  lost <- which(table$shell > 0 & rowSums(table$directions^2) == 0)
  if (length(lost)) {
    tv_fail(
      "Sem direção no arquivo .bvec, mas com difusão: volume ", paste(utils::head(lost, 5), collapse = ", "),
      if (length(lost) > 5) "…", ". Costuma ser uma média calculada pelo aparelho: retire-a da série e da tabela."
    )
  }
  found <- tv_unique_directions(table$directions[table$shell > 0, , drop = FALSE])
  if (found < directions) {
    tv_fail(
      "Esta análise precisa de pelo menos ", directions, " direções diferentes, e a aquisição tem ", found,
      ". Escolha uma série com mais direções."
    )
  }
}
