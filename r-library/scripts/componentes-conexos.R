#' id: componentes-conexos
#' title: Componentes conexos de uma máscara (contagem e volume lesão a lesão)
#' summary: Separa uma máscara nas partes que não se tocam (contagem de lesões) e dá de cada uma o
#'   volume, o centro, o maior diâmetro e a caixa que a contém, com um aviso quando ela toca a
#'   borda do campo de visão.
#' description: Os componentes são numerados do maior para o menor. Voxels são contados a partir de 0, como no visualizador, e o centro em milímetros vem da matriz do arquivo.
#' category: imagem
#' inputs: nifti | 1 | 1 | Uma máscara ou um mapa de rótulos (.nii ou .nii.gz)
#' param: rotulo_alvo | Rótulo | integer | 0 | min=0, help=Valor que conta como dentro. Com 0,
#'   conta qualquer valor diferente de zero, como numa máscara simples.
#' param: conectividade | Vizinhança | select | 26 | options=26:26 (faces, arestas e vértices),
#'   18:18 (faces e arestas), 6:6 (só faces), help=Quando dois voxels contam como ligados. O número
#'   de componentes depende disso, e a escolha fica escrita na tabela. Na detecção lesão a lesão,
#'   as implementações de referência usam 26.
#' param: tamanho_minimo_mm3 | Tamanho mínimo (mm³) | number | 0 | min=0, help=Componentes menores
#'   ficam fora da tabela e das somas, e são contados à parte. O valor é convertido para um número
#'   inteiro de voxels, escrito no resultado. Com 0, nada é descartado.
#' param: calcular_diametro | Calcular o diâmetro | boolean | true | help=Mede a maior distância,
#'   em milímetros, entre dois voxels da superfície de cada componente.
#' param: limite_diametro_exato | Limite do diâmetro exato | integer | 3000 | min=100, max=6000,
#'   help=Num componente com mais voxels de superfície que isso, só se comparam os que ficam mais
#'   longe em muitas direções, sempre os mesmos. O valor sai marcado como aproximado.
#' param: max_componentes_tabela | Componentes na tabela | integer | 100 | min=1, max=500,
#'   help=Quantas linhas a tabela mostra, a partir do maior componente. O CSV na pasta da execução
#'   traz todos.
#' param: gravar_rotulos | Salvar os rótulos | boolean | true | help=Grava um NIfTI na mesma grade
#'   em que cada componente tem o número da sua linha na tabela.
#' tags: máscara, lesão, contagem, volumetria
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  target <- tv_param("rotulo_alvo")
  mask <- tv_read_mask(tv_file(), target)
  connectivity <- tv_param("conectividade")
  tv_progress(20, "Separando os componentes")
  labels <- tv_components(mask$data, as.numeric(connectivity))
  voxel <- prod(mask$spacing)
  least <- max(1, ceiling(tv_param("tamanho_minimo_mm3") / voxel - 1e-6))
  voxels <- tabulate(labels, max(labels))
  count <- sum(voxels >= least)
  labels[labels > count] <- 0L

  tv_metric("Número de componentes", count)
  tv_metric("Volume total", sum(voxels[seq_len(count)]) * voxel / 1000, "mL")
  if (count > 0) tv_metric("Volume do maior", voxels[1] * voxel / 1000, "mL")
  touching <- c("6" = "faces", "18" = "faces e arestas", "26" = "faces, arestas e vértices")[[connectivity]]
  tv_text("Resultado", c(
    paste0(
      "Componentes: ", count, ", contados com vizinhança de ", connectivity, " (voxels que se tocam por ",
      touching, ")."
    ),
    if (least > 1) paste0(
      "Tamanho mínimo: ", tv_number(tv_param("tamanho_minimo_mm3")), " mm³, que são ", least, " voxels de ",
      tv_number(voxel), " mm³. Componentes menores, fora da tabela e das somas: ", length(voxels) - count, "."
    )
  ))
  if (count == 0) {
    return(tv_warn(
      if (length(voxels)) {
        "Todos os componentes são menores que o tamanho mínimo. Diminua-o para vê-los."
      } else if (length(mask$labels)) {
        paste0(
          "A máscara não tem o rótulo ", target, ", só ",
          paste(utils::head(mask$labels, 10), collapse = ", "),
          ". Se esperava encontrá-lo, confira o parâmetro “Rótulo”."
        )
      } else {
        "A máscara está vazia: nenhum componente. Se esperava algum, confira se o arquivo é o certo."
      }
    ))
  }

  tv_progress(50, "Medindo")
  table <- measure(labels, mask, voxels[seq_len(count)])
  table$Vizinhança <- connectivity
  at_edge <- sum(table$`Toca a borda` == "sim")
  if (at_edge > 0) {
    tv_warn(
      at_edge, if (at_edge == 1) " componente toca" else " componentes tocam",
      " a borda do campo de visão e pode", if (at_edge > 1) "m", " continuar fora dele: o volume é um mínimo."
    )
  }
  tv_table("Componentes", table, rows = tv_param("max_componentes_tabela"))
  if (tv_param("gravar_rotulos")) {
    tv_progress(70, "Gravando")
    tv_save_nifti("Rótulos dos componentes", labels, tv_derived_name(mask$path, "componentes"), mask)
  }

  tv_progress(80, "Desenhando")
  tv_plot("Componentes em cortes axiais", height = 6, {
    labels[labels > 5L] <- 6L
    tv_draw_labels(
      replace(mask, "data", list(labels)), c(tv_label_colours(), "grey60"),
      c(paste("Nº", 1:5), "Os demais")[seq_len(min(count, 6))]
    )
  })
  shown <- utils::head(table, 20)
  size <- shown$`Volume (mL)`
  tv_plot_rows("Volume dos maiores componentes", size, "os maiores", function(i) {
    tv_draw_intervals(paste("Nº", shown$Componente[i]), size[i], 0, size[i], "Volume (mL)")
  })
}

