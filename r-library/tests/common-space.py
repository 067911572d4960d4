"""Lets dipy find the deformation between the same two volumes. Prints how far, on average within the labels, the places
where it reads the template lie from the true ones (mm), and how well the template's grey matter covers the scan's.

    common-space.py SCAN TEMPLATE TRUE-FIELD SCAN-LABELS TEMPLATE-LABELS
"""
import sys
import nibabel as nib
import numpy as np
from dipy.align.imwarp import SymmetricDiffeomorphicRegistration
from dipy.align.metrics import CCMetric

scan, template, true, labels, atlas = (nib.load(path) for path in sys.argv[1:6])
registration = SymmetricDiffeomorphicRegistration(CCMetric(3), [20, 20, 10])
mapping = registration.optimize(
    scan.get_fdata(), template.get_fdata(), scan.affine, template.affine
)
places = np.indices(template.shape).reshape(3, -1)
world = (template.affine[:3, :3] @ places + template.affine[:3, 3:]).reshape((3,) + template.shape)
found = np.stack([mapping.transform(axis, 'linear') for axis in world])
away = np.sqrt(((found - world - np.moveaxis(true.get_fdata(), 3, 0)) ** 2).sum(0))
labels = labels.get_fdata()
grey = mapping.transform(atlas.get_fdata(), 'nearest') == 2
print(away[labels > 0].mean(), 2 * (grey & (labels == 2)).sum() / (grey.sum() + (labels == 2).sum()))
