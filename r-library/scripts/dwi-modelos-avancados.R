#' id: dwi-modelos-avancados
#' title: Difusão multi-casca: CSD multi-tecido, curtose (DKI) e água livre
#' summary: Acha as cascas da aquisição e ajusta o que cada uma sustenta: deconvolução
#'   multi-tecido, curtose da difusão e água livre. Recusa, por escrito, o modelo que a aquisição
#'   não sustenta.
#' description: A deconvolução multi-tecido separa fibras, tecido lento (como a substância cinzenta) e líquido. A curtose mostra quanto as células estorvam a água. A fração de água livre mostra quanto do voxel é líquido entre as fibras, como em edema ou ao lado dos ventrículos, e devolve o tensor do tecido sem ele.
#' Dê a este cartão o par .bval e .bvec que o cartão “Tabela de gradientes da difusão” grava, já com os eixos certos.
#' category: imagem
#' inputs: nifti | 1 | 1 | Uma aquisição de difusão 4D, com os arquivos .bval e .bvec ao lado
#' param: rodar_mtcsd | Deconvolução multi-tecido | boolean | true | help=Uma resposta por tecido e
#'   por casca; a fODF das fibras sai junto com as quantidades dos dois tecidos isotrópicos.
#'   Precisa de duas cascas com difusão. Com uma, use o cartão da fODF.
#' param: rodar_dki | Curtose da difusão (DKI) | boolean | true | help=Quinze parâmetros de curtose
#'   além do tensor. Precisa de b0, duas cascas com difusão e 15 direções diferentes.
#' param: rodar_agua_livre | Água livre | boolean | true | help=Separa a água sem obstáculos, de
#'   difusividade fixa, do tensor do tecido. Com uma só casca, roda apenas no modo regularizado.
#' param: ponderacao_dki | Pesos do ajuste da curtose | select | sinal | options=sinal:Pelo sinal
#'   previsto, log:Simples sobre os logaritmos, help=Pelo sinal, cada medida pesa o quadrado do
#'   sinal previsto. O ajuste simples sobre os logaritmos serve só para comparar.
#' param: d_agua_livre | Difusividade da água livre (10⁻³ mm²/s) | number | 3 | min=1, max=4,
#'   step=0.1, help=Fica fixa no ajuste, o que permite separar os dois compartimentos. 3,0 é o
#'   valor da água a 37 °C. Fonte: Pasternak (2009).
#' param: agua_casca_unica | Permitir água livre com uma só casca | boolean | false | help=Liga o
#'   modo regularizado, em que a estimativa vem do valor de partida e da suavidade espacial, não
#'   dos dados. Todo resultado leva esse aviso.
#' param: md_tecido_prior | Difusividade média do tecido (10⁻³ mm²/s) | number | 0 | min=0, max=2,
#'   step=0.05, help=Valor de partida do modo de uma só casca, que o exige. Com várias cascas,
#'   deixe 0.
#' param: raio_regularizacao | Raio da suavidade (voxels) | integer | 1 | min=1, max=5, help=Raio
#'   do filtro de média que define a suavidade no modo de uma só casca: 1 é uma janela de 3 × 3 ×
#'   3. Não age com várias cascas.
#' param: fa_fibra | FA mínima dos voxels de fibra | number | 0.7 | min=0.2, max=0.95, step=0.05,
#'   help=Anisotropia mínima dos voxels de que vem a resposta das fibras. Baixa por si quando
#'   restam voxels de menos. É uma convenção deste cartão.
#' param: md_lento_max | MD máxima do tecido lento (10⁻³ mm²/s) | number | 1 | min=0.3, max=2,
#'   step=0.05, help=Voxels de baixa anisotropia com difusividade média abaixo disto dão a resposta
#'   do tecido lento, como a substância cinzenta. É uma convenção deste cartão.
#' param: md_rapido_min | MD mínima do líquido (10⁻³ mm²/s) | number | 2 | min=1, max=4, step=0.05,
#'   help=Voxels de baixa anisotropia com difusividade média acima disto dão a resposta do líquido.
#'   As misturas ficam fora das respostas. É uma convenção deste cartão.
#' param: lmax_teto | Teto da ordem dos harmônicos | integer | 8 | min=4, max=12, help=A ordem
#'   usada é a maior que as direções da casca mais rica permitem, sem passar deste teto.
#' param: salvar_mapas | Gravar os mapas | boolean | true | help=Grava como NIfTI de 32 bits os
#'   mapas de cada modelo que rodou: curtose média, axial e radial, o tensor desse ajuste e o
#'   código dos voxels implausíveis; a fODF e as três frações de sinal; a fração de água livre e o
#'   tensor corrigido.
#' param: tolerancia_casca | Tolerância das cascas (s/mm²) | number | 100 | min=1, max=1000,
#'   help=Valores de b mais próximos que isto formam uma casca. O padrão absorve o arredondamento
#'   da conversão e separa 1000 de 2000.
#' param: arquivo_bval | Arquivo .bval | string |  | help=Caminho do arquivo com os valores de b. Vazio:
#'   o arquivo com o nome do volume e essa extensão, na mesma pasta.
#' param: arquivo_bvec | Arquivo .bvec | string |  | help=Caminho do arquivo com as direções dos
#'   gradientes, procurado do mesmo jeito quando vazio.
#' param: b0_max | Maior b que conta como b0 (s/mm²) | number | 50 | min=0, max=500, help=Volumes
#'   com b até este valor contam como sem difusão. Use 50 em protocolos clínicos e 0 quando o b0
#'   está gravado como exatamente zero.
#' param: limiar_mascara | Limiar da máscara | number | 0.1 | min=0, max=0.9, step=0.01,
#'   help=Fração do máximo robusto do b0 acima da qual um voxel entra nos ajustes. Use 0,15 ou 0,2
#'   com muito ruído de fundo.
#' tags: difusão, dwi, curtose, água livre, multi-casca
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 180
#' references: Jeurissen B, Tournier JD, Dhollander T, Connelly A, Sijbers J. Multi-tissue constrained spherical deconvolution for improved analysis of multi-shell diffusion MRI data. NeuroImage. 2014;103:411-426.
#' references: Jensen JH, Helpern JA. MRI quantification of non-Gaussian water diffusion by kurtosis analysis. NMR in Biomedicine. 2010;23(7):698-710.
#' references: Pasternak O, Sochen N, Gur Y, Intrator N, Assaf Y. Free water elimination and mapping from diffusion MRI. Magnetic Resonance in Medicine. 2009;62(3):717-730.
#' references: Hoy AR, Koay CG, Kecskemeti SR, Alexander AL. Optimization of a free water elimination two-compartment model for diffusion tensor imaging. NeuroImage. 2014;103:323-333.
#' references: Golub M, Neto Henriques R, Gouveia Nunes R. Free-water DTI estimates from single b-value data might seem plausible but must be interpreted with care. Magnetic Resonance in Medicine. 2021;85(5):2537-2551.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(3, "Lendo")
  diffusion <- tv_read_diffusion(6, tv_param("tolerancia_casca"))
  runs <- list(
    rodar_mtcsd = list(name = "Deconvolução multi-tecido", fit = separate_tissues),
    rodar_dki = list(name = "Curtose da difusão (DKI)", fit = fit_kurtosis),
    rodar_agua_livre = list(name = "Água livre", fit = fit_water)
  )
  runs <- runs[vapply(names(runs), tv_param, NA)]
  if (length(runs) == 0) tv_fail("Nenhum modelo foi escolhido. Ligue pelo menos um.")

  # A model that the acquisition can't support says so ("refused"), and the others go on. Each of them gives what is
  # said of it and a function that shows the rest.
  answers <- lapply(seq_along(runs), function(i) {
    from <- 10 + 75 * (i - 1) / length(runs)
    tv_progress(from, runs[[i]]$name)
    runs[[i]]$fit(diffusion, function(share) tv_progress(from + 65 * share / length(runs)))
  })
  refused <- vapply(answers, function(answer) if (is.null(answer$refused)) "" else answer$refused, "")
  names <- vapply(runs, `[[`, "", "name")
  out <- nzchar(refused)
  reasons <- paste0(names, ": ", refused)[out]
  if (all(out)) {
    tv_fail("A aquisição não sustenta nenhum dos modelos escolhidos. ", paste(reasons, collapse = " "))
  }
  for (reason in reasons) tv_warn("Não rodou. ", reason)

  tv_text("Resultado", c(
    paste0("A aquisição tem ", tv_describe_shells(diffusion$table), "."), unlist(lapply(answers, `[[`, "said")),
    if (any(out)) paste("Não rodou.", reasons)
  ))
  tv_table("Modelos", data.frame(
    Modelo = unname(names), Rodou = ifelse(out, "não", "sim"), Motivo = refused, check.names = FALSE
  ))
  tv_progress(85, "Gravando e desenhando")
  for (answer in answers[!out]) answer$show()
}

