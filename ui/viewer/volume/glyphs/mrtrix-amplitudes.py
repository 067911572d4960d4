"""Prints what MRtrix reads out of one voxel's coefficients, around each slice of a volume that lies obliquely."""
import json
import subprocess
import sys
from tempfile import TemporaryDirectory

import nibabel
import numpy as np

coefficients, affine, rings = json.load(sys.stdin)
affine = np.array(affine)
axes = affine[:3, :3] / np.linalg.norm(affine[:3, :3], axis=0)
with TemporaryDirectory() as folder:
    voxel = np.array(coefficients, dtype="f4").reshape(1, 1, 1, -1)
    nibabel.save(nibabel.Nifti1Image(voxel, affine), f"{folder}/fod.nii")
    np.savetxt(f"{folder}/directions.txt", np.array(rings).reshape(-1, 3) @ axes.T)
    subprocess.run(["sh2amp", "-quiet", "fod.nii", "directions.txt", "out.nii"], cwd=folder, check=True)
    json.dump(nibabel.load(f"{folder}/out.nii").get_fdata().ravel().tolist(), sys.stdout)
