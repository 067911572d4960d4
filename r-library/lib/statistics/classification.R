# Two classes: which one is the case, and how well a score tells them apart.

YES <- c(
  "1", "true", "verdadeiro", "sim", "s", "yes", "y", "sí", "si", "positivo", "positive", "presente", "present", "caso",
  "casos", "case", "cases", "doente", "doentes", "enfermo", "enferma", "enfermos", "evento", "eventos", "event",
  "events", "óbito", "óbitos", "obito", "morte", "morto", "morta", "mortos", "morreu", "falecido", "falecida",
  "falecidos", "faleceu", "dead", "death", "deaths", "died", "deceased", "muerte", "muerto", "muerta", "muertos",
  "murió", "murio", "fallecido", "fallecida", "fallecidos", "falleció", "tratado", "tratada", "tratados", "tratamento",
  "treated", "treatment", "tratamiento", "intervenção", "intervention", "intervención"
)
CONTROL <- c(
  "controle", "controles", "control", "controls", "saudável", "saudáveis", "saudavel", "healthy", "sadio", "sadia",
  "sadios", "sano", "sana", "sanos", "placebo"
)
NO <- c(
  "0", "false", "falso", "não", "nao", "n", "no", "negativo", "negative", "ausente", "absent", CONTROL, "normal",
  "normais", "normales", "hc", "cn", "vivo", "viva", "vivos", "alive", "living", "sobreviveu", "sobrevivente",
  "survived", "survivor", "sobrevivió", "sobreviviente", "censurado", "censurada", "censurados", "censura", "censored",
  "untreated"
)

says_yes <- function(levels) plain_word(levels) %in% YES

# "Morto(a)" and "morto/a" are "morto".
plain_word <- function(levels) sub("[(/]a\\)?$", "", tolower(levels))

# Also "Não fumante" beside "Fumante", and "Controle saudável" or "Grupo controle".
says_no <- function(levels) {
  levels <- plain_word(levels)
  control <- paste(CONTROL, collapse = "|")
  levels %in% NO | grepl("^(não|nao|no|not|non|sem|sin|without)[ -]", levels) |
    grepl(paste0("^(", control, ")[ (]|[ -](", control, ")$"), levels)
}

# A column of two labels as TRUE and FALSE: list(is, yes, no, sure). Labels that tell by themselves ("sim",
# "0", "controle") are recognised; of two others the second in order counts as yes, and "sure" is FALSE. A
# column with one label only has an empty yes or no.
tv_two_classes <- function(data, column) {
  label <- trimws(as.character(data[[column]]))
  levels <- sort(unique(label))
  if (length(levels) == 0) tv_fail("A coluna “", column, "” não tem nenhum valor.")
  yes <- levels[says_yes(levels)]
  no <- levels[says_no(levels)]
  # Tables of survival write 1 for censored and 2 for dead.
  if (length(levels) == 2 && !"0" %in% levels) yes <- setdiff(yes, "1")
  sure <- length(yes) == 1 || length(no) == 1
  if (length(levels) > 2 || (length(levels) == 1 && !sure)) {
    tv_fail(
      "A coluna “", column, "” precisa ter duas categorias e tem ", length(levels), ": ",
      paste(utils::head(levels, 6), collapse = ", "), if (length(levels) > 6) "…",
      ". Filtre a tabela ou escolha outra coluna."
    )
  }
  if (length(yes) != 1) yes <- if (length(no) == 1) setdiff(levels, no) else levels[2]
  list(is = ifelse(is.na(label), NA, label %in% yes), yes = yes, no = setdiff(levels, yes), sure = sure)
}

# The category that others are compared with: one that says itself that it is the control, else the first.
tv_reference_level <- function(levels) c(levels[tolower(levels) %in% NO], levels[says_no(levels)], levels)[1]

# The area under the ROC curve: how often a case scores higher than one of the others. DeLong's interval.
tv_auc <- function(score, case, level = 0.95) {
  (1 + tv_rank_biserial(score[case], score[!case], level)) / 2
}

# The ROC curve as a data frame: a row for each threshold, from none called a case to all.
tv_roc <- function(score, case) {
  order <- order(score, decreasing = TRUE)
  last <- c(which(diff(score[order]) != 0), length(score))
  data.frame(
    threshold = c(Inf, score[order][last]),
    sensitivity = c(0, cumsum(case[order])[last] / sum(case)),
    specificity = c(1, 1 - cumsum(!case[order])[last] / sum(!case))
  )
}
