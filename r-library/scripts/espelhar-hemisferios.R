#' id: espelhar-hemisferios
#' title: Espelhar os hemisférios com correção da matriz afim
#' summary: Reflete um volume num plano sagital (flip esquerda-direita) para servir de controle do
#'   lado oposto, ou só reordena o armazenamento, e prova com coordenadas do mundo qual das duas
#'   operações foi feita.
#' description: São duas operações, e trocá-las estraga o estudo. Refletir a anatomia põe o que era direito à esquerda: serve para comparar um lado com o outro. Reordenar o armazenamento muda só a ordem em que o arquivo guarda os voxels, e a matriz acompanha: nada sai do lugar, e um “controle” feito assim compara um lado com ele mesmo.
#' category: preparacao
#' inputs: nifti | 1 | 1 | Um volume ou uma máscara
#' param: modo | Operação | select | espelho | options=espelho:Refletir a anatomia, reordenar:Só
#'   reordenar o armazenamento, help=Refletir troca os lados da anatomia e mantém a matriz.
#'   Reordenar muda só o armazenamento: no espaço, nada se move.
#' param: plano | Plano do espelho | select | centro-fov | options=centro-fov:Centro do campo de
#'   visão, x-zero:x = 0 no espaço do mundo, informado:A coordenada que eu informar, help=No centro
#'   do campo de visão nada é interpolado, e espelhar duas vezes devolve o volume idêntico. x = 0
#'   serve para volumes já levados a um espaço comum, onde ele separa os hemisférios.
#' param: plano_mm | Posição do plano (mm) | number | 0 | help=Coordenada x do plano no espaço do
#'   mundo. Só para o plano informado.
#' param: interpolacao | Interpolação | select | linear | options=linear:Linear, ao longo do eixo
#'   espelhado, vizinho:Vizinho mais próximo, help=Só é usada quando o plano cai entre voxels.
#'   Máscaras e mapas de rótulos usam sempre o vizinho mais próximo.
#' param: salvar | Salvar o volume | boolean | true | help=Grava o resultado como NIfTI comprimido
#'   na pasta da execução, com a matriz que corresponde à operação.
#' param: gravar_assimetria | Salvar a assimetria | boolean | false | help=Grava, na mesma grade, a
#'   diferença voxel a voxel: o original menos o refletido. Só para a reflexão.
#' param: eixo_lr | Eixo esquerda-direita | select | auto | options=auto:Automático, pela matriz,
#'   1:Primeiro eixo, 2:Segundo eixo, 3:Terceiro eixo, help=O automático lê da matriz qual eixo dos
#'   voxels corre de um lado ao outro. Escolha o eixo só quando o arquivo não declara a orientação;
#'   qual lado é o direito do participante fica então por sua conta.
#' param: tolerancia_obliquidade | Inclinação tolerada | number | 0.01 | min=0, max=0.5,
#'   step=0.001, help=Quanto o eixo esquerda-direita pode sair da linha reta, como fração do seu
#'   passo. Acima disso a reflexão é recusada, e também quando a inclinação que resta deslocaria um
#'   canto da imagem em mais de 1/20 de voxel. Reordenar é exato para qualquer matriz.
#' tags: volume, máscara, hemisférios, assimetria, orientação
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  volume <- tv_read_nifti(tv_file())
  if (!any(volume$data != 0, na.rm = TRUE)) {
    tv_fail("“", basename(volume$path), "” está vazio: todos os voxels são zero. Confira se é o arquivo certo.")
  }
  side <- left_right_axis(volume)
  tv_progress(30, "Espelhando")
  reflected <- tv_param("modo") == "espelho"
  result <- if (reflected) reflect(volume, side) else reorder_storage(volume, side)
  # Of a series one volume shows what became of all.
  before <- tv_first(volume)
  after <- tv_first(replace(volume, c("data", "affine"), result[c("data", "affine")]))
  report(before, after, result, side)

  if (tv_param("salvar")) {
    tv_progress(60, "Gravando")
    done <- if (reflected) "espelhado" else "reordenado"
    tv_save_nifti(
      paste("Volume", done), result$data, tv_derived_name(volume$path, done), volume, result$affine,
      type = exact_type(volume), over = NULL
    )
  }
  tv_progress(80, "Desenhando")
  tv_plot("Volume antes", tv_draw_slices(before, n = 8), height = 4.5)
  tv_plot("Volume depois", tv_draw_slices(after, n = 8), height = 4.5)
  if (reflected && tv_param("gravar_assimetria")) save_asymmetry(volume, result$data)
}

