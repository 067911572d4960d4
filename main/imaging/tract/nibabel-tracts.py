"""Makes tractograms in the folder given, and says how nibabel reads them and its own samples.

Prints a JSON list: path, and for a readable file the numbers of points, the names of the scalars, and the
files with the points and with the scalars, as 32-bit floats.
"""
import glob
import json
import os
import subprocess
import sys

import nibabel as nib
import numpy as np
from nibabel.streamlines import Tractogram

folder = sys.argv[1]
random = np.random.default_rng(5)
found = []


def expect(path):
    read = nib.streamlines.load(path).tractogram
    stem = os.path.join(folder, f"{len(found)}")
    points = read.streamlines.get_data().astype("<f4")
    points.tofile(stem + ".points")
    names, columns = [], [np.zeros((0, len(points)))]
    for name, values in read.data_per_point.items():
        values = values.get_data()
        many = values.shape[1] > 1
        names += [f"{name} {i + 1}" if many else name for i in range(values.shape[1])]
        columns.append(values.T)
    np.concatenate(columns).astype("<f4").tofile(stem + ".scalars")
    found.append({"path": path, "stem": stem, "counts": [len(line) for line in read.streamlines], "names": names})


lengths = [2, 1, 70, 5, 900, 3]
streamlines = [np.cumsum(random.normal(0, 1, (n, 3)), 0).astype("f4") + 60 for n in lengths]
scalars = {
    "fa": [random.random((n, 1)).astype("f4") for n in lengths],
    "direction": [random.random((n, 3)).astype("f4") for n in lengths],
}
properties = {"weight": [[1.0]] * len(lengths)}
turned = nib.affines.from_matvec(nib.eulerangles.euler2mat(0.2, -0.1, 0.3) @ np.diag([-2, 2, 1.5]), [90, -126, -72])
place = {
    "voxel_to_rasmm": turned,
    "voxel_sizes": nib.affines.voxel_sizes(turned),
    "dimensions": (91, 109, 91),
    "voxel_order": "".join(nib.aff2axcodes(turned)),
}
full = Tractogram(streamlines, properties, scalars, affine_to_rasmm=np.eye(4))
for name, tractogram in {"full.trk": full, "plain.trk": Tractogram(streamlines, affine_to_rasmm=np.eye(4))}.items():
    nib.streamlines.save(tractogram, os.path.join(folder, name), header=place)
    expect(os.path.join(folder, name))
written = os.path.join(folder, "nibabel.tck")
nib.streamlines.save(Tractogram(streamlines, affine_to_rasmm=np.eye(4)), written)
expect(written)
converted = os.path.join(folder, "mrtrix.tck")
subprocess.run(["tckconvert", "-quiet", written, converted], check=True)
expect(converted)

samples = os.path.join(os.path.dirname(nib.__file__), "tests", "data")
for path in sorted(glob.glob(samples + "/*.trk") + glob.glob(samples + "/*.tck")):
    try:
        expect(path)
    except Exception as error:
        found.append({"path": path, "error": str(error)})
print(json.dumps(found))
