#' id: meg-eeg-potenciais-evocados
#' title: Potenciais e campos evocados (ERP/ERF)
#' summary: Mede potenciais evocados (potenciais relacionados a eventos): corta o sinal em épocas
#'   em volta dos eventos, corrige a linha de base, rejeita épocas com artefatos e compara as
#'   médias de duas condições ponto a ponto, com FDR. Mede a amplitude e a latência do pico em uma
#'   janela.
#' description: Use depois da higiene e da regressão ocular: o cartão não filtra nem repõe canais. Ele compara as épocas de um só registro, e por isso o resultado vale para aquele participante.
#' Para vários participantes, rode-o em cada um com as mesmas condições e a mesma época. As tabelas “Respostas evocadas”, uma embaixo da outra em um só arquivo e com uma coluna “participante” a mais, entram no cartão “Nível de grupo em M/EEG por cluster-permutação”.
#' category: sinais
#' inputs: eeg, json, table | 1 | 1 | Sinal convertido (sinal.json), registro de M/EEG (EDF, BDF ou
#'   BrainVision .vhdr) ou tabela com um canal por coluna
#' param: condicao_a | Condição A | string |  | help=O rótulo exato, como está nos eventos. Vazio
#'   usa a condição mais frequente. A diferença é sempre A menos B.
#' param: condicao_b | Condição B | string |  | help=O rótulo exato. Vazio usa a segunda condição
#'   mais frequente; o resultado diz que marcas não contaram como condição. Com uma só, o cartão dá
#'   a média dela, sem comparação.
#' param: canais | Canais | columns |  | help=Canais analisados, separados por vírgula, como “Cz,
#'   Pz”. Vazio usa todos os de sinal cerebral; marcadores e auxiliares ficam de fora.
#' param: janela_pre | Época antes do evento (s) | number | 0.2 | min=0, max=30, step=0.05,
#'   help=Quanto do sinal antes do evento entra em cada época. Precisa ser pelo menos tão longo
#'   quanto a linha de base.
#' param: janela_pos | Época depois do evento (s) | number | 0.8 | min=0.05, max=60, step=0.05,
#'   help=Quanto do sinal depois do evento entra em cada época.
#' param: linha_base | Linha de base (s) | number | 0.2 | min=0, max=30, step=0.05, help=A média
#'   deste trecho, logo antes do evento, é subtraída da época inteira. 0 não corrige.
#' param: limiar_rejeicao | Limite de rejeição | number | 100 | min=0, step=5, help=Uma época sai
#'   quando algum canal passa deste valor, para cima ou para baixo, depois da linha de base. No EEG
#'   ele é em microvolts, seja qual for a unidade do arquivo. No MEG é o tesla: para 4000 fT,
#'   escreva 4e-12. 0 não rejeita nada.
#' param: janela_pico_min | Início da janela do pico (s) | number | 0.25 | step=0.01, help=Em
#'   relação ao evento. Escolha a janela pelo componente que procura, antes de ver as médias.
#' param: janela_pico_max | Fim da janela do pico (s) | number | 0.5 | step=0.01, help=Em relação
#'   ao evento.
#' param: alfa_fdr | Descobertas falsas toleradas (FDR) | number | 0.05 | min=0.001, max=0.5,
#'   step=0.01, help=Que parte dos pontos apontados como diferentes pode ser falsa, em média. Vale
#'   para todos os canais e instantes juntos. Fonte: Benjamini & Hochberg (1995).
#' param: arquivo_eventos | Arquivo de eventos | string |  | help=Caminho de um events.tsv do BIDS
#'   ou de um CSV, com as colunas onset (segundos), duration e trial_type. Vazio usa os eventos do
#'   próprio registro, ou os códigos do canal de marcadores.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. É necessária para uma tabela sem coluna do tempo, e um valor errado desloca todas as
#'   latências.
#' tags: eeg, meg, ieeg, sinais, potencial evocado, ERP, ERF, épocas, eventos
#' estimatedTime: de segundos a 2 minutos
#' tempoLimiteMin: 60
#' references: Luck SJ. An introduction to the event-related potential technique. 2nd ed. MIT Press; 2014.
#' references: Benjamini Y, Hochberg Y. Controlling the false discovery rate: a practical and powerful approach to multiple testing. J R Stat Soc B. 1995;57(1):289-300.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- chosen_channels(tv_chosen_signal())
  recording$events$label[!nzchar(recording$events$label)] <- "evento"
  window <- checked_window()
  conditions <- chosen_conditions(recording)
  responses <- measure(recording, conditions)
  channels <- responses$channels
  unit <- channels$unit[1]
  tested <- if (length(conditions) == 2) compare(responses)
  # What the maps and the most telling channel are about: the difference, or the only condition.
  main <- if (is.null(tested)) responses$mean[, , 1] else tested$difference
  main <- matrix(main, length(responses$time), dimnames = list(NULL, channels$label))
  inside <- responses$time >= window[1] - 1e-9 & responses$time <= window[2] + 1e-9
  strongest <- arrayInd(which.max(abs(main) * inside), dim(main))
  peaks <- find_peaks(responses, which(inside))

  where <- paste0("em ", channels$label[strongest[2]], ", ", tv_number(responses$time[strongest[1]]), " s depois do evento")
  if (is.null(tested)) {
    tv_metric("Resposta mais forte na janela do pico", main[strongest], if (nzchar(unit)) unit, where)
  } else {
    tv_metric("Maior diferença na janela do pico", main[strongest], if (nzchar(unit)) unit, paste0(
      conditions[1], " menos ", conditions[2], " ", where, "; ", sub("^p", "q", tv_p(tested$q[strongest]))
    ))
    tv_metric("Canais com diferença", sum(colSums(tested$found) > 0), description = paste("de", nrow(channels)))
  }
  tv_metric("Épocas usadas", sum(responses$count), description = tv_enumeration(paste(responses$count, "de", conditions)))
  tv_metric("Épocas rejeitadas", nrow(responses$rejected))
  tv_text("Resultado", report(responses, conditions, tested, window))

  tv_progress(85, "Desenhando")
  draw(responses, conditions, tested, main, strongest, window, unit)
  with_unit <- function(name) if (nzchar(unit)) paste0(name, " (", unit, ")") else name
  names(peaks)[c(3, 5)] <- with_unit(names(peaks)[c(3, 5)])
  tv_table("Picos", peaks, paste0(
    "O ponto mais alto entre ", tv_number(window[1]), " e ", tv_number(window[2]), " s, para cima ou para baixo conforme a ",
    "média das condições. Fica vazio quando esse ponto está na borda da janela: ali a resposta pode ainda estar crescendo. ",
    "Com menos épocas o pico sai mais alto só pelo ruído; a média na janela não."
  ))
  if (any(tested$found)) {
    tv_table("Trechos com diferença", stretches(responses, tested, with_unit("Maior diferença")), paste0(
      conditions[1], " menos ", conditions[2], ". q é o p corrigido para todos os canais e instantes (FDR)."
    ))
  }
  tv_table("Respostas evocadas", long_table(responses, conditions), paste0(
    "A média de cada condição, canal e instante", if (nzchar(unit)) paste0(", em ", unit), ". O CSV tem todas as linhas. ",
    "Empilhadas, as tabelas de vários participantes entram no cartão de grupo."
  ))
  save_averages(responses, conditions, recording)
  if (nrow(responses$rejected)) {
    about <- "As épocas que saíram, com o canal que mais passou do limite."
    tv_save_events("Marcas das épocas rejeitadas", responses$rejected, tv_file(), about)
  }
}

