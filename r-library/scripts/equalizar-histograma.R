#' id: equalizar-histograma
#' title: Padronizar a intensidade entre exames
#' summary: Faz a normalização de intensidade de dois ou mais volumes da mesma modalidade: leva-os
#'   a uma escala comum, medida dentro do tecido, por percentis de referência ou pela forma do
#'   histograma (histogram matching).
#' description: Em ressonância, a intensidade não tem unidade: o mesmo tecido sai com valores diferentes em cada exame. Os percentis são medidos só no tecido, e a escala encontrada vale para o volume inteiro. O zero continua zero.
#' category: preparacao
#' inputs: nifti | 2 | * | Dois ou mais volumes da mesma modalidade
#' param: metodo | Método | select | landmarks | options=landmarks:Percentis de referência, histograma:Forma
#'   do histograma, help=Os percentis de referência preservam a ordem das intensidades e quase não
#'   mudam o contraste. O histograma iguala a forma toda da distribuição; é bem mais agressivo e
#'   pode apagar diferenças reais, como as de uma doença. Fonte: Nyúl et al. (2000).
#' param: referencia | Volume de referência | integer | 0 | min=0, help=Posição, na lista de
#'   arquivos, do volume cuja escala os outros recebem; 1 é o primeiro. Com 0, a escala é a média
#'   de todos.
#' param: percentis | Percentis de referência | string | 1, 10, 20, 30, 40, 50, 60, 70, 80, 90, 99
#'   | help=De 0 a 100, separados por vírgula. Entre eles a escala muda em linha reta. A forma do
#'   histograma não os usa. Fonte: Nyúl et al. (2000).
#' param: n_quantis | Número de quantis | integer | 256 | min=10, max=5000, help=Com quantos pontos
#'   a forma do histograma descreve cada distribuição. Os percentis de referência não o usam.
#' param: mascara | Máscara do tecido | select | otsu | options=otsu:Limiar de Otsu, percentil:Percentil
#'   da imagem, valor:Intensidade fixa, help=O que conta como tecido. Otsu serve para quase todo
#'   volume de fundo escuro; o percentil, quando o fundo ocupa uma fração conhecida da imagem; a
#'   intensidade, quando você conhece o corte da sequência. Num volume sem crânio e de fundo zero,
#'   qualquer uma serve.
#' param: corte_percentil | Percentil do corte (%) | number | 50 | min=0, max=100, step=1, help=Os
#'   voxels acima deste percentil do volume inteiro são tecido. Só para a máscara por percentil.
#' param: corte_valor | Intensidade do corte | number | 0 | help=Os voxels acima desta intensidade
#'   são tecido. Só para a máscara por intensidade fixa.
#' param: bins | Barras dos histogramas | integer | 100 | min=10, max=500, help=Em quantas faixas
#'   os histogramas de conferência contam os voxels. Não muda a padronização.
#' param: salvar | Salvar os volumes | boolean | true | help=Grava um NIfTI comprimido para cada
#'   volume na pasta da execução. O volume de referência sai sem mudança.
#' tags: volume, intensidade, histograma, padronização
#' estimatedTime: alguns segundos
#' references: Nyúl LG, Udupa JK, Zhang X. New variants of a method of MRI scale standardization. IEEE Transactions on Medical Imaging. 2000;19(2):143-150.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  # Stops when there is only one.
  tv_file(2)
  files <- tv_files()
  names <- tv_file_names()
  reference <- tv_param("referencia")
  if (reference > length(files)) {
    tv_fail(
      "O volume de referência é o de número ", reference, ", e só há ", length(files),
      " arquivos. Escolha um número da lista, ou 0 para a média de todos."
    )
  }
  percentiles <- if (tv_param("metodo") == "landmarks") {
    read_percentiles()
  } else {
    seq(0, 100, length.out = tv_param("n_quantis"))
  }

  # Volumes are read one after another, and again to be written: many large ones would fill the memory.
  scans <- lapply(seq_along(files), function(i) {
    tv_progress(45 * (i - 1) / length(files), paste("Medindo", names[i]))
    measure(files[i], percentiles / 100)
  })
  levels <- vapply(scans, `[[`, percentiles, "levels")
  target <- if (reference > 0) levels[, reference] else rowMeans(levels)
  for (i in seq_along(scans)) {
    scans[[i]]$scale <- if (i == reference) identity else scale_between(scans[[i]], target, names[i])
    scans[[i]]$after <- scans[[i]]$scale(scans[[i]]$before)
  }
  report(scans, names)

  if (tv_param("salvar")) for (i in seq_along(files)) {
    tv_progress(50 + 45 * (i - 1) / length(files), paste("Gravando", names[i]))
    volume <- tv_read_volume(files[i])
    data <- scans[[i]]$scale(volume$data)
    tv_save_nifti(
      paste("Volume padronizado:", names[i]), data, tv_derived_name(names[i], "padronizado"), volume,
      type = if (i != reference) "float32", over = NULL
    )
  }
}

