source("../lib/trevalion.R", encoding = "UTF-8")

# The application is held to the same table.
cases <- utils::read.delim("codes-in-names.tsv", quote = "")
found <- tv_people_beside(cases$one, cases$other)
wrong <- !paste(found) == ifelse(cases$names == "unknown", "NA", cases$names)
if (any(wrong)) stop(paste(cases$one, cases$other, found)[wrong][1])

# What is made from a file is called after its person and visit, each once.
names <- c(
  "P05/V01/anat/T1.nii" = "P05_V01_T1.nii", "P05/V01/P05_T1.nii" = "P05_V01_T1.nii", "v2/P05/T1.nii" = "P05_T1.nii",
  "P05/V01_T1.nii" = "P05_V01_T1.nii", "V01/T1.nii" = "V01_T1.nii", "Paciente 7/visita 2/T1.nii" = "Paciente7_visita2_T1.nii",
  "sub-01/ses-2/anat/sub-01_ses-02_T1w.nii" = "sub-01_ses-02_T1w.nii", "sub-01/ses-2/T1.nii" = "sub-01_ses-2_T1.nii",
  "P05/antes/T1.nii" = "P05_antes_T1.nii", "antes/P05_T1.nii" = "P05_T1.nii", "P05/2024-01-31/T1.nii" = "P05_T1.nii",
  "P05/anat/T1.nii" = "P05_T1.nii", "dados/T1.nii" = "T1.nii"
)
stopifnot(identical(tv_name_with_person(names(names)), unname(names)))

# What a card is given besides: "thr25" is nobody, a transform tells what it was made from, and a field has that beside it.
folder <- file.path(tempfile("estudo-"), "saida")
dir.create(folder, recursive = TRUE)
record <- function(name, ...) {
  writeLines(tv_to_json(list(...)), file.path(folder, name))
  file.path(folder, name)
}
field <- record("campo-deformacao.json", movel = "P06_T1.nii", campo_direto = "campo-direto.nii.gz")
told <- function(...) {
  tv_init(list(inputs = list(), params = list()))
  tv_warn_of_companions(c(...))
  length(tv_warnings())
}
stopifnot(
  told("P05_T1.nii", "P06_mask.nii", "P05_bads.tsv", "P07_events.tsv") == 2, told("P05.nii", "thr25.nii", "cal_3101.dat") == 0,
  told("atlas.nii", "P05.nii", record("a.json", movel = "P06_T1.nii", referencia = "molde.nii")) == 1,
  told("P05.nii", record("b.json", movel = "P06_T1.nii", referencia = "P05_ct.nii")) == 0,
  told("P05.nii", file.path(folder, "campo-direto.nii.gz")) == 1, told("P06.nii", file.path(folder, "campo-direto.nii.gz")) == 0,
  told(record("sinal.json", origem = "P05_rest.fif"), "P06_bads.tsv") == 1
)

# On copied discs the folder above "DICOM" says whose they are, if it is a code; where several patients lie on one, both do.
# Elsewhere a folder "DICOM" holds whom a study examined.
discs <- file.path(tempfile("discos-"), c(
  "P05/DICOM/PA000001/ST000001/SE000003", "P07/DICOM/PA000001/ST1/SE3", "P07/DICOM/PA000002/ST1/SE3", "Exames/DICOM/PA000001/ST1/SE3",
  "P05/V02/DICOM/PA000001/ST1/SE3", "dados/DICOM/PA05/T1", "dados/DICOM/PA06/T1", "TEA2024/DICOM/P05/T1"
))
for (folder in discs) dir.create(folder, recursive = TRUE)
stopifnot(tv_folder_codes(file.path(discs, "IM01")) == c(
  "P05", "P07_PA000001", "P07_PA000002", "PA000001", "P05_V02", "PA05", "PA06", "P05"
))