# The channels of brain signal, or those asked for, as far as they share one unit. The file's "unit" times "scale" is
# theirs.
chosen_channels <- function(recording) {
  recording <- tv_in_microvolts(tv_brain_channels(recording))
  channels <- recording$channels
  known <- unique(channels$unit)
  main <- known[which.max(tabulate(match(channels$unit, known)))]
  others <- channels$unit != main
  if (any(others)) {
    tv_warn(
      "A análise é dos canais em ", main, ". Têm outra unidade e ficaram de fora: ", tv_listed(channels$label[others]),
      ". Para analisá-los, escreva os seus nomes em “Canais”."
    )
  }
  recording$channels <- channels[!others, ]
  recording$unit <- main
  recording$scale <- 1
  readable <- MAGNETIC[[main]]
  if (!is.null(readable)) {
    recording$scale <- readable$scale
    recording$channels$unit <- readable$unit
    own <- recording$read
    recording$read <- function(...) own(...) * readable$scale
  }
  recording
}

# Magnetic fields are recorded in units in which all their numbers begin with a dozen zeros.
MAGNETIC <- list(T = list(unit = "fT", scale = 1e15), `T/m` = list(unit = "fT/cm", scale = 1e13))

checked_window <- function() {
  before <- tv_param("janela_pre")
  if (tv_param("linha_base") > before + 1e-9) {
    tv_fail("A linha de base é mais longa que a época antes do evento. Aumente a época ou diminua a linha de base.")
  }
  window <- c(tv_param("janela_pico_min"), tv_param("janela_pico_max"))
  if (window[1] >= window[2] || window[1] < -before || window[2] > tv_param("janela_pos") + 1e-9) {
    tv_fail(
      "A janela do pico precisa começar antes de terminar e caber na época, que vai de ", tv_number(-before), " a ",
      tv_number(tv_param("janela_pos")), " s."
    )
  }
  window
}

