#' id: ieeg-contatos
#' title: Contatos de eletrodo intracraniano na TC pós-implante
#' summary: Encontra os contatos metálicos na TC, reúne-os em eletrodos profundos (SEEG), numera
#'   cada eletrodo a partir do contato mais profundo, dá a região anatômica de cada contato e monta
#'   as derivações bipolares.
#' description: A tabela abre na bancada de contatos, onde cada posição é conferida na imagem antes de ser usada. Só os contatos marcados para revisão entram na fila.
#' Os contatos de um eletrodo ficam em linha e a distâncias iguais. O que não se encaixa nisso, como clipes, placas, parafusos e metal dos dentes, vai para uma tabela à parte, com a posição.
#' category: sinais
#' inputs: nifti, table, text | 1 | 3 | A TC pós-implante; depois, se houver, o volume de rótulos
#'   anatômicos e a tabela dos nomes das regiões
#' param: limiar_hu | Limiar do metal (HU) | number | 2000 | min=100, max=30000, help=Voxels com
#'   este valor ou mais contam como metal. Osso denso raramente passa de 2000 HU.
#' param: volume_minimo_mm3 | Menor bloco de metal (mm³) | number | 1 | min=0, help=Blocos menores
#'   são descartados e contados à parte. O valor é convertido para um número inteiro de voxels,
#'   para cima, e a conversão fica escrita no resultado.
#' param: extensao_contato_mm | Maior extensão de um contato (mm) | number | 4.5 | min=1, max=15,
#'   help=Um bloco mais curto é um contato só; um mais longo é dividido. O padrão é maior que um
#'   contato de verdade, porque a TC borra e aumenta o metal.
#' param: espacamento_mm | Distância entre contatos vizinhos (mm) | number | 0 | min=0, max=20,
#'   help=De centro a centro, no mesmo eletrodo. Com 0, é medida na imagem. Ela serve para dividir
#'   blocos unidos; eletrodos com outra distância são reconhecidos de todo modo.
#' param: tolerancia_eixo_mm | Desvio máximo do eixo (mm) | number | 2 | min=0.1, max=10, help=A
#'   maior distância entre um contato e a reta do eletrodo para que ele faça parte dele. O desvio
#'   de cada contato está na tabela.
#' param: min_contatos_eletrodo | Mínimo de contatos por eletrodo | integer | 4 | min=2, max=30,
#'   help=Grupos menores não viram eletrodos: vão para a tabela do metal isolado, com suas
#'   posições.
#' param: ordem_contatos | Contato número 1 | select | profundo_primeiro |
#'   options=profundo_primeiro:O mais profundo, superficial_primeiro:O mais superficial, projecao:Pela
#'   ordem ao longo do eixo, sem usar a cabeça, help=A ponta profunda é a que fica mais perto do
#'   centro de massa da cabeça, medido na TC. As distâncias das duas pontas ficam escritas no
#'   resultado.
#' param: limiar_cabeca_hu | Limiar da cabeça (HU) | number | -300 | min=-1000, max=1000,
#'   help=Serve só para achar o centro de massa da cabeça, que decide qual ponta de um eletrodo é a
#'   profunda.
#' param: nomes_eletrodos | Nomes dos eletrodos | string |  | help=Separados por vírgula, na ordem
#'   da tabela: do eletrodo com mais contatos ao que tem menos. Vazio usa as letras A, B, C… Um
#'   nome não pode ter hífen, que separa os dois contatos de um par.
#' param: pares_bipolares | Pares bipolares a conferir | string |  | help=Como A1-A2, A2-A3. Vazio
#'   monta todas as derivações entre contatos vizinhos de cada eletrodo. Um par entre eletrodos
#'   diferentes é recusado, com o motivo.
#' param: raio_rotulo_mm | Raio em que se contam os rótulos (mm) | number | 2 | min=0, max=15,
#'   help=Em volume com rótulos, a região do contato é a que predomina neste raio, com a fração que ocupa:
#'   1 no meio de uma estrutura, menos na borda. Com 0, vale só o voxel do contato.
#' param: transformacao | Transformação entre a TC e os rótulos | string |  | help=Caminho do .json
#'   gravado por um registro rígido ou afim. Só é preciso quando o volume de rótulos não está no
#'   espaço da TC. As coordenadas dos contatos são transformadas, nunca o volume de rótulos.
#' param: sentido_transformacao | Sentido da transformação | select | auto | options=auto:Pelos
#'   nomes no arquivo, rotulos_para_tc:Dos rótulos para a TC, tc_para_rotulos:Da TC para os
#'   rótulos, help=A matriz de um cartão de registro leva do volume móvel à referência. Pelos nomes
#'   no arquivo, o cartão reconhece qual deles é a TC.
#' param: gravar_mapa | Salvar o mapa dos contatos | boolean | true | help=Grava um NIfTI na grade
#'   da TC, com uma esfera por contato, numerada como a linha dele na tabela. Ele serve para
#'   conferir as posições sobre a TC.
#' param: raio_marca_mm | Raio de cada esfera do mapa (mm) | number | 1.5 | min=0.5, max=10,
#'   help=Só muda o tamanho das marcas, não as posições.
#' tags: ieeg, TC, eletrodos
#' estimatedTime: 1 minuto
#' references: Arnulfo G, et al. Automatic segmentation of deep intracerebral electrodes in computed tomography scans. BMC Bioinformatics, 2015.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(2, "Lendo a TC")
  if (!tv_is_nifti(tv_file(1))) {
    tv_fail("Confira a ordem dos arquivos: primeiro a TC (.nii ou .nii.gz), depois os rótulos e a tabela de nomes.")
  }
  ct <- tv_read_volume(tv_file(1))
  names <- electrode_names(tv_param("nomes_eletrodos"))
  regions <- read_regions(tv_files()[-1])

  tv_progress(30, "Procurando o metal")
  metal <- find_metal(ct)
  centre <- head_centre(ct)
  longest <- tv_param("extensao_contato_mm")
  tolerance <- tv_param("tolerancia_eixo_mm")
  spacings <- possible_spacings(metal$blobs, ct$spacing, longest, tolerance)

  tv_progress(50, "Reunindo os contatos em eletrodos")
  found <- tv_split_contacts(metal$blobs, ct$spacing, longest, spacings)
  least <- tv_param("min_contatos_eletrodo")
  shafts <- tv_find_shafts(found$places, spacings[1], tolerance, least)
  found$outside <- tv_outside_skull(ct, found$places, centre)
  shafts <- Filter(function(rows) mean(found$outside[rows]) <= 0.5, shafts)
  shafts <- tv_cut_at_midline(shafts, found$places, tv_depth_in_head(ct, found$places, tv_param("limiar_cabeca_hu")), least)
  shafts <- shafts[order(-lengths(shafts))]
  alone <- setdiff(seq_len(nrow(found$places)), unlist(shafts))
  found$reason <- ifelse(found$outside, "fora do crânio", "fora de qualquer eletrodo")
  found$reason[alone] <- replace(found$reason[alone], short_lines(found, alone, spacings[1], tolerance, least), SHORT_LINE)
  other <- isolated_metal(found, alone, metal$blobs)
  if (length(shafts) == 0) {
    if (nrow(other)) tv_table("Metal isolado", other)
    tv_fail(
      "Nenhum grupo de contatos em linha: há ", tv_counted(nrow(other), "bloco", "blocos"), " de metal, mas nenhum ",
      "eletrodo com ", least, " contatos ou mais a distâncias iguais. Confira a distância entre contatos, o limiar do metal e o mínimo de contatos."
    )
  }

  ordered <- put_in_order(shafts, found$places, centre)
  contacts <- describe(ordered$shafts, found, name_electrodes(names, length(shafts)), tolerance)
  if (!is.null(regions)) contacts <- cbind(contacts, region_of(contacts, regions))
  pairs <- bipolar_pairs(contacts, tv_param("pares_bipolares"))

  tv_progress(80, "Gravando")
  report(contacts, pairs, other, metal, ordered, ct)
  save_results(contacts, ct)
  draw_contacts(contacts)
  tv_table("Contatos", shown_columns(contacts))
  tv_table("Derivações bipolares", pairs)
  if (nrow(other)) tv_table("Metal isolado", other, paste(
    "O que não faz parte de nenhum eletrodo: parafusos, clipes, placas, metal dos dentes, ou contatos longe dos demais."
  ))
}

