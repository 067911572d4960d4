source("support/run.R")

# Which of a study's differences beside the diagnosis are told.
diagnosis <- rep(c("controle", "paciente"), each = 12)
told <- function(site = "A", ...) {
  tv_init(list())
  people <- list(class = rep(1:2, each = 12), names = unique(diagnosis), column = "aparelho", data = data.frame(aparelho = diagnosis, ...))
  people$data$centro <- site
  found <- tv_warn_of_unlike_groups(people, amounts = list(list(values = moved, what = "no movimento", unit = "mm", why = "Compare iguais.")))
  stopifnot(found == (length(tv_first_words()) > 0))
  paste(tv_first_words(), collapse = "\n")
}
moved <- rep(1:12, 2) / 10
mostly <- replace(diagnosis, c(1, 24), c("paciente", "controle"))
stopifnot(
  told() == "", told(rep(c("A", "B"), 12)) == "", told(paste("centro", 1:24)) == "",
  grepl("(centro): “controle” vale para 11 de 12 em controle e 1 de 12 em paciente", told(mostly), fixed = TRUE),
  grepl("(Centro de coleta)", told(`Centro de coleta` = mostly, check.names = FALSE), fixed = TRUE),
  grepl("(scan_site)", told(scan_site = mostly), fixed = TRUE), told(tumor_site = mostly) == "",
  # Each centre has its own scanner.
  grepl("^[^(]*\\(scanner, centro\\): “CONTROLE” vale para 11 de 12[^(]*$", told(mostly, scanner = toupper(mostly)))
)
moved <- c(1:12, 2 * (7:18)) / 10
moved[3] <- NA
stopifnot(grepl("no movimento: a mediana é de 0,7 mm em controle e 2,5 mm em paciente. Compare iguais.", told(), fixed = TRUE))
