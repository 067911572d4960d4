#' id: eletrodos-correregistro
#' title: Posições de eletrodo — importação e correregistro à cabeça do participante
#' summary: Lê as posições digitalizadas dos eletrodos, leva-as ao espaço da ressonância do
#'   participante por três pontos da cabeça, ajusta-as ao escalpo e diz em milímetros quanto falta.
#' description: Os três pontos são o násio e os dois pontos pré-auriculares. Eles precisam ser os mesmos lugares no digitalizador e na ressonância: o ajuste ao escalpo não corrige um ponto errado, e os eletrodos continuam perto da pele.
#' O resultado abre na bancada de eletrodos, com a cabeça do participante.
#' category: sinais
#' inputs:  | 1 | 2 | As posições (.elc, .sfp, .bvct, tabela ou .vhdr) e, se houver, a ressonância
#'   ou a máscara da cabeça
#' param: formato | Formato do arquivo | select | auto | options=auto:Reconhecer, elc:ASA (.elc), sfp:BESA,
#'   EGI (.sfp), bvct:BrainVision CapTrak (.bvct), tabela:Tabela com nome, x, y, z, registro:Cabeçalho
#'   do registro (.vhdr), help=É reconhecido pela extensão e pelo conteúdo. Escolher um serve para
#'   arquivos com a extensão errada.
#' param: unidade_entrada | Unidade das posições | select | auto | options=auto:Deduzir, mm:Milímetros, cm:Centímetros, m:Metros, adimensional:Esfera
#'   de raio 1, help=É deduzida do tamanho da cabeça. Quando o arquivo diz a unidade, vale a do
#'   arquivo. Uma esfera de raio 1 não tem tamanho de verdade e só serve para o ajuste com escala.
#' param: fiducial_nasio | Násio na ressonância (mm) | string |  | help=Como x, y, z: as
#'   coordenadas que o visualizador mostra sob o cursor. Com os três pontos vazios, as posições só
#'   são lidas e conferidas.
#' param: fiducial_esquerdo | Pré-auricular esquerdo na ressonância (mm) | string |  | help=O mesmo
#'   lugar que foi digitalizado, à esquerda do participante. Lados trocados dão um resíduo pequeno
#'   e uma cabeça espelhada.
#' param: fiducial_direito | Pré-auricular direito na ressonância (mm) | string |  | help=O mesmo
#'   lugar que foi digitalizado, à direita do participante.
#' param: ajuste | Ajuste | select | rigido | options=rigido:Rígido, rigido_escala:Rígido com
#'   escala, help=O rígido preserva as distâncias entre os eletrodos. Com escala, ele absorve a
#'   diferença entre o milímetro do digitalizador e o da ressonância, mas também, sem avisar, erros
#'   nos três pontos; a escala usada está sempre no resultado.
#' param: refino_icp | Ajustar ao escalpo | boolean | true | help=Depois do ajuste pelos três
#'   pontos, aproxima cada eletrodo do ponto mais próximo da cabeça, repetidamente (ICP).
#' param: icp_iteracoes | Máximo de repetições do ajuste ao escalpo | integer | 50 | min=1,
#'   max=500, help=Ele para sozinho quando os eletrodos se movem menos de 0,01 mm.
#' param: icp_descarte | Fração de eletrodos ignorada em cada repetição | number | 0.1 | min=0,
#'   max=0.5, help=Os mais distantes da cabeça ficam de fora, para que um eletrodo mal digitalizado
#'   não arraste os outros. Com 0, todos contam.
#' param: nuvem_maxima | Pontos do escalpo | integer | 20000 | min=1000, max=200000, help=Quantos
#'   pontos da superfície da cabeça entram no ajuste, sorteados sempre da mesma forma.
#' param: projetar_no_escalpo | Assentar os eletrodos no escalpo | boolean | false | help=Move cada
#'   eletrodo na direção do centro da cabeça até ele tocar a pele. O quanto cada um se moveu está
#'   na tabela; um valor grande indica um ajuste errado.
#' param: mascara_cabeca | Como achar a cabeça no volume | select | otsu | options=otsu:Limiar
#'   automático (Otsu), binaria:O volume já é uma máscara, rotulo:Um rótulo do volume, help=O
#'   limiar automático basta para a superfície de uma ressonância.
#' param: rotulo_cabeca | Rótulo da cabeça | integer | 1 | min=1, help=Só vale quando a cabeça é um
#'   rótulo do volume.
#' param: maior_componente | Só a maior parte | boolean | true | help=Descarta ruído do fundo,
#'   bobina e apoio da cabeça. Desligue se a cabeça estiver separada em vários blocos no volume.
#' param: gravar_superficie | Salvar a cabeça com os eletrodos | boolean | true | help=Grava a
#'   superfície da cabeça e as posições, que a bancada de eletrodos mostra em 3D.
#' param: subdivisao_malha | Detalhe da superfície salva | integer | 4 | min=2, max=6, help=Com 4,
#'   a superfície tem 2.562 vértices; com 5, 10.242 e um arquivo quatro vezes maior.
#' tags: eeg, meg, eletrodos, registro
#' estimatedTime: 1 minuto
#' references: Besl PJ, McKay ND. A method for registration of 3-D shapes. IEEE Transactions on Pattern Analysis and Machine Intelligence, 1992.
#' references: Umeyama S. Least-squares estimation of transformation parameters between two point patterns. IEEE Transactions on Pattern Analysis and Machine Intelligence, 1991.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo as posições")
  if (tv_is_nifti(tv_file(1)) || !all(tv_is_nifti(tv_files()[-1]))) {
    tv_fail("Confira a ordem dos arquivos: primeiro as posições dos eletrodos, depois a ressonância (.nii ou .nii.gz).")
  }
  digitised <- in_millimetres(tv_read_electrodes(tv_file(1), tv_param("formato")))
  digitised$role <- roles_of(digitised$names)
  landmarks <- landmarks_on_mri()
  if (is.null(landmarks)) return(only_read(digitised))

  scale <- tv_param("ajuste") == "rigido_escala"
  if (digitised$unit == "adimensional" && !scale) {
    tv_fail(
      "As posições estão numa esfera de raio 1, sem tamanho de verdade. Escolha o ajuste “Rígido com escala” ou traga as ",
      "posições digitalizadas."
    )
  }
  fitted <- fit_by_landmarks(digitised, landmarks, scale)
  head <- if (length(tv_files()) > 1) read_head(tv_file(2))
  if (!is.null(head)) fitted <- fit_to_head(fitted, head, scale)

  tv_progress(80, "Gravando")
  report(digitised, fitted, head)
  table <- save_positions(digitised, fitted)
  if (!is.null(head)) {
    draw_distances(table)
    if (tv_param("gravar_superficie")) save_bench(digitised, fitted, head)
  }
  tv_table("Posições", shown_columns(table))
}