find_metal <- function(ct) {
  threshold <- tv_param("limiar_hu")
  blobs <- tv_metal_blobs(ct, threshold)
  if (length(blobs) == 0) {
    tv_fail(
      "Nenhum voxel chega ao limiar do metal, ", tv_number(threshold), " HU. O valor máximo da imagem é ",
      tv_number(max(ct$data, na.rm = TRUE)), " e o percentil 99,9 é ",
      tv_number(stats::quantile(ct$data, 0.999, na.rm = TRUE)),
      ". Diminua o limiar ou confira se esta é a TC pós-implante, em HU."
    )
  }
  voxel <- prod(ct$spacing)
  least <- max(1, ceiling(tv_param("volume_minimo_mm3") / voxel - 1e-6))
  kept <- vapply(blobs, function(blob) length(blob$weight) >= least, NA)
  if (!any(kept)) {
    tv_fail("Todos os blocos de metal têm menos de ", least, " voxels. Diminua o menor bloco de metal.")
  }
  list(blobs = blobs[kept], small = sum(!kept), least = least)
}

# The distances that neighbouring contacts may have: the one that was typed, and those of electrodes whose contacts stand alone.
possible_spacings <- function(blobs, voxel, longest, tolerance) {
  measured <- tv_contact_spacings(blobs, voxel, longest, tolerance)
  typed <- tv_param("espacamento_mm")
  if (typed > 0) return(c(typed, measured$spacings))
  ask <- "Informe-a no parâmetro “Distância entre contatos vizinhos”; ela está na ficha do fabricante."
  if (length(measured$spacings) == 0) {
    tv_fail("Há poucos contatos isolados na imagem para medir a distância entre eles. ", ask)
  }
  if (!measured$suit) {
    tv_fail(
      "Na imagem, o metal de contatos vizinhos se juntou, e a distância entre os que ficaram isolados (",
      tv_number(measured$spacings[1]), " mm) não explica o tamanho desses blocos. ", ask
    )
  }
  if (measured$spacings[1] > 20) {
    tv_fail(
      "Os blocos de metal ficam a ", tv_number(measured$spacings[1]), " mm um do outro, longe demais para contatos de um eletrodo. ",
      "Informe a distância entre contatos, ou confira o limiar do metal."
    )
  }
  measured$spacings
}