read_percentiles <- function() {
  text <- tv_param("percentis")
  numbers <- tv_listed_numbers(text)
  if (anyNA(numbers) || any(numbers < 0 | numbers > 100) || length(unique(numbers)) < 2) {
    tv_fail(
      "Os percentis de referência precisam ser dois ou mais números de 0 a 100, como “1, 25, 50, 75, 99”; ",
      "veio “", text, "”."
    )
  }
  sort(unique(numbers))
}

# What is known of a volume's tissue: its levels at the given quantiles, and enough values to draw it.
measure <- function(file, quantiles) {
  volume <- tv_read_volume(file)
  values <- tv_finite(volume)
  threshold <- switch(tv_param("mascara"),
    otsu = tv_otsu(values),
    percentil = tv_describe(values, tv_param("corte_percentil") / 100)[[6]],
    valor = tv_param("corte_valor")
  )
  tissue <- values[values > threshold]
  if (length(tissue) < 100) {
    tv_fail(
      "Em “", basename(file), "”, só ", length(tissue), " voxels ficam acima do corte ", tv_number(threshold),
      " da máscara do tecido. Escolha um corte menor ou a máscara de Otsu."
    )
  }
  drawn <- tissue[seq(1, length(tissue), length.out = min(length(tissue), 1e5))]
  # Whole numbers stand for the range around them; without it, a stretched histogram looks like a comb.
  if (is.integer(drawn)) drawn <- drawn + (seq_along(drawn) * 0.618034) %% 1 - 0.5
  list(
    lowest = min(values), highest = max(values), threshold = threshold, voxels = length(tissue),
    levels = unname(tv_describe(tissue, quantiles)[-(1:5)]), median = tv_describe(tissue)[["q50"]],
    before = drawn
  )
}

# The function that brings a volume's intensities to the target's levels, in straight lines between them.
scale_between <- function(scan, target, name) {
  # Levels that fall on the same intensity count as one.
  from <- unique(scan$levels)
  to <- as.vector(tapply(target, match(scan$levels, from), mean))
  if (length(from) < 2) {
    tv_fail(
      "O tecido de “", name, "” tem quase um só valor de intensidade. Confira se é uma imagem, não uma ",
      "máscara."
    )
  }
  # Below the tissue the scale leads to zero, so that an empty background stays empty.
  if (scan$lowest >= 0 && from[1] > 0 && to[1] > 0) {
    from <- c(0, from)
    to <- c(0, to)
  }
  # Beyond the outer levels their lines go on.
  slope <- diff(to) / diff(from)
  n <- length(from)
  ends <- c(min(scan$lowest, from[1]) - 1, max(scan$highest, from[n]) + 1)
  to <- c(to[1] + slope[1] * (ends[1] - from[1]), to, to[n] + slope[n - 1] * (ends[2] - from[n]))
  from <- c(ends[1], from, ends[2])
  function(values) {
    values[] <- stats::approx(from, to, values)$y
    values
  }
}

report <- function(scans, names) {
  before <- densities(lapply(scans, `[[`, "before"))
  after <- densities(lapply(scans, `[[`, "after"))
  tv_metric(
    "Semelhança dos histogramas depois", likeness(after), "%",
    "Quanto da área dos histogramas coincide, na média dos pares."
  )
  tv_metric("Semelhança dos histogramas antes", likeness(before), "%")
  tv_table("Volumes", data.frame(
    Volume = names, `Corte do tecido` = vapply(scans, `[[`, 0, "threshold"),
    `Voxels de tecido` = vapply(scans, `[[`, 0, "voxels"),
    `Mediana antes` = vapply(scans, `[[`, 0, "median"),
    `Mediana depois` = vapply(scans, function(scan) scan$scale(scan$median), 0), check.names = FALSE
  ))
  tv_plot("Histogramas do tecido, antes e depois", height = 6.5, {
    graphics::par(mfrow = c(2, 1))
    draw_densities(before, "Intensidade antes", if (length(names) <= 5) names)
    draw_densities(after, "Intensidade depois")
  })
}

# The share of each volume's values in bars that all volumes have in common.
densities <- function(values) {
  edges <- seq(min(unlist(values)), max(unlist(values)), length.out = tv_param("bins") + 1)
  share <- vapply(values, function(x) {
    tabulate(findInterval(x, edges, rightmost.closed = TRUE), length(edges) - 1) / length(x)
  }, edges[-1])
  list(middle = (edges[-1] + edges[-length(edges)]) / 2, share = share)
}

likeness <- function(densities) {
  pairs <- utils::combn(ncol(densities$share), 2)
  100 * mean(apply(pairs, 2, function(pair) {
    sum(pmin(densities$share[, pair[1]], densities$share[, pair[2]]))
  }))
}

draw_densities <- function(densities, xlab, names = NULL) {
  share <- 100 * densities$share
  # A few bright voxels would press everything else to the left.
  filled <- apply(share, 1, max) > 0.01 * max(share)
  colours <- if (ncol(share) <= 5) tv_palette(ncol(share)) else grDevices::adjustcolor(tv_palette(1), 0.4)
  if (!is.null(names)) tv_legend(names, colours, lty = 1)
  tv_frame(range(densities$middle[filled]), c(0, max(share)), xlab, "Voxels de tecido (%)")
  graphics::matlines(densities$middle, share, lty = 1, lwd = 2, col = colours)
}

tv_run(analysis())