# A row for each component, the largest first.
measure <- function(labels, mask, voxels) {
  inside <- which(labels > 0L)
  component <- labels[inside]
  place <- arrayInd(inside, dim(labels)) - 1L
  centre <- rowsum(place + 0, component) / voxels
  world <- (cbind(centre, 1) %*% t(mask$affine))[, 1:3, drop = FALSE]
  first <- last <- centre
  for (axis in 1:3) {
    order <- order(component, place[, axis])
    ends <- cumsum(voxels)
    first[, axis] <- place[order[ends - voxels + 1], axis]
    last[, axis] <- place[order[ends], axis]
  }
  open <- rep(mask$dim > 1, each = length(voxels))
  at_edge <- rowSums(open & (first == 0 | last == rep(mask$dim - 1, each = length(voxels)))) > 0

  table <- data.frame(
    Componente = seq_along(voxels), `Volume (mm³)` = voxels * prod(mask$spacing),
    `Volume (mL)` = voxels * prod(mask$spacing) / 1000, Voxels = voxels, check.names = FALSE
  )
  if (tv_param("calcular_diametro")) table <- cbind(table, diameters(labels, mask$affine))
  across <- function(x) paste(x[, 1], x[, 2], x[, 3], sep = " × ")
  box <- first
  box[] <- paste0(first, "–", last)
  cbind(table, data.frame(
    `Centro x (mm)` = world[, 1], `Centro y (mm)` = world[, 2], `Centro z (mm)` = world[, 3],
    `Centro (voxel)` = across(round(centre, 1)), `Caixa (voxels)` = across(box),
    `Toca a borda` = ifelse(at_edge, "sim", "não"), check.names = FALSE
  ))
}

# The largest distance between two surface voxels of each component.
diameters <- function(labels, affine) {
  surface <- tv_surface(labels > 0L)
  place <- (arrayInd(surface, dim(labels)) - 1) %*% t(tv_axes_in_mm(affine))
  groups <- split(seq_along(surface), labels[surface])
  limit <- tv_param("limite_diametro_exato")
  data.frame(
    `Diâmetro (mm)` = vapply(groups, function(rows) {
      points <- place[rows, , drop = FALSE]
      if (length(rows) > limit) points <- outermost(points)
      if (nrow(points) > 1) max(stats::dist(points)) else 0
    }, 0),
    `Diâmetro aproximado` = ifelse(lengths(groups) > limit, "sim", "não"), check.names = FALSE,
    row.names = NULL
  )
}

# The points that lie farthest out in 500 directions, spread evenly over half a ball.
outermost <- function(points) {
  # Within a row along x only its ends can.
  row <- points[, 2] + 1e5 * points[, 3]
  points <- points[!duplicated(row) | !duplicated(row, fromLast = TRUE), , drop = FALSE]
  x <- points[, 1]
  y <- points[, 2]
  z <- points[, 3]
  ends <- lapply(1:500, function(i) {
    height <- (i - 0.5) / 500
    turn <- pi * (3 - sqrt(5)) * i
    along <- sqrt(1 - height^2) * (cos(turn) * x + sin(turn) * y) + height * z
    c(which.min(along), which.max(along))
  })
  points[unique(unlist(ends)), , drop = FALSE]
}

tv_run(analysis())
