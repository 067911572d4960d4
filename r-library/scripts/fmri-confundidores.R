#' id: fmri-confundidores
#' title: Regressão de confundidores em fMRI: movimento expandido e aCompCor
#' summary: Limpa uma série funcional (denoising): tira o que vem do movimento, do liquor, da
#'   substância branca e da deriva, e conta os graus de liberdade que isso gasta.
#' description: Cada voxel fica com o que os confundidores não explicam dele. A série gravada tem média zero dentro do encéfalo e zero fora dele; os cartões de conectividade a leem assim.
#' Filtro e regressão são feitos de uma vez: os confundidores passam pelo mesmo filtro que os dados. Não filtre a série de novo em outra banda depois disso.
#' Cada volume censurado, cada frequência filtrada e cada confundidor gasta um grau de liberdade. Uma receita mais completa só ajuda enquanto sobra sinal para analisar.
#' category: preparacao
#' inputs: nifti, table, text | 2 | 4 | A série funcional 4D, sua tabela de movimento e censura por
#'   volume e as máscaras de liquor e de substância branca
#' param: receita | Receita | select | 24p_acompcor | options=6p:Movimento, 6 parâmetros,
#'   12p:Movimento, 6 parâmetros e os do volume anterior, 24p:Movimento expandido, 24 parâmetros,
#'   24p_acompcor:24 parâmetros e aCompCor, 24p_acompcor_global:24 parâmetros, aCompCor e sinal
#'   global, acompcor:Só aCompCor, help=O que é tirado da série; é o que vai para os métodos do
#'   artigo. Toda receita inclui a tendência no tempo. O sinal global só sai na receita que o
#'   nomeia, e tirá-lo faz aparecer correlações negativas. Fonte: Friston et al. (1996); Behzadi et
#'   al. (2007).
#' param: n_componentes | Componentes de cada tecido | integer | 5 | min=1, max=50,
#'   help=Componentes principais tirados do liquor e, à parte, da substância branca. Cada um custa
#'   um grau de liberdade.
#' param: polinomio | Grau da tendência | integer | 1 | min=0, max=5, help=Grau do polinômio do tempo:
#'   0 só a constante, 1 também a deriva linear, 2 também a curvatura.
#' param: filtrar | Filtrar a banda do repouso | boolean | true | help=Aplica o mesmo filtro aos
#'   dados e aos confundidores antes do ajuste. Filtrar só depois devolveria à banda o que a
#'   regressão tirou. Desligue para séries de tarefa.
#' param: banda_min | Início da banda (Hz) | number | 0.01 | min=0, max=10, step=0.001,
#'   help=Frequências abaixo desta saem da série.
#' param: banda_max | Fim da banda (Hz) | number | 0.1 | min=0.001, max=10, step=0.01,
#'   help=Frequências acima desta saem da série. Precisa ficar abaixo de 1 / (2 × TR).
#' param: usar_censura | Ajustar só nos volumes não censurados | boolean | true | help=Os volumes
#'   que a coluna Censurado da tabela marca não contam no ajuste, que depois vale para todos.
#'   Equivale a um regressor indicador para cada um, e o resultado conta os graus de liberdade
#'   gastos.
#' param: remover_censurados | Tirar os volumes censurados da série gravada | boolean | false |
#'   help=Eles são interpolados, filtrados e só então descartados, também da tabela. A série
#'   gravada fica mais curta e não pode ser filtrada de novo.
#' param: papel_mascaras | Qual máscara é qual | select | auto | options=auto:Pelo nome dos
#'   arquivos, segundo_lcr:Segundo volume liquor, terceiro substância branca, segundo_sb:Segundo
#'   volume substância branca, terceiro liquor, help=Pelo nome, a do liquor tem “liquor”, “lcr” ou
#'   “csf”, e a da substância branca, “branca”, “sb” ou “wm”. O resultado diz que arquivo serviu de
#'   quê.
#' param: limiar_prob | Probabilidade mínima do tecido | number | 0.95 | min=0.01, max=0.999,
#'   step=0.01, help=A partir dela um voxel entra na máscara. Um valor alto evita que o córtex
#'   contamine a substância branca. Não vale para máscaras binárias.
#' param: erosao | Erosões das máscaras | integer | 1 | min=0, max=5, help=Quantas vezes a borda de
#'   cada máscara é tirada (os voxels que tocam o lado de fora com uma face) antes dos componentes.
#'   O resultado diz quantos voxels restam.
#' param: tr | Tempo de repetição, TR (s) | number | 0 | min=0, max=60, step=0.001, help=O tempo
#'   entre dois volumes. 0 usa o do cabeçalho do arquivo; sem nenhum dos dois, a série não é
#'   filtrada.
#' param: salvar | Gravar a série sem confundidores | boolean | true | help=Grava o que resta de
#'   cada voxel como NIfTI, na grade e no lugar da série original.
#' tags: fmri, bold, movimento, repouso, conectividade
#' estimatedTime: 1 minuto
#' tempoLimiteMin: 120
#' references: Friston KJ, Williams S, Howard R, Frackowiak RSJ, Turner R. Movement-related effects in fMRI time-series. Magn Reson Med. 1996;35(3):346-355.
#' references: Behzadi Y, Restom K, Liau J, Liu TT. A component based noise correction method (CompCor) for BOLD and perfusion based fMRI. NeuroImage. 2007;37(1):90-101.
#' references: Hallquist MN, Hwang K, Luna B. The nuisance of nuisance regression: spectral misspecification in a common approach to resting-state fMRI preprocessing reintroduces noise and obscures functional connectivity. NeuroImage. 2013;82:208-225.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- chosen_files()
  tv_progress(2, "Lendo")
  series <- tv_read_series(files$series, 0.3, told = function(share) tv_progress(2 + 28 * share, "Lendo"))
  count <- nrow(series$data)
  table <- if (!is.null(files$table)) tv_read_volume_table(files$table, count)
  tv_warn_of_bridged(list(series$volume), table)
  censored <- if (is.null(table)) logical(count) else tv_censored(table)
  censored <- tv_censor_odd(censored, tv_odd_volumes(series$data), basename(files$series), tv_param("usar_censura"))
  if (sum(!censored) < 10) {
    tv_fail("Só ", sum(!censored), " volumes ficam sem censura, pouco para qualquer análise.")
  }
  tr <- tv_repetition_time(series$volume)
  band <- tv_possible_band(series$volume, if (tv_param("filtrar")) c(tv_param("banda_min"), tv_param("banda_max")))
  if (!is.null(band) && is.null(tr)) {
    tv_warn("A série não foi filtrada: nem o cabeçalho do arquivo nem o parâmetro TR dizem o tempo entre volumes.")
    band <- NULL
  }

  tv_progress(30, "Juntando os confundidores")
  tissues <- lapply(files$masks, read_tissue, series)
  trend <- tv_trend(count, tv_param("polinomio"))
  shared <- lapply(tissues, function(inside) {
    tv_shared_courses(tv_bridge(series$data[, inside, drop = FALSE], censored), tv_param("n_componentes"), trend)
  })
  confounds <- c(
    list(tendência = trend), if (motion_columns() > 0) list(movimento = motion_of(table)), lapply(shared, `[[`, "courses"),
    if (tv_param("receita") == "24p_acompcor_global") list(`sinal global` = cbind(rowMeans(series$data)))
  )
  for (name in setdiff(names(confounds), c("tendência", "movimento"))) {
    colnames(confounds[[name]]) <- paste0(gsub(" ", "_", name), "_", seq_len(ncol(confounds[[name]])))
  }
  columns <- do.call(cbind, confounds)

  # Block by block and in its place, since a copy of a long series would double the memory.
  before <- after <- numeric(ncol(series$data))
  shown <- round(seq(1, ncol(series$data), length.out = min(600, ncol(series$data))))
  carpet <- list(antes = matrix(0, count, length(shown)))
  blocks <- tv_column_blocks(series$data)
  for (i in seq_along(blocks)) {
    some <- blocks[[i]]
    rest <- tv_without_confounds(series$data[, some, drop = FALSE], columns, censored, tr, band)
    before[some] <- spread(rest$before[!censored, , drop = FALSE])
    after[some] <- spread(rest$data[!censored, , drop = FALSE])
    here <- shown %in% some
    carpet$antes[, here] <- rest$before[, match(shown[here], some)]
    series$data[, some] <- rest$data
    tv_progress(35 + 40 * i / length(blocks), "Tirando os confundidores")
  }
  carpet$depois <- series$data[, shown, drop = FALSE]
  removed <- 100 * stats::median(1 - (after / before)[before > 0]^2)
  # The constant takes no variance; a filter has taken it before.
  telling <- rest$spent[["confundidores"]] - is.null(band)
  chance <- 100 * telling / (rest$left + telling)

  tv_metric("Graus de liberdade restantes", rest$left)
  tv_metric("Variância tirada dos voxels, mediana", removed, "%", paste0("Por acaso seriam ", tv_number(chance, 2), "%."))
  tv_metric("Graus de liberdade gastos", sum(rest$spent))
  tv_metric("Volumes censurados", sum(censored))
  for (tissue in names(tissues)) tv_metric(paste0("Voxels de ", tissue), length(tissues[[tissue]]))
  tv_text("Resultado", verdict(confounds, rest, removed, chance, files, tissues, band, tr))

  tv_progress(75, "Desenhando")
  tv_plot("Sinal dos voxels antes e depois", draw_carpet(carpet, before[shown], censored), height = 7)
  tv_plot(
    "Matriz de confundidores", draw_columns(confounds),
    "Uma coluna para cada confundidor: azul acima da média dele, laranja abaixo."
  )
  if (length(tissues)) {
    map <- array(0L, series$volume$dim)
    for (i in seq_along(tissues)) map[series$inside[tissues[[i]]]] <- i
    tv_plot("Máscaras dos tecidos", height = 6, tv_draw_slices(
      replace(series$volume, "data", list(series$mean)), overlay = map, legend = names(tissues)
    ))
  }
  tv_table("Graus de liberdade", data.frame(
    Origem = c("Volumes da série", "Volumes censurados", "Frequências fora da banda", "Confundidores independentes", "Restam"),
    `Graus de liberdade` = c(count, -rest$spent, rest$left), check.names = FALSE
  ))
  if (length(shared)) {
    tv_table("Componentes dos tecidos", do.call(rbind, lapply(names(shared), function(tissue) {
      explained <- shared[[tissue]]$explained
      data.frame(
        Tecido = tissue, Componente = seq_along(explained), `Variância explicada (%)` = 100 * explained, check.names = FALSE
      )
    })))
  }
  # The table belongs to the series that is saved.
  kept <- !censored | !(tv_param("salvar") && tv_param("remover_censurados"))
  tv_table("Confundidores por volume", data.frame(
    volume = tv_numbers_of_volumes(series$volume, table), columns, Censurado = as.integer(censored), check.names = FALSE
  )[kept, ])
  if (tv_param("salvar")) {
    tv_progress(85, "Gravando")
    series$data <- series$data[kept, , drop = FALSE]
    tv_save_series(
      "Série sem confundidores", series, tv_derived_name(series$volume$path, "limpa"),
      note = tv_cleaning_note(rest, count, nrow(series$data))
    )
  }
}

