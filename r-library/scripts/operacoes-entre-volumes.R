#' id: operacoes-entre-volumes
#' title: Calculadora de volumes
#' summary: Combina de 1 a 8 volumes da mesma grade, voxel a voxel: aritmética, estatísticas entre
#'   volumes, limiares e máscaras lógicas.
#' description: Volumes de grades diferentes são recusados, para que nada seja somado fora do lugar.
#' category: imagem
#' inputs: nifti | 1 | 8 | Os volumes, todos na mesma grade e na ordem da conta
#' param: operacao | Operação | select | media | options=soma:Soma, subtracao:Subtração, multiplicacao:Multiplicação, divisao:Divisão
#'   (0 onde o divisor é 0), dif_percentual:Diferença percentual do segundo para o primeiro, media:Média, mediana:Mediana, desvio:Desvio-padrão, minimo:Mínimo, maximo:Máximo, zscore:Escore
#'   z de cada volume contra os outros, binarizar:Binarizar pelo limiar, aplicar_mascara:Aplicar
#'   máscara (o segundo volume), e_logico:Interseção de máscaras (E), ou_logico:União de máscaras
#'   (OU), nao_logico:Inverter máscara (NÃO), help=A aritmética segue a ordem em que os volumes
#'   foram escolhidos. Binarizar, inverter e o escore z dão um resultado para cada volume.
#' param: limiar | Limiar | number | 0 | help=Um voxel entra na máscara quando seu valor é maior
#'   que o limiar. A aritmética não o usa.
#' param: salvar | Salvar o resultado | boolean | true | help=Grava o resultado como NIfTI
#'   comprimido na pasta da execução.
#' param: tolerancia_afim | Tolerância da matriz afim | number | 0.001 | min=0, help=Maior
#'   diferença aceita entre os coeficientes das matrizes dos volumes. Acima dela a conta é
#'   recusada, para que imagens desalinhadas nunca sejam combinadas.
#' tags: volume, máscara, aritmética
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- tv_files()
  operation <- tv_param("operacao")
  check_count(operation, length(files))
  headers <- lapply(files, tv_read_nifti, data = FALSE)
  tv_same_grid(headers, tv_param("tolerancia_afim"))
  check_series(headers, operation)

  results <- calculate(operation, files, tv_param("limiar"))
  tv_progress(80, "Gravando e desenhando")
  for (i in seq_along(results)) {
    result <- results[[i]]
    name <- names(results)[i]
    if (is.logical(result)) {
      tv_metric(
        paste0("Volume da máscara", suffix(name)), sum(result) * prod(headers[[1]]$spacing) / 1000, "mL"
      )
    } else {
      known <- result[is.finite(result)]
      if (length(known) == 0) {
        tv_fail("O resultado não tem nenhum número. Confira se os volumes têm voxels válidos no mesmo lugar.")
      }
      tv_metric(paste0("Média do resultado", suffix(name)), mean(known))
    }
    if (tv_param("salvar")) {
      source <- sub("\\.(nii|hdr|img)(\\.gz)?$", "", name, ignore.case = TRUE)
      file <- paste0(gsub("_", "-", operation), if (nzchar(name)) "-", source, ".nii.gz")
      tv_save_nifti(paste0("Resultado", suffix(name)), result, file, headers[[1]])
    }
    first <- tv_first(replace(headers[[1]], "data", list(result)))
    tv_plot(paste0("Resultado em cortes axiais", suffix(name)), height = 6, {
      if (operation %in% names(TWO_SIDED)) {
        tv_draw_two_sided(first, unit = TWO_SIDED[[operation]])
      } else {
        tv_draw_slices(first, window = if (is.logical(first$data)) c(0, 1))
      }
    })
  }
}

# Results that lie on both sides of 0, and their units.
TWO_SIDED <- c(zscore = "Desvios-padrão", dif_percentual = "Diferença (%)", subtracao = "Diferença")