SHORT_LINE <- "em linha e a distâncias iguais, mas com poucos contatos"

# Which of the contacts left "alone" follow one another on lines that are too short for an electrode: nobody should miss them.
short_lines <- function(found, alone, spacing, tolerance, least) {
  inside <- alone[!found$outside[alone]]
  if (least <= 3 || length(inside) < 3) return(logical(length(alone)))
  lines <- lapply(tv_find_shafts(found$places[inside, , drop = FALSE], NULL, tolerance, 3), function(rows) inside[rows])
  for (rows in lines) {
    tv_warn(
      "Perto de (", place_of(found$places[rows, ]), ") mm há ", length(rows), " blocos de metal em linha, a distâncias iguais. ",
      "Não viraram eletrodo porque o mínimo é de ", least, " contatos."
    )
  }
  alone %in% unlist(lines)
}

# The middle of some places, as text.
place_of <- function(places) paste(tv_number(colMeans(places), 3), collapse = "; ")

# What belongs to no electrode, a row for each piece, the largest first.
isolated_metal <- function(found, alone, blobs) {
  pieces <- c(
    lapply(found$other, function(blob) list(places = blob$places, volume = blob$volume, reason = blob$reason)),
    lapply(split(alone, found$blob[alone]), function(rows) {
      whole <- all(which(found$blob == found$blob[rows[1]]) %in% rows)
      list(
        places = found$places[rows, , drop = FALSE], volume = if (whole) blobs[[found$blob[rows[1]]]]$volume else NA,
        reason = found$reason[rows[1]]
      )
    })
  )
  if (length(pieces) == 0) return(data.frame())
  middle <- t(vapply(pieces, function(piece) colMeans(piece$places), numeric(3)))
  table <- data.frame(
    `x (mm)` = middle[, 1], `y (mm)` = middle[, 2], `z (mm)` = middle[, 3],
    `Volume (mm³)` = vapply(pieces, function(piece) as.numeric(piece$volume), 0),
    Motivo = vapply(pieces, `[[`, "", "reason"), check.names = FALSE, row.names = NULL
  )
  table[order(-table$`Volume (mm³)`), ]
}

