#' id: fmri-preparo
#' title: Preparo da série funcional: realinhamento, tempo de corte e censura
#' summary: Faz o pré-processamento de fMRI: realinha os volumes (correção de movimento), corrige o
#'   tempo de aquisição dos cortes (slice timing), mede o movimento por dois critérios e interpola,
#'   remove ou marca os volumes que se mexeram demais.
#' description: O movimento é medido entre cada volume e o anterior. A tabela por volume que este cartão grava serve de entrada para os cartões de confundidores, de conectividade e de tarefa.
#' A série gravada cobre a cabeça e dois voxels em volta dela; fora disso, e onde a cabeça saiu do campo de visão em algum volume, o valor é zero.
#' Quem corrige o tempo de corte precisa usar no modelo de tarefa o mesmo instante: 0,5 para o meio do TR, 0 para o início.
#' category: preparacao
#' inputs: nifti, table | 1 | 2 | A série funcional 4D e, se houver, a tabela por volume do cartão
#'   de qualidade
#' param: criterio_censura | Critério da censura | select | ambos | options=ambos:Qualquer um dos
#'   dois, power:Soma dos deslocamentos (Power), jenkinson:Deslocamento quadrático médio
#'   (Jenkinson), tabela:Coluna Censurado da tabela, nenhum:Não censurar, help=Qual medida marca um
#'   volume. As duas são sempre calculadas e aparecem na tabela.
#' param: limiar_fd_power | Limite da soma dos deslocamentos (mm) | number | 0.5 | min=0.05,
#'   max=10, step=0.05, help=Use 0,5 mm em análises usuais e 0,2 mm em conectividade. Fonte: Power
#'   et al. (2014).
#' param: limiar_fd_jenkinson | Limite do deslocamento quadrático médio (mm) | number | 0.5 |
#'   min=0.05, max=10, step=0.05, help=0,5 mm é o mesmo deslocamento físico do outro limite, não um
#'   valor publicado. O mesmo movimento dá aqui um número menor, e por isso este critério marca
#'   menos volumes.
#' param: vizinhos_antes | Vizinhos censurados antes | integer | 1 | min=0, max=10, help=Quantos
#'   volumes antes de cada volume marcado são censurados com ele. A prática publicada é um antes e
#'   dois depois; 0 nos dois campos censura só o volume marcado. Fonte: Power et al. (2012).
#' param: vizinhos_depois | Vizinhos censurados depois | integer | 2 | min=0, max=10, help=Quantos
#'   volumes depois de cada volume marcado são censurados com ele. Fonte: Power et al. (2012).
#' param: tratamento | O que fazer com os volumes censurados | select | interpolar |
#'   options=interpolar:Interpolar no tempo, remover:Remover da série, marcar:Só marcar na tabela,
#'   help=Interpolar mantém o comprimento da série; os volumes continuam marcados na tabela, para
#'   serem descartados depois do filtro. Remover encurta a série e quebra o intervalo regular entre volumes:
#'   depois disso nenhum filtro de frequência é possível.
#' param: stc_ordem | Ordem de aquisição dos cortes | select | nenhuma | options=nenhuma:Não
#'   corrigir, ascendente:Ascendente (1 2 3 …), descendente:Descendente (… 3 2 1), intercalada_impar:Intercalada
#'   desde o primeiro (1 3 5 … 2 4 6 …), intercalada_par:Intercalada desde o segundo (2 4 6 … 1 3 5
#'   …), help=A ordem está no protocolo do exame. Sem ela, não corrija: uma ordem errada piora a
#'   série. Aquisições multibanda, que leem vários cortes ao mesmo tempo, não seguem nenhuma
#'   destas.
#' param: stc_referencia | Instante de referência | select | meio | options=meio:Meio do TR, primeira:Início
#'   do TR (primeiro corte), help=O instante do TR para o qual todos os cortes são levados.
#' param: eixo_fatia | Eixo dos cortes | select | z | options=x:Primeiro, y:Segundo, z:Terceiro
#'   (usual em NIfTI convertido de DICOM), help=O eixo do arquivo ao longo do qual os cortes foram
#'   adquiridos. Só entra na correção do tempo de corte.
#' param: ordem_operacoes | Ordem das operações | select | stc_primeiro |
#'   options=stc_primeiro:Tempo de corte, depois realinhamento, realinhamento_primeiro:Realinhamento,
#'   depois tempo de corte, help=O que vem primeiro quando o tempo de corte é corrigido. A ordem
#'   usada fica no resultado.
#' param: tr | Tempo de repetição, TR (s) | number | 0 | min=0, max=60, step=0.001, help=O tempo
#'   entre dois volumes. 0 usa o do cabeçalho do arquivo; sem nenhum dos dois, o tempo de corte não
#'   é corrigido.
#' param: referencia | Volume de referência | select | medio | options=medio:O do meio, primeiro:O
#'   primeiro, media:A média da série, help=O volume sobre o qual os outros são realinhados. O do
#'   meio reduz à metade o maior deslocamento. A média faz duas passadas e leva o dobro do tempo.
#' param: niveis | Níveis de resolução | integer | 2 | min=1, max=4, help=O realinhamento vai da
#'   resolução grossa à original. Cada nível a mais dobra o tamanho do voxel e alcança movimentos
#'   maiores.
#' param: amostragem | Voxels na comparação | integer | 20000 | min=1000, max=500000, help=Quantos
#'   voxels da cabeça entram na soma de quadrados. São sorteados uma vez por nível e ficam os
#'   mesmos para todos os volumes.
#' param: iteracoes | Iterações | integer | 20 | min=1, max=200, help=O máximo de passos por nível
#'   e volume. A busca para antes quando um passo fica abaixo de um milésimo de milímetro.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa o sorteio dos voxels: a mesma série dá o
#'   mesmo resultado em toda execução.
#' param: salvar | Gravar a série preparada | boolean | true | help=Grava a série realinhada,
#'   corrigida e censurada como NIfTI, na grade e no lugar da original.
#' tags: fmri, bold, movimento, realinhamento, censura
#' estimatedTime: 2 minutos
#' tempoLimiteMin: 120
#' references: Power JD, Barnes KA, Snyder AZ, Schlaggar BL, Petersen SE. Spurious but systematic correlations in functional connectivity MRI networks arise from subject motion. NeuroImage. 2012;59(3):2142-2154.
#' references: Power JD, Mitra A, Laumann TO, Snyder AZ, Schlaggar BL, Petersen SE. Methods to detect, characterize, and remove motion artifact in resting state fMRI. NeuroImage. 2014;84:320-341.
#' references: Jenkinson M, Bannister P, Brady M, Smith S. Improved optimization for the robust and accurate linear registration and motion correction of brain images. NeuroImage. 2002;17(2):825-841.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- chosen_files()
  tv_progress(2, "Lendo")
  series <- tv_read_series(files$series, grow = 2, told = function(share) tv_progress(2 + 13 * share, "Lendo"))
  count <- nrow(series$data)
  table <- if (!is.null(files$table)) tv_read_volume_table(files$table, count)
  given <- censored_by_table(table)
  tv_warn_of_bridged(list(series$volume), if (!is.null(given)) table)
  timing <- slice_timing(series$volume)
  # What is measured before and after is the head alone, not the rim around it.
  head <- tv_bright(series$mean, 0.1)[series$inside]
  before <- mean(tv_dvars(series$data, head), na.rm = TRUE)

  # The series is changed in its place: a copy would double the memory.
  correct_timing <- function() {
    if (is.null(timing)) return()
    slice <- arrayInd(series$inside, series$volume$dim)[, timing$axis]
    for (k in unique(slice)) {
      some <- which(slice == k)
      series$data[, some] <<- tv_shift_in_time(series$data[, some, drop = FALSE], timing$to - timing$at[k])
    }
  }
  first <- tv_param("ordem_operacoes") == "stc_primeiro"
  if (first) correct_timing()
  motion <- tv_follow_motion(
    function(i) tv_series_map(series, series$data[i, ]), count, series$volume,
    tv_series_map(series, 1) > 0,
    switch(tv_param("referencia"), primeiro = 1, medio = (count + 1) %/% 2, "media"), tv_param("niveis"),
    tv_param("amostragem"), tv_param("iteracoes"), tv_param("seed"),
    function(share) tv_progress(15 + 45 * share, "Medindo o movimento")
  )
  # Voxels that some volume doesn't show become 0 in all.
  places <- arrayInd(series$inside, series$volume$dim) - 1
  seen <- rep(TRUE, length(series$inside))
  for (i in seq_len(count)) {
    back <- tv_move_back(tv_series_map(series, series$data[i, ]), series$volume, motion[i, ], places)
    series$data[i, ] <- back$values
    seen <- seen & back$within
    tv_progress(60 + 15 * i / count, "Realinhando")
  }
  if (!any(head & seen)) {
    tv_fail(
      "Nenhuma parte da cabeça aparece em todos os volumes: a série tem cortes de menos para ser realinhada, ou a cabeça saiu do campo ",
      "de visão. Retire os volumes em que isso acontece, ou deixe esta série fora do estudo."
    )
  }
  series$data[, !seen] <- 0
  if (!first) correct_timing()

  tv_progress(75, "Censurando")
  dvars <- tv_dvars(series$data, head & seen)
  displacement <- tv_displacement(motion)
  marked <- switch(tv_param("criterio_censura"),
    ambos = displacement$power > tv_param("limiar_fd_power") |
      displacement$jenkinson > tv_param("limiar_fd_jenkinson"),
    power = displacement$power > tv_param("limiar_fd_power"),
    jenkinson = displacement$jenkinson > tv_param("limiar_fd_jenkinson"),
    tabela = given,
    nenhum = logical(count)
  )
  censored <- with_neighbours(marked)
  if (sum(!censored) < 10) {
    tv_fail(
      "A censura deixaria só ", sum(!censored), " de ", count, " volumes, pouco para qualquer análise. Use um limite ",
      "maior ou menos vizinhos, ou deixe esta série fora do estudo."
    )
  }
  volumes <- tv_volume_table(motion, displacement$power, dvars, censored)
  volumes$volume <- tv_numbers_of_volumes(series$volume, table)
  odd <- tv_odd_volumes(series$data, which(head & seen)) & !censored
  if (any(odd)) {
    tv_warn_first(
      "Nesta série ", tv_volumes_named(odd), " longe do nível de sinal dos outros. A censura pedida não os marca; os cartões de ",
      "confundidores, de conectividade e de tarefa os deixam de fora. Para censurar já aqui, junte a tabela do cartão de ",
      "qualidade e escolha o critério “Coluna Censurado da tabela”."
    )
  }
  treatment <- if (any(censored)) tv_param("tratamento") else "marcar"
  if (treatment == "interpolar") series$data <- tv_bridge(series$data, censored)
  if (treatment == "remover") {
    series$data <- series$data[!censored, , drop = FALSE]
    volumes <- volumes[!censored, ]
  }

  lost <- mean(!seen[head])
  tv_metric("Volumes censurados", 100 * mean(censored), "%")
  tv_metric("Deslocamento médio entre volumes (Power)", mean(displacement$power[-1]), "mm")
  tv_metric("Deslocamento médio entre volumes (Jenkinson)", mean(displacement$jenkinson[-1]), "mm")
  tv_metric("Maior deslocamento entre volumes (Power)", max(displacement$power), "mm")
  tv_metric("Salto médio do sinal antes do preparo, DVARS", before, "% do sinal")
  tv_metric("Salto médio do sinal depois, DVARS", mean(dvars, na.rm = TRUE), "% do sinal")
  tv_metric("Cabeça fora do campo de visão em algum volume", 100 * lost, "%")
  tv_metric("Volumes gravados", nrow(series$data))
  tv_text("Resultado", verdict(marked, censored, treatment, timing, before, mean(dvars, na.rm = TRUE), lost))

  tv_progress(80, "Desenhando")
  tv_plot("Posição da cabeça", tv_draw_motion(motion), height = 6)
  tv_plot("Deslocamento e salto do sinal", height = 8, {
    graphics::par(mfrow = c(3, 1))
    tv_draw_course(displacement$power, "Power (mm)", censored, tv_param("limiar_fd_power"))
    tv_draw_course(displacement$jenkinson, "Jenkinson (mm)", censored, tv_param("limiar_fd_jenkinson"))
    tv_draw_course(dvars, "DVARS (%)", censored)
  }, "Faixas claras são os volumes censurados; linhas tracejadas, os limites.")
  tv_table("Movimento e censura por volume", volumes, file = tv_companion_name(series$volume$path, "movimento"))
  # Apart, since the cards that follow take other columns of that table for regressors.
  tv_table("Deslocamento desde o volume anterior", data.frame(
    Volume = seq_len(count), `Power (mm)` = displacement$power, `Jenkinson (mm)` = displacement$jenkinson,
    Marcado = ifelse(marked, "sim", ""), check.names = FALSE
  ))
  if (tv_param("salvar")) {
    tv_progress(85, "Gravando")
    tv_save_series("Série preparada", series, tv_derived_name(series$volume$path, "preparo"), bridged = treatment == "interpolar")
  }
}