# The voxel axis that runs from side to side ("axis") and the world axis along it ("world"), which is x unless
# the file says nothing of its orientation.
left_right_axis <- function(volume) {
  asked <- tv_param("eixo_lr")
  if (volume$header$sform <= 0 && volume$header$qform <= 0) {
    if (asked == "auto") {
      tv_fail(
        "“", basename(volume$path), "” não diz como está orientado. Confira na origem qual eixo dos voxels ",
        "corre da esquerda para a direita e escolha-o em “Eixo esquerda-direita”."
      )
    }
    if (tv_param("modo") == "espelho" && tv_param("plano") != "centro-fov") {
      tv_fail(
        "Sem orientação declarada, não se sabe onde fica x = ", tv_number(plane_asked()), " em “",
        basename(volume$path), "”. Escolha o plano no centro do campo de visão."
      )
    }
    tv_warn(
      "O arquivo não declara a orientação. Que o eixo ", asked, " corre de um lado ao outro da cabeça é o que ",
      "você informou; o cartão não pode conferir."
    )
    return(list(axis = as.integer(asked), world = as.integer(asked)))
  }
  found <- which.max(abs(volume$affine[1, 1:3]) / volume$spacing)
  if (!asked %in% c("auto", found)) {
    tv_fail(
      "O cabeçalho diz que é o eixo ", found, " que corre da esquerda para a direita, não o ", asked,
      ". Deixe “Eixo esquerda-direita” em automático."
    )
  }
  list(axis = found, world = 1L)
}

plane_asked <- function() if (tv_param("plano") == "informado") tv_param("plano_mm") else 0

# --- The two operations ---
# Each gives the data, the affine, the plane (mm; none when nothing is reflected) and a function that tells
# where a voxel is stored now.

# The anatomy on the other side, on the same grid: each voxel gets the value that lies as far beyond the plane.
reflect <- function(volume, side) {
  k <- side$axis
  last <- volume$dim[k] - 1
  centre <- drop(volume$affine %*% c((volume$dim - 1) / 2, 1))[side$world]
  plane <- if (tv_param("plano") == "centro-fov") centre else plane_asked()
  # The plane's place along the voxel axis. Rounding errors of the header don't make it fall between voxels.
  twice <- last + 2 * (plane - centre) / volume$affine[side$world, k]
  if (abs(twice - round(twice)) < 1e-3) twice <- round(twice)
  refuse_tilted(volume, side, plane, twice)

  from <- twice - 0:last
  outside <- from < -0.5 | from > last + 0.5
  if (all(outside)) {
    tv_fail(
      "Espelhado em x = ", tv_number(plane), " mm, o volume sairia todo da imagem, que tem o centro em x = ",
      tv_number(centre), " mm. Escolha um plano que passe por ela."
    )
  }
  if (twice != round(twice) && nearest_only(volume)) from <- floor(from + 0.5)
  from <- pmin(pmax(from, 0), last)
  data <- slices(volume$data, k, floor(from) + 1)
  part <- from - floor(from)
  if (any(part > 0)) {
    data <- data + part[slice.index(data, k)] * (slices(volume$data, k, ceiling(from) + 1) - data)
  }
  if (any(outside)) {
    data[slice.index(data, k) %in% which(outside)] <- 0L
    # The same slices are those that find no place on the other side.
    lost <- sum(slices(volume$data, k, which(outside)) != 0, na.rm = TRUE) / sum(volume$data != 0, na.rm = TRUE)
    if (lost > 0) {
      tv_warn(
        "O plano não passa pelo centro da imagem: ", tv_number(100 * lost), "% do conteúdo foi refletido para ",
        "fora dela e se perdeu. Do outro lado entraram zeros."
      )
    }
  }
  list(
    data = data, affine = volume$affine, plane = plane,
    to = function(index) replace(index, k, twice - index[k])
  )
}

# The same anatomy at the same place, stored from the other side.
reorder_storage <- function(volume, side) {
  k <- side$axis
  last <- volume$dim[k] - 1
  turn <- diag(4)
  turn[k, c(k, 4)] <- c(-1, last)
  list(
    data = slices(volume$data, k, last:0 + 1), affine = volume$affine %*% turn,
    to = function(index) replace(index, k, last - index[k])
  )
}

# Slices of a volume or a series across one axis, in a given order.
slices <- function(data, axis, order) {
  index <- replace(rep(list(TRUE), length(dim(data))), axis, list(order))
  do.call(`[`, c(list(data), index, drop = FALSE))
}

# Another order of the slices reflects a volume only when its axes run straight.
refuse_tilted <- function(volume, side, plane, twice) {
  affine <- volume$affine
  off <- c(affine[-c(side$world, 4), side$axis], affine[side$world, -c(side$axis, 4)])
  tilt <- max(abs(off)) / abs(affine[side$world, side$axis])

  corners <- rbind(t(as.matrix(expand.grid(lapply(volume$dim, function(n) c(0, n - 1))))), 1)
  world <- affine %*% corners
  world[side$world, ] <- 2 * plane - world[side$world, ]
  corners[side$axis, ] <- twice - corners[side$axis, ]
  voxels <- max(sqrt(colSums((solve(affine, world) - corners)^2)))
  millimetres <- max(sqrt(colSums((world - affine %*% corners)^2)))
  if (tilt > tv_param("tolerancia_obliquidade") || voxels > 1 / 20) {
    tv_fail(
      "“", basename(volume$path), "” está inclinado em relação ao plano do espelho: refletido assim, um canto ",
      "da imagem ficaria ", tv_number(voxels), " voxels (", tv_number(millimetres), " mm) fora do lugar. ",
      "Alinhe-o antes a um volume reto com o cartão “Registro rígido” e espelhe o volume alinhado."
    )
  }
}