# The head's centre of mass, or the grid's middle when the image has no air to tell the head from.
head_centre <- function(ct) {
  head <- !is.na(ct$data) & ct$data > tv_param("limiar_cabeca_hu")
  if (all(head)) {
    tv_warn(
      "Nenhum voxel fica abaixo do limiar da cabeça: a imagem não tem ar e talvez não esteja em HU. A ponta profunda foi ",
      "escolhida pelo centro da grade."
    )
    middle <- (ct$dim[1:3] - 1) / 2
  } else {
    slices <- colSums(head, dims = 1)
    along <- list(rowSums(head), rowSums(slices), colSums(slices))
    middle <- vapply(along, function(count) sum(count * (seq_along(count) - 1)) / sum(count), 0)
  }
  drop(ct$affine %*% c(middle, 1))[1:3]
}

# Each electrode from its contact number 1 on, and how far both ends lie from the head's centre.
put_in_order <- function(shafts, places, centre) {
  order <- tv_param("ordem_contatos")
  ends <- t(vapply(shafts, function(rows) {
    sqrt(colSums((t(places[rows[c(1, length(rows))], ]) - centre)^2))
  }, c(0, 0)))
  for (i in seq_along(shafts)) {
    turned <- switch(order,
      profundo_primeiro = ends[i, 1] > ends[i, 2],
      superficial_primeiro = ends[i, 1] < ends[i, 2],
      # Towards growing x, y or z, whichever changes most.
      projecao = {
        across <- places[utils::tail(shafts[[i]], 1), ] - places[shafts[[i]][1], ]
        across[which.max(abs(across))] < 0
      }
    )
    if (turned) {
      shafts[[i]] <- rev(shafts[[i]])
      ends[i, ] <- rev(ends[i, ])
    }
  }
  list(shafts = shafts, ends = ends)
}

# What stands between the commas of a parameter; nothing when it was left empty.
items <- function(text) {
  parts <- trimws(strsplit(paste(text, collapse = ""), ",")[[1]])
  parts[parts != ""]
}

electrode_names <- function(text) {
  names <- items(text)
  if (any(grepl("-", names))) {
    tv_fail(
      "O nome “", grep("-", names, value = TRUE)[1], "” tem hífen, que separa os dois contatos de um par. Use outro sinal."
    )
  }
  twice <- names[duplicated(toupper(names))]
  if (length(twice)) tv_fail("O nome “", twice[1], "” aparece duas vezes. Cada eletrodo precisa de um nome só seu.")
  names
}

# The names as given, then letters that none of them uses.
name_electrodes <- function(names, count) {
  if (length(names) > count) {
    tv_warn(
      "Há ", tv_counted(length(names), "nome", "nomes"), " para ", tv_counted(count, "eletrodo", "eletrodos"),
      ": ficaram sem uso ", tv_listed(names[-seq_len(count)]), "."
    )
  }
  letters <- c(LETTERS, paste0(rep(LETTERS, each = 26), LETTERS))
  utils::head(c(names, setdiff(letters, toupper(names))), count)
}

