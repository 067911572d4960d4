#' id: eeg-conectividade
#' title: Conectividade funcional entre canais
#' summary: Mede como os canais de M/EEG andam juntos em uma banda de frequência, com uma de oito
#'   medidas (como coerência, PLV e PLI), forma a rede dos pares acima de um limiar e mostra quanto
#'   do resultado sobrevive sem o acoplamento de fase zero.
#' description: Uma só fonte no cérebro chega a vários eletrodos no mesmo instante, e por isso dois canais podem parecer ligados sem que duas regiões conversem. Acoplamento com atraso não nasce assim. Mas uma ligação verdadeira sem atraso também se perde quando a fase zero é descartada, e em volta de duas regiões ligadas os eletrodos vizinhos também parecem ligados, com atraso.
#' A referência média e os canais repostos por interpolação criam ligações. O cartão deixa de fora os canais que o registro diz terem sido repostos e avisa da referência. Ele não filtra nem limpa: passe antes o registro pelo cartão de higiene.
#' category: sinais
#' inputs: eeg, json, table | 1 | 1 | Registro de M/EEG (EDF, BDF ou BrainVision .vhdr), sinal
#'   convertido (sinal.json) ou tabela com um canal por coluna
#' param: metrica | Medida | select | icoh | options=coerencia:Coerência espectral, icoh:Coerência
#'   imaginária (sem fase zero), pli:Índice de atraso de fase, PLI (sem fase zero), wpli:PLI
#'   ponderado, wPLI (sem fase zero), wpli_dc:wPLI sem viés, ao quadrado (sem fase zero), plv:Valor
#'   de travamento de fase, PLV, correlacao:Correlação dos envelopes de amplitude, envelope_ortho:Correlação
#'   dos envelopes ortogonalizados (sem fase zero), help=As marcadas com “sem fase zero” não contam
#'   o que chega a dois eletrodos no mesmo instante. Com poucas épocas, a coerência imaginária e o
#'   wPLI sem viés são as mais estáveis. As outras respondem por inteiro a uma só fonte vista por
#'   dois eletrodos.
#' param: banda | Banda de frequência | select | alfa | options=delta:Delta: até 4 Hz, teta:Teta: 4
#'   a 8 Hz, alfa:Alfa: 8 a 13 Hz, beta:Beta: 13 a 30 Hz, gama:Gama: 30 a 45 Hz, ampla:Todas juntas:
#'   0,5 a 45 Hz, help=A medida é a média das frequências da banda. Um ritmo estreito se dilui em
#'   uma banda larga.
#' param: limiar_grafo | Limiar da rede | number |  | min=0, max=1, step=0.01, help=Pares acima
#'   deste valor viram ligações da rede. Cada medida tem a sua escala, e as sem fase zero ficam
#'   muito abaixo da coerência; o resultado mostra a faixa observada. Vazio usa o nível que o acaso
#'   alcança, medido pelas surrogatas.
#' param: surrogatas | Surrogatas | integer | 100 | min=0, max=5000, help=Em cada uma, as épocas de
#'   um canal são desencontradas das do outro e a medida é refeita: é o que se vê quando não há
#'   relação nenhuma. 0 desliga. O custo cresce com o quadrado do número de canais.
#' param: janela_seg | Duração de cada época (s) | number | 2 | min=0.5, max=60, step=0.5, help=O
#'   registro é cortado em épocas seguidas, sem sobreposição. São precisas pelo menos duas; com
#'   poucas, todas as medidas mostram ligações que não existem. Épocas curtas são mais numerosas;
#'   as longas separam melhor as frequências.
#' param: canais | Canais | columns |  | help=Pelo menos dois, separados por vírgula, como “O1,
#'   O2”. Vazio analisa todos; em uma tabela, todas as colunas numéricas menos a do tempo.
#' param: canais_incluidos | Canais incluídos | select | cerebrais | options=cerebrais:Só os canais
#'   de sinal cerebral, todos:Todos os canais do arquivo, help=Vale para registros, que dizem o
#'   tipo de cada canal, quando nenhum foi escolhido. ECG, marcadores e oximetria ficam fora da
#'   matriz, a não ser que você inclua todos.
#' param: evento_rotulo | Evento analisado | string |  | help=Analisa só o trecho contínuo mais
#'   longo marcado com este evento, por exemplo “olhos_fechados”. Trechos separados nunca são
#'   emendados. Vazio analisa o registro inteiro.
#' param: arquivo_eventos | Arquivo de eventos | string |  | help=Caminho de um arquivo que
#'   substitui os eventos do registro: events.tsv do BIDS (onset em segundos, duration,
#'   trial_type), .vmrk do BrainVision ou CSV com as mesmas colunas. Vazio usa os eventos do
#'   próprio registro.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number |  | min=1, help=Só para tabelas sem
#'   coluna do tempo. Registros trazem a própria taxa; se for diferente da informada aqui, o
#'   resultado avisa.
#' param: coluna_tempo | Coluna do tempo | column |  | help=Só para tabelas: a coluna com o tempo
#'   de cada amostra, em segundos. Fica fora dos canais e serve para conferir a taxa de amostragem.
#' tags: eeg, meg, ieeg, conectividade, sinais, coerência, PLI, envelope, grafo
#' estimatedTime: 1 minuto
#' tempoLimiteMin: 120
#' references: Nolte G, Bai O, Wheaton L, Mari Z, Vorbach S, Hallett M. Identifying true brain interaction from EEG data using the imaginary part of coherency. Clin Neurophysiol. 2004;115(10):2292-2307.
#' references: Stam CJ, Nolte G, Daffertshofer A. Phase lag index: assessment of functional connectivity from multi channel EEG and MEG with diminished bias from common sources. Hum Brain Mapp. 2007;28(11):1178-1193.
#' references: Vinck M, Oostenveld R, van Wingerden M, Battaglia F, Pennartz CMA. An improved index of phase-synchronization for electrophysiological data in the presence of volume-conduction, noise and sample-size bias. NeuroImage. 2011;55(4):1548-1565.
#' references: Hipp JF, Hawellek DJ, Corbetta M, Siegel M, Engel AK. Large-scale cortical correlation structure of spontaneous oscillatory activity. Nat Neurosci. 2012;15(6):884-890.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- chosen_recording()
  stretches <- tv_chosen_stretches(recording)
  band <- band_within(recording$rate)
  measure <- tv_param("metrica")
  found <- measured_waves(recording, stretches, band, measure)
  waves <- found$waves
  if (found$epochs < 30) {
    tv_warn(
      "São só ", found$epochs, " épocas, e com tão poucas o acaso dá valores altos",
      # Four epochs can be put into an order of their own in six ways only.
      if (found$epochs < 5) ", que nem as surrogatas revelam", ". Use um trecho mais longo ou épocas mais curtas."
    )
  }

  tv_progress(50, "Medindo a conectividade")
  matrix <- tv_coupling(waves, measure)
  chance <- if (tv_param("surrogatas") > 0) {
    tv_chance_coupling(waves, measure, found$epochs, tv_param("surrogatas"), function(share) {
      tv_progress(50 + 35 * share, "Medindo o acaso")
    })
  }
  pairs <- pairs_of(matrix, if (measure %in% ENVELOPES) {
    other <- tv_coupling(waves, setdiff(ENVELOPES, measure))
    if (measure == "correlacao") list(total = matrix, lagged = other) else list(total = other, lagged = matrix)
  } else {
    tv_lagged_coherence(waves)
  })
  warn_of_shared_signal(recording, waves, pairs)
  threshold <- threshold_of(pairs$value, chance)
  pairs$linked <- pairs$value > threshold$value
  edges <- matrix > threshold$value & !diag(nrow(matrix))
  network <- tv_network(edges)
  surviving <- surviving_share(pairs, found$epochs)

  save_metrics(measure, pairs, threshold, network, surviving)
  tv_metric("Épocas", found$epochs)
  tv_text("Resultado", report(recording, found, band, measure, pairs, threshold, chance, surviving))

  tv_progress(88, "Desenhando")
  tv_plot("Matriz de conectividade", width = 8.3, height = 7, tv_draw_connectivity(matrix), paste0(
    LABELS[[measure]], ", ", band$text, ".", if (nrow(matrix) > 40) " Os números seguem a ordem da tabela “Medidas por canal”."
  ))
  draw_survival(pairs, measure)
  draw_links(found$channels, pairs, network$nodes$grau)
  tv_table("Pares de canais", table_of(pairs, measure), paste0(
    "Os mais fortes primeiro.", if (!measure %in% ENVELOPES) " O que é estimado sem viés pode ficar negativo perto de zero."
  ))
  tv_table("Medidas por canal", data.frame(
    Canal = rownames(matrix), Ligações = network$nodes$grau, Força = rowSums(matrix * edges),
    `Média com os outros` = rowSums(matrix) / (nrow(matrix) - 1), Agrupamento = network$nodes$agrupamento,
    Eficiência = network$nodes$eficiencia, check.names = FALSE
  ))
  tv_table("Valores da matriz de conectividade", data.frame(Canal = rownames(matrix), matrix, check.names = FALSE))
}