nearest_only <- function(volume) {
  if (tv_param("interpolacao") == "vizinho") return(TRUE)
  labelled <- tv_is_labelled(tv_first(volume))
  if (labelled) {
    tv_warn("O plano cai entre voxels e o volume traz rótulos: foi usado o vizinho mais próximo, não a média.")
  }
  labelled
}

# The kind of number that holds every value as it was, a scale in the header included.
exact_type <- function(volume) {
  if (!is.double(volume$data)) return(NULL)
  header <- volume$header
  scaled <- is.finite(header$slope) && header$slope != 0 && (header$slope != 1 || header$inter != 0)
  if (header$datatype == 16 && !scaled) "float32" else "float64"
}

# --- The proof ---

report <- function(before, after, result, side) {
  table <- marked_voxels(before, after, result$to)
  expected <- as.matrix(table[coordinates("antes")])
  plane <- result$plane
  if (!is.null(plane)) {
    expected[, side$world] <- 2 * plane - expected[, side$world]
    tv_metric("Plano do espelho", plane, "mm", "Coordenada x no espaço do mundo.")
  }
  tv_metric(
    "Maior desvio na conferência", round(max(abs(as.matrix(table[coordinates("depois")]) - expected)), 6), "mm",
    "Entre onde os voxels marcados estão e onde deviam estar."
  )
  tv_text("Resultado", if (is.null(plane)) {
    c(
      "Só o armazenamento foi reordenado, e a matriz afim acompanhou: no espaço, nenhum voxel saiu do lugar.",
      "Este volume não serve de controle do lado oposto: compararia um lado com ele mesmo."
    )
  } else {
    c(
      paste0(
        "A anatomia foi refletida no plano x = ", tv_number(plane), " mm, e a matriz afim é a mesma: o que ",
        "estava à direita do participante aparece agora à esquerda."
      ),
      "O arquivo em si não diz que é um reflexo. Guarde-o com um nome que diga."
    )
  })
  tv_table("Voxels marcados no espaço do mundo", table, paste(
    "O tecido mais afastado em cada direção. Voxels a partir de 0.",
    if (is.null(plane)) {
      "Antes e depois, as coordenadas são as mesmas."
    } else {
      "Depois, x fica à mesma distância do outro lado do plano."
    }
  ))
}

coordinates <- function(when) paste0(c("x", "y", "z"), " ", when, " (mm)")

# The outermost tissue towards each side, before and after: where it is stored, where it lies, what it holds.
marked_voxels <- function(before, after, to) {
  index <- arrayInd(which(before$data > tissue_limit(before$data)), before$dim) - 1
  world <- index %*% t(before$affine[1:3, 1:3])
  ends <- apply(cbind(world, -world)[, c(1, 4, 2, 5, 3, 6), drop = FALSE], 2, which.max)
  index <- index[ends, , drop = FALSE]
  part <- function(volume, index, when) {
    stored <- apply(index, 1, function(one) paste(tv_number(one, 4), collapse = "; "))
    nearest <- floor(index + 0.5) + 1
    # What was reflected out of the volume has no value there.
    nearest[nearest < 1 | nearest > rep(volume$dim, each = nrow(index))] <- NA
    table <- data.frame(stored, (cbind(index, 1) %*% t(volume$affine))[, 1:3], volume$data[nearest])
    stats::setNames(table, c(paste("Voxel", when), coordinates(when), paste("Valor", when)))
  }
  data.frame(
    `Extremo do tecido` = c("direito", "esquerdo", "da frente", "de trás", "de cima", "de baixo"),
    part(before, index, "antes"),
    part(after, t(apply(index, 1, to)), "depois"), check.names = FALSE
  )
}

tissue_limit <- function(data) {
  known <- data[is.finite(data)]
  if (min(known) < max(known)) tv_otsu(known) else -Inf
}

save_asymmetry <- function(volume, reflected) {
  difference <- volume$data - reflected
  tv_save_nifti(
    "Assimetria (original menos refletido)", difference, tv_derived_name(volume$path, "assimetria"), volume
  )
  first <- function(data) tv_first(replace(volume, "data", list(data)))
  one <- first(difference)
  # Where neither side holds tissue there is only noise.
  brighter <- pmax(first(volume$data)$data, first(reflected)$data)
  one$data[!(brighter > tissue_limit(brighter))] <- NA
  tv_plot(
    "Assimetria em cortes", tv_draw_two_sided(one, n = 8), height = 4.8,
    description = "Azul: o original é mais intenso que o reflexo. Laranja: menos."
  )
}

tv_run(analysis())
