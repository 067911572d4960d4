#' id: tabela-gradientes-difusao
#' title: Tabela de gradientes da difusão
#' summary: Confere os arquivos .bval e .bvec de uma aquisição de difusão, encontra eixos trocados
#'   ou invertidos, gira as direções quando o volume foi movido e grava um par corrigido.
#' description: Um eixo errado não interrompe nenhuma análise: só entorta todas as fibras. Por isso o cartão segue as fibras com cada uma das 24 ordens e sinais que os eixos podem ter. Com a tabela certa, os feixes saem mais longos.
#' Dê a série como foi adquirida. Se ela foi movida depois (por um registro, por exemplo), dê também o volume movido e o arquivo da transformação: o par gravado vale então para o volume movido.
#' category: preparacao
#' inputs: nifti | 1 | 2 | Uma aquisição de difusão 4D com os arquivos .bval e .bvec ao lado e, se
#'   ela foi movida, também o volume movido
#' param: arquivo_bval | Arquivo .bval | string |  | help=Caminho do arquivo com os valores de b. Vazio:
#'   o arquivo com o nome do volume e essa extensão, na mesma pasta.
#' param: arquivo_bvec | Arquivo .bvec | string |  | help=Caminho do arquivo com as direções dos
#'   gradientes, procurado do mesmo jeito quando vazio.
#' param: arquivo_transformacao | Arquivo da transformação | string |  | help=Caminho do
#'   transformacao-rigida.json ou transformacao-afim.json que moveu o volume. Só a rotação age
#'   sobre as direções. Vazio: o volume não girou.
#' param: corrigir_eixos | Corrigir eixos trocados ou invertidos | boolean | true | help=Grava o
#'   par com a ordem e os sinais que dão os feixes mais longos, quando a diferença é clara.
#'   Desligado, o cartão só avisa.
#' param: b0_max | Maior b que conta como b0 (s/mm²) | number | 50 | min=0, max=500, help=Volumes
#'   com b até este valor contam como sem difusão. Use 50 em protocolos clínicos e 0 quando o b0
#'   está gravado como exatamente zero.
#' param: tolerancia_casca | Tolerância das cascas (s/mm²) | number | 100 | min=1, max=1000,
#'   help=Valores de b mais próximos que isto formam uma casca. O padrão absorve o arredondamento
#'   da conversão e separa 1000 de 2000.
#' param: limiar_mascara | Limiar da máscara | number | 0.1 | min=0, max=0.9, step=0.01,
#'   help=Fração do máximo robusto do b0 acima da qual um voxel entra nas contas. Use 0,15 ou 0,2
#'   com muito ruído de fundo.
#' tags: difusão, dwi, gradientes, bvec
#' estimatedTime: alguns segundos
#' references: Jeurissen B, Leemans A, Sijbers J. Automated correction of improperly rotated diffusion gradient orientations in diffusion weighted MRI. Medical Image Analysis. 2014;18(7):953-962.
#' references: Leemans A, Jones DK. The B-matrix must be rotated when correcting for subject motion in DTI data. Magnetic Resonance in Medicine. 2009;61(6):1336-1349.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  # The table is written for all volumes, but followed only in those that hold something.
  diffusion <- tv_read_diffusion(6, tv_param("tolerancia_casca"), whole = TRUE)
  diffusion$volume["data"] <- list(NULL)
  table <- diffusion$table
  volume <- diffusion$volume
  used <- !diffusion$empty

  tv_progress(30, "Seguindo fibras com cada ordem de eixos")
  orders <- axis_orders()
  tensor <- tv_tensor_measures(tv_fit_tensor(diffusion$signals[, used], table$b[used], table$directions[used, ])$tensor)
  bundles <- which(tensor$fa > 0.2)
  orders$length <- tract_lengths(diffusion, tensor$direction[bundles, ], bundles, orders)
  ranked <- order(-orders$length)
  best <- ranked[1]
  # The first order is the file's own. Without tracts, or in a few voxels, a wrong one may win by chance, and changing a
  # right table would be worse than leaving a wrong one: that the person sees in the colours.
  decided <- orders$length[best] > 1.3 * orders$length[ranked[2]] && (best == 1 || length(bundles) >= 500)
  clear <- decided && best != 1
  correct <- clear && tv_param("corrigir_eixos")
  chosen <- if (correct) best else 1

  goal <- moved_volume(volume)
  turn <- turn_between(volume, goal)
  directions <- turned(table$directions, orders, chosen) %*% t(turn$matrix)
  name <- sub("\\.(nii|hdr|img)(\\.gz)?$", "", basename(goal$path), ignore.case = TRUE)
  path <- file.path(tv_out_dir(), name)
  tv_write_gradients(table$b, directions, path, goal$affine)

  tv_metric(
    "Eixos certos da tabela", if (clear) orders$name[best] else if (decided) "como no arquivo" else "não se pode decidir"
  )
  tv_metric("Direções diferentes", tv_unique_directions(table$directions[table$shell > 0, ]))
  tv_metric("Cascas", length(table$shells), NULL, tv_describe_shells(table))
  tv_metric("Giro das direções", turn$degrees, "graus")
  tv_text("Resultado", verdict(orders, best, decided, correct, turn, goal))
  tv_save_file("Valores de b (.bval)", paste0(path, ".bval"))
  tv_save_file("Direções dos gradientes (.bvec)", paste0(path, ".bvec"))

  tv_table("Achados", findings(volume, table, orders, best, decided, correct))
  tv_table("Ordens de eixos", data.frame(
    Eixos = orders$name, `Comprimento médio (mm)` = orders$length, check.names = FALSE
  )[ranked, ], "Em cada linha, o que vale como primeiro, segundo e terceiro eixo dos voxels.")
  tv_table("Tabela de gradientes gravada", data.frame(
    Volume = seq_along(table$b), Casca = table$shell, `b (s/mm²)` = table$b, x = directions[, 1],
    y = directions[, 2], z = directions[, 3], check.names = FALSE
  ), "As direções correm ao longo dos eixos dos voxels.")

  tv_progress(90, "Desenhando")
  tv_plot("Comprimento dos feixes com cada ordem de eixos", height = 6, {
    shown <- utils::head(ranked, 12)
    tv_draw_intervals(
      orders$name[shown], orders$length[shown], xlab = "Comprimento médio (mm)", reference = orders$length[1],
      colours = tv_palette()[ifelse(shown == 1, 2, 1)]
    )
  })
  tv_plot("Direções dos gradientes", width = 6, height = 6, draw_directions(table$shell, directions, table$shells))
}