save_metrics <- function(measure, pairs, threshold, network, surviving) {
  tv_metric("Conectividade média", mean(pairs$value), description = paste0(
    LABELS[[measure]], if (nrow(pairs) > 1) {
      paste0(" em ", nrow(pairs), " pares; de ", tv_number(min(pairs$value)), " a ", tv_number(max(pairs$value)))
    }
  ))
  tv_metric("Parte que sobrevive sem fase zero", surviving, "%", if (is.na(surviving)) {
    "O acoplamento é fraco demais para dizer"
  } else if (any(pairs$linked)) {
    "Do acoplamento dos pares ligados"
  } else {
    "Do acoplamento de todos os pares, porque nenhum passa do limiar"
  })
  tv_metric("Densidade da rede", 100 * network$density, "%", paste0("Pares acima de ", tv_number(threshold$value)))
  tv_metric("Eficiência global da rede", network$efficiency, NULL, "1 quando todos os canais se ligam diretamente.")
  tv_metric("Agrupamento médio", network$clustering, NULL, "Com que frequência dois vizinhos de um canal também se ligam.")
  if (any(pairs$linked)) tv_metric("Caminho médio", network$path, "ligações")
  tv_metric("Limiar da rede", threshold$value, description = threshold$source)
}

LABELS <- c(
  coerencia = "Coerência ao quadrado", icoh = "Coerência imaginária", pli = "PLI", wpli = "wPLI",
  wpli_dc = "wPLI² sem viés", plv = "PLV", correlacao = "Correlação dos envelopes",
  envelope_ortho = "Correlação dos envelopes ortogonalizados"
)

