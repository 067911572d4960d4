#' id: espessura-cortical
#' title: Espessura cortical volumétrica e tabela por região (sem malha)
#' summary: Mede a espessura da faixa cortical voxel a voxel, a partir de uma segmentação, e dá o
#'   mapa em milímetros, a tabela por região e, à parte, as regiões retidas com o motivo.
#' description: A faixa cortical fica entre a substância branca e o liquor. Uma equação do calor em equilíbrio dá, em cada ponto, o caminho de uma margem à outra, e a espessura é o comprimento dele.
#' A medida tem a resolução dos voxels: com voxels de 1 mm, espere erros de até meio milímetro em cada um, que a média de uma região reduz. Onde dois giros se encostam sem liquor entre eles, a faixa parece ter o dobro da espessura; esses voxels chegam ao teto, e a região é retida em vez de publicada. Compare só medidas feitas com o mesmo motor e a mesma resolução.
#' category: imagem
#' inputs: nifti | 1 | 4 | Os rótulos da segmentação; depois, se houver, a parcelação do córtex e
#'   os mapas de probabilidade da cinzenta e da branca
#' param: convencao | Convenção dos rótulos | select | estruturas | options=estruturas:Estruturas
#'   do FreeSurfer, tecidos:Três tecidos, manual:Listas digitadas, help=Que rótulos formam a faixa
#'   e quais ela envolve. FreeSurfer: a faixa são 3, 42, 1000 a 1035 e 2000 a 2035; dentro ficam a
#'   substância branca, os núcleos profundos, os ventrículos e o tronco. Três tecidos: 1 liquor, 2
#'   cinzenta, 3 branca; os núcleos profundos entram na faixa e são medidos a mais.
#' param: rotulos_faixa | Rótulos da faixa | string |  | help=Só para as listas digitadas. Códigos
#'   separados por vírgula ou espaço, com intervalos como 1002-1035.
#' param: rotulos_interior | Rótulos do interior | string |  | help=Só para as listas digitadas.
#'   Tudo o que a faixa envolve: substância branca, núcleos profundos, ventrículos. Se faltar um, a
#'   espessura vaza para dentro até o teto.
#' param: motor | Motor | select | automatico | options=automatico:Automático, direct:DiReCT
#'   (antspyx), pde:PDE, em R, help=Esta versão traz o motor PDE, que o automático usa. Os dois
#'   motores não dão o mesmo número: nunca os misture num estudo.
#' param: espessura_maxima | Teto da medida (mm) | number | 6 | min=1, max=50, step=0.5, help=Onde
#'   a faixa está aberta ou dobrada sobre si, o caminho não acaba; aqui ele é cortado. A fração de
#'   voxels no teto serve de alarme. Não é uma faixa de referência.
#' param: corrigir_passo | Corrigir o passo | boolean | true | help=O caminho vai do centro de um
#'   voxel de dentro ao centro de um de fora, e tem um passo a mais que a faixa. Ligado, o passo é descontado:
#'   uma placa de N camadas mede N voxels, não N + 1.
#' param: minimo_voxels_regiao | Mínimo de voxels por região | integer | 100 | min=1, help=Uma
#'   região com menos voxels de córtex que isso é retida.
#' param: fracao_teto_maxima | Fração máxima no teto | number | 0.1 | min=0, max=1, step=0.01,
#'   help=Uma região com mais voxels no teto que isso é retida. Com 1, o critério não é usado.
#' param: tolerancia_borda | Fração tolerada na borda | number | 0 | min=0, max=1, step=0.01,
#'   help=Uma região com mais voxels na borda do campo de visão que isso é retida, pois pode
#'   continuar fora dele. Com 0, basta um; com 1, o critério não é usado.
#' param: salvar_mapa | Salvar os mapas | boolean | true | help=Grava, na grade da segmentação, a
#'   espessura em mm, o potencial entre as duas margens e a faixa usada. No visualizador, os três
#'   abrem sobre ela.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram no mosaico de conferência.
#' param: iteracoes | Iterações | integer | 500 | min=1, max=10000, help=O máximo de voltas de cada
#'   equação. Quantas foram usadas e o que faltava para o equilíbrio ficam numa tabela.
#' param: tolerancia | Tolerância | number | 0.0001 | min=1e-7, max=0.1, help=Uma equação acaba
#'   quando, de uma volta para outra, nada muda mais que isso: em unidades do potencial (de 0 a 1)
#'   na de Laplace, em mm nas do caminho.
#' param: direct_iteracoes | Iterações do DiReCT | integer | 45 | min=1, max=500, help=Só para o
#'   motor DiReCT, que esta versão não traz.
#' param: limite_memoria_gb | Limite de memória (GB) | number | 4 | min=0.01, max=512, help=O
#'   cartão estima a memória pelo tamanho da caixa em volta do córtex e, acima deste limite, para
#'   antes de começar e diz como reduzi-la.
#' tags: córtex, espessura, segmentação, atlas, volume
#' estimatedTime: 1 minuto
#' references: Jones SE, Buchbinder BR, Aharon I. Three-dimensional mapping of cortical thickness using Laplace's equation. Human Brain Mapping. 2000;11(1):12-32.
#' references: Yezzi AJ, Prince JL. An Eulerian PDE approach for computing tissue thickness. IEEE Transactions on Medical Imaging. 2003;22(10):1332-1339.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  if (tv_param("motor") == "direct") {
    tv_fail(
      "Esta versão não traz o motor DiReCT. Escolha o motor PDE, e use-o em todos os participantes do estudo: ",
      "os dois não dão o mesmo número."
    )
  }
  tv_progress(5, "Lendo")
  segmentation <- read_labels(tv_file())
  convention <- labels_of_convention()
  ribbon <- segmentation$data %in% convention$ribbon
  inside <- segmentation$data %in% convention$inside
  dim(ribbon) <- dim(inside) <- segmentation$dim
  check_labels(segmentation, ribbon, inside, convention)
  regions <- regions_of(segmentation, ribbon)

  tv_progress(15, "Medindo")
  found <- measure(ribbon, inside, segmentation$spacing)
  everything <- describe_regions(regions, found$thickness, at_border(ribbon), prod(segmentation$spacing))
  report(everything, found, regions)

  map <- function(values) replace(array(0, segmentation$dim), ribbon, values)
  thickness <- map(found$thickness)
  if (tv_param("salvar_mapa")) {
    tv_progress(75, "Gravando")
    save <- function(title, data, word, ...) {
      tv_save_nifti(title, data, tv_derived_name(segmentation$path, word), segmentation, ...)
    }
    save("Mapa de espessura (mm)", thickness, "espessura", type = "float32")
    # 0 within the ribbon's inner boundary, 1 beyond the outer one.
    potential <- replace(map(found$potential), !ribbon & !inside, 1)
    save("Potencial de Laplace", potential, "potencial", type = "float32")
    save("Faixa cortical usada", ribbon, "faixa")
  }

  tv_progress(85, "Desenhando")
  tv_plot("Distribuição da espessura", tv_draw_histogram(
    found$thickness, "Espessura (mm)", ylab = "Voxels da faixa",
    marks = c(Mediana = stats::median(found$thickness))
  ))
  tv_plot("Mapa de espessura em cortes (mm)", draw_map(segmentation, ribbon, inside, thickness), height = 6)
  draw_regions(everything[!everything$withheld, ])
}