motion_columns <- function() {
  switch(tv_param("receita"), `6p` = 6, `12p` = 12, acompcor = 0, 24)
}

# The series, its table and the masks of both tissues, as far as the recipe needs them.
chosen_files <- function() {
  files <- tv_files()
  is_volume <- grepl("\\.(nii|hdr|img)(\\.gz)?$", files, ignore.case = TRUE)
  volumes <- files[is_volume]
  long <- vapply(volumes, function(path) tv_read_nifti(path, data = FALSE)$volumes > 1, NA)
  if (sum(long) != 1) {
    tv_fail("Escolha uma série funcional 4D, e não ", sum(long), ". Rode o cartão em uma série de cada vez.")
  }
  tables <- files[!is_volume]
  if (length(tables) > 1) tv_fail("Escolha uma só tabela por volume, a que pertence à série.")
  if (motion_columns() > 0 && length(tables) == 0) {
    tv_fail("Esta receita precisa da tabela por volume com o movimento. Junte a do cartão “Preparo da série funcional”.")
  }
  masks <- volumes[!long]
  list(
    series = volumes[long], table = if (length(tables)) tables,
    masks = if (grepl("acompcor", tv_param("receita"))) masks_by_role(masks) else list()
  )
}

masks_by_role <- function(masks) {
  if (length(masks) != 2) {
    tv_fail(
      "O aCompCor precisa de duas máscaras, a do liquor e a da substância branca, e ", length(masks),
      if (length(masks) == 1) " foi escolhida" else " foram escolhidas", ". Junte-as ou use uma receita só de movimento."
    )
  }
  roles <- switch(tv_param("papel_mascaras"), segundo_lcr = 1:2, segundo_sb = 2:1, {
    named <- function(words) {
      pattern <- paste0("(^|[^a-z])(", words, ")([^a-z]|$)")
      which(grepl(pattern, tolower(sub("\\.nii(\\.gz)?$", "", basename(masks)))))
    }
    c(named("liquor|lcr|csf"), named("branca|sb|wm"))
  })
  if (!identical(sort(roles), 1:2)) {
    tv_fail(
      "Os nomes “", basename(masks[1]), "” e “", basename(masks[2]), "” não dizem qual máscara é do liquor e qual da ",
      "substância branca. Diga-o no parâmetro “Qual máscara é qual”."
    )
  }
  list(liquor = masks[roles[1]], `substância branca` = masks[roles[2]])
}