separate_tissues <- function(diffusion, told) {
  table <- diffusion$table
  counts <- tv_directions_of_shells(table)
  if (length(counts) < 2) {
    return(list(refused = paste0(
      "precisa de duas cascas com difusão, e a aquisição tem uma. Use o cartão “fODF por deconvolução esférica ",
      "restrita (CSD)”."
    )))
  }
  if (min(counts) < 6) {
    return(list(refused = paste0(
      "cada casca precisa de 6 direções diferentes, e a de b = ",
      tv_number(round(table$shells[which.min(counts)]), 5), " s/mm² tem ", min(counts), "."
    )))
  }
  # Each shell tells as much detail of a fibre's response as its directions allow. A shell with few of them still helps
  # to tell the tissues apart, and leaves the fine detail to the others.
  orders <- vapply(counts, tv_largest_order, 0, tv_param("lmax_teto"))
  lmax <- max(orders)
  responses <- responses_of(diffusion, orders)
  if (!is.null(responses$refused)) return(responses)

  design <- matrix(0, length(table$b), tv_count_harmonics(lmax) + 2)
  for (shell in c(0, seq_along(counts))) {
    own <- table$shell == shell
    fibre <- tv_fibre_design(table$directions[own, , drop = FALSE], responses$fibre[, shell + 1])
    isotropic <- responses$isotropic[shell + 1, ]
    design[own, ] <- cbind(fibre, matrix(isotropic, sum(own), 2, byrow = TRUE))
  }
  found <- tv_deconvolve(diffusion$signals, design, 2, told)
  fodf <- found[, seq_len(ncol(found) - 2), drop = FALSE]
  # What each tissue gives without diffusion. A single fibre has a first coefficient of 1/√(4π).
  isotropic <- found[, ncol(found) - 1:0] * rep(responses$isotropic[1, ], each = nrow(found))
  amounts <- pmax(cbind(fodf[, 1] * responses$fibre[1, 1], isotropic), 0)
  shares <- amounts / pmax(rowSums(amounts), 1e-9)
  colnames(shares) <- c("fibras", "tecido lento", "líquido")

  part <- tv_number(100 * colMeans(shares), 2)
  tv_metric("Sinal que vem de fibras", 100 * mean(shares[, 1]), "%", "Média na máscara, sem difusão.")
  show <- function() {
    if (tv_param("salvar_mapas")) {
      save_map(diffusion, "fODF multi-tecido, coeficientes descoteaux07", fodf, "fodf-multitecido")
      words <- c("sinal-fibras", "sinal-lento", "sinal-liquido")
      for (i in 1:3) save_map(diffusion, paste("Fração de sinal:", colnames(shares)[i]), shares[, i], words[i])
    }
    fibre <- shares[, 1] > 0.3
    if (any(fibre)) {
      peaks <- tv_peaks(fodf)
      world <- peaks$directions
      for (k in 1:3) world[, , k] <- tcrossprod(peaks$directions[, , k], tv_axes(diffusion$volume$affine))
      lengths <- peaks$heights / pmax(peaks$heights[, 1], 1e-9) * fibre
      tv_plot("Fibras sobre a fração de sinal delas", width = 8, height = 8, {
        tv_draw_fibres(diffusion, world, lengths, shares[, 1])
      })
    }
    b <- c(0, round(table$shells))
    tv_table("Respostas dos tecidos", data.frame(
      `b (s/mm²)` = b, Fibras = responses$fibre[1, ] / sqrt(4 * pi), `Tecido lento` = responses$isotropic[, 1],
      Líquido = responses$isotropic[, 2], check.names = FALSE
    ), "Sinal médio em cada casca, em unidades do volume.")
  }
  list(show = show, said = paste0(
    "Deconvolução multi-tecido: do sinal sem difusão, em média ", part[1], "% vem de fibras, ", part[2], "% de ",
    "tecido lento e ", part[3], "% de líquido. As respostas vêm de ", paste(responses$voxels, collapse = ", "),
    " voxels, nessa ordem, e a fODF vai até a ordem ", lmax, ", a que a casca mais rica permite. Onde fibras e ",
    "tecido lento se misturam, a divisão entre os dois é aproximada."
  ))
}

