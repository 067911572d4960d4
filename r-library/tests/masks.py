"""Does again with scipy what masks.R wrote into a folder. Prints what differs, and at last "compared"."""
import sys
import nibabel as nib
import numpy as np
from scipy import ndimage as nd


def read(name):
    return np.asarray(nib.load(f'{sys.argv[1]}/{name}.nii').dataobj)


def ball(radius):
    reach = range(-int(radius), int(radius) + 1)
    x, y, z = np.meshgrid(reach, reach, reach)
    return x**2 + y**2 + z**2 <= radius**2


def check(name, same):
    if not same:
        print(name)


mask, few = read('mask') > 0, read('few') > 0
for connectivity, rank in ((6, 1), (18, 2), (26, 3)):
    ours = read(f'components-{connectivity}').astype(int)
    theirs, count = nd.label(mask, nd.generate_binary_structure(3, rank))
    check(f'components {connectivity}', len(set(zip(ours.flat, theirs.flat))) == count + 1 == ours.max() + 1)
    check(f'order {connectivity}', (np.diff(np.bincount(ours.flat)[1:]) <= 0).all())
check('fill', (read('fill') == nd.binary_fill_holes(mask)).all())
check('surface', (read('surface') == (mask & ~nd.binary_erosion(mask))).all())
check('distance', np.allclose(read('distance'), nd.distance_transform_edt(~few, sampling=(1, 1.3, 2.5))))
for radius in (1, 2.5, 7):
    grown = read(f'dilate-{radius}') > 0
    check(f'dilate {radius}', (grown == nd.binary_dilation(few, ball(radius))).all())
    shrunk = nd.binary_erosion(grown, ball(radius), border_value=1)
    check(f'erode {radius}', (read(f'erode-{radius}') == shrunk).all())
    wide = nd.binary_closing(np.pad(few, 15), ball(radius))[15:-15, 15:-15, 15:-15]
    check(f'close {radius}', (read(f'close-{radius}') == wide).all())
print('compared')
