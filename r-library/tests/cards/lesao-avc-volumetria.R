source("support/run.R")
source("support/python.R")
source("support/pictures.R")
install_model("synthstroke", "stroke.py", "model.safetensors")
python <- warm_python("stroke")

# The network sees which voxels are brighter and not by how much, so plain steps come back as they are.
found <- vapply(c(pictures(sign)[1:2], pictures(identity)[3]), function(picture) {
  results <- run_card("lesao-avc-volumetria", picture$path, margem_recorte = 50)
  labels <- tv_read_nifti(file_named(results, "Tecidos e lesões"))
  expect_near(results$metrics$`Volume da lesão (mm³)`, sum(labels$data == 5) * prod(labels$spacing))
  mean(labels$data == ifelse(picture$lesion, 5, 1))
}, 0)
stopifnot(found >= c(1, 1, 0.995))

# What the network is given, beside what other programs make of the same images.
steps <- new.env(parent = globalenv())
code <- parse("../scripts/lesao-avc-volumetria.R", encoding = "UTF-8", keep.source = FALSE)
eval(code[-c(1, length(code))], steps)
for (kind in c("mr", "ct")) {
  file <- slab_of(c(mr = "cabeca-t2.nii.gz", ct = "implante_ct.nii.gz")[[kind]])
  expect_prepared(steps$prepared(tv_read_volume(file), kind == "ct"), file, kind)
}

expect_refusal("parece uma tomografia", "lesao-avc-volumetria", "implante_ct.nii.gz")
expect_refusal("acima de 80 HU", "lesao-avc-volumetria", "cabeca-t1.nii.gz", modalidade = "ct")