# What each tissue alone gives in each shell: fibre (order, shell) and isotropic (shell, tissue), with the number
# of voxels that each response comes from. "orders" are the largest ones of the shells; beyond them a response is 0.
responses_of <- function(diffusion, orders) {
  table <- diffusion$table
  # The lowest shell tells tissues apart best: later the signal of fluid is gone.
  used <- table$shell <= which(tv_directions_of_shells(table) >= 6)[1]
  tensor <- tv_tensor_measures(
    tv_fit_tensor(diffusion$signals[, used], table$b[used], table$directions[used, ])$tensor
  )
  limits <- seq(tv_param("fa_fibra"), 0.2, by = -0.05)
  limit <- limits[c(which(vapply(limits, function(limit) sum(tensor$fa >= limit), 0) >= 100), length(limits))[1]]
  even <- tensor$fa < 0.2
  voxels <- list(
    which(tensor$fa >= limit), which(even & tensor$md * 1000 < tv_param("md_lento_max")),
    which(even & tensor$md * 1000 > tv_param("md_rapido_min"))
  )
  counts <- lengths(voxels)
  if (any(counts < 10)) {
    missing <- which(counts < 10)[1]
    return(list(refused = paste0(
      "só ", counts[missing], " voxels mostram ", c("fibras", "tecido lento", "líquido")[missing],
      " sozinho, e a resposta precisa de 10. Reveja ",
      c("a FA mínima dos voxels de fibra", "a MD máxima do tecido lento", "a MD mínima do líquido")[missing], "."
    )))
  }
  if (limit < limits[1]) {
    tv_warn(
      "Poucos voxels têm FA acima de ", tv_number(limits[1]), ": a resposta das fibras vem dos que passam de ",
      tv_number(limit), "."
    )
  }
  shells <- c(0, seq_along(table$shells))
  fibre <- vapply(shells, function(shell) {
    own <- table$shell == shell
    signals <- diffusion$signals[voxels[[1]], own, drop = FALSE]
    response <- if (shell == 0) {
      mean(signals) * sqrt(4 * pi)
    } else {
      tv_single_response(signals, tensor$direction[voxels[[1]], ], table$directions[own, ], orders[shell])
    }
    c(response, numeric(max(orders) / 2 + 1 - length(response)))
  }, numeric(max(orders) / 2 + 1))
  isotropic <- vapply(voxels[2:3], function(some) {
    vapply(shells, function(shell) mean(diffusion$signals[some, table$shell == shell]), 0)
  }, numeric(length(shells)))
  list(fibre = fibre, isotropic = isotropic, voxels = counts)
}