# Which file is the series and which the table.
chosen_files <- function() {
  files <- tv_files()
  volumes <- grepl("\\.(nii|hdr|img)(\\.gz)?$", files, ignore.case = TRUE)
  if (sum(volumes) != 1) {
    tv_fail("Escolha uma série funcional e, se houver, a tabela por volume dela. Rode o cartão em uma série de cada vez.")
  }
  list(series = files[volumes], table = if (any(!volumes)) files[!volumes])
}

censored_by_table <- function(table) {
  if (tv_param("criterio_censura") != "tabela") return(NULL)
  column <- table[["Censurado"]]
  if (is.null(table)) {
    tv_fail("O critério pede a coluna Censurado de uma tabela. Junte a tabela por volume do cartão de qualidade à série.")
  }
  if (!is.numeric(column) || !all(column %in% 0:1)) {
    tv_fail("A tabela precisa da coluna “Censurado”, com 0 ou 1 em cada linha. Use a tabela do cartão de qualidade.")
  }
  column == 1
}

# When each slice was acquired, as a part of the time between volumes, and the time to which all are brought. NULL when
# nothing is to be corrected.
slice_timing <- function(volume) {
  order <- tv_param("stc_ordem")
  if (order == "nenhuma") return(NULL)
  if (tv_lacks_volumes(volume)) {
    tv_warn_first("O tempo de corte não foi corrigido: da série já foram retirados volumes, e a correção precisa de todos. Corrija-o na série inteira.")
    return(NULL)
  }
  tr <- tv_repetition_time(volume)
  if (is.null(tr)) {
    tv_warn(
      "O tempo de corte não foi corrigido: nem o cabeçalho do arquivo nem o parâmetro TR dizem o tempo entre volumes."
    )
    return(NULL)
  }
  axis <- match(tv_param("eixo_fatia"), c("x", "y", "z"))
  slices <- seq_len(volume$dim[axis])
  odd <- slices %% 2 == 1
  order <- switch(order,
    ascendente = slices,
    descendente = rev(slices),
    intercalada_impar = c(slices[odd], slices[!odd]),
    intercalada_par = c(slices[!odd], slices[odd])
  )
  list(
    axis = axis, at = (match(slices, order) - 1) / length(slices), to = if (tv_param("stc_referencia") == "meio") 0.5 else 0,
    tr = tr, from = if (tv_param("tr") > 0) "informado" else "do cabeçalho"
  )
}