# The size of the head tells the unit when the file doesn't.
in_millimetres <- function(digitised) {
  declared <- !is.na(digitised$unit)
  unit <- if (declared) digitised$unit else tv_param("unidade_entrada")
  digitised$inferred <- unit == "auto"
  if (unit == "auto") {
    places <- digitised$places
    if (nrow(places) < 4) {
      tv_fail("Com menos de quatro posições, o tamanho da cabeça não diz a unidade. Escolha-a em “Unidade das posições”.")
    }
    radius <- stats::median(sqrt(rowSums(sweep(places, 2, apply(places, 2, function(x) mean(range(x))))^2)))
    unit <- c("m", "adimensional", "cm", "mm")[findInterval(radius, c(0, 0.3, 2, 20))]
  }
  digitised$unit <- unit
  digitised$places <- digitised$places * c(mm = 1, cm = 10, m = 1000, adimensional = 1)[[unit]]
  digitised
}

# Which positions are landmarks, by the names that digitisers give them.
roles_of <- function(names) {
  known <- list(
    nasio = c("nasion", "nasio", "nasião", "nas", "nz", "fidnz", "fid_nz"),
    esquerdo = c("lpa", "left", "l", "esquerdo", "fidt9", "fid_t9", "lht", "pae"),
    direito = c("rpa", "right", "r", "direito", "fidt10", "fid_t10", "rht", "pad")
  )
  role <- rep("eletrodo", length(names))
  for (each in names(known)) role[tolower(names) %in% known[[each]]] <- each
  role
}