fit_kurtosis <- function(diffusion, told) {
  table <- diffusion$table
  if (length(table$shells) < 2) {
    return(list(refused = "precisa de duas cascas com difusão, e a aquisição tem uma."))
  }
  count <- tv_unique_directions(table$directions[table$shell > 0, ])
  if (count < 15) {
    return(list(refused = paste0("precisa de 15 direções diferentes, e a aquisição tem ", count, ".")))
  }
  if (!tv_supports_kurtosis(table$b, table$directions)) {
    return(list(refused = "as direções de cada casca não bastam para os 22 números do ajuste."))
  }
  if (max(table$shells) > 3000) {
    tv_warn(
      "A curtose descreve o sinal até b perto de 3000 s/mm². A aquisição vai além, e os valores saem menores."
    )
  }
  fit <- tv_fit_kurtosis(diffusion$signals, table$b, table$directions, tv_param("ponderacao_dki") == "sinal")
  told(0.6)
  found <- tv_kurtosis_measures(fit, max(table$shells))
  good <- found$problem == 0
  if (!any(good)) {
    return(list(refused = "nenhum voxel deu uma curtose plausível. Confira a tabela de gradientes."))
  }

  tv_metric("MK mediana", stats::median(found$mk[good]), NULL, "Curtose média, nos voxels plausíveis.")
  tv_metric("Voxels com curtose implausível", 100 * mean(!good), "%")
  show <- function() {
    if (tv_param("salvar_mapas")) {
      save_map(diffusion, "Curtose média (MK)", found$mk, "MK")
      save_map(diffusion, "Curtose axial (AK)", found$ak, "AK")
      save_map(diffusion, "Curtose radial (RK)", found$rk, "RK")
      save_map(diffusion, "Tensor do ajuste da curtose (mm²/s)", fit$tensor, "DKI-tensor", TENSOR)
      save_map(diffusion, "Voxels implausíveis da curtose", found$problem, "DKI-implausivel", paste(
        "0: plausível. 1: difusividade negativa. 2: curtose média abaixo de −3/7. 3: curtose tão alta que o",
        "sinal voltaria a subir dentro da aquisição."
      ))
    }
    tv_plot("Curtose média em cortes", height = 6, {
      draw_map(diffusion, found$mk * good, c(0, 2))
    })
    measures <- list(
      `Curtose média (MK)` = found$mk, `Curtose axial (AK)` = found$ak, `Curtose radial (RK)` = found$rk
    )
    tv_table("Curtose nos voxels plausíveis", summary_of(measures, good))
  }
  list(show = show, said = paste0(
    "Curtose: a mediana é ", tv_number(stats::median(found$mk[good])), ". Ficaram de fora das medidas ",
    tv_number(100 * mean(!good), 2), "% dos voxels, com valores que nenhum tecido tem",
    if (mean(!good) > 0.1) ": tire antes o ruído, com o cartão “Preparo da difusão”", "."
  ))
}