# --- What came in ---

read_labels <- function(path) {
  volume <- tv_read_volume(path)
  known <- volume$data[is.finite(volume$data)]
  broken <- is.double(known) && any(abs(known - round(known)) > 1e-3)
  if (broken || !tv_are_regions(volume$data)) {
    tv_fail(
      "“", basename(path), "” é uma imagem, não um mapa de rótulos. A ordem dos arquivos é: a segmentação, a ",
      "parcelação do córtex e os mapas de probabilidade."
    )
  }
  labels <- as.integer(round(volume$data))
  volume$data <- array(replace(labels, is.na(labels), 0L), volume$dim)
  volume
}

# The labels of the ribbon and of all that it encloses.
labels_of_convention <- function() {
  switch(tv_param("convencao"),
    estruturas = list(
      ribbon = c(3, 42, 1000:1035, 2000:2035),
      # White matter with its lesions and the callosum; ventricles with their plexus; nuclei, hippocampus and
      # amygdala; brainstem; white matter divided by region.
      inside = c(
        2, 41, 77:82, 192, 251:255, 4, 5, 14, 15, 31, 43, 44, 63, 72, 9:13, 17, 18, 26:28, 48:54, 58:60, 16,
        170:175, 3000:3035, 4000:4035, 5001, 5002
      )
    ),
    tecidos = list(ribbon = 2, inside = 3),
    manual = list(
      ribbon = typed_labels("rotulos_faixa", "da faixa"), inside = typed_labels("rotulos_interior", "do interior")
    )
  )
}