LANDMARKS <- c(nasio = "násio", esquerdo = "pré-auricular esquerdo", direito = "pré-auricular direito")

# The three points on the MRI, a row each; NULL when none was given.
landmarks_on_mri <- function() {
  given <- lapply(names(LANDMARKS), function(name) tv_param(paste0("fiducial_", name)))
  missing <- vapply(given, is.null, NA)
  if (all(missing)) return(NULL)
  if (any(missing)) {
    tv_fail("Falta o ponto ", LANDMARKS[missing][1], " na ressonância. O ajuste precisa dos três, ou de nenhum.")
  }
  places <- t(vapply(seq_along(given), function(i) {
    # Decimal commas are told from separating ones by the blank or semicolon that then parts the numbers.
    text <- trimws(given[[i]])
    decimal <- grepl(";", text) || lengths(gregexpr(",", text)) > 2
    parts <- strsplit(text, if (decimal) "\\s*;\\s*|,?\\s+" else "\\s*,\\s*|\\s+")[[1]]
    numbers <- suppressWarnings(as.numeric(chartr(",", ".", parts)))
    if (length(numbers) != 3 || !all(is.finite(numbers))) {
      tv_fail("O ponto ", LANDMARKS[i], " precisa de três números em mm, como 0, 85.5, -12. Encontrei: ", text)
    }
    numbers
  }, numeric(3)))
  if (places[2, 1] >= places[3, 1]) {
    tv_fail(
      "O ponto esquerdo fica à direita do direito na ressonância. Confira se os dois lados estão trocados: o ajuste ",
      "daria um resíduo pequeno e uma cabeça espelhada."
    )
  }
  places
}

fit_by_landmarks <- function(digitised, landmarks, scale) {
  rows <- match(names(LANDMARKS), digitised$role)
  if (anyNA(rows)) {
    tv_fail(
      "“", basename(tv_file(1)), "” não traz o ponto ", LANDMARKS[is.na(rows)][1],
      ", e o ajuste precisa dos três. Nomeie-os Nasion, LPA e RPA no arquivo."
    )
  }
  transform <- tv_fit_points(digitised$places[rows, ], landmarks, scale)
  places <- tv_move_points(digitised$places, transform)
  residuals <- sqrt(rowSums((places[rows, ] - landmarks)^2))

  # Electrodes lie above the plane of the three points, unless two of them were swapped.
  electrodes <- digitised$role == "eletrodo"
  across <- landmarks[3, ] - landmarks[2, ]
  ahead <- landmarks[1, ] - colMeans(landmarks[2:3, ])
  up <- c(
    across[2] * ahead[3] - across[3] * ahead[2], across[3] * ahead[1] - across[1] * ahead[3],
    across[1] * ahead[2] - across[2] * ahead[1]
  )
  if (any(electrodes) && mean(sweep(places[electrodes, , drop = FALSE], 2, colMeans(landmarks)) %*% up) < 0) {
    tv_fail(
      "Depois do ajuste, os eletrodos ficam abaixo da cabeça. Os pontos esquerdo e direito estão trocados no arquivo das ",
      "posições ou na ressonância."
    )
  }
  if (max(residuals) > 5) {
    tv_warn(
      "Os três pontos não combinam: sobram ", tv_number(max(residuals)), " mm no ponto ", LANDMARKS[which.max(residuals)],
      ". Confira se são os mesmos lugares no digitalizador e na ressonância."
    )
  }
  list(
    places = places, rows = rows, landmarks = landmarks, residuals = residuals, transform = transform, turns = 0
  )
}