fit_water <- function(diffusion, told) {
  table <- diffusion$table
  single <- length(table$shells) < 2
  if (single && !tv_param("agua_casca_unica")) {
    return(list(refused = paste0(
      "com uma só casca os dados não separam água livre de tecido. Ligue “Permitir água livre com uma só casca” ",
      "para uma estimativa que vem do valor de partida."
    )))
  }
  if (single && tv_param("md_tecido_prior") == 0) {
    return(list(refused = "o modo de uma só casca exige a difusividade média do tecido; 0,6 a 0,8 é o usual."))
  }
  diffusivity <- tv_param("d_agua_livre") / 1000
  found <- if (single) {
    tv_guess_free_water(
      diffusion$signals, table$b, table$directions, diffusion$inside, diffusion$volume$dim,
      tv_param("md_tecido_prior") / 1000, tv_param("raio_regularizacao"), diffusivity
    )
  } else {
    tv_fit_free_water(diffusion$signals, table$b, table$directions, diffusivity, told)
  }
  caution <- if (single) {
    paste(
      "Com uma só casca, esta estimativa vem do valor de partida e da suavidade espacial, não dos dados: não",
      "compare pessoas com ela (Golub 2021)."
    )
  }
  if (single) tv_warn(caution)
  # Where nearly all is water, the rest says nothing about tissue.
  tissue <- found$fraction < 0.9
  found$tensor[!tissue, ] <- 0
  before <- tv_tensor_measures(tv_fit_tensor(diffusion$signals, table$b, table$directions)$tensor)
  after <- tv_tensor_measures(found$tensor)

  fibre <- tissue & before$fa > 0.2
  tv_metric("Fração média de água livre", 100 * mean(found$fraction), "%", caution)
  show <- function() {
    if (tv_param("salvar_mapas")) {
      save_map(diffusion, "Fração de água livre", found$fraction, "agua-livre", caution)
      order <- paste(c(TENSOR, caution), collapse = " ")
      save_map(diffusion, "Tensor sem a água livre (mm²/s)", found$tensor, "tecido-tensor", order)
    }
    tv_plot("Água livre em cortes", height = 6, description = caution, {
      draw_map(diffusion, found$fraction, c(0, 1))
    })
    measures <- list(
      `Fração de água livre` = found$fraction, `FA antes` = before$fa, `FA sem a água` = after$fa,
      `MD antes (10⁻³ mm²/s)` = 1000 * before$md, `MD sem a água (10⁻³ mm²/s)` = 1000 * after$md
    )
    if (any(fibre)) tv_table("Água livre onde há fibras", summary_of(measures, fibre), caution)
  }
  list(show = show, said = paste0(
    "Água livre: em média ", tv_number(100 * mean(found$fraction), 2), "% do sinal sem difusão. ",
    if (any(fibre)) {
      paste0(
        "Sem ela, a FA mediana das fibras passa de ", tv_number(stats::median(before$fa[fibre])), " a ",
        tv_number(stats::median(after$fa[fibre])), ". "
      )
    },
    if (single) caution else if (max(table$shells) > 1500) {
      "Com b acima de 1500 s/mm², a curtose do próprio tecido também entra nessa conta."
    }
  ))
}

TENSOR <- "Seis volumes: xx, yy, zz, xy, xz e yz, ao longo dos eixos dos voxels."

save_map <- function(diffusion, title, values, word, description = NULL) {
  tv_save_nifti(
    title, tv_diffusion_map(diffusion, values), tv_derived_name(diffusion$volume$path, word), diffusion$volume,
    type = "float32", description = description
  )
}

# Slices of a map, with a bar that tells the values of black and white.
draw_map <- function(diffusion, values, ends) {
  map <- replace(diffusion$volume, "data", list(tv_diffusion_map(diffusion, values)))
  tv_draw_slices(map, window = ends, colours = grDevices::grey(seq(0, 1, length.out = 64)), scale = ends)
}

summary_of <- function(measures, where) {
  rows <- lapply(measures, function(values) {
    values <- values[where]
    c(mean(values), stats::sd(values), stats::quantile(values, c(0.05, 0.5, 0.95), names = FALSE))
  })
  table <- data.frame(names(measures), do.call(rbind, rows), row.names = NULL)
  names(table) <- c("Medida", "Média", "Desvio-padrão", "Percentil 5", "Mediana", "Percentil 95")
  table
}

tv_run(analysis())