ENVELOPES <- c("correlacao", "envelope_ortho")

# The recording without the channels that were computed from their neighbours.
chosen_recording <- function() {
  recording <- tv_chosen_signal()
  replaced <- recording$channels$label %in% recording$preprocessamento$canaisRepostos
  if (any(replaced)) {
    tv_warn(
      "Ficaram de fora os canais repostos por interpolação, que por construção se parecem com os vizinhos: ",
      tv_enumeration(recording$channels$label[replaced]), "."
    )
  }
  with_enough(recording, !replaced)
}

with_enough <- function(recording, kept) {
  recording$channels <- recording$channels[kept, ]
  if (nrow(recording$channels) < 2) tv_fail("São precisos pelo menos dois canais com sinal próprio. Escolha outros canais.")
  recording
}

band_within <- function(rate) {
  bands <- tv_eeg_bands()
  name <- tv_param("banda")
  wide <- name == "ampla"
  band <- if (wide) c(min(bands$low), max(bands$high)) else unlist(bands[tolower(bands$name) == name, c("low", "high")])
  if (band[2] >= rate / 2) {
    tv_fail(
      "Esta banda vai até ", tv_number(band[2]), " Hz, e com ", tv_number(rate, 6), " amostras por segundo o registro só alcança ",
      tv_number(rate / 2, 6), " Hz. Escolha uma banda mais baixa."
    )
  }
  list(low = band[[1]], high = band[[2]], text = paste0(
    if (wide) "todas as bandas" else paste("banda", name), ", ", tv_number(band[1]), " a ", tv_number(band[2]), " Hz"
  ))
}