chosen_conditions <- function(recording) {
  tv_tell_events(recording)
  typed <- c(tv_param("condicao_a"), tv_param("condicao_b"))
  if (length(typed) < 2) recording <- tv_only_conditions(recording, typed)
  labels <- recording$events$label
  labels <- labels[!tv_is_remark(labels)]
  if (length(labels) == 0) {
    tv_fail(
      "“", basename(recording$path), "” não tem eventos. Informe um arquivo de eventos, com as colunas onset, duration e ",
      "trial_type."
    )
  }
  # Of equally frequent conditions the first of the alphabet is A for every participant.
  conditions <- unlist(tv_two_conditions(sort(labels)), use.names = FALSE)
  if (length(conditions) == 2 && tv_same_label(conditions[1], conditions[2])) {
    tv_fail("As condições A e B são a mesma. Escolha duas, ou deixe uma delas vazia.")
  }
  if (length(conditions) == 1) {
    tv_warn("Só “", conditions, "” conta como condição: o cartão dá a média dela, sem comparação.")
  }
  conditions
}

# The mean and the variance of each condition over its epochs: arrays of times, channels and conditions, with "time",
# "channels", "count" (of epochs by condition), "rejected", "lost", the "limit" that was used and "triggers".
measure <- function(recording, conditions) {
  parts <- epochs_in_parts(recording, conditions)
  largest <- do.call(rbind, for_each_part(parts, 0, 40, tv_epoch_heights))
  silent <- rowSums(largest > 0 & largest < Inf) == 0
  if (all(silent)) tv_fail("Nenhum dos canais tem sinal nas épocas. Confira o registro e os eventos.")
  if (any(silent)) {
    tv_warn(
      "Ficaram de fora os canais sem sinal: ", tv_listed(recording$channels$label[silent]), ". Para um teste de grupo, reponha antes no ",
      "cartão de higiene os canais ruins: todos os participantes precisam dos mesmos."
    )
  }
  channels <- recording$channels[!silent, ]
  largest <- largest[!silent, , drop = FALSE]
  worst <- apply(largest, 2, which.max)
  most <- largest[cbind(worst, seq_along(worst))]
  limit <- useful_limit(recording, max(most[most < Inf], 0))
  kept <- most < Inf & (limit == 0 | most <= limit)

  first <- parts$read(parts$groups[[1]])
  rejected <- data.frame(
    onset = first$onset + first$time[1], duration = diff(range(first$time)), label = "rejeitada", condicao = first$condition,
    canal = channels$label[worst], maximo = ifelse(most < Inf, most, NA)
  )[!kept, ]
  count <- vapply(conditions, function(condition) sum(first$condition[kept] == condition), 0L, USE.NAMES = FALSE)
  check_counts(count, conditions, rejected, limit, channels$unit[1], length(kept))

  moments <- lapply(moments_of(parts, kept, conditions), function(array) array[, !silent, , drop = FALSE])
  list(
    mean = moments$mean, variance = moments$square * rep(count / (count - 1), each = length(moments$mean) / length(count)),
    time = first$time, channels = channels, count = count, conditions = conditions, rejected = rejected, lost = first$lost,
    limit = limit, triggers = recording$triggers
  )
}

