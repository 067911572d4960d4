#' id: comparar-mascaras
#' title: Comparar duas máscaras
#' summary: Mede quanto duas máscaras da mesma grade coincidem (Dice, IoU) e a distância entre suas
#'   superfícies em milímetros (Hausdorff HD95, ASSD), e grava o mapa das diferenças.
#' description: A superfície de uma máscara são os seus voxels com uma face para fora. De cada um mede-se a distância até a superfície da outra máscara. ASSD é a média das distâncias nos dois sentidos, juntas; HD95 é o maior dos percentis 95 dos dois sentidos.
#' category: imagem
#' inputs: nifti | 2 | 2 | As duas máscaras, na mesma grade (.nii ou .nii.gz)
#' param: papel | O que são as máscaras | select | duas-mascaras | options=duas-mascaras:Duas
#'   máscaras: a referência e a que se compara, revisao:Uma revisão: a proposta do modelo e a
#'   máscara revisada, help=Numa revisão, o resultado diz também quantos voxels ela acrescentou e
#'   retirou.
#' param: rotulo_a | Rótulo na primeira máscara | integer | 0 | min=0, help=Valor que conta como
#'   dentro. Com 0, conta qualquer valor diferente de zero.
#' param: rotulo_b | Rótulo na segunda máscara | integer | 0 | min=0, help=Valor que conta como
#'   dentro. Com 0, vale a mesma regra da primeira máscara.
#' param: gravar_mapa | Salvar o mapa das diferenças | boolean | true | help=Grava um NIfTI
#'   comprimido na mesma grade: 1 só na primeira máscara, 2 só na segunda, 3 nas duas.
#' param: tolerancia_afim | Tolerância da matriz afim | number | 0.001 | min=0, help=Maior
#'   diferença aceita entre os coeficientes das duas matrizes. Acima dela a comparação é recusada,
#'   para não medir a coincidência de imagens desalinhadas.
#' tags: máscara, segmentação, Dice, concordância
#' estimatedTime: alguns segundos
#' references: Maier-Hein L, Reinke A, Godau P, et al. Metrics reloaded: recommendations for image analysis validation. Nature Methods. 2024;21:195-212.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_same_grid(lapply(1:2, function(n) tv_read_nifti(tv_file(n), data = FALSE)), tv_param("tolerancia_afim"))
  labels <- c(tv_param("rotulo_a"), tv_param("rotulo_b"))
  if (labels[2] == 0) labels[2] <- labels[1]
  tv_progress(10, "Lendo")
  first <- tv_read_mask(tv_file(1), labels[1])
  second <- tv_read_mask(tv_file(2), labels[2])
  check_filled(list(first, second), labels)

  review <- tv_param("papel") == "revisao"
  a <- first$data
  b <- second$data
  count <- c(first = sum(a), second = sum(b), both = sum(a & b))
  total <- count[["first"]] + count[["second"]]
  tv_metric("Dice", 2 * count[["both"]] / total, description = "1: iguais; 0: nada em comum.")
  tv_metric("IoU", count[["both"]] / (total - count[["both"]]))
  if (review) {
    tv_metric("Voxels acrescentados na revisão", count[["second"]] - count[["both"]])
    tv_metric("Voxels retirados na revisão", count[["first"]] - count[["both"]])
  }
  names <- if (review) c("Proposta", "Revisão") else c("Primeira", "Segunda")
  parts <- if (review) {
    c("Retirado na revisão", "Acrescentado na revisão", "Mantido")
  } else {
    c("Só na primeira", "Só na segunda", "Nas duas")
  }
  voxels <- c(count[1:2], count[1:2] - count[["both"]], count[["both"]])
  tv_table("Volumes", data.frame(
    Região = c(names, parts), Voxels = voxels, `Volume (mL)` = voxels * prod(first$spacing) / 1000,
    check.names = FALSE
  ))

  if (all(count[1:2] > 0)) {
    tv_progress(30, "Medindo as distâncias")
    distances <- tv_surface_distances(a, b, first$affine)
    tv_metric(
      "HD95", max(vapply(distances, stats::quantile, 0, 0.95)), "mm",
      "O maior dos percentis 95 das distâncias em cada sentido."
    )
    tv_metric("ASSD", mean(unlist(distances)), "mm", "A média das distâncias dos dois sentidos, juntas.")
    tv_table(
      "Distâncias entre as superfícies", distance_table(distances, names),
      "De cada voxel da superfície de uma máscara até a superfície da outra."
    )
  }

  map <- replace(first, "data", list(a + 2L * b))
  if (tv_param("gravar_mapa")) {
    tv_progress(70, "Gravando")
    tv_save_nifti(
      "Mapa das diferenças", map$data, tv_derived_name(first$path, "diferencas"), first,
      description = paste0(1:3, ": ", tolower(parts), collapse = "; ")
    )
  }
  tv_progress(80, "Desenhando")
  tv_plot("Diferenças em cortes axiais", tv_draw_labels(map, tv_label_colours(3), parts), height = 6)
}

# One empty mask is a result, such as a lesion that was not found; two leave nothing to compare.
check_filled <- function(masks, labels) {
  empty <- which(!vapply(masks, function(mask) any(mask$data), NA))
  if (length(empty) == 0) return(invisible())
  reasons <- vapply(empty, function(i) {
    if (length(masks[[i]]$labels) == 0) return(paste0("“", basename(masks[[i]]$path), "” está vazia"))
    paste0(
      "“", basename(masks[[i]]$path), "” não tem o rótulo ", labels[i], ", só ",
      paste(utils::head(masks[[i]]$labels, 10), collapse = ", ")
    )
  }, "")
  if (length(empty) == 2) {
    tv_fail(paste(reasons, collapse = " e "), ". Não há o que comparar: confira os arquivos e os rótulos.")
  }
  tv_warn(
    reasons, ". O Dice é 0, e as distâncias não existem. Se não era o esperado, confira o arquivo e o rótulo."
  )
}

distance_table <- function(distances, names) {
  measures <- lapply(distances, function(mm) c(mean(mm), stats::quantile(mm, c(0.5, 0.95)), max(mm)))
  table <- data.frame(Sentido = paste(names, "→", tolower(rev(names))), do.call(rbind, measures))
  names(table)[-1] <- c("Média (mm)", "Mediana (mm)", "Percentil 95 (mm)", "Máxima (mm)")
  table
}

tv_run(analysis())