# The head: its mask, and its skin as points.
read_head <- function(path) {
  tv_progress(20, "Procurando a cabeça")
  how <- tv_param("mascara_cabeca")
  if (how == "otsu") {
    volume <- tv_read_volume(path)
    mask <- !is.na(volume$data) & volume$data > tv_otsu(volume$data[is.finite(volume$data)])
  } else {
    volume <- tv_read_mask(path, if (how == "rotulo") tv_param("rotulo_cabeca") else 0)
    mask <- volume$data
  }
  if (!any(mask)) tv_fail("Não encontrei a cabeça em “", basename(path), "”. Confira como ela é procurada no volume.")
  # Filled first: where the skull parts them, the brain alone is larger than the skin.
  mask <- tv_fill_holes(mask)
  if (tv_param("maior_componente")) mask <- tv_components(mask, 6) == 1L
  inside <- arrayInd(which(mask), dim(mask)) - 1
  list(
    mask = mask, volume = volume, centre = drop(tv_move_points(rbind(colMeans(inside)), volume$affine)),
    skin = tv_faces_outside(mask, volume$affine)
  )
}

fit_to_head <- function(fitted, head, scale) {
  tv_progress(50, "Ajustando ao escalpo")
  fitted$before <- tv_nearest_on_faces(fitted$places, head$skin)$distance
  electrodes <- setdiff(seq_len(nrow(fitted$places)), fitted$rows)
  if (tv_param("refino_icp") && length(electrodes) < 6) {
    tv_warn("Há poucos eletrodos para o ajuste ao escalpo: ficou o ajuste pelos três pontos.")
  } else if (tv_param("refino_icp")) {
    found <- tv_fit_to_faces(
      fitted$places[electrodes, ], tv_some_faces(head$skin, tv_param("nuvem_maxima")), fitted$places[fitted$rows, ],
      fitted$landmarks, tv_param("icp_iteracoes"), tv_param("icp_descarte"), scale
    )
    fitted$places <- tv_move_points(fitted$places, found$transform)
    fitted$transform <- found$transform %*% fitted$transform
    fitted$turns <- found$turns
  }
  if (tv_param("projetar_no_escalpo")) {
    seated <- fitted$places
    seated[electrodes, ] <- seat(fitted$places[electrodes, , drop = FALSE], head)
    fitted$seated <- sqrt(rowSums((seated - fitted$places)^2))
    fitted$places <- seated
  }
  fitted$after <- tv_nearest_on_faces(fitted$places, head$skin)$distance
  fitted
}

# Where lines from the head's centre through the places leave the head.
seat <- function(places, head) {
  towards <- sweep(places, 2, head$centre)
  towards <- towards / sqrt(rowSums(towards^2))
  sweep(towards * skin_along(towards, head), 2, head$centre, "+")
}

# How far from its centre the head ends in some directions.
skin_along <- function(towards, head) {
  step <- min(head$volume$spacing) / 4
  size <- dim(head$mask)
  corners <- as.matrix(expand.grid(c(0, size[1]), c(0, size[2]), c(0, size[3])))
  reach <- max(sqrt(colSums((t(tv_move_points(corners, head$volume$affine)) - head$centre)^2)))
  to_voxel <- solve(head$volume$affine)
  found <- numeric(nrow(towards))
  for (far in seq(step, reach, by = step)) {
    index <- round(tv_move_points(sweep(far * towards, 2, head$centre, "+"), to_voxel)) + 1
    within <- colSums(t(index) < 1 | t(index) > size) == 0
    within[within] <- head$mask[index[within, , drop = FALSE]]
    found[within] <- far
  }
  found + step / 2
}

only_read <- function(digitised) {
  if (digitised$unit == "adimensional") {
    tv_warn("As posições estão numa esfera de raio 1, sem tamanho de verdade: a tabela não está em milímetros.")
  }
  electrodes <- digitised$role == "eletrodo"
  tv_metric("Eletrodos", sum(electrodes))
  tv_text("Resultado", c(
    told_reading(digitised),
    paste(
      "As posições só foram lidas e conferidas: continuam no espaço do digitalizador. Para levá-las à ressonância, informe",
      "nela o násio e os dois pontos pré-auriculares."
    )
  ))
  tv_table("Posições", shown_columns(save_positions(digitised, list(places = digitised$places))))
}

