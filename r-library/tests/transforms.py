"""Does again with nibabel and scipy what a card wrote, and prints the largest differences of values and affines.

    transforms.py VOLUME GRID METHOD FILL RESULT TWELVE-NUMBERS
"""
import sys
import nibabel as nib
import numpy as np
from scipy.ndimage import map_coordinates

volume, grid, result = (nib.load(sys.argv[i]) for i in (1, 2, 5))
transform = np.vstack([np.array(sys.argv[6:], float).reshape(3, 4), [0, 0, 0, 1]])
lead = np.linalg.inv(transform @ volume.affine) @ grid.affine
places = np.indices(grid.shape[:3]).reshape(3, -1)
voxels = lead[:3, :3] @ places + lead[:3, 3:]
size = np.array(volume.shape[:3])[:, None]
inside = np.all((voxels >= -0.5) & (voxels <= size - 0.5), axis=0)
data = np.atleast_3d(volume.get_fdata())
found = np.asarray(result.dataobj).reshape(grid.shape[:3] + (-1,))
worst = 0
for i in range(found.shape[3]):
    one = data[..., i] if data.ndim == 4 else data
    expected = map_coordinates(one, voxels, order=int(sys.argv[3] == 'trilinear'), mode='nearest')
    expected[~inside] = float(sys.argv[4])
    worst = max(worst, abs(expected.reshape(grid.shape[:3]) - found[..., i]).max())
print(worst, abs(result.affine - grid.affine).max(), inside.mean())
