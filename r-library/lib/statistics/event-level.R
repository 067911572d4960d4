# Which value of an outcome says that somebody's time ended: with the death, the relapse, or whatever was waited for.

# The value of a column that is the event, and another one, "" where there is none: list(event, other, sure). "sure" is FALSE where
# neither the values nor the heading settle it. NULL where more than two values leave it open.
tv_event_level <- function(data, column) {
  levels <- sort(unique(tv_labels(data[[column]])))
  meaning <- meaning_of(levels, column)
  found <- function(event, sure) list(event = c(event, "")[1], other = c(setdiff(levels, event), "")[1], sure = sure)
  ended <- says_ended(meaning)
  if (length(levels) > 1 && sum(ended %in% TRUE) == 1) return(found(levels[ended %in% TRUE], TRUE))
  if (length(levels) > 2) return(NULL)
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
  # "Abandonou" is the event of "abandono de tratamento", and "em tratamento" is not.
  named <- startsWith(tv_column_key(meaning), substr(tv_column_key(column), 1, 4))
  yes <- levels[if (!classes$sure && sum(named) == 1) named else meaning %in% classes$yes]
  no <- levels[meaning %in% classes$no]
  # All may have had the event, or nobody.
  alone <- identical(levels, "1") && !ended %in% TRUE
  if (!ended %in% FALSE || !classes$sure) return(found(yes, classes$sure && !alone))
  # Nobody knows whether "vital status = 1" is alive, or "censoring = 1" the event.
  indicator <- grepl(CENSORED, heading) && !grepl("(ad[oa]s?|ed)_", heading)
  vague <- !anyNA(suppressWarnings(as.numeric(levels))) && (state || indicator)
  found(if (vague) yes else no, FALSE)
}

# The table with two values in a column that only marks the events, with an X, a "sim" or their dates: who has no mark but a time is
# censored. Without a "time" who has none had no event, where an X marks them, most rows are empty or the others have a dash. "written" are
# the cells as the file has them: "Não informado" and "?" stay missing.
tv_marked_events <- function(data, column, time = NULL, written = data[[column]]) {
  labels <- tv_labels(data[[column]])
  marked <- !is.na(labels)
  dates <- any(marked) && !anyNA(tv_read_moments(unique(labels[marked]))$date)
  if (dates) labels[marked] <- "data"
  mark <- unique(labels[marked])
  censored <- !marked & !grepl("[\\p{L}\\p{N}?]", written, perl = TRUE)
  if (!is.null(time)) censored <- censored & !is.na(data[[time]])
  if (!any(censored) || length(mark) != 1 || FALSE %in% says_ended(c(mark, column)) || tv_reference_level(c("", mark)) == mark) return(data)
  if (is.null(time) && tolower(mark) != "x" && mean(censored) <= 0.5 && anyNA(written[censored])) return(data)
  tv_warn_first(
    "“", column, "” só tem ", if (dates) "datas" else paste0("“", mark, "”"), ", e ",
    if (is.null(time)) {
      tv_counted(sum(censored), "linha sem valor contou como sem o evento", "linhas sem valor contaram como sem o evento")
    } else {
      tv_counted(sum(censored), "linha sem valor contou como censurada", "linhas sem valor contaram como censuradas")
    },
    ". Se nelas não se sabe se o evento aconteceu, tire-as da tabela e execute de novo."
  )
  data[[column]] <- replace(labels, censored, if (is.null(time)) "não" else "censurado")
  data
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
ENDED <- "(obito|mort|morr|falec|fallec|muert|muri|exitus|defun|dead|death|died|deced|deceas|expire|gestorb|verstorb|event|recidiv|recorr|recur|relaps|recaid|progr|conv[ei]r|falh|fail)[a-z]*_"
LIVES <- "(ainda|aun|still|viv[oa]s?|vivientes?|viventes?|funcion[a-z]*|functioning|am_leben|en_vie|alive|living|lived|vital|sobreviv[a-z]*|sobrevida|superviv[a-z]*|surviv[a-z]*|vivants?|leb(t|end)|u?e?berleb[a-z]*)_"
ILL <- "(doenca|disease|enfermedad|maladie)_"
CENSORED <- "(cens|cnsr)[a-z]*_"
STATE <- "_(status|state|estad|situa|condi|desfecho|desenlace|outcome|evolu|result|seguim|follow)"

# Levels in words, where they or the heading have them: "1 - Sim", or 1 in "Status (1 = óbito, 2 = vivo)" and "Status (óbito=1, vivo=2)".
meaning_of <- function(levels, column) {
  # Beside "F" it may be "verdadeiro", unless the heading speaks of life.
  v_lives <- !"F" %in% toupper(levels) || grepl(paste0("_", LIVES), paste0("_", tv_column_key(column), "_"))
  vapply(levels, function(level) {
    if (grepl("^([0-9]+|\\p{L})$", level, perl = TRUE)) {
      before <- regmatches(column, regexec(paste0("(^|[^[:alnum:]])", level, " ?[=:-] ?([^0-9,;/)=:]+)"), column))[[1]]
      behind <- regmatches(column, regexec(paste0("([^0-9,;/(=:]+)[=:] ?", level, "($|[^[:alnum:]])"), column))[[1]]
      explained <- c(before[3], behind[2])
      if (!all(is.na(explained))) return(trimws(explained[!is.na(explained)][1]))
    }
    if (v_lives && toupper(level) == "V") return("vivo")
    sub("^[0-9]+ ?[=:.)-]+ ?(?=\\p{L})", "", level, perl = TRUE)
  }, "", USE.NAMES = FALSE)
}