told_reading <- function(digitised) {
  formats <- c(
    elc = "ASA (.elc)", sfp = "BESA/EGI (.sfp)", bvct = "CapTrak (.bvct)", tabela = "tabela",
    registro = "cabeçalho do registro"
  )
  unit <- c(mm = "milímetros", cm = "centímetros", m = "metros", adimensional = "esfera de raio 1")[[digitised$unit]]
  paste0(
    "Formato: ", formats[[digitised$format]], ". Unidade: ", unit,
    if (digitised$inferred) ", deduzida do tamanho da cabeça", ". ",
    tv_counted(sum(digitised$role == "eletrodo"), "eletrodo", "eletrodos"), " e ",
    tv_counted(sum(digitised$role != "eletrodo"), "ponto da cabeça", "pontos da cabeça"), "."
  )
}

report <- function(digitised, fitted, head) {
  electrodes <- digitised$role == "eletrodo"
  scale <- sum(fitted$transform[1:3, 1]^2)^0.5
  if (!is.null(head) && any(electrodes)) {
    tv_metric("Distância ao escalpo, mediana", stats::median(fitted$after[electrodes]), "mm")
    tv_metric("Maior distância ao escalpo", max(fitted$after[electrodes]), "mm")
  }
  tv_metric("Resíduo dos três pontos (RMS)", sqrt(mean(fitted$residuals^2)), "mm")
  tv_metric("Escala aplicada", scale)
  tv_metric("Eletrodos", sum(electrodes))
  tv_text("Resultado", c(
    told_reading(digitised),
    paste0(
      "Os três pontos combinam com erro de ", tv_number(sqrt(mean(fitted$residuals^2)), 2), " mm (RMS); o maior, de ",
      tv_number(max(fitted$residuals), 2), " mm, é no ponto ", LANDMARKS[which.max(fitted$residuals)], ". Escala aplicada: ",
      tv_number(scale, 4), "."
    ),
    if (!is.null(head) && any(electrodes)) c(
      paste0(
        "Distância mediana ao escalpo: ", tv_number(stats::median(fitted$before[electrodes]), 2), " mm pelos três pontos, ",
        tv_number(stats::median(fitted$after[electrodes]), 2), " mm no fim",
        if (fitted$turns) paste0(", depois de ", tv_counted(fitted$turns, "repetição", "repetições")), "."
      ),
      paste(
        "Uma distância pequena não prova que o ajuste esteja certo: com um dos três pontos no lugar errado, os eletrodos",
        "deslizam pela cabeça e continuam perto da pele."
      )
    )
  ))
}

# Names and numbers that the source cards and the bench read.
save_positions <- function(digitised, fitted) {
  numbers <- function(values) if (is.null(values)) NULL else round(values, 3)
  residual <- rep(NA_real_, nrow(fitted$places))
  residual[fitted$rows] <- fitted$residuals
  columns <- list(
    nome = digitised$names,
    x = numbers(fitted$places[, 1]), y = numbers(fitted$places[, 2]), z = numbers(fitted$places[, 3]),
    papel = digitised$role, distancia_escalpo_mm = numbers(fitted$after), distancia_antes_mm = numbers(fitted$before),
    assentamento_mm = numbers(fitted$seated), residuo_fiducial_mm = if (!is.null(fitted$rows)) numbers(residual)
  )
  table <- as.data.frame(columns[lengths(columns) > 0])
  tv_save_tsv(
    "Posições dos eletrodos", table, "eletrodos-posicoes.tsv",
    if (is.null(fitted$rows)) "No espaço do digitalizador." else "Em milímetros, no espaço da ressonância.", over = NA
  )
  table
}