# A row for each contact, named as the bench reads them.
describe <- function(shafts, found, names, tolerance) {
  fits <- lapply(shafts, function(rows) tv_shaft_fit(found$places[rows, ]))
  rows <- unlist(shafts)
  counts <- lengths(shafts)
  reference <- rep(vapply(fits, `[[`, 0, "spacing"), counts)
  number <- unlist(lapply(fits, `[[`, "number"))
  electrode <- rep(names, counts)
  table <- data.frame(
    nome = paste0(electrode, number), eletrodo = electrode, numero = number, x_mm = found$places[rows, 1],
    y_mm = found$places[rows, 2], z_mm = found$places[rows, 3], distancia_ao_eixo_mm = unlist(lapply(fits, `[[`, "off")),
    desvio_grade_mm = unlist(lapply(fits, `[[`, "shift")), espacamento_anterior_mm = unlist(lapply(fits, `[[`, "step")),
    origem = ifelse(found$split[rows], "dividido", "isolado")
  )
  twice <- table$nome[duplicated(toupper(table$nome))]
  if (length(twice)) {
    tv_fail(
      "Dois contatos se chamariam “", twice[1], "”, porque um eletrodo tem o nome de outro seguido de um número. Mude os ",
      "nomes dos eletrodos."
    )
  }
  mm <- function(x) paste(tv_number(x, 2), "mm")
  # From the first of an electrode no step leads back.
  step <- table$espacamento_anterior_mm
  steps <- c(NA, diff(number))
  reasons <- cbind(
    ifelse(
      table$distancia_ao_eixo_mm > tolerance / 2, paste(mm(table$distancia_ao_eixo_mm), "fora do eixo do eletrodo"), NA
    ),
    ifelse(!is.na(step) & steps > 1, "entre este e o anterior falta um contato na imagem", NA),
    ifelse(
      abs(step - steps * reference) > 0.3 * reference, paste0("a ", mm(step), " do anterior, e não a ", mm(steps * reference)), NA
    ),
    ifelse(found$outside[rows], "fora do crânio: pode ser o fio", NA),
    ifelse(found$even[rows], "o metal segue sem intervalos iguais: pode ser um fio", NA),
    ifelse(
      abs(table$desvio_grade_mm) > reference / 2, paste(mm(abs(table$desvio_grade_mm)), "fora da distância regular"), NA
    )
  )
  table$motivo_revisao <- apply(reasons, 1, function(each) {
    if (all(is.na(each))) NA else paste(each[!is.na(each)], collapse = "; ")
  })
  table$revisar <- ifelse(is.na(table$motivo_revisao), "nao", "sim")
  for (own in split(seq_along(rows), factor(electrode, names))) {
    if (mean(found$even[rows[own]]) > 0.5) {
      tv_warn(
        "No eletrodo ", electrode[own[1]], ", perto de (", place_of(found$places[rows[own], ]), ") mm, o metal segue sem intervalo, ",
        "e a imagem não mostra onde está cada contato: eles foram postos a ", tv_number(reference[own[1]], 2), " mm um do outro. ",
        "Pode ser um fio."
      )
    }
  }
  table
}

# The volume of labels among the files after the CT, with the names of its regions.
read_regions <- function(files) {
  volumes <- tv_is_nifti(files)
  if (sum(volumes) > 1) tv_fail("Há mais de um volume de rótulos. Escolha a TC, um volume de rótulos e uma tabela de nomes.")
  if (!any(volumes)) {
    if (length(files)) tv_warn("A tabela de nomes ficou sem uso: falta o volume de rótulos anatômicos.")
    return(NULL)
  }
  labels <- tv_read_volume(files[volumes])
  stored <- labels$data[labels$data != 0]
  if (length(stored) == 0) tv_fail("O volume de rótulos “", basename(labels$path), "” está vazio.")
  if (any(abs(stored - round(stored)) > 1e-3) || !tv_are_regions(labels$data)) {
    tv_fail(
      "“", basename(labels$path), "” parece uma imagem, não um volume de rótulos. Confira a ordem dos arquivos: primeiro a ",
      "TC, depois os rótulos."
    )
  }
  tables <- files[!volumes]
  labels$names <- if (length(tables)) read_names(tables[1]) else tv_label_names(labels$path)
  path <- tv_param("transformacao")
  labels$from_ct <- if (is.null(path)) diag(4) else from_ct(path)
  labels
}

# The matrix from the CT's world to the labels'. People register either of them to the other.
from_ct <- function(path) {
  matrix <- tv_read_transform(path)
  end <- tv_end_of(path, tv_file(1))
  chosen <- tv_param("sentido_transformacao")
  told <- c(movel = "tc_para_rotulos", referencia = "rotulos_para_tc")[end]
  names <- c(tc_para_rotulos = "da TC para os rótulos", rotulos_para_tc = "dos rótulos para a TC")
  if (chosen == "auto") {
    chosen <- if (is.na(told)) "tc_para_rotulos" else told
    tv_warn_first(
      "A transformação foi usada ", names[[chosen]], if (is.na(told)) {
        ", o sentido de quem registra a TC à ressonância: os nomes em “"
      } else {
        ", como dizem os nomes em “"
      }, basename(path), "”", if (is.na(told)) " não dizem qual é. Se for o outro, escolha-o nos parâmetros."  else "."
    )
  } else if (!is.na(told) && told != chosen) {
    tv_warn_first(
      "A transformação foi usada ", names[[chosen]], ", mas em “", basename(path), "” a TC é ",
      if (end == "movel") "o volume móvel" else "a referência", ", e o sentido seria ", names[[told]],
      ": as regiões dos contatos podem estar erradas."
    )
  }
  if (chosen == "rotulos_para_tc") solve(matrix) else matrix
}