# "2, 41, 1002-1035"
typed_labels <- function(name, which) {
  text <- tv_param(name)
  if (is.null(text)) {
    tv_fail("Digite os rótulos ", which, ". Os códigos estão na tabela que acompanha a segmentação.")
  }
  text <- gsub("\\s*[-\u2013]\\s*", "-", text)
  parts <- strsplit(trimws(text), "[,;[:space:]]+")[[1]]
  if (!all(grepl("^[0-9]{1,6}(-[0-9]{1,6})?$", parts))) {
    tv_fail(
      "Não entendi os rótulos ", which, ", “", text, "”. Escreva números inteiros separados por vírgula, com ",
      "intervalos como 1002-1035."
    )
  }
  unlist(lapply(strsplit(parts, "-"), function(ends) do.call(seq, as.list(range(as.integer(ends))))))
}

check_labels <- function(segmentation, ribbon, inside, convention) {
  name <- basename(segmentation$path)
  present <- sort(unique(as.vector(segmentation$data)))
  listed <- paste(utils::head(setdiff(present, 0), 12), collapse = ", ")
  both <- intersect(convention$ribbon, convention$inside)
  if (length(both)) {
    tv_fail("O rótulo ", both[1], " está nas duas listas. Ele fica na faixa ou no interior, não nos dois.")
  }
  for (part in list(list(ribbon, "da faixa cortical"), list(inside, "do interior"))) if (!any(part[[1]])) {
    tv_fail(
      "“", name, "” não tem nenhum rótulo ", part[[2]], " nesta convenção. Ele tem: ", listed,
      ". Escolha outra convenção ou digite as listas."
    )
  }
  # The same small numbers mean grey and white matter in one convention, white matter and cortex in the other.
  structures <- max(present) > 5
  if (tv_param("convencao") == "estruturas" && !structures) {
    tv_fail(
      "“", name, "” só tem os rótulos ", listed, " e parece uma segmentação em tecidos, não em estruturas. ",
      "Escolha “Três tecidos” ou digite as listas."
    )
  }
  if (tv_param("convencao") == "tecidos") {
    if (structures) tv_fail(
      "“", name, "” tem os rótulos ", listed, " e parece uma segmentação em estruturas, não em três tecidos. ",
      "Escolha essa convenção ou digite as listas."
    )
    tv_warn(
      "Na segmentação em três tecidos os núcleos profundos contam como córtex e são medidos a mais. Uma ",
      "segmentação em estruturas evita isso."
    )
  }
  enclosed <- enclosed_labels(segmentation$data, ribbon | inside)
  if (length(enclosed)) tv_warn(
    "A faixa envolve os rótulos ", paste(utils::head(enclosed, 12), collapse = ", "), ", que contam como ",
    "exterior: ao lado deles a espessura sai errada. Escolha as listas digitadas e ponha-os no interior."
  )
  if (length(tv_files()) > 2) {
    tv_warn("Os mapas de probabilidade não foram usados: só o motor DiReCT os lê, e esta versão não o traz.")
  }
}

# The labels that lie mostly in holes of the brain, yet belong neither to the ribbon nor to its interior.
enclosed_labels <- function(labels, brain) {
  holes <- tv_fill_holes(brain) & !brain
  candidates <- setdiff(unique(labels[holes]), 0)
  Filter(function(label) mean(holes[labels == label]) > 0.5, sort(candidates))
}

