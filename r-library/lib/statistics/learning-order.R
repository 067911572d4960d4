# In which order a learning procedure prepares its data, trains and measures, and where the participants who test the model
# have already taught it something.
#
# A step is an operation, with "@" and a scope where it has one: "normalizar@dobra_de_treino".

OPERATIONS <- c(
  "selecionar_atributos", "normalizar", "imputar", "balancear", "harmonizar", "reduzir_dimensao", "particionar", "treinar",
  "avaliar"
)
SCOPES <- c("tabela_inteira", "dobra_de_treino")

# Leaves a run's steps, in their order, for the card that audits learning:
#   tv_save_learning_record(c("particionar", "normalizar@dobra_de_treino", "treinar@dobra_de_treino", "avaliar"))
tv_save_learning_record <- function(steps) {
  steps <- as_steps(steps)
  operations <- lapply(seq_len(nrow(steps)), function(i) {
    list(operacao = steps$operation[i], escopo = if (!is.na(steps$scope[i])) steps$scope[i])
  })
  path <- file.path(tv_out_dir(), "registro-aprendizado.json")
  tv_write_file(path, tv_to_json(list(operacoes = operations)))
  tv_save_file("Registro do aprendizado", path, "A ordem das operações, para o cartão que audita o aprendizado.", over = NA)
}

# The steps of such a record: a data frame of operation and scope (NA: none told).
tv_read_learning_record <- function(path) {
  content <- tryCatch(tv_read_json(path), error = function(e) NULL)
  operations <- if (is.list(content)) content$operacoes
  text <- function(value) if (is.null(value) || identical(value, NA)) "" else as.character(value)[1]
  steps <- if (is.list(operations)) {
    vapply(operations, function(each) {
      if (!is.list(each) || is.null(each$operacao)) return("")
      scope <- text(each$escopo)
      paste0(text(each$operacao), if (nzchar(scope)) paste0("@", scope))
    }, "")
  }
  if (length(steps) == 0 || any(steps == "")) {
    tv_fail(
      "“", basename(path), "” não é um registro de aprendizado. Escolha o registro-aprendizado.json que os cartões de ",
      "aprendizado deixam, ou escreva a ordem nos parâmetros."
    )
  }
  as_steps(steps)
}

# The steps of a text such as "particionar, normalizar@dobra_de_treino".
tv_learning_steps <- function(text) as_steps(strsplit(text, "[,;\n]+")[[1]])

# What each step did: a data frame of operation, scope, state ("sem vazamento", "vazou", "em aberto") and reason, in
# Portuguese.
tv_judge_steps <- function(steps) {
  inner <- steps$scope %in% "dobra_de_treino"
  partition <- match(TRUE, steps$operation == "particionar" & !inner)
  found <- vapply(seq_len(nrow(steps)), function(i) {
    operation <- steps$operation[i]
    before <- !is.na(partition) && i < partition
    whole <- steps$scope[i] %in% "tabela_inteira"
    if (operation == "particionar") return(c("sem vazamento", if (inner[i]) "Divide só quem treina." else "Separa treino e teste."))
    if (operation == "avaliar") {
      if (inner[i]) return(c("vazou", "O modelo foi medido em quem o treinou."))
      if (whole) return(c("vazou", "O modelo foi medido também em quem o treinou."))
      return(if (is.na(partition) || before) {
        c("em aberto", "Sem partição antes, não se sabe em quem o modelo foi medido.")
      } else {
        c("sem vazamento", "Vem depois da partição.")
      })
    }
    if (whole) return(c("vazou", "Usou a tabela inteira, também quem testa o modelo."))
    if (before) {
      return(if (inner[i]) {
        c("em aberto", "Foi declarada na dobra de treino, mas vem antes da partição.")
      } else {
        c("vazou", "Vem antes da partição, e usou também quem testa o modelo.")
      })
    }
    if (inner[i]) return(c("sem vazamento", "Só usou quem treina."))
    if (is.na(partition)) return(c("em aberto", "Sem escopo e sem partição, não se sabe quem ela usou."))
    # After the partition, training can't mean anything else.
    if (operation == "treinar") return(c("sem vazamento", "Vem depois da partição."))
    c("em aberto", "Vem depois da partição, mas sem escopo: pode ter usado também quem testa o modelo.")
  }, c(state = "", reason = ""))
  data.frame(steps, t(found))
}

as_steps <- function(steps) {
  steps <- gsub("[ _-]+", "_", trimws(tolower(steps)))
  steps <- gsub("_*@_*", "@", steps[steps != ""])
  if (length(steps) == 0) tv_fail("A ordem das operações está vazia. Escreva ao menos um passo, como particionar.")
  operation <- sub("@.*", "", steps)
  scope <- ifelse(grepl("@.", steps), sub("^[^@]*@", "", steps), NA)
  unknown <- c(setdiff(operation, OPERATIONS), setdiff(scope, c(SCOPES, NA)))
  if (length(unknown)) {
    tv_fail(
      "Na ordem das operações não conheço “", unknown[1], "”. As operações são ", tv_enumeration(OPERATIONS),
      "; depois de @ vem ", paste(SCOPES, collapse = " ou "), "."
    )
  }
  data.frame(operation, scope)
}