# The ways to order three axes and to choose their signs. To give all three, or two, the opposite sign changes
# no fibre, since directions have no front and back: that leaves 24. The first one changes nothing.
axis_orders <- function() {
  orders <- rbind(c(1, 2, 3), c(1, 3, 2), c(2, 1, 3), c(2, 3, 1), c(3, 1, 2), c(3, 2, 1))
  signs <- rbind(c(1, 1, 1), c(-1, 1, 1), c(1, -1, 1), c(1, 1, -1))
  order <- orders[rep(1:6, 4), ]
  sign <- signs[rep(1:4, each = 6), ]
  letters <- matrix(c("x", "y", "z")[order], 24)
  names <- matrix(paste0(ifelse(sign < 0, "\u2212", ""), letters), 24)
  names <- apply(names, 1, paste, collapse = ", ")
  names[1] <- paste(names[1], "(como no arquivo)")
  list(order = order, sign = sign, name = names)
}

turned <- function(directions, orders, i) {
  directions[, orders$order[i, ], drop = FALSE] * rep(orders$sign[i, ], each = nrow(directions))
}

# How long fibres get, in mm, when the main directions "along" the voxels of the bundles are followed with each
# order of axes. A wrong order leads them out of their bundle.
tract_lengths <- function(diffusion, along, bundles, orders) {
  if (length(bundles) < 50) {
    tv_fail(
      "A série quase não mostra fibras (anisotropia acima de 0,2 em ", length(bundles), " voxels). Confira se os ",
      "arquivos .bval e .bvec são desta série."
    )
  }
  spacing <- diffusion$volume$spacing
  size <- diffusion$volume$dim
  step <- min(spacing) / 2
  # A margin of one voxel, so that no fibre leaves the array.
  wide <- size + 2
  cell <- function(place) 1 + place[, 1] + wide[1] * (place[, 2] + wide[2] * place[, 3])
  voxels <- arrayInd(diffusion$inside[bundles], size)
  number <- integer(prod(wide))
  number[cell(voxels)] <- seq_along(bundles)

  seeds <- round(seq(1, length(bundles), length.out = min(1000, length(bundles))))
  fibres <- expand.grid(seed = seeds, way = c(-1, 1), order = seq_along(orders$name))
  place <- voxels[fibres$seed, ]
  towards <- along_of(along, fibres$seed, orders, fibres$order) * fibres$way
  steps <- integer(nrow(fibres))
  going <- seq_len(nrow(fibres))
  # Far enough to cross the volume twice.
  for (i in seq_len(ceiling(2 * max(size * spacing) / step))) {
    place <- place + towards * rep(step / spacing, each = nrow(place))
    here <- number[cell(round(place))]
    inside <- here > 0
    ahead <- along_of(along, pmax(here, 1), orders, fibres$order[going])
    bend <- rowSums(ahead * towards)
    keep <- which(inside & abs(bend) > cos(pi / 4))
    if (length(keep) == 0) break
    going <- going[keep]
    place <- place[keep, , drop = FALSE]
    towards <- ahead[keep, , drop = FALSE] * sign(bend[keep])
    steps[going] <- i
  }
  as.vector(tapply(steps, fibres$order, mean)) * 2 * step
}