# For each ribbon voxel the label of its region ("label"), and the labels' names ("names"). Without a
# parcellation the segmentation's own labels are the regions.
regions_of <- function(segmentation, ribbon) {
  if (length(tv_files()) < 2) {
    return(list(label = segmentation$data[ribbon], names = tv_label_names(segmentation$path)))
  }
  parcels <- read_labels(tv_file(2))
  tv_same_grid(list(segmentation, parcels))
  label <- parcels$data[ribbon]
  if (!any(label != 0)) {
    tv_fail(
      "“", basename(parcels$path), "” não marca nenhum voxel do córtex. Confira se a parcelação é do mesmo ",
      "participante."
    )
  }
  if (mean(label == 0) > 0.01) {
    tv_warn(
      tv_number(100 * mean(label == 0)), "% da faixa cortical não pertence a nenhuma região da parcelação e ",
      "fica fora da tabela."
    )
  }
  list(label = label, names = tv_label_names(parcels$path))
}

# Whether each ribbon voxel lies in the first or the last slice of some axis.
at_border <- function(ribbon) {
  place <- arrayInd(which(ribbon), dim(ribbon))
  size <- rep(dim(ribbon), each = nrow(place))
  # A single slice would be all border.
  rowSums((place == 1 | place == size) & size > 1) > 0
}

# --- The measure ---

# For each ribbon voxel the thickness (mm) and the potential, and how the three equations ended. Laplace's
# equation between the boundaries gives each voxel a direction; the way along it to either boundary solves a
# transport equation, and both ways together are the thickness.
measure <- function(ribbon, inside, spacing) {
  bounds <- tv_bounds(ribbon, 1)
  crop <- function(mask) tv_crop(list(data = mask, affine = diag(4)), bounds)$data
  ribbon <- crop(ribbon)
  check_memory(length(ribbon))
  near <- neighbours(ribbon, crop(inside))
  places <- arrayInd(which(ribbon), dim(ribbon))

  laplace <- solve_laplace(near, rowSums(places) %% 2 == 0, spacing)
  tv_progress(45)
  u <- laplace$values
  slope <- lapply(1:3, function(axis) (u[near[[axis]]$after] - u[near[[axis]]$before]) / (2 * spacing[axis]))
  steepness <- sqrt(Reduce(`+`, lapply(slope, `^`, 2)))
  # In a part that touches only one boundary there is no way across.
  direction <- lapply(slope, function(one) ifelse(steepness > 1e-9, one / steepness, 0))
  inwards <- travel(near, direction, spacing, 1)
  tv_progress(60)
  outwards <- travel(near, direction, spacing, -1)

  thickness <- inwards$values + outwards$values
  if (tv_param("corrigir_passo")) thickness <- thickness - inwards$step
  solved <- list(laplace, inwards, outwards)
  list(
    thickness = pmin(thickness, tv_param("espessura_maxima")), potential = u[seq_along(thickness)],
    equations = data.frame(
      Equação = c("Laplace", "Caminho até a margem interna", "Caminho até a margem externa"),
      Iterações = vapply(solved, `[[`, 0, "rounds"), `Última mudança` = vapply(solved, `[[`, 0, "moved"),
      Unidade = c("potencial", "mm", "mm"), check.names = FALSE
    )
  )
}

check_memory <- function(voxels) {
  need <- voxels * 8 * 5 / 1024^3
  if (need > tv_param("limite_memoria_gb")) {
    tv_fail(
      "A caixa em volta do córtex tem ", tv_number(voxels / 1e6), " milhões de voxels, e a medida pediria ",
      "cerca de ", tv_number(need), " GB, acima do limite de ", tv_number(tv_param("limite_memoria_gb")),
      " GB. Leve a segmentação a voxels maiores com o cartão “Reamostrar volume”, ou aumente o limite se o ",
      "computador tiver essa memória."
    )
  }
}

# For each axis the numbers of the voxels before and after each ribbon voxel. The ribbon's voxels count from 1;
# after them come one that stands for all inside and one for all outside. At the end of the volume a voxel is
# its own neighbour, so that nothing flows there.
neighbours <- function(ribbon, inside) {
  size <- dim(ribbon)
  at <- which(ribbon)
  number <- array(length(at) + 2L, size)
  number[inside] <- length(at) + 1L
  number[at] <- seq_along(at)
  step <- as.integer(c(1, cumprod(size)))
  lapply(1:3, function(axis) {
    place <- ((at - 1L) %/% step[axis]) %% size[axis]
    beside <- function(side, last) {
      some <- which(place != last)
      replace(seq_along(at), some, number[at[some] + side * step[axis]])
    }
    list(before = beside(-1L, 0L), after = beside(1L, size[axis] - 1L))
  })
}