# Names by label, from a table or from a colour table as FreeSurfer writes them: number, name and colour.
read_names <- function(path) {
  lines <- tv_read_lines(path, warn = FALSE, encoding = "UTF-8")
  pattern <- "^\\s*(\\d+)\\s+(\\S+)(\\s+\\d+){3,4}\\s*$"
  coloured <- grep(pattern, lines, value = TRUE, useBytes = TRUE)
  if (length(coloured)) {
    return(stats::setNames(sub(pattern, "\\2", coloured), as.numeric(sub(pattern, "\\1", coloured))))
  }
  data <- tv_read_table(path)
  column <- function(known) tv_known_column(names(data), known)
  label <- column(c("index", "rotulo", "label", "id", "valor", "numero"))
  name <- column(c("name", "nome", "regiao", "region", "estrutura"))
  if (is.na(label) || is.na(name)) {
    tv_fail(
      "A tabela “", basename(path), "” não diz os nomes das regiões: faltam uma coluna com o rótulo (“index”) e uma com o ",
      "nome (“name”). Ela tem: ", tv_listed(names(data)), "."
    )
  }
  stats::setNames(as.character(data[[name]]), data[[label]])
}

# The label that predominates around each contact, the fraction it takes, and its name.
region_of <- function(contacts, labels) {
  places <- cbind(contacts$x_mm, contacts$y_mm, contacts$z_mm)
  voxels <- tv_move_points(places, solve(labels$affine) %*% labels$from_ct)
  radius <- tv_param("raio_rotulo_mm")
  reach <- floor(radius / labels$spacing[1:3])
  around <- as.matrix(expand.grid(lapply(reach, function(n) -n:n)))
  around <- around[colSums((t(around) * labels$spacing[1:3])^2) <= radius^2 + 1e-9, , drop = FALSE]
  size <- dim(labels$data)
  at <- function(index) {
    inside <- colSums(t(index) < 1 | t(index) > size) == 0
    round(labels$data[index[inside, , drop = FALSE]])
  }
  found <- lapply(seq_len(nrow(voxels)), function(row) {
    own <- round(voxels[row, ]) + 1
    counts <- table(at(sweep(around, 2, own, "+")))
    if (length(counts) == 0) return(c(NA, NA))
    most <- as.numeric(names(counts)[counts == max(counts)])
    here <- at(rbind(own))
    c(if (length(here) && here %in% most) here else most[1], max(counts) / sum(counts))
  })
  found <- do.call(rbind, found)
  outside <- sum(is.na(found[, 1]))
  if (outside == nrow(found)) {
    tv_warn(
      "Nenhum contato cai dentro do volume de rótulos. Ele não está no espaço da TC: registre um ao outro e informe a ",
      "transformação."
    )
  } else if (outside) {
    tv_warn(tv_counted(outside, "contato fica", "contatos ficam"), " fora do volume de rótulos.")
  }
  name <- unname(labels$names[as.character(found[, 1])])
  unnamed <- is.na(name) & !is.na(found[, 1]) & found[, 1] != 0
  name[unnamed] <- paste("Região", found[unnamed, 1])
  data.frame(regiao = name, rotulo = found[, 1], fracao_rotulo = if (radius > 0) found[, 2] else NA_real_)
}