# The head's skin as a mesh, with the sheet of positions beside it, for the electrode bench.
save_bench <- function(digitised, fitted, head) {
  ball <- tv_icosphere(tv_param("subdivisao_malha"))
  vertices <- sweep(ball$points * skin_along(ball$points, head), 2, head$centre, "+")
  near <- tv_nearest_row(vertices, fitted$places)
  away <- sqrt(rowSums((vertices - fitted$places[near, , drop = FALSE])^2))
  marked <- ifelse(away > 6, 0, ifelse(digitised$role[near] == "eletrodo", 1, 2))
  folder <- file.path(tv_out_dir(), "cabeca-eletrodos")
  dir.create(folder, showWarnings = FALSE)
  mesh <- tv_write_mesh(list(
    vertices = vertices, faces = ball$faces, maps = list(list(name = "Eletrodos e pontos da cabeça", values = marked)),
    hemisphere = "ambos", structure = "cabeça", format = "desconhecido"
  ), folder)
  electrodes <- digitised$role == "eletrodo"
  transform <- fitted$transform[1:3, 1:3]
  scale <- sqrt(sum(transform[, 1]^2))
  optional <- function(values, row) if (is.null(values)) NULL else values[row]
  residual <- replace(rep(NA_real_, length(electrodes)), fitted$rows, fitted$residuals)
  sheet <- list(
    eletrodos = lapply(seq_along(electrodes), function(row) {
      position <- list(
        nome = digitised$names[row], papel = digitised$role[row], x = fitted$places[row, 1], y = fitted$places[row, 2],
        z = fitted$places[row, 3], distancia_escalpo_mm = fitted$after[row], distancia_antes_mm = fitted$before[row],
        assentamento_mm = optional(fitted$seated, row), residuo_fiducial_mm = if (!electrodes[row]) residual[row]
      )
      position[lengths(position) > 0]
    }),
    correregistrado = TRUE, refino_icp = fitted$turns > 0, icp_iteracoes = fitted$turns,
    residuo_fiducial_rms_mm = sqrt(mean(fitted$residuals^2)), residuo_fiducial_max_mm = max(fitted$residuals),
    rotacao_graus = acos(max(-1, min(1, (sum(diag(transform)) / scale - 1) / 2))) * 180 / pi, escala = scale,
    formato_lido = digitised$format, unidade_lida = digitised$unit, unidade_inferida = digitised$inferred,
    centro_cabeca = head$centre, n_eletrodos = sum(electrodes), n_marcos = sum(!electrodes)
  )
  if (any(electrodes)) {
    sheet$distancia_antes_mediana_mm <- stats::median(fitted$before[electrodes])
    sheet$distancia_depois_mediana_mm <- stats::median(fitted$after[electrodes])
  }
  tv_write_file(file.path(folder, "eletrodos.json"), tv_to_json(sheet))
  tv_save_file("Cabeça com os eletrodos", mesh, "Abre na bancada de eletrodos.")
}

shown_columns <- function(table) {
  names <- c(
    nome = "Nome", papel = "Papel", x = "x (mm)", y = "y (mm)", z = "z (mm)",
    distancia_escalpo_mm = "Distância ao escalpo (mm)",
    distancia_antes_mm = "Antes do ajuste ao escalpo (mm)", assentamento_mm = "Assentamento (mm)",
    residuo_fiducial_mm = "Resíduo do ponto (mm)"
  )
  names <- names[names(names) %in% names(table)]
  table$papel <- ifelse(table$papel == "eletrodo", "eletrodo", LANDMARKS[table$papel])
  stats::setNames(table[names(names)], names)
}

draw_distances <- function(table) {
  table <- table[table$papel == "eletrodo", ]
  if (nrow(table) == 0) return()
  table <- table[order(-table$distancia_escalpo_mm), ]
  tv_plot_rows("Distância de cada eletrodo ao escalpo", table$distancia_escalpo_mm, "os mais distantes", function(i) {
    distance <- table$distancia_escalpo_mm[i]
    tv_draw_intervals(table$nome[i], distance, 0, distance, "Distância ao escalpo (mm)")
  })
}

tv_run(analysis())
