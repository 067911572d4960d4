# Which value of an outcome says that somebody's time ended: with the death, the relapse, or whatever was waited for.

# The value of a column with one or two that is the event, and the other one, "" where there is none: list(event, other, sure). "sure"
# is FALSE where neither the values nor the heading settle it.
tv_event_level <- function(data, column) {
  levels <- sort(unique(tv_labels(data[[column]])))
  meaning <- meaning_of(levels, column)
  found <- function(event, sure) list(event = c(event, "")[1], other = c(setdiff(levels, event), "")[1], sure = sure)
  ended <- says_ended(meaning)
  if (length(levels) == 2 && sum(ended %in% TRUE) == 1) return(found(levels[ended %in% TRUE], TRUE))
  if (length(levels) == 2 && sum(ended %in% FALSE) == 1) return(found(levels[!ended %in% FALSE], TRUE))

  # From here on the values are answers, and the heading tells to what.
  heading <- paste0("_", tv_column_key(sub("\\(.*", "", column)), "_")
  ended <- says_ended(heading)
  state <- grepl(STATE, heading) || nchar(heading) < 5
  if (setequal(levels, 1:2)) {
    # 1 is yes and 2 is no, but tables of survival write 1 for censored and 2 for dead.
    return(found(if (ended %in% FALSE || is.na(ended) && state) "2" else "1", FALSE))
  }
  classes <- tv_two_classes(stats::setNames(list(meaning), column), column)
  yes <- levels[meaning %in% classes$yes]
  no <- levels[meaning %in% classes$no]
  # All may have had the event, or nobody.
  alone <- identical(levels, "1") && !ended %in% TRUE
  if (!ended %in% FALSE || !classes$sure) return(found(yes, classes$sure && !alone))
  # Nobody knows whether "vital status = 1" is alive, or "censoring = 1" the event.
  indicator <- grepl(CENSORED, heading) && !grepl("(ad[oa]s?|ed)_", heading)
  vague <- !anyNA(suppressWarnings(as.numeric(levels))) && (state || indicator)
  found(if (vague) yes else no, FALSE)
}

# What texts say of whoever they are about: TRUE that the time ended ("Óbito por AVC"), FALSE that it didn't ("Vivo", "sem recidiva",
# "event-free"), and NA neither, or both.
says_ended <- function(texts) {
  key <- paste0("_", tv_column_key(texts), "_")
  denied <- "_(nao|no|not|non|sem|sin|without|livres?|libres?|free)_?((de|da|do|of|from)_)?"
  key <- gsub(paste0(denied, "(", LIVES, "|", CENSORED, ")"), "_ENDED_", key)
  # Whatever somebody is free of would be the event.
  free <- "_[a-z]+(_free|frei)_|_(livres?|libres?|free)_(de|da|do|of|from)_.*|^_(sem|sin|sans|ohne|without)_.*"
  key <- gsub(paste0(denied, "(", ENDED, "|", ILL, ")|", free), "_LIVES_", key)
  ended <- grepl(paste0("_(ENDED_|", ENDED, ")"), key)
  lives <- grepl(paste0("_(LIVES_|", LIVES, "|", CENSORED, ")"), key)
  ifelse(ended == lives, NA, ended)
}

# Words as tv_column_key() has them, each with the "_" behind it.
ENDED <- "(obito|mort|morr|falec|fallec|muert|muri|dead|death|died|deced|deceas|expire|gestorb|verstorb|event|recidiv|recorr|recur|relaps|recaid|progr|falh|fail)[a-z]*_"
LIVES <- "(viv[oa]s?|vivientes?|viventes?|funcion[a-z]*|functioning|am_leben|en_vie|alive|living|lived|vital|sobreviv[a-z]*|sobrevida|superviv[a-z]*|surviv[a-z]*|vivants?|leb(t|end)|u?e?berleb[a-z]*)_"
ILL <- "(doenca|disease|enfermedad|maladie)_"
CENSORED <- "cens(or|ur)?[a-z]*_"
STATE <- "_(status|state|estad|situa|condi|desfecho|desenlace|outcome|evolu|result|seguim|follow)"

# Levels in words, where they or the heading have them: "1 - Sim", or 1 in "Status (1 = óbito, 2 = vivo)" and "Status (óbito=1, vivo=2)".
meaning_of <- function(levels, column) {
  vapply(levels, function(level) {
    if (grepl("^[0-9]+$", level)) {
      before <- regmatches(column, regexec(paste0("(^|[^0-9])", level, " ?[=:-] ?([^0-9,;/)]+)"), column))[[1]]
      behind <- regmatches(column, regexec(paste0("([^0-9,;/(=:]+)[=:] ?", level, "($|[^0-9])"), column))[[1]]
      explained <- c(before[3], behind[2])
      if (!all(is.na(explained))) return(trimws(explained[!is.na(explained)][1]))
    }
    sub("^[0-9]+ ?[=:.)-]+ ?(?=\\p{L})", "", level, perl = TRUE)
  }, "", USE.NAMES = FALSE)
}
