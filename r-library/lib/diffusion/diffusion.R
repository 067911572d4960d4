# A diffusion acquisition as the diffusion cards take it, and its maps.

# Reads the series of the run's input and its gradient table, with the parameters that these cards share:
# arquivo_bval, arquivo_bvec, b0_max and limiar_mascara. Stops unless it has volumes without diffusion and so
# many different directions. A mask file takes the place of limiar_mascara. Volumes that may mislead are named. Gives
#
#   volume    the series, with its data only when "whole" asks for them
#   table     see tv_read_gradients()
#   b0        the mean of the volumes without diffusion
#   inside    the places (from 1, along the array) of the voxels where b0 is bright enough
#   signals   their values: a row for each voxel, a column for each volume
#   empty     which volumes hold nothing, as TRUE and FALSE. Table and signals are without them, but when "whole" asks for all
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
  data <- matrix(volume$data, ncol = volume$volumes)
  if (!whole) volume["data"] <- list(NULL)
  empty <- empty_volumes(data, table$shell)
  if (any(empty)) {
    tv_warn_first(
      if (sum(empty) == 1) "Um volume da série está vazio e não entra" else "Há volumes vazios na série, que não entram",
      " em nenhum ajuste: ", tv_enumeration(which(empty)), "."
    )
  }
  filled <- table
  filled[c("b", "shell")] <- lapply(table[c("b", "shell")], `[`, !empty)
  filled$directions <- table$directions[!empty, , drop = FALSE]
  check_table(filled, directions)
  b0 <- rowMeans(data[, table$shell == 0 & !empty, drop = FALSE])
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
  if (!name_uneven_b0(data, which(table$shell == 0 & !empty), inside)) {
    name_uneven_runs(data, replace(table$shell, empty, 0), sqrt(table$b) * table$directions, inside)
  }
  signals <- data[inside, , drop = FALSE]
  if (whole) {
    signals[, empty] <- 0
  } else {
    table <- filled
    if (any(empty)) signals <- signals[, !empty, drop = FALSE]
  }
  finite <- is.finite(rowSums(signals))
  if (!all(finite)) {
    tv_warn(sum(!finite), " voxels têm valores que não são números (NaN ou infinito) e ficam fora das contas.")
    inside <- inside[finite]
    signals <- signals[finite, , drop = FALSE]
  }
  list(volume = volume, table = table, b0 = array(b0, volume$dim), inside = inside, signals = signals, empty = empty)
}

# Which volumes hold nothing, or next to nothing beside others of their shell.
empty_volumes <- function(data, shell) {
  mean <- rowMeans(data, na.rm = TRUE)
  bright <- which(mean > 0.3 * stats::quantile(mean, 0.98, na.rm = TRUE))
  some <- data[bright[unique(round(seq(1, length(bright), length.out = 10000)))], , drop = FALSE]
  level <- colMeans(some, na.rm = TRUE)
  usual <- stats::ave(level, shell, FUN = function(levels) stats::median(levels, na.rm = TRUE))
  !is.finite(level) | level <= 0 | level < 0.1 * usual
}

# Runs that were joined may have been scanned with different gains, and models take that for diffusion. Their volumes without
# diffusion tell: "which" of them there are. Gives whether anything was said.
name_uneven_b0 <- function(data, which, inside) {
  if (length(which) < 2 || length(inside) < 100) return(FALSE)
  ratio <- beside_mean(data, which, inside)
  level <- apply(ratio, 2, stats::median, na.rm = TRUE)
  error <- 1.25 * apply(ratio, 2, stats::mad, na.rm = TRUE) / sqrt(nrow(ratio))
  # Scanners drift by a few percent by themselves, which shows no fibres that aren't there.
  apart <- abs(outer(log(level), log(level), "-")) > max(0.04, 5 * error)
  if (!any(apart)) return(FALSE)
  usual <- which.min(rowSums(apart))
  odd <- which(apart[, usual])
  change <- 100 * (level[odd] / level[usual] - 1)
  tv_warn_first(
    "Os volumes sem difusão não têm o mesmo nível de sinal. Mudam em relação ao volume ", which[usual], ": ",
    tv_listed(paste0(which[odd], " (", ifelse(change > 0, "+", ""), tv_number(change, 2), "%)"), 8),
    ". Corridas juntadas com ganhos diferentes fazem aparecer fibras e cruzamentos que não existem. Leve-as ao mesmo nível ",
    "antes de juntá-las, ou analise uma de cada vez."
  )
  TRUE
}

# Where only one of the runs has volumes without diffusion, those that share a b value tell: from one volume on their signal has
# another level, beside what drifts and what one tensor for the whole brain explains. "gradients" are as long as the root of b.
name_uneven_runs <- function(data, shell, gradients, inside) {
  volumes <- which(shell > 0)
  if (length(volumes) < 10 || length(inside) < 100) return(invisible())
  shell <- shell[volumes]
  level <- numeric(length(volumes))
  for (one in unique(shell)) {
    level[shell == one] <- log(apply(beside_mean(data, volumes[shell == one], inside), 2, stats::median, na.rm = TRUE))
  }
  if (!all(is.finite(level))) return(invisible())
  base <- cbind(
    outer(shell, unique(shell), "==") + 0, volumes, gradients[volumes, c(1, 2, 1, 1, 2)] * gradients[volumes, c(1, 2, 2, 3, 3)]
  )
  steps <- outer(seq_along(volumes), seq_along(volumes), ">=")
  # What a few volumes tell may be their directions.
  fit <- stats::lm.fit(base, level)
  freedom <- fit$df.residual - 1
  enough <- freedom > 0 & apply(steps, 2, function(after) any(pmin(tapply(after, shell, sum), tapply(!after, shell, sum)) >= 3))
  found <- vapply(which(enough), function(at) {
    stepped <- stats::lm.fit(cbind(base, steps[, at]), level)
    c(at, utils::tail(stepped$coefficients, 1), sum(stepped$residuals^2))
  }, numeric(3))
  if (length(found) == 0) return(invisible())
  best <- found[, which.min(found[3, ])]
  explained <- sum(fit$residuals^2) - best[3]
  # Among so many places chance finds one that explains some of it.
  chance <- ncol(found) * stats::pf(freedom * explained / best[3], 1, freedom, lower.tail = FALSE)
  if (!isTRUE(abs(best[2]) > 0.05 && chance < 0.01)) return(invisible())
  tv_warn_first(
    "A partir do volume ", volumes[best[1]], ", os volumes com difusão têm ", tv_number(100 * abs(expm1(best[2])), 2), "% ",
    if (best[2] > 0) "mais" else "menos", " sinal que os anteriores de mesmo b. Corridas juntadas com ganhos diferentes mudam a FA e fazem ",
    "aparecer fibras que não existem. Leve-as ao mesmo nível antes de juntá-las, ou analise uma de cada vez."
  )
}

# Of some volumes, how the voxels inside compare with their own mean: not all voxels, which takes long.
beside_mean <- function(data, which, inside) {
  some <- data[inside[unique(round(seq(1, length(inside), length.out = 20000)))], which, drop = FALSE]
  some / rowMeans(some)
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