# The potential that is 0 inside, 1 outside and even between. Every second voxel in turn, as on a chessboard,
# moves a little further than to the mean of its neighbours: that saves most sweeps.
solve_laplace <- function(near, white, spacing) {
  u <- c(rep(0.5, length(white)), 0, 1)
  weight <- 1 / spacing^2 / sum(2 / spacing^2)
  halves <- lapply(list(which(white), which(!white)), function(some) {
    list(some = some, near = lapply(near, lapply, `[`, some))
  })
  for (round in seq_len(tv_param("iteracoes"))) {
    moved <- 0
    for (half in halves) {
      mean <- 0
      for (axis in 1:3) {
        mean <- mean + weight[axis] * (u[half$near[[axis]]$before] + u[half$near[[axis]]$after])
      }
      change <- 1.6 * (mean - u[half$some])
      u[half$some] <- u[half$some] + change
      moved <- max(moved, abs(change))
    }
    if (moved < tv_param("tolerancia")) break
  }
  list(values = u, rounds = round, moved = moved)
}

# The way from each voxel to the inner boundary (towards = 1) or the outer one (-1), in mm: that of the
# neighbours it comes from and one step more.
travel <- function(near, direction, spacing, towards) {
  pace <- Map(function(one, mm) abs(one) / mm, direction, spacing)
  # No step is longer than a voxel's edge, and one is taken off at the end.
  end <- tv_param("espessura_maxima") + max(spacing)
  # Where there is no direction the way has no end.
  step <- pmin(1 / Reduce(`+`, pace), end)
  share <- lapply(pace, `*`, step)
  from <- Map(function(one, beside) ifelse(towards * one > 0, beside$before, beside$after), direction, near)
  way <- numeric(length(step) + 2)
  own <- seq_along(step)
  for (round in seq_len(tv_param("iteracoes"))) {
    further <- step
    for (axis in 1:3) further <- further + share[[axis]] * way[from[[axis]]]
    further <- pmin(further, end)
    moved <- max(abs(further - way[own]))
    way[own] <- further
    if (moved < tv_param("tolerancia")) break
  }
  list(values = way[own], step = step, rounds = round, moved = moved)
}

# --- What is told ---

# A row for each region; "withheld" says whether it fails a criterion.
describe_regions <- function(regions, thickness, border, voxel) {
  known <- regions$label != 0
  label <- regions$label[known]
  values <- split(thickness[known], label)
  found <- t(vapply(values, tv_describe, numeric(8), quantiles = c(0.25, 0.5, 0.75)))
  share <- function(marked) as.vector(tapply(marked[known], label, mean))
  name <- regions$names[names(values)]
  table <- data.frame(
    label = as.integer(names(values)), name = ifelse(is.na(name), paste("Região", names(values)), name),
    voxels = found[, "n"], volume = found[, "n"] * voxel / 1000,
    found[, c("mean", "sd", "q25", "q50", "q75"), drop = FALSE],
    ceiling = share(thickness >= tv_param("espessura_maxima") - 1e-6), border = share(border)
  )
  table$withheld <- table$voxels < tv_param("minimo_voxels_regiao") |
    table$ceiling > tv_param("fracao_teto_maxima") | table$border > tv_param("tolerancia_borda")
  table
}

