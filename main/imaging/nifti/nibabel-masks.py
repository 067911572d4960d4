"""Reads a JSON list of volumes, as nibabel-volumes.py describes them, each with the mask written over it.

Prints how nibabel sees each mask.
"""
import json
import sys

import nibabel as nib
import numpy as np

seen = []
for volume in json.load(sys.stdin):
    mask = nib.Nifti1Image.from_filename(volume["mask"])
    labels = np.asarray(mask.dataobj)
    mm = {"meter": 1000, "micron": 0.001}.get(mask.header.get_xyzt_units()[0], 1)
    place = np.diag([mm, mm, mm, 1]) @ mask.affine
    seen.append(
        {
            "path": volume["path"],
            "placed": bool(np.allclose(place, volume["affine"], rtol=1e-6, atol=1e-4)),
            "spaced": bool(np.allclose(mask.header.get_zooms(), volume["spacing"])),
            "shape": labels.shape,
            "type": str(labels.dtype),
            "last": int(labels.ravel(order="F")[-1]),
            "sum": int(labels.sum()),
        }
    )
print(json.dumps(seen))