motion_of <- function(table) {
  motion <- tv_motion_columns(table)
  if (ncol(motion) != 6) {
    tv_fail(
      "A tabela por volume precisa de seis colunas de movimento, e nela achei ", ncol(motion), ". Chame-as de ",
      paste(tv_motion_names(), collapse = ", "), "."
    )
  }
  tv_expand_motion(motion, motion_columns())
}

# Which columns of the series belong to a tissue.
read_tissue <- function(path, series) {
  mask <- tv_read_volume(path)
  mask$data[!is.finite(mask$data)] <- 0
  binary <- all(mask$data %in% c(0, max(mask$data)))
  if (binary) mask$data <- (mask$data > 0) + 0
  if (min(mask$data) < 0 || max(mask$data) > 1 + 1e-3) {
    tv_fail("“", basename(path), "” não é uma máscara nem um mapa de probabilidades: tem valores fora de 0 a 1.")
  }
  like <- series$volume
  if (!identical(mask$dim, like$dim) || max(abs(mask$affine - like$affine)) > 1e-3) {
    mask <- tv_resample(mask, like, method = "media")
  }
  inside <- mask$data > if (binary) 0.5 else tv_param("limiar_prob")
  for (i in seq_len(tv_param("erosao"))) inside <- tv_erode(inside, 1)
  found <- which(inside[series$inside])
  if (length(found) < max(10, tv_param("n_componentes"))) {
    tv_fail(
      "Da máscara “", basename(path), "” restam ", length(found), " voxels dentro do encéfalo, pouco para os componentes. ",
      "Use menos erosões ou uma probabilidade mínima menor, e confira se a máscara está no mesmo espaço da série."
    )
  }
  found
}