# The epochs for a few channels at a time: "groups" of their numbers, and "read", which gives the epochs of such a group.
epochs_in_parts <- function(recording, conditions) {
  before <- tv_param("janela_pre")
  base <- tv_param("linha_base")
  read <- function(some) {
    recording$channels <- recording$channels[some, ]
    epochs <- tv_epochs(recording, conditions, -before, tv_param("janela_pos"))
    if (base > 0) tv_baseline(epochs, -base, 0) else epochs
  }
  size <- nrow(recording$events) * (before + tv_param("janela_pos")) * recording$rate
  every <- seq_len(nrow(recording$channels))
  groups <- tv_channel_groups(length(every), size)
  # A long recording is read twice rather than kept.
  if (length(groups) > 1) return(list(groups = groups, read = read))
  whole <- read(every)
  list(groups = groups, read = function(some) whole)
}

# What "work" makes of the epochs of each group, with the progress between two percentages.
for_each_part <- function(parts, from, to, work) {
  lapply(seq_along(parts$groups), function(i) {
    tv_progress(from + (to - from) * (i - 1) / length(parts$groups), "Cortando as épocas")
    work(parts$read(parts$groups[[i]]))
  })
}

# The mean over the epochs that were "kept", and the mean square of what they differ from it.
moments_of <- function(parts, kept, conditions) {
  found <- for_each_part(parts, 40, 80, function(epochs) {
    epochs <- tv_some_epochs(epochs, kept)
    mean <- tv_average(epochs)
    epochs <- tv_without_evoked(epochs)
    epochs$data <- epochs$data^2
    list(mean = mean[, , conditions, drop = FALSE], square = tv_average(epochs)[, , conditions, drop = FALSE])
  })
  joined <- function(name) {
    all <- array(0, c(dim(found[[1]]$mean)[1], length(unlist(parts$groups)), length(conditions)))
    for (i in seq_along(found)) all[, parts$groups[[i]], ] <- found[[i]][[name]]
    all
  }
  list(mean = joined("mean"), square = joined("square"))
}

# The rejection threshold, or 0 where it was meant for another unit and would let everything pass.
useful_limit <- function(recording, highest) {
  limit <- tv_param("limiar_rejeicao")
  unit <- recording$channels$unit[1]
  if (limit == 0 || highest == 0 || limit * recording$scale < 100 * highest) return(limit * recording$scale)
  tv_warn(
    "O limite de rejeição, ", amount(limit, recording$unit), ", está muito acima do sinal, que não passa de ",
    amount(highest, unit), ": nenhuma época sai por ele. ",
    if (recording$scale > 1) {
      paste0("Ele vale em ", recording$unit, ": para ", amount(1000, unit), ", escreva ", format(1000 / recording$scale), ".")
    } else {
      "Escolha-o na unidade do sinal."
    }
  )
  0
}

amount <- function(value, unit) trimws(paste(tv_number(value), unit))

