source("support/python.R")
Sys.setenv(TV_LIB_DIR = normalizePath("../lib"))
folder <- tempfile("weights-")
dir.create(folder)
said <- ask_python("weights.py", folder)
stopifnot(
  identical(said[1:3], c("[1.5, -2.0]", "True", "True")),
  said[4] == "O modelo não pode rodar aqui, porque os pesos têm outra estrutura: falta “0.bias”.",
  said[5] ==
    "O modelo não pode rodar aqui, porque os pesos têm outra estrutura: “extra” não tem lugar; “0.weight” tem 3×2 em vez de 2×3.",
  # A file that would run code, one that was cut, and one of another kind.
  startsWith(said[6], "O arquivo de pesos “code.pt” está danificado ou não traz só pesos"),
  startsWith(said[7], "O arquivo de pesos “a.safetensors” está danificado"),
  startsWith(said[8], "O arquivo de pesos “page.pt” está danificado"),
  # A program that some versions of torch would run.
  grepl("programa TorchScript", said[9], fixed = TRUE), said[10] == "False",
  # A small file that would take much memory.
  grepl("muitas vezes o seu tamanho", said[11])
)
