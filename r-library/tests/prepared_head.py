"""How far a head that a card prepared for a network is from what nibabel, scipy and skimage make of the same image."""
import sys

import nibabel
import numpy as np
from scipy.ndimage import map_coordinates
from skimage.exposure import equalize_hist

image, prepared, kind = sys.argv[1:]
image, prepared = nibabel.as_closest_canonical(nibabel.load(image)), nibabel.load(prepared)
assert nibabel.aff2axcodes(prepared.affine) == ('R', 'A', 'S')
assert np.allclose(prepared.header.get_zooms(), 1, atol=1e-5)
grid = np.indices(prepared.shape).reshape(3, -1)
lead = np.linalg.inv(image.affine) @ prepared.affine
data = image.get_fdata()
if kind == 'white':
    data = (data - data.min()) / (data.max() - data.min())
seen = map_coordinates(data, lead[:3, :3] @ grid + lead[:3, 3:], order=1, mode='nearest').reshape(prepared.shape)
if kind != 'white':
    if kind == 'ct':
        seen = seen.clip(0, 80)
    seen = equalize_hist(seen, 256)
    seen = (seen - seen.mean()) / seen.std()
print(abs(seen - prepared.get_fdata()).max())