check_counts <- function(count, conditions, rejected, limit, unit, total) {
  blamed <- sort(table(rejected$canal), decreasing = TRUE)
  blame <- if (length(blamed)) {
    paste0("O canal que mais passou do limite foi ", names(blamed)[1], ", em ", tv_counted(blamed[[1]], "época", "épocas"))
  }
  if (any(count < 2)) {
    tv_fail(
      "Sobram ", tv_enumeration(paste(tv_counted(count, "época", "épocas"), "de", conditions)),
      ", e cada média precisa de pelo menos duas. ",
      if (nrow(rejected)) {
        paste0(
          nrow(rejected), " passaram do limite de ", amount(limit, unit), " ou têm falhas. ", blame,
          ". Corrija antes os artefatos, ou escolha outro limite."
        )
      } else {
        "Confira os eventos ou escolha outra condição."
      }
    )
  }
  if (nrow(rejected) > 0.3 * total) {
    tv_warn(
      nrow(rejected), " de ", total, " épocas foram rejeitadas. ", blame,
      ". Reponha o canal ou corrija as piscadas antes, em vez de perder as épocas."
    )
  }
  if (any(count < 15)) {
    tv_warn("Com poucas épocas (", tv_enumeration(paste(count, "de", conditions)), ") a média ainda traz muito ruído.")
  }
}

# Welch's t at each time and channel, with its p corrected for all of them. Its degrees of freedom come from the channel's
# variances over the whole epoch: with those of each instant, 3 epochs against 150 nearly always "differed" somewhere.
compare <- function(responses) {
  part <- function(array, i) matrix(array[, , i], length(responses$time))
  error <- lapply(1:2, function(i) part(responses$variance, i) / responses$count[i])
  difference <- part(responses$mean, 1) - part(responses$mean, 2)
  together <- error[[1]] + error[[2]]
  usual <- lapply(error, colMeans)
  df <- (usual[[1]] + usual[[2]])^2 /
    (usual[[1]]^2 / (responses$count[1] - 1) + usual[[2]]^2 / (responses$count[2] - 1))
  p <- 2 * stats::pt(-abs(difference) / sqrt(together), rep(df, each = nrow(difference)))
  q <- replace(p, TRUE, stats::p.adjust(p, "BH"))
  list(difference = difference, p = p, q = q, found = !is.na(q) & q <= tv_param("alfa_fdr"))
}

# The peak of each channel and condition. Its direction is that of the conditions' mean, so that both are asked about
# the same component.
find_peaks <- function(responses, inside) {
  both <- rowMeans(responses$mean, dims = 2)[inside, , drop = FALSE]
  side <- sign(both[cbind(apply(abs(both), 2, which.max), seq_len(ncol(both)))])
  found <- lapply(seq_along(responses$count), function(i) {
    signed <- matrix(responses$mean[, , i], length(responses$time)) * rep(side, each = length(responses$time))
    at <- inside[apply(signed[inside, , drop = FALSE], 2, which.max)]
    height <- signed[cbind(at, seq_along(at))]
    # There the response may go on rising outside.
    edge <- at %in% range(inside)
    data.frame(
      Canal = responses$channels$label, `Condição` = responses$conditions[i],
      `Amplitude do pico` = ifelse(edge, NA, side * height), `Latência (s)` = ifelse(edge, NA, responses$time[at]),
      `Média na janela` = side * colMeans(signed[inside, , drop = FALSE]), check.names = FALSE
    )
  })
  do.call(rbind, found)
}

stretches <- function(responses, tested, name) {
  count <- length(responses$time)
  place <- seq_along(tested$difference)
  pairs <- cbind(place, place + 1)[place %% count != 0, , drop = FALSE]
  found <- replace(tested$difference, !tested$found, 0)
  clusters <- tv_response_clusters(tv_clusters(found, 0, pairs)$label, found, rep(responses$time, ncol(found)))
  at <- arrayInd(clusters$peak, dim(found))
  table <- data.frame(
    Canal = responses$channels$label[at[, 2]], `De (s)` = clusters$from, `Até (s)` = clusters$to, found[clusters$peak],
    `Em (s)` = responses$time[at[, 1]], q = tested$q[clusters$peak], check.names = FALSE
  )
  names(table)[4] <- name
  table
}

# The stretches of time that hold most of what was found: "count" tells in how many channels at each time. Those at most
# "gap" samples apart are one, and what is small beside the largest may be false discoveries.
main_stretches <- function(count, gap) {
  runs <- tv_true_runs(count > 0, gap)
  size <- mapply(function(first, last) sum(count[first:last]), runs$first, runs$last)
  runs[size >= max(size) / 3, ]
}

