# Which texts of a column are gaps: what nobody knew, answered or wrote down is no value. What wasn't done is a result, but among numbers a gap.

tv_is_gap_among_numbers <- function(values) {
  words <- words_of(values)
  is_gap_anywhere(values) | denies(words, paste(TOLD, DONE)) | grepl(paste0("^(n ?[^o]|nsa|s [a-z]|dk)$|^", tv_any_of(ABSENT)), words)
}

# "rows" says how many have each.
tv_is_gap_among_texts <- function(values, rows, heading = "") {
  words <- words_of(values)
  many <- rows >= 0.2 * sum(rows)
  denied <- denies(words, TOLD)
  denied[denied] <- !are_results(words[denied], c(words[!denied], words_of(heading)), many[denied])
  # "ND" may also be a group, or a state among others. "I" and "U" are unknown beside M and F, or yes and no.
  states <- all(grepl("^[a-z]{2}$", words)) && length(words) > 3
  answers <- paste(sort(setdiff(words, c("i", "u"))), collapse = "")
  is_gap_anywhere(values) | denied | grepl("^n[adi]$", words) & !many & !states | words %in% c("i", "u") & answers %in% c("fm", "ns", "ny")
}

# What denies a word that others say is a result: "sem resposta" beside "resposta parcial" or below "Resposta", and "unknown" beside "known". So is
# "não respondeu", as "no conocidas" for allergies, where many have it.
are_results <- function(words, others, many) {
  negated <- "^(un|des|(nao|no|not|sem|sin) (.* )?)([a-z]{4}).*"
  said <- vapply(sub(negated, "\\4", words), function(word) any(grepl(word, others, fixed = TRUE)), NA)
  grepl(negated, words) & (said | many & grepl(" (respo|conhec|conoc)", words))
}

# Marks without a word, abbreviations such as "N/D" and "NS/NR", and what programs write, as "#N/D", "#¡VALOR!" and "(vazio)".
is_gap_anywhere <- function(values) {
  text <- tv_without_accents(values)
  # "-" is a result where "+" is another.
  mark <- !grepl("[[:alnum:]+<>=%]", text) & !any(grepl("^[^[:alnum:]]*[+][^[:alnum:]]*$", text))
  mark | grepl("^#[^0-9 ]", text) | text %in% WRITTEN_FOR_NOTHING | grepl("^([ns] [acdinr]|ns n[cr])$", words_of(values))
}

WRITTEN_FOR_NOTHING <- c("(blank)", "(vazio)", "(vacio)", "<na>", "em branco", "en blanco", "k.a.")

# Small letters with a blank between words: "9 - Ignorado" and "[ignorado]" say the same.
words_of <- function(values) trimws(gsub("[^a-z0-9]+", " ", gsub("['\u2019]|^[0-9]+ ?[=:.)-]", "", tv_without_accents(values))))

# Whether texts deny that something was told, and say nothing else: "não informado", "prefer not to answer", "dado ausente", "unknown".
denies <- function(words, told) {
  found <- grepl(paste0("^(", tv_any_of(paste(DENIED, ABSENT, told, UNKNOWN, FILLING)), "( |$))+$"), words, perl = TRUE)
  for (some in c(paste(DENIED, ABSENT), told)) found[found] <- grepl(paste0("\\b", tv_any_of(paste(some, UNKNOWN)), "\\b"), words[found], perl = TRUE)
  found
}

# One of several words, as a pattern. "inform*" stands for all that begin so.
tv_any_of <- function(words) paste0("(", gsub("*", "[a-z]*", gsub(" ", "|", words, fixed = TRUE), fixed = TRUE), ")")

DENIED <- "nao no not n sem sin s dont didnt doesnt cant non ne pas sans kein* nicht"
ABSENT <- "recus* refus* declin* ausente* absent* perdid* falt* vazi* vaci*"
TOLD <- paste(
  "inf inform* info respo* answer* contest* sab* say soub* se sei know* conhec* conoc* lembr* recuerd* remember* regist* record* report* declar*",
  "stat* specif* especif* preench* dado* dato* data diz* dic* decir* dispon* avail* const* disclos* sure",
  "renseign* precis* repon* sait angabe* antwort* wei weiss erhoben"
)
DONE <- paste(
  "fez feit* hecho done realiz* perform* colet* colh* collect* medid* meas* test* apli* appli* aval* eval* assess* afer* solicit* result*",
  "amostra* muestra* sample*"
)
# These deny and tell at once.
UNKNOWN <- "unknown unavailable unspecified unreported undisclosed unk desconhec* desconoc* ignorad* ign missing unbekannt inconnu* fehlend manquant* nsp"
FILLING <- "se to foi do does did quis prefer* prefie* prefir* ha hay de em branco prontuario"
