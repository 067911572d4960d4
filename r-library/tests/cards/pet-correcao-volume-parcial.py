"""PET of regions with known activity, as a scanner sees it: pet-correcao-volume-parcial.py labels pet fwhm activity.

"fwhm" are three widths in mm, along x, y and z of the world; "activity" is that of label 0 and of each label after it.
Beyond the volume's end there is more of label 0."""
import sys
import nibabel
import numpy as np
from scipy.ndimage import gaussian_filter

labels_path, pet_path, fwhm, activity = sys.argv[1:]
labels = nibabel.load(labels_path)
fwhm, activity = (np.array(text.split(','), float) for text in (fwhm, activity))
along = ['LPI'.find(letter) + 'RAS'.find(letter) + 1 for letter in nibabel.aff2axcodes(labels.affine)]
sigma = fwhm[along] / 2.354820045 / labels.header.get_zooms()
seen = gaussian_filter(activity[np.asarray(labels.dataobj, int)], sigma, mode='constant', cval=activity[0], truncate=6)
nibabel.save(nibabel.Nifti1Image(seen, labels.affine), pet_path)