# Some discoveries before the event may be the false ones that the test allows beside many true ones, and neighbouring
# instants err together. More than these are left when the time before the event is tested by itself, for any dependence.
differs_before <- function(tested, early) {
  allowed <- tv_param("alfa_fdr")
  alone <- stats::p.adjust(tested$p[early, ], "BY")
  sum(tested$found[early, ]) > allowed * sum(tested$found) && any(alone <= allowed, na.rm = TRUE)
}

long_table <- function(responses, conditions) {
  size <- dim(responses$mean)
  data.frame(
    condicao = rep(conditions, each = size[1] * size[2]), canal = rep(rep(responses$channels$label, each = size[1]), size[3]),
    tempo = responses$time, valor = as.vector(responses$mean), unidade = responses$channels$unit[1]
  )
}

report <- function(responses, conditions, tested, window) {
  limit <- amount(responses$limit, responses$channels$unit[1])
  early <- responses$time < 0
  c(
    if (!is.null(tested)) {
      some <- colSums(tested$found) > 0
      if (any(some)) {
        main <- main_stretches(rowSums(tested$found), 0.05 / stats::median(diff(responses$time)))
        paste0(
          "As respostas a ", conditions[1], " e ", conditions[2], " diferem em ", sum(some), " de ", length(some), " canais, ",
          "sobretudo ", tv_enumeration(paste0(
            ifelse(main$first == main$last, "em ", paste0("entre ", tv_number(responses$time[main$first]), " e ")),
            tv_number(responses$time[main$last]), " s"
          )), "."
        )
      } else {
        paste0(
          "Nenhuma diferença entre ", conditions[1], " e ", conditions[2], " passou pelo teste. Isso não prova que não há: ",
          "ela pode ser pequena para este número de épocas."
        )
      }
    },
    if (!is.null(tested) && differs_before(tested, early)) {
      "Há diferença também antes do evento, onde não pode haver resposta. Confira os eventos e a linha de base."
    },
    paste0("Entraram na média ", tv_enumeration(paste(responses$count, "épocas de", conditions)), "."),
    if (nrow(responses$rejected)) {
      paste0(
        "Saíram ", nrow(responses$rejected), ", em que algum canal ",
        if (responses$limit > 0) paste("passou de", limit, "ou "), "tinha falhas."
      )
    } else if (responses$limit > 0) {
      paste0("Nenhuma época passou do limite de ", limit, ".")
    },
    if (responses$limit == 0) {
      "Não houve rejeição por amplitude: piscadas e movimentos entram na média se não foram corrigidos antes."
    },
    if (!is.null(responses$triggers)) {
      paste0("Os eventos foram lidos do canal de marcadores “", responses$triggers, "”: cada condição é um código dele.")
    },
    if (responses$lost) paste0("Eventos perto demais do começo, do fim ou de uma pausa do registro: ", responses$lost, "."),
    if (!is.null(tested)) {
      paste0(
        "O teste compara as épocas em cada canal e instante (t de Welch), com no máximo ",
        tv_number(100 * tv_param("alfa_fdr")), "% de descobertas falsas. Ele fala deste participante; para falar de um grupo, ",
        "use o cartão de grupo."
      )
    }
  )
}