with_neighbours <- function(marked) {
  around <- outer(which(marked), -tv_param("vizinhos_antes"):tv_param("vizinhos_depois"), `+`)
  seq_along(marked) %in% around
}

verdict <- function(marked, censored, treatment, timing, before, after, lost) {
  count <- length(censored)
  kept <- count - sum(censored)
  paste0(
    "Os ", count, " volumes foram realinhados sobre ",
    switch(tv_param("referencia"), primeiro = "o primeiro", medio = "o do meio", "a média da série"),
    ". O salto médio do sinal de um volume para o outro foi de ", tv_number(before, 2), "% para ", tv_number(after, 2), "%. ",
    if (is.null(timing)) {
      "O tempo de corte não foi corrigido. "
    } else {
      paste0(
        "O tempo de corte foi corrigido ", if (tv_param("ordem_operacoes") == "stc_primeiro") "antes" else "depois",
        " do realinhamento, com o TR de ", tv_number(timing$tr), " s ", timing$from, ", para o ",
        if (timing$to == 0) "início" else "meio", " do TR: no modelo de tarefa, use o instante ", tv_number(timing$to), ". "
      )
    },
    if (!any(censored)) {
      "Nenhum volume foi censurado."
    } else {
      paste0(
        sum(marked), if (sum(marked) == 1) " volume foi marcado" else " volumes foram marcados", " e, com os vizinhos, ",
        sum(censored), " de ", count, if (sum(censored) == 1) " foi censurado" else " foram censurados", ": ",
        paste(which(censored), collapse = ", "), ". Restam ", kept, " medidos. ",
        switch(treatment,
          interpolar = "Os censurados foram interpolados no tempo e seguem marcados na tabela: leve-a com a série, para que não contem como dados.",
          remover = "Os censurados saíram da série e da tabela; o intervalo entre volumes já não é regular, e nenhum filtro de frequência pode vir depois.",
          "Os censurados ficaram como estavam e estão marcados na tabela."
        )
      )
    },
    if (lost > 0.001) {
      paste0(" ", tv_number(100 * lost, 2), "% da cabeça saiu do campo de visão em algum volume e ficou em zero.")
    }
  )
}

tv_run(analysis())