report <- function(everything, found, regions) {
  good <- everything[!everything$withheld, ]
  published <- found$thickness[regions$label %in% good$label]
  ceiling <- tv_param("espessura_maxima")
  if (nrow(good)) {
    tv_metric("Espessura média", mean(published), "mm", "Nas regiões publicadas, voxel a voxel.")
    tv_metric("Espessura mediana", stats::median(published), "mm")
  }
  tv_metric("Voxels no teto", 100 * mean(found$thickness >= ceiling - 1e-6), "%")
  tv_metric("Regiões publicadas", nrow(good))
  tv_metric("Regiões retidas", sum(everything$withheld))
  tv_text("Resultado", c(
    if (nrow(good)) {
      paste0(
        if (nrow(good) == 1) "Na região publicada" else paste("Nas", nrow(good), "regiões publicadas"),
        ", a espessura média é de ", tv_number(mean(published)), " mm (mediana ",
        tv_number(stats::median(published)), " mm)."
      )
    } else {
      "Nenhuma região passou nos critérios de qualidade, e nenhuma espessura é publicada."
    },
    if (any(everything$withheld)) paste0(
      "Retidas: ", sum(everything$withheld), " de ", nrow(everything), ". A tabela delas diz o critério e o ",
      "que foi medido."
    ),
    paste0(
      "Motor: PDE, na resolução dos voxels. Teto da medida: ", tv_number(ceiling), " mm. Passo ",
      if (tv_param("corrigir_passo")) "descontado." else "não descontado: a faixa sai um voxel mais espessa."
    )
  ))
  if (nrow(good)) tv_table("Espessura por região", data.frame(
    Região = good$name, Rótulo = good$label, `Espessura média (mm)` = good$mean, `Desvio-padrão (mm)` = good$sd,
    `Mediana (mm)` = good$q50, `Quartil 1 (mm)` = good$q25, `Quartil 3 (mm)` = good$q75, Voxels = good$voxels,
    `Volume (mL)` = good$volume, `Voxels no teto (%)` = 100 * good$ceiling, check.names = FALSE
  ), "O desvio-padrão é entre os voxels da região.")
  if (any(everything$withheld)) tv_table("Regiões retidas", reasons(everything))

  going <- found$equations$`Última mudança` >= tv_param("tolerancia")
  found$equations$Convergiu <- ifelse(going, "não", "sim")
  tv_table("Convergência", found$equations)
  if (any(going)) {
    tv_warn(
      "Sem convergência em ", tv_param("iteracoes"), " iterações: ",
      paste(tolower(found$equations$Equação[going]), collapse = ", "), ". Aumente as iterações antes de usar ",
      "o resultado."
    )
  }
}

# A row for each criterion that a region fails.
reasons <- function(table) {
  failed <- function(fails, criterion, measured, limit) {
    some <- table[fails, ]
    if (nrow(some) == 0) return(NULL)
    data.frame(
      Região = some$name, Rótulo = some$label, Critério = criterion, Medido = measured[fails], Limite = limit
    )
  }
  few <- tv_param("minimo_voxels_regiao")
  high <- tv_param("fracao_teto_maxima")
  edge <- tv_param("tolerancia_borda")
  found <- rbind(
    failed(table$voxels < few, "Voxels de córtex, pelo menos", table$voxels, few),
    failed(table$ceiling > high, "Voxels no teto da medida (%), no máximo", 100 * table$ceiling, 100 * high),
    failed(table$border > edge, "Voxels na borda da imagem (%), no máximo", 100 * table$border, 100 * edge)
  )
  found[order(found$Rótulo), ]
}

draw_map <- function(segmentation, ribbon, inside, thickness) {
  marks <- pretty(stats::quantile(thickness[ribbon], c(0.01, 0.99)), 6)
  colours <- grDevices::hcl.colors(length(marks) - 1, "viridis")
  classes <- array(0L, dim(ribbon))
  classes[ribbon] <- findInterval(thickness[ribbon], marks, all.inside = TRUE)
  part <- tv_crop(replace(segmentation, "data", list(0.35 * inside)), tv_bounds(ribbon, 3))
  shown <- tv_crop(replace(segmentation, "data", list(classes)), tv_bounds(ribbon, 3))$data
  legend <- paste0(tv_number(utils::head(marks, -1)), "\u2013", tv_number(marks[-1]))
  tv_draw_slices(
    part, n = tv_param("n_cortes"), overlay = shown, colours = colours, legend = legend, window = c(0, 1),
    opacity = 1
  )
}

draw_regions <- function(table) {
  if (nrow(table) < 2) return(invisible())
  table <- table[order(-table$q50), ]
  tv_plot_rows("Espessura por região: mediana e quartis", table$q50, "as regiões mais espessas", function(i) {
    tv_draw_intervals(table$name[i], table$q50[i], table$q25[i], table$q75[i], "Espessura (mm)")
  })
}

tv_run(analysis())
