source("support/run.R")
source("support/python.R")
source("support/pictures.R")
install_model("synthstroke", "stroke.py", "model.safetensors")
python <- warm_python("stroke")

# The network sees which voxels are brighter and not by how much, so plain steps come back as they are.
found <- vapply(c(pictures(sign)[1:2], pictures(identity)[3]), function(picture) {
  results <- run_card("lesao-avc-volumetria", picture$path, margem_recorte = 50)
  labels <- tv_read_nifti(file_named(results, "Tecidos e lesões"))
  expect_near(results$metrics$`Volume da lesão (mL)`, sum(labels$data == 5) * prod(labels$spacing) / 1000)
  mean(labels$data == ifelse(picture$lesion, 5, 1))
}, 0)
stopifnot(found >= c(1, 1, 0.995))

# What the network is given, beside what other programs make of the same images.
steps <- functions_of("lesao-avc-volumetria")
for (kind in c("mr", "ct")) {
  file <- slab_of(c(mr = "cabeca-t2.nii.gz", ct = "implante_ct.nii.gz")[[kind]])
  expect_prepared(steps$prepared(tv_read_volume(file), kind == "ct"), file, kind)
}

expect_refusal("parece uma tomografia", "lesao-avc-volumetria", "implante_ct.nii.gz")
# Another kind of image, one from 0 to 1, and a CT without the scanner's -1024.
ct <- tv_read_volume(slab_of("implante_ct.nii.gz"))
others <- lapply(list(ct$data > 0, ct$data + 1024), function(data) tv_write_nifti(data, tempfile("ct-", fileext = ".nii.gz"), ct))
for (file in c("cabeca-t1.nii.gz", others)) {
  expect_refusal("não parece uma tomografia", "lesao-avc-volumetria", file, modalidade = "ct")
}
