# Small convolutional networks that learn to tell two diagnoses apart from the participants' volumes.

# Cross-validates such a network with the parameters that its cards share. It sees slices of the volumes (2 dimensions) or cubes
# (3); with "varied" training changes the cubes a little in each pass. Gives the probability that each participant, unseen, is a
# case, with what tv_show_volume_classifier() needs besides. That of slices is learnt too: in each fold, from what networks say of
# those who train without having seen them.
tv_validate_network <- function(dimensions, varied = FALSE) {
  tv_require_python("torch", "numpy")
  people <- tv_diagnosed_files(tv_param("coluna_desfecho"), tv_param("coluna_id"))
  if (length(people$names) != 2) {
    tv_fail(
      "A coluna “", people$column, "” precisa ter duas categorias e tem ", length(people$names), ": ",
      tv_listed(people$names, 6), ". Escolha só os volumes de dois diagnósticos, ou outra coluna."
    )
  }
  tv_warn_of_scanners(people)
  fold <- tv_diagnosis_folds(people$class)
  size <- tv_param("tamanho")
  side <- tv_learning_side(people$files)
  file <- tempfile("volumes-")
  on.exit(unlink(file))
  person <- as.integer(people$person)
  foldings <- list(fold)
  slices <- NULL
  if (dimensions == 2) {
    slices <- tv_write_learned(people$files, file, "tv_learning_slices", size, side, tv_param("plano"), tv_param("n_fatias"))
    foldings <- c(foldings, lapply(seq_len(max(fold)), folds_within, fold, people$class))
  } else {
    tv_write_learned(people$files, file, "tv_learning_cube", size, side)
  }
  found <- tv_python("convolution.validate", list(
    pictures = file, size = rep(size, dimensions), slices = if (dimensions == 2) I(unname(slices)), case = people$class[person] - 1,
    foldings = I(lapply(foldings, `[`, person)), epochs = tv_param("epocas"), batch = tv_param("lote"),
    rate = tv_param("taxa_aprendizado"), seed = tv_param("seed"), varied = varied
  ), c(20, 95))
  case <- people$class == 2
  odds <- vapply(found, function(one) rowsum(unlist(one$odds), person)[, 1] / tabulate(person), numeric(length(case)))
  probability <- stats::plogis(odds[, 1])
  for (k in seq_len(ncol(odds) - 1)) {
    train <- fold != k
    probability[!train] <- tv_platt(odds[train, k + 1], case[train])(odds[!train, 1])
  }
  list(
    probability = matrix(probability), case = case, fold = fold, losses = found[[1]]$losses, people = people,
    outcome = list(no = people$names[1], yes = people$names[2])
  )
}

# Folds of those who train where fold k is tested; 0 for whom it tests.
folds_within <- function(k, fold, class) {
  train <- which(fold != k)
  count <- min(3, tabulate(class[train]))
  replace(numeric(length(fold)), train, tv_people_folds(class[train], train, count, tv_param("seed")))
}

# Leaves the results. "model" names the network, and "more" is what the text says besides.
tv_show_volume_classifier <- function(found, model, more = NULL) {
  tv_show_classifier(found$probability, found$case, found$people$column, found$outcome, 0.5, model, more)
  tv_plot("Erro ao longo do treino", tv_draw_losses(found$losses, "Erro (entropia cruzada)"), "Média das dobras. Quando o erro de quem não foi visto sobe, a rede decora.")
  tv_list_predictions(cbind(1 - found$probability, found$probability), found$people, found$fold, "Probabilidade", "Volumes")
  tv_save_learning_record(c("particionar", "treinar@dobra_de_treino", "avaliar"))
}

# "losses" has a fold in each element, and in it the error of those who train and of those who test in each epoch.
tv_draw_losses <- function(losses, ylab) {
  each <- vapply(losses, function(epochs) matrix(unlist(epochs), 2), matrix(0, 2, length(losses[[1]])))
  mean <- apply(each, 1:2, mean)
  colours <- tv_palette(2)
  tv_legend(c("Participantes de treino", "Participantes que a rede não viu"), colours, lty = 1)
  tv_frame(c(1, ncol(mean)), c(0, max(mean)), "Época", ylab)
  for (i in 1:2) graphics::lines(mean[i, ], col = colours[i], lwd = 2.5)
}
