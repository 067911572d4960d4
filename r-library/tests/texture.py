"""Prints scikit-image's counts of neighbouring grey levels in a slice, a line for each direction:

texture.py volume.nii levels distance,angle distance,angle ..."""
import sys
import nibabel as nib
import numpy as np
from skimage.feature import graycomatrix

path, count, *directions = sys.argv[1:]
# Rows run along y there, and along x here. Level 0, outside the region, is counted and left out.
slice_ = np.asarray(nib.load(path).dataobj)[:, :, 0].T.astype(np.uint8)
for direction in directions:
    distance, angle = map(int, direction.split(','))
    found = graycomatrix(slice_, [distance], [np.deg2rad(angle)], levels=int(count) + 1, symmetric=True)
    print(*found[1:, 1:, 0, 0].ravel())
