# The same uptake as a PET scanner with a resolution of 6 mm sees it.
labels <- tv_read_nifti(path("cabeca-rotulos.nii.gz"))
# In kBq/mL, of nothing, fluid, grey and white matter, ventricles and the lesion.
activity <- array(c(0, 2, 12, 4, 1, 18)[labels$data + 1], labels$dim)
seen <- tv_smooth(replace(labels, "data", list(activity)), 6)$data
# In steps of 0.05, as noise would not compress.
tv_write_nifti(
  array(round(20 * seen), labels$dim), path("borrada_pet.nii.gz"), labels, type = "uint16", scale = c(0.05, 0),
  description = "PET, made up"
)
write_json(list(Units = "kBq/mL", TracerRadionuclide = "F18"), "borrada_pet.json")