# The waves for a measure, with only the epochs and channels that have a signal.
measured_waves <- function(recording, stretches, band, measure) {
  read <- if (measure %in% ENVELOPES) tv_analytic_waves else tv_epoch_waves
  window <- tv_param("janela_seg")
  if (window * band$low < 1 && !measure %in% ENVELOPES) {
    tv_warn(
      "Uma época de ", tv_number(window), " s não contém um ciclo inteiro das ondas mais lentas desta banda, que ficam de fora. ",
      "Use épocas de ", tv_number(1 / band$low), " s ou mais."
    )
  }
  found <- read(recording, stretches, window, band$low, band$high, function(share) {
    tv_progress(2 + 46 * share, "Lendo o registro")
  })
  labels <- recording$channels$label
  empty <- colSums(is.finite(found$waves[[1]])) == 0
  if (any(found$flat | empty)) {
    tv_warn("Ficaram de fora os canais sem sinal: ", tv_enumeration(labels[found$flat | empty]), ".")
  }
  found$channels <- with_enough(recording, !(found$flat | empty))$channels
  found$waves <- lapply(found$waves, function(x) x[, !(found$flat | empty), drop = FALSE])
  whole <- is.finite(rowSums(found$waves[[1]]))
  if (!all(whole)) {
    found$epochs <- sum(whole)
    missing <- colSums(!is.finite(found$waves[[1]]))
    worst <- found$channels$label[which.max(missing)]
    if (found$epochs < 2) {
      tv_fail("Faltam valores em quase todas as épocas. Deixe de fora os canais com falhas, a começar por ", worst, ".")
    }
    tv_warn(
      "Épocas deixadas de fora porque faltam valores: ", sum(!whole), ". O canal que mais falha é ", worst, ", em ", max(missing),
      " delas: se forem muitas, deixe-o de fora e execute de novo."
    )
    found$waves <- lapply(found$waves, function(x) x[whole, , drop = FALSE])
  }
  found
}

# Links that don't come from the brain: those of the reference, of channels that are there twice, and of channels that were
# computed from others without the file telling so.
warn_of_shared_signal <- function(recording, waves, pairs) {
  reference <- recording$preprocessamento$referencia$tipo
  together <- Reduce(`+`, lapply(waves, function(x) crossprod(Re(x)) + crossprod(Im(x))))
  average <- identical(reference, "media") || sum(together) < 1e-4 * sum(diag(together))
  if (average) {
    tv_warn(
      "Este registro usa a referência média, que põe um pouco de cada canal em todos os outros e assim cria ligações, também com ",
      "atraso. Compare com outra referência ou com um laplaciano antes de concluir."
    )
  } else if (identical(reference, "bipolar")) {
    tv_warn("Pares bipolares que dividem um eletrodo ficam ligados por construção.")
  }
  copies <- pairs[pairs$total > 0.999, ]
  if (nrow(copies)) {
    tv_warn(
      "Há canais com o mesmo sinal: ", tv_enumeration(utils::head(paste(copies$a, "com", copies$b), 5)),
      if (nrow(copies) > 5) ", entre outros", ". Escolha só um deles, ou as ligações contam duas vezes."
    )
  }
  channels <- ncol(together)
  # Few epochs can't tell how many signals there are.
  if (length(waves) * nrow(waves[[1]]) < channels) return(invisible())
  own <- tv_independent_signals(together)
  if (own + average + length(unique(copies$b)) < channels) {
    tv_warn(
      "Os ", channels, " canais trazem só ", own, " sinais independentes, como acontece depois de repor canais por interpolação ou ",
      "de retirar componentes. Isso também cria ligações: deixe de fora os canais que foram repostos."
    )
  }
}

# All pairs of channels, the strongest first, with what zero phase has in each.
pairs_of <- function(matrix, parts) {
  above <- which(upper.tri(matrix), arr.ind = TRUE)
  names <- rownames(matrix)
  pairs <- data.frame(
    from = above[, 1], to = above[, 2], a = names[above[, 1]], b = names[above[, 2]], value = matrix[above],
    total = parts$total[above], lagged = parts$lagged[above]
  )
  pairs[order(-pairs$value), ]
}

