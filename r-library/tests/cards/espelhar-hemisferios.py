"""Judges a mirrored volume with nibabel and scipy: espelhar-hemisferios.py before after [plane in mm].

Prints how far its values are from those at the mirrored places, the share of places compared, and whether both
are the same volume when stored alike."""
import sys
import nibabel as nib
import numpy as np
from nibabel.affines import apply_affine
from scipy.ndimage import map_coordinates

before, after = (nib.load(path) for path in sys.argv[1:3])
world = apply_affine(after.affine, np.indices(after.shape).reshape(3, -1).T)
if len(sys.argv) > 3:
    world[:, 0] = 2 * float(sys.argv[3]) - world[:, 0]
voxels = apply_affine(np.linalg.inv(before.affine), world)
inside = ((voxels > -1e-6) & (voxels < np.array(before.shape) - 1 + 1e-6)).all(1)
expected = map_coordinates(before.get_fdata(), voxels[inside].round(6).T, order=1)
canonical = [nib.as_closest_canonical(image) for image in (before, after)]
same = np.array_equal(*(image.get_fdata() for image in canonical)) and np.allclose(
    *(image.affine for image in canonical), atol=1e-5
)
print(np.abs(after.get_fdata().ravel()[inside] - expected).max(), inside.mean(), int(same))