along_of <- function(along, voxel, orders, order) {
  result <- matrix(0, length(voxel), 3)
  for (k in 1:3) result[, k] <- along[cbind(voxel, orders$order[order, k])] * orders$sign[order, k]
  result
}

# The volume for which the table is written: the second file, if there is one.
moved_volume <- function(volume) {
  if (length(tv_files()) < 2) return(volume)
  tv_read_nifti(tv_file(2), data = FALSE)
}

# What leads from one volume's voxel axes to the other's.
turn_between <- function(volume, goal) {
  path <- tv_param("arquivo_transformacao")
  rotation <- if (is.null(path)) diag(3) else tv_rotation(tv_read_transform(path))
  list(
    matrix = t(tv_axes(goal$affine)) %*% rotation %*% tv_axes(volume$affine),
    degrees = acos(max(-1, min(1, (sum(diag(rotation)) - 1) / 2))) * 180 / pi
  )
}

verdict <- function(orders, best, decided, correct, turn, goal) {
  axes <- if (decided && best != 1) {
    paste0(
      "Os eixos da tabela ", if (correct) "estavam errados e foram corrigidos" else "parecem errados",
      ": com “", orders$name[best], "” os feixes ficam ", tv_number(orders$length[best] / orders$length[1], 2),
      " vezes mais longos. ",
      if (correct) "Confira as fibras num mapa de cores." else "O par gravado não foi corrigido."
    )
  } else if (!decided) {
    paste(
      "As fibras desta série não bastam para decidir entre várias ordens de eixos. A ordem ficou como no arquivo;",
      "confira as fibras num mapa de cores."
    )
  } else {
    "Os eixos da tabela estão certos: nenhuma outra ordem dá feixes mais longos."
  }
  other <- length(tv_files()) > 1
  moved <- if (!is.null(tv_param("arquivo_transformacao"))) {
    paste0(
      "As direções giraram ", tv_number(turn$degrees), "° com o volume. O par gravado vale para ",
      if (other) paste0("“", basename(goal$path), "”.") else "o volume movido, se ele ficou na mesma grade."
    )
  } else if (other) {
    paste0(
      "O par gravado vale para “", basename(goal$path), "”. Sem arquivo de transformação, conta que nada girou no ",
      "espaço e só a grade mudou."
    )
  }
  place <- "Guarde o par ao lado do volume, com o nome dele, ou escreva o caminho nos outros cartões."
  paste(c(axes, moved, place), collapse = " ")
}

findings <- function(volume, table, orders, best, decided, correct) {
  rows <- rbind(
    c("Volumes, valores de b e direções", paste(volume$volumes, "de cada"), "certo"),
    c(
      "Disposição do arquivo .bvec", if (table$columns) "uma linha por volume" else "uma linha por eixo",
      if (table$columns) "corrigido" else "certo"
    ),
    c(
      "Comprimento das direções", if (table$scaled) "diferente de 1: faz parte do valor de b" else "1",
      if (table$scaled) "corrigido" else "certo"
    ),
    c("Volumes sem difusão", sum(table$shell == 0), "certo"),
    c("Cascas", tv_describe_shells(table), "certo"),
    c(
      "Ordem e sinais dos eixos", if (decided) orders$name[best] else "nenhuma ordem se destaca",
      if (!decided) "não decidido" else if (correct) "corrigido" else if (best == 1) "certo" else "errado"
    )
  )
  colnames(rows) <- c("O que foi conferido", "Encontrado", "Situação")
  as.data.frame(rows)
}

# Seen from above, as if the half ball had been pressed flat; opposite directions are the same point.
draw_directions <- function(shell, directions, shells) {
  used <- shell > 0
  directions <- directions[used, , drop = FALSE]
  directions <- directions * ifelse(directions[, 3] < 0, -1, 1)
  flat <- directions[, 1:2] / sqrt(1 + directions[, 3])
  graphics::par(mar = c(2.5, 1, 0.5, 1))
  graphics::plot.new()
  graphics::plot.window(c(-1, 1), c(-1, 1), asp = 1)
  graphics::symbols(0, 0, circles = 1, inches = FALSE, add = TRUE, fg = "#d9e0e9")
  colours <- tv_palette(length(shells))
  graphics::points(flat, pch = 16, cex = 1.1, col = colours[shell[used]])
  graphics::text(c(1.04, 0), c(0, 1.04), c("x", "y"), cex = 0.85, xpd = NA)
  graphics::legend(
    0, -1.05, paste("b =", tv_number(round(shells), 5)), pch = 16, col = colours, horiz = TRUE, bty = "n",
    xjust = 0.5, xpd = NA, cex = 0.85
  )
}

tv_run(analysis())