# Neighbours on each electrode, or the pairs that were asked for, each with whether it holds.
bipolar_pairs <- function(contacts, text) {
  distance <- function(a, b) sqrt(rowSums((contacts[a, 4:6] - contacts[b, 4:6])^2))
  pairs <- function(names, a, b, state) {
    known <- !is.na(a) & !is.na(b)
    apart <- rep(NA_real_, length(a))
    apart[known] <- distance(a[known], b[known])
    data.frame(
      Par = names, Eletrodo = replace(contacts$eletrodo[a], state == "recusado", NA), `Distância (mm)` = apart,
      check.names = FALSE
    )
  }
  asked <- items(text)
  if (length(asked) == 0) {
    a <- which(contacts$eletrodo[-1] == contacts$eletrodo[-nrow(contacts)] & diff(contacts$numero) == 1)
    table <- pairs(paste0(contacts$nome[a], "-", contacts$nome[a + 1]), a, a + 1, "aceito")
    return(cbind(table, Situação = "aceito", Observação = NA_character_))
  }
  sides <- lapply(strsplit(asked, "-"), function(parts) trimws(parts[trimws(parts) != ""]))
  rows <- t(vapply(sides, function(parts) {
    if (length(parts) == 2) match(toupper(parts), toupper(contacts$nome)) else c(NA_integer_, NA_integer_)
  }, c(0L, 0L)))
  note <- vapply(seq_along(asked), function(i) {
    parts <- sides[[i]]
    if (length(parts) != 2) return("um par tem dois contatos e um hífen, como A1-A2")
    missing <- parts[is.na(rows[i, ])]
    if (length(missing)) return(paste0("o contato ", missing[1], " não existe"))
    ends <- contacts[rows[i, ], ]
    if (rows[i, 1] == rows[i, 2]) return("é o mesmo contato duas vezes")
    if (ends$eletrodo[1] != ends$eletrodo[2]) {
      return(paste0("os contatos são de eletrodos diferentes, ", ends$eletrodo[1], " e ", ends$eletrodo[2]))
    }
    if (abs(diff(ends$numero)) != 1) "os contatos não são vizinhos" else NA_character_
  }, "")
  state <- ifelse(is.na(note) | note == "os contatos não são vizinhos", "aceito", "recusado")
  if (any(state == "recusado")) {
    tv_warn("Pares recusados: ", tv_listed(paste0(asked, " (", note, ")")[state == "recusado"]), ".")
  }
  cbind(pairs(asked, rows[, 1], rows[, 2], state), Situação = state, Observação = note)
}

report <- function(contacts, pairs, other, metal, ordered, ct) {
  doubtful <- sum(contacts$revisar == "sim")
  electrodes <- unique(contacts$eletrodo)
  spacings <- vapply(split(contacts$espacamento_anterior_mm, factor(contacts$eletrodo, electrodes)), stats::median, 0, na.rm = TRUE)
  tv_metric("Contatos", nrow(contacts))
  tv_metric("Eletrodos", length(electrodes))
  tv_metric("Contatos a revisar", doubtful)
  tv_metric("Distância entre contatos", stats::median(rep(spacings, table(factor(contacts$eletrodo, electrodes)))), "mm")
  tv_metric("Blocos de metal isolados", nrow(other))
  order <- tv_param("ordem_contatos")
  ends <- tv_number(ordered$ends, 3)
  dim(ends) <- dim(ordered$ends)
  tv_text("Resultado", c(
    paste0(
      tv_counted(length(electrodes), "eletrodo", "eletrodos"), " com ", tv_counted(nrow(contacts), "contato", "contatos"),
      "; ", if (doubtful) paste(doubtful, "para revisar na bancada de contatos.") else "nenhum para revisar."
    ),
    paste0("Distância entre contatos vizinhos: ", told_spacings(spacings), ", medida em cada eletrodo."),
    paste0(
      "Menor bloco de metal: ", metal$least, " voxels de ", tv_number(prod(ct$spacing)), " mm³. Blocos menores, ",
      "descartados: ", metal$small, "."
    ),
    if (order == "projecao") {
      "O número 1 é a ponta de menor coordenada ao longo do eixo; a cabeça não foi usada."
    } else paste0(
      "O contato 1 é ", if (order == "profundo_primeiro") "o mais profundo" else "o mais superficial",
      ". Distância das duas pontas ao centro da cabeça, a do contato 1 primeiro: ",
      paste0(electrodes, " ", ends[, 1], " e ", ends[, 2], " mm", collapse = "; "), "."
    ),
    "As posições vêm da imagem e precisam ser conferidas nela antes de qualquer uso."
  ))
}

