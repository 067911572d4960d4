"""Does again with nibabel and scipy what a card did with a field, and prints the largest difference in parts of the
volume's range, and how much of the grid the volume covers.

    deformation-fields.py VOLUME TARGET FIELD RECORD DIRECTION METHOD RESULT
"""
import json
import sys
import nibabel as nib
import numpy as np
from scipy.ndimage import map_coordinates

volume, target, field = (nib.load(path) for path in sys.argv[1:4])
with open(sys.argv[4], encoding='utf-8') as record:
    matrix = np.array(json.load(record)['matriz_4x4'], float)
direction, method, result = sys.argv[5:8]


def through(matrix, places):
    return matrix[:3, :3] @ places + matrix[:3, 3:]


places = through(target.affine, np.indices(target.shape[:3]).reshape(3, -1))
if direction == 'para_movel':
    places = through(matrix, places)
voxels = through(np.linalg.inv(field.affine), places)
shift = [map_coordinates(field.get_fdata()[..., i], voxels, order=1, mode='nearest') for i in range(3)]
places = places + np.array(shift)
if direction == 'para_referencia':
    places = through(np.linalg.inv(matrix), places)
voxels = through(np.linalg.inv(volume.affine), places)
size = np.array(volume.shape)[:, None]
inside = np.all((voxels >= -0.5) & (voxels <= size - 0.5), axis=0)
data = volume.get_fdata()
expected = map_coordinates(data, voxels, order=int(method == 'trilinear'), mode='nearest')
expected[~inside] = 0
found = nib.load(result).get_fdata().ravel()
print(abs(expected - found).max() / np.ptp(data), inside.mean())