suffix <- function(name) if (nzchar(name)) paste0(" (", name, ")") else ""

check_count <- function(operation, given) {
  least <- c(binarizar = 1, nao_logico = 1, zscore = 3)[operation]
  if (is.na(least)) least <- 2
  exactly_two <- operation %in% c("dif_percentual", "aplicar_mascara")
  if (given < least || (exactly_two && given > 2)) {
    tv_fail(
      "Esta operação precisa de ", if (exactly_two) "exatamente 2" else paste("pelo menos", least),
      " volumes, e há ", given, ". Ajuste a seleção."
    )
  }
}

# A mask of one volume serves a whole series; everything else needs volumes of equal length.
check_series <- function(headers, operation) {
  lengths <- vapply(headers, `[[`, 0, "volumes")
  if (operation == "aplicar_mascara" && lengths[2] == 1) return(invisible())
  if (any(lengths != lengths[1])) {
    tv_fail(
      "Os arquivos têm séries de tamanhos diferentes (", paste(lengths, collapse = ", "),
      " volumes). Escolha arquivos iguais nisso."
    )
  }
}

# The results by name: one without a name, or one for each file. Files are read one after another, because a
# few large volumes fill the memory.
calculate <- function(operation, files, threshold) {
  read <- function(file) {
    tv_progress(70 * match(file, files) / length(files), paste("Lendo", basename(file)))
    data <- tv_read_nifti(file)$data
    storage.mode(data) <- "double"
    data
  }
  mask <- function(file) {
    inside <- read(file) > threshold
    inside & !is.na(inside)
  }
  fold <- function(f, take = read) {
    Reduce(function(total, file) f(total, take(file)), files[-1], take(files[1]))
  }
  divided <- function(a, b) ifelse(b == 0, 0, a / b)
  each <- function(f) stats::setNames(lapply(files, f), if (length(files) > 1) tv_file_names() else "")

  if (operation == "binarizar") return(each(mask))
  if (operation == "nao_logico") return(each(function(file) !mask(file)))
  if (operation == "zscore") return(each(function(file) {
    others <- spread(files[-match(file, files)], read)
    divided(read(file) - others$mean, others$sd)
  }))
  result <- switch(operation,
    soma = fold(`+`),
    subtracao = fold(`-`),
    multiplicacao = fold(`*`),
    divisao = fold(divided),
    minimo = fold(pmin),
    maximo = fold(pmax),
    media = fold(`+`) / length(files),
    desvio = spread(files, read)$sd,
    mediana = median_of(lapply(files, read)),
    dif_percentual = 100 * divided(read(files[2]) - read(files[1]), read(files[1])),
    aplicar_mascara = read(files[1]) * as.vector(mask(files[2])),
    e_logico = fold(`&`, mask),
    ou_logico = fold(`|`, mask)
  )
  stats::setNames(list(result), "")
}

# Mean and standard deviation across files in one pass (Welford's method).
spread <- function(files, read) {
  mean <- squares <- 0
  for (i in seq_along(files)) {
    data <- read(files[i])
    away <- data - mean
    mean <- mean + away / i
    squares <- squares + away * (data - mean)
  }
  list(mean = mean, sd = sqrt(squares / (length(files) - 1)))
}

# Sorts all voxels at once: neighbours change places until every voxel's values stand in order.
median_of <- function(volumes) {
  n <- length(volumes)
  for (pass in seq_len(n)) {
    for (i in Filter(function(i) i %% 2 != pass %% 2, seq_len(n - 1))) {
      low <- pmin(volumes[[i]], volumes[[i + 1]])
      volumes[[i + 1]] <- pmax(volumes[[i]], volumes[[i + 1]])
      volumes[[i]] <- low
    }
  }
  (volumes[[(n + 1) %/% 2]] + volumes[[n %/% 2 + 1]]) / 2
}

tv_run(analysis())