# "3,5 mm" or "3,5 mm (A, B) e 10 mm (C)".
told_spacings <- function(spacings) {
  near <- cumsum(c(TRUE, diff(sort(spacings)) > 0.08 * sort(spacings)[-length(spacings)]))
  groups <- split(sort(spacings), near)
  tv_enumeration(vapply(groups, function(some) {
    paste0(tv_number(mean(some), 2), " mm", if (length(groups) > 1) paste0(" (", tv_listed(sort(names(some)), 30), ")"))
  }, ""))
}

save_results <- function(contacts, ct) {
  numbers <- vapply(contacts, is.double, NA)
  rounded <- contacts
  rounded[numbers] <- lapply(contacts[numbers], round, 3)
  tv_save_tsv(
    "Contatos para revisar", rounded, "contatos-electrodes.tsv", "Abre na bancada de contatos. Coordenadas no espaço da TC.",
    over = NA
  )
  if (!tv_param("gravar_mapa")) return()
  tv_save_nifti(
    "Mapa dos contatos", contact_map(contacts, ct), "contatos-mapa.nii.gz", ct, type = "int16",
    description = "Cada esfera tem o número da linha do contato na tabela."
  )
}

# A ball for each contact; where two meet, each voxel belongs to the nearer one.
contact_map <- function(contacts, ct) {
  size <- ct$dim[1:3]
  radius <- tv_param("raio_marca_mm")
  centres <- tv_move_points(cbind(contacts$x_mm, contacts$y_mm, contacts$z_mm), solve(ct$affine))
  balls <- lapply(seq_len(nrow(centres)), function(row) {
    reach <- radius / ct$spacing[1:3]
    spans <- lapply(1:3, function(axis) {
      seq(floor(centres[row, axis] - reach[axis]), ceiling(centres[row, axis] + reach[axis]))
    })
    near <- as.matrix(expand.grid(spans))
    distance <- sqrt(colSums(((t(near) - centres[row, ]) * ct$spacing[1:3])^2))
    # A ball smaller than a voxel still marks the one that holds its middle.
    inside <- (distance <= radius | distance == min(distance)) & colSums(t(near) < 0 | t(near) >= size) == 0
    cbind(near[inside, , drop = FALSE] + 1, distance[inside], rep(row, sum(inside)))
  })
  balls <- do.call(rbind, balls)
  map <- array(0L, size)
  # The nearest is written last.
  balls <- balls[order(-balls[, 4]), , drop = FALSE]
  map[balls[, 1:3, drop = FALSE]] <- as.integer(balls[, 5])
  map
}

shown_columns <- function(contacts) {
  names <- c(
    nome = "Contato", eletrodo = "Eletrodo", regiao = "Região", fracao_rotulo = "Fração da região", x_mm = "x (mm)",
    y_mm = "y (mm)", z_mm = "z (mm)", distancia_ao_eixo_mm = "Distância ao eixo (mm)",
    espacamento_anterior_mm = "Distância ao anterior (mm)", motivo_revisao = "Por que revisar"
  )
  names <- names[names(names) %in% names(contacts)]
  stats::setNames(contacts[names(names)], names)
}

draw_contacts <- function(contacts) {
  electrodes <- unique(contacts$eletrodo)
  colour <- tv_palette(length(electrodes))[match(contacts$eletrodo, electrodes)]
  places <- as.matrix(contacts[c("x_mm", "y_mm", "z_mm")])
  tv_plot("Contatos vistos de três lados", width = 9, height = 3.6, drawing = {
    graphics::par(mfrow = c(1, 3), mar = c(1, 1, 2, 1))
    for (view in c("de cima", "de trás", "da direita")) {
      at <- places[, tv_frame_body(view, places)]
      graphics::points(at, pch = ifelse(contacts$revisar == "sim", 1, 19), col = colour, cex = 0.8)
      last <- !duplicated(contacts$eletrodo, fromLast = TRUE)
      graphics::text(at[last, , drop = FALSE], contacts$eletrodo[last], pos = 3, col = colour[last], cex = 0.9, xpd = NA)
    }
  }, description = if (any(contacts$revisar == "sim")) "Círculos vazios são contatos a revisar.")
}

tv_run(analysis())