# Where the network begins: what the person wrote, else what chance ("reached") gives in the best of all pairs.
threshold_of <- function(values, chance) {
  # Type 6 is the one that a new value passes in 5% of cases, also after few surrogates.
  reached <- if (!is.null(chance)) stats::quantile(chance$highest, 0.95, names = FALSE, type = 6)
  if (!is.null(chance) && nrow(chance) < 20) {
    tv_warn("Com menos de 20 surrogatas, o nível do acaso sai baixo demais. Use 100 ou mais.")
  }
  written <- tv_param("limiar_grafo")
  if (!is.null(written)) {
    if (!is.null(reached) && written < reached) {
      tv_warn(
        "O limiar de ", tv_number(written), " fica abaixo do que o acaso alcança (", tv_number(reached), "): parte das ligações ",
        "da rede pode não existir."
      )
    }
    return(list(value = written, reached = reached, source = "Escolhido por você"))
  }
  if (!is.null(reached)) {
    return(list(value = reached, reached = reached, source = "Sem relação nenhuma, só em 5% das surrogatas algum par passa deste valor"))
  }
  tv_warn(
    "Sem limiar e sem surrogatas, a rede mostra o décimo mais forte dos pares. Isso sempre dá uma rede, mesmo onde só há ruído."
  )
  list(value = max(0, stats::quantile(values, 0.9, names = FALSE)), source = "O décimo mais forte dos pares")
}

# How much of the coupling is left without zero phase, in % of the linked pairs' sum, or of all when none is linked. NA
# where there is hardly more coupling than so few epochs show by chance.
surviving_share <- function(pairs, epochs) {
  if (any(pairs$linked)) pairs <- pairs[pairs$linked, ]
  if (mean(pairs$total) < 2 / epochs) return(NA_real_)
  100 * min(1, max(0, sum(pairs$lagged) / sum(pairs$total)))
}

report <- function(recording, found, band, measure, pairs, threshold, chance, surviving) {
  first <- pairs[1, ]
  linked <- sum(pairs$linked)
  c(
    paste0(
      if (nrow(pairs) == 1) {
        if (linked) "O par de canais passa" else "O par de canais não passa"
      } else if (linked == 0) {
        paste("Nenhum dos", nrow(pairs), "pares de canais passa")
      } else {
        paste(linked, "de", nrow(pairs), "pares de canais", if (linked == 1) "passa" else "passam")
      },
      " do limiar de ", tv_number(threshold$value), ".",
      if (linked > 2 && isTRUE(surviving >= 20)) {
        " Os eletrodos em volta de duas regiões ligadas também parecem ligados: pode haver menos conexões no cérebro do que pares na rede."
      }
    ),
    if (nrow(pairs) > 1) {
      paste0(
        "O mais forte é ", first$a, " com ", first$b, " (", sub("^Co", "co", LABELS[[measure]]), " de ",
        tv_number(first$value), "). Os valores vão de ", tv_number(min(pairs$value)), " a ", tv_number(first$value), "."
      )
    } else {
      paste0(first$a, " com ", first$b, ": ", sub("^Co", "co", LABELS[[measure]]), " de ", tv_number(first$value), ".")
    },
    if (!is.null(chance)) {
      paste0(
        "Sem relação nenhuma, a média seria ", tv_number(mean(chance$mean)), ", e só em 5% de ", nrow(chance), " surrogatas algum ",
        "par passa de ", tv_number(threshold$reached), "."
      )
    },
    if (is.na(surviving) && linked) {
      "O acoplamento dos pares ligados é fraco demais para dizer quanto dele sobrevive sem a fase zero."
    } else if (is.na(surviving)) {
      "Não há acoplamento que se distinga do ruído, com ou sem a fase zero."
    } else {
      paste0(
        "Do acoplamento ", if (linked) "dos pares ligados" else "de todos os pares", ", ", tv_number(surviving, 2),
        "% sobrevive quando a fase zero é descartada. ",
        if (surviving < 20) {
          "Quase tudo chega aos canais no mesmo instante, como faz uma só fonte vista por vários eletrodos."
        } else if (surviving < 60) {
          "O resto chega aos canais no mesmo instante, e pode vir de uma só fonte vista por vários eletrodos."
        } else {
          "A maior parte tem atraso, o que uma só fonte vista por vários eletrodos não explica."
        }
      )
    },
    if (measure == "wpli_dc") {
      "O wPLI sem viés estima um quadrado: 0,09 corresponde a um wPLI de 0,3. Valores negativos são ruído em torno de zero."
    },
    paste0(
      "Medido em ", found$epochs, " épocas de ", tv_number(tv_param("janela_seg")), " s, a ", tv_number(recording$rate, 6),
      " Hz (", band$text, ")."
    )
  )
}