spread <- function(data) sqrt(colSums(sweep(data, 2, colMeans(data))^2))

verdict <- function(confounds, rest, removed, chance, files, tissues, band, tr) {
  width <- vapply(confounds, ncol, 0)
  paste0(
    "Confundidores: ", tv_enumeration(paste0(names(width), " (", width, ")")), ". ",
    if (length(tissues)) {
      paste0(
        tv_enumeration(paste0(
          "“", basename(unlist(files$masks)), "” serviu de ", names(tissues), ", com ", lengths(tissues), " voxels"
        )), ". "
      )
    },
    if (is.null(band)) {
      "A série não foi filtrada. "
    } else {
      paste0(
        "Dados e confundidores passaram pelo mesmo filtro, de ", tv_number(band[1]), " a ", tv_number(band[2]),
        " Hz, com o TR de ", tv_number(tr), " s. "
      )
    },
    "De ", sum(rest$spent) + rest$left, " volumes restam ", rest$left, " graus de liberdade: a censura gastou ",
    rest$spent[["censura"]], ", o filtro ", rest$spent[["filtro"]], " e os confundidores ", rest$spent[["confundidores"]],
    ". Na metade dos voxels os confundidores explicavam mais de ", tv_number(removed, 2), "% da variância; tantas colunas ",
    "de puro acaso explicariam ", tv_number(chance, 2), "%.",
    if (removed < 1.2 * chance) " A diferença é pequena: uma receita com menos confundidores serviria tão bem."
  )
}

# A row for each voxel, from the bottom of the brain to its top: what runs through all of them at once is no activity.
draw_carpet <- function(carpet, size, censored) {
  graphics::par(mfrow = c(2, 1), mar = c(4.2, 2.4, 1.6, 1.2))
  size <- pmax(size / sqrt(sum(!censored)), 1e-12)
  for (name in names(carpet)) {
    data <- carpet[[name]]
    data <- sweep(sweep(data, 2, colMeans(data)), 2, size, "/")
    picture <- t(matrix(grDevices::grey(pmin(1, pmax(0, 0.5 + data / 5))), nrow(data)))
    graphics::plot.new()
    graphics::plot.window(c(0.5, nrow(data) + 0.5), c(0, 1), xaxs = "i", yaxs = "i")
    graphics::rasterImage(picture[rev(seq_len(nrow(picture))), , drop = FALSE], 0.5, 0, nrow(data) + 0.5, 1, interpolate = FALSE)
    graphics::axis(1, lwd = 0, lwd.ticks = 1)
    graphics::title(xlab = "Volume", line = 2)
    graphics::title(ylab = "Voxels", line = 0.8)
    graphics::mtext(name, 3, 0.2, adj = 0, font = 2)
  }
}

draw_columns <- function(confounds) {
  confounds <- lapply(confounds, function(columns) columns[, colnames(columns) != "constante", drop = FALSE])
  width <- vapply(confounds, ncol, 0)
  confounds <- confounds[width > 0]
  width <- width[width > 0]
  columns <- scale(do.call(cbind, confounds)) / 3
  ends <- cumsum(width)
  tv_frame(
    c(0, ncol(columns)), c(nrow(columns), 1), "", "Volume", at = ends - width / 2, labels = sub(" ", "\n", names(width))
  )
  graphics::rasterImage(
    tv_two_sided_colours(columns), 0, nrow(columns) + 0.5, ncol(columns), 0.5, interpolate = FALSE
  )
  graphics::abline(v = ends, col = "white", lwd = 3)
}

tv_run(analysis())
