# What a card gets of its parameters, as the interface has declared them.

source("support/run.R", encoding = "UTF-8")

option <- function(value) list(value = value, label = toupper(value))
declared <- list(
  list(name = "n", label = "N", type = "integer", default = 5, min = 1, max = 9, required = TRUE),
  list(name = "bandas", label = "Bandas", type = "multiselect", default = c("a", "b"), options = list(option("a"), option("b"))),
  list(name = "salvar", label = "Salvar", type = "boolean", default = TRUE)
)
given <- function(...) tv_init(list(declared = declared, params = list(...)))

given()
stopifnot(tv_param("n") == 5, tv_param("bandas") == c("a", "b"), tv_param("salvar"), is.null(tv_param("idade-min")))
given(bandas = list(), n = "7")
stopifnot("an emptied choice is empty" = is.null(tv_param("bandas")), tv_param("n") == 7L)
given(n = 10, bandas = "c")
stopifnot(
  grepl("a partir de 1 até 9", try(tv_param("n"), silent = TRUE)),
  grepl("Escolha entre: a, b", try(tv_param("bandas"), silent = TRUE))
)

# Without the application, the catalogue says it.
tv_init(list(script = "../scripts/glm-voxelwise.R", params = list()))
stopifnot(tv_param("alfa") == 0.05, tv_param("correcao") == "fdr")