# What all coupling of a pair is called, and what is left of it without zero phase.
part_names <- function(measure) {
  if (measure %in% ENVELOPES) LABELS[ENVELOPES] else c("Coerência ao quadrado, sem viés", "A mesma, sem fase zero")
}

# A point for each pair: on the diagonal all of its coupling has a lag, at the bottom none.
draw_survival <- function(pairs, measure) {
  names <- part_names(measure)
  tv_plot("O que sobrevive sem a fase zero", width = 7, height = 5.5, {
    limits <- c(min(0, pairs$total, pairs$lagged), max(0.1, pairs$total, pairs$lagged))
    tv_frame(limits, limits, names[1], names[2])
    graphics::segments(0, 0, limits[2], limits[2], lty = 2, col = graphics::par("col.axis"))
    colours <- grDevices::adjustcolor(tv_palette(2), 0.7)
    for (linked in c(FALSE, TRUE)) {
      own <- pairs[pairs$linked == linked, ]
      graphics::points(own$total, own$lagged, pch = if (linked) 16 else 1, col = colours[2 - linked])
    }
    named <- utils::head(pairs[pairs$linked, ], 20)
    if (nrow(named)) {
      labels <- paste0(tv_electrode(named$a), "–", tv_electrode(named$b))
      tv_name_points(named$total, named$lagged, labels, above = named$lagged < named$total / 2)
    }
    graphics::legend(
      "topleft", c("Na rede", "Abaixo do limiar"), pch = c(16, 1), col = colours, bty = "n", cex = 0.85
    )
  }, paste(
    "Um ponto para cada par de canais. Sobre a linha tracejada todo o acoplamento tem atraso; embaixo, todo ele chega aos dois",
    "canais no mesmo instante."
  ))
}

# The links between electrodes on a head seen from above.
draw_links <- function(channels, pairs, degree) {
  places <- tv_head(channels)$places
  strong <- utils::head(pairs[pairs$linked, ], 200)
  if (anyNA(places) || nrow(strong) == 0) return(invisible())
  at <- tv_flat_places(places)
  tv_plot("Rede", width = 6.5, height = 6.5, {
    tv_draw_head(places, numeric(nrow(places)))
    # Many lines are thinner, so that they can be told apart.
    widths <- (0.5 + 3 * strong$value / max(strong$value)) * min(1, sqrt(30 / nrow(strong)))
    same_moment <- strong$lagged < strong$total / 2
    graphics::segments(
      at[strong$from, 1], at[strong$from, 2], at[strong$to, 1], at[strong$to, 2], lwd = widths,
      lty = ifelse(same_moment, 2, 1), col = grDevices::adjustcolor(tv_palette(2)[1 + same_moment], 0.6)
    )
    graphics::points(at, pch = 21, bg = "white", cex = 0.6 + 1.4 * degree / max(degree))
    first <- order(-degree)
    tv_name_points(at[first, 1], at[first, 2] + 0.02, tv_electrode(channels$label)[first], rep(TRUE, length(first)))
  }, paste0(
    if (nrow(strong) == 1) "A ligação mais forte" else paste("As", nrow(strong), "ligações mais fortes"),
    ". Tracejadas em laranja, as que perdem mais da metade sem a fase zero. Círculos maiores têm mais ligações."
  ))
}

table_of <- function(pairs, measure) {
  table <- data.frame(pairs$a, pairs$b, pairs$value, pairs$total, pairs$lagged, ifelse(pairs$linked, "sim", "não"))
  names(table) <- c("Canal A", "Canal B", LABELS[[measure]], part_names(measure), "Na rede")
  # An envelope measure is one of the two parts itself.
  table[!duplicated(names(table))]
}

tv_run(analysis())