draw <- function(responses, conditions, tested, main, strongest, window, unit) {
  time <- responses$time
  labels <- responses$channels$label
  channel <- strongest[2]
  ylab <- if (nzchar(unit)) paste0("Média (", unit, ")") else "Média"
  by_condition <- function(array) matrix(array[, channel, ], length(time), dimnames = list(NULL, conditions))
  half <- by_condition(sqrt(responses$variance))
  half <- half * rep(stats::qt(0.975, responses$count - 1) / sqrt(responses$count), each = length(time))
  subject <- if (is.null(tested)) "resposta" else "diferença"
  tv_plot(paste("Canal com a maior", subject), {
    tv_draw_responses(time, by_condition(responses$mean), half, ylab, tested$found[, channel], window)
  }, paste0(
    labels[channel], ". Faixa: intervalo de confiança de 95% da média. Fundo cinza: a janela do pico.",
    if (any(tested$found[, channel])) " Traço embaixo: os instantes em que as condições diferem."
  ))

  tv_plot("Todos os canais", height = 4.5, {
    graphics::par(mfrow = c(1, length(conditions)), mar = replace(graphics::par("mar"), 3, 1.5))
    for (i in seq_along(conditions)) {
      tv_frame(range(time), range(responses$mean), "Tempo desde o evento (s)", ylab)
      graphics::abline(v = 0, col = graphics::par("col.axis"), lwd = 1)
      graphics::matlines(time, responses$mean[, , i], lty = 1, lwd = 1.2, col = grDevices::adjustcolor(tv_palette(2)[i], 0.6))
      tv_name_part(conditions[i])
    }
  }, "Uma linha para cada canal.")

  limit <- max(abs(main))
  colour <- function(limit) paste0("A cor é cheia em ±", tv_number(limit, 2), if (nzchar(unit)) paste0(" ", unit), ".")
  if (!is.null(tested)) {
    tv_plot_rows(
      "Diferença em cada canal", apply(abs(main), 2, max), "os canais com as maiores diferenças", row = 0.24,
      description = paste0(
        "Azul: ", conditions[1], " acima de ", conditions[2], "; laranja: abaixo. ", colour(limit),
        if (any(tested$found)) {
          " Traço escuro: diferença significativa, em cima da faixa quando positiva e embaixo quando negativa."
        }
      ),
      drawing = function(shown) {
        tv_draw_channel_times(time, main[, shown, drop = FALSE], tested$found[, shown, drop = FALSE], limit)
      }
    )
  }

  places <- tv_head(responses$channels)$places
  if (sum(!is.na(places[, 1])) < 4) {
    tv_warn("Sem a posição de pelo menos quatro canais, os mapas da cabeça não foram desenhados.")
    return(invisible())
  }
  at <- strongest[1]
  maps <- cbind(matrix(responses$mean[at, , ], length(labels)), if (!is.null(tested)) main[at, ])
  titles <- c(conditions, if (!is.null(tested)) "diferença")
  tv_plot(paste("Mapas no instante da maior", subject), height = 3.4, {
    graphics::par(mfrow = c(1, length(titles)), cex = 1)
    for (i in seq_along(titles)) {
      tv_draw_head(places, maps[, i], titles[i], max(abs(maps)), if (i == 3) tested$found[at, ] else FALSE)
    }
  }, paste0(
    "Em ", tv_number(time[at]), " s. Azul: positivo; laranja: negativo. ", colour(max(abs(maps))),
    " Linha: metade disso, tracejada abaixo de zero. Nariz para cima.",
    if (any(tested$found[at, ])) " Pontos grandes: canais com diferença."
  ))
}

# The averages as a recording, one condition behind the other, for the analyses that take one.
save_averages <- function(responses, conditions, recording) {
  samples <- length(responses$time)
  channels <- responses$channels
  data <- matrix(aperm(responses$mean, c(1, 3, 2)), ncol = nrow(channels), dimnames = list(NULL, channels$label))
  rate <- (samples - 1) / diff(range(responses$time))
  begins <- (seq_along(conditions) - 1) * samples / rate
  tv_save_signal("Médias como registro", list(
    data = data, rate = rate, start = 0, samples = nrow(data), channels = channels, breaks = begins[-1],
    units = stats::setNames(channels$unit, channels$label), types = stats::setNames(channels$type, channels$label),
    events = data.frame(onset = begins - responses$time[1], duration = 0, label = conditions),
    preprocessamento = recording$preprocessamento, origin = tv_recording_name(recording)
  ), paste0(
    "Para localizar a fonte: uma condição atrás da outra, cada uma com ", tv_number(samples / rate), " s e uma marca no evento."
  ))
}

tv_run(analysis())
