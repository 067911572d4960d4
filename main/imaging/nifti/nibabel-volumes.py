"""Makes volumes of every kind in the folder given, and says how nibabel reads them and its own samples.

Prints a JSON list: path, and for a readable file its shape, place, statistics and the file with its float32
values.
"""
import glob
import itertools
import json
import os
import sys

import nibabel as nib
import numpy as np

folder = sys.argv[1]
random = np.random.default_rng(7)
found = []


def volume(name, version, order, dtype, shape, slope=1.0, inter=0.0, pair=False, gz=False, unit="unknown"):
    header = (nib.Nifti1Header if version == 1 else nib.Nifti2Header)(endianness=order)
    header.set_data_shape(shape)
    header.set_data_dtype(dtype)
    header.set_slope_inter(slope, inter)
    header.set_zooms((1.5, 2, 2.5, 0.8)[: len(shape)])
    header.set_xyzt_units(unit)
    turned = nib.eulerangles.euler2mat(0.2, -0.4, 2.9) @ np.diag([1.5, 2, -2.5])
    place = header.set_sform if pair else header.set_qform
    place(nib.affines.from_matvec(turned, [-71.25, 3, 14]), code=1)
    kind = np.dtype(dtype).kind
    if kind == "f":
        values = random.normal(0, 1e5, shape)
    else:
        limits = np.iinfo(dtype)
        values = random.integers(limits.min, limits.max, shape, dtype=dtype, endpoint=True)
    values = np.asarray(values, np.dtype(dtype).newbyteorder(order)).tobytes(order="F")
    if not pair:
        header["magic"] = b"n+%d" % version + bytes(header["magic"])[3:]
        header["vox_offset"] = 352 if version == 1 else 544
    start = header.binaryblock + bytes(4)
    opened = nib.openers.Opener
    ending = ".gz" if gz else ""
    path = os.path.join(folder, name + (".img" if pair else ".nii") + ending)
    with opened(path, "wb") as file:
        file.write(values if pair else start + values)
    if pair:
        with opened(path.replace(".img", ".hdr"), "wb") as file:
            file.write(start)
    expect(path)


def expect(path):
    version = 2 if "v2-" in path or "nifti2" in path else 1
    kinds = [nib.Nifti1Image, nib.Nifti1Pair] if version == 1 else [nib.Nifti2Image, nib.Nifti2Pair]
    image = kinds[".img" in path].from_filename(path)
    header = image.header
    values = os.path.join(folder, f"{len(found)}.f32")
    voxels = image.get_fdata().astype("<f4").ravel(order="F")
    voxels.tofile(values)
    first = voxels[: np.prod(image.shape[:3])].astype(float)
    first = first[np.isfinite(first)]
    mm = {"meter": 1000, "micron": 0.001}.get(header.get_xyzt_units()[0], 1)
    found.append(
        {
            "path": path,
            "shape": image.shape,
            "affine": (np.diag([mm, mm, mm, 1]) @ image.affine).tolist(),
            "placed": bool(header["sform_code"] > 0 or header["qform_code"] > 0),
            "spacing": [float(size) for size in header.get_zooms()[:3]],
            "values": values,
            "stats": [first.min(), first.max(), first.mean(), first.std(), np.count_nonzero(first)],
        }
    )


types = "u1 i1 i2 u2 i4 u4 f4 f8 i8 u8".split()
for version, order, dtype, pair in itertools.product((1, 2), "<>", types, (False, True)):
    name = f"v{version}-{'little' if order == '<' else 'big'}-{dtype}"
    volume(name, version, order, dtype, (5, 4, 3), pair=pair, gz=dtype in ("i2", "f4"))
for order, dtype in itertools.product("<>", types):
    name = f"scaled-{'little' if order == '<' else 'big'}-{dtype}"
    volume(name, 1, order, dtype, (5, 4, 3, 2), slope=0.3, inter=-1024)

for unit in ("meter", "micron"):
    volume(unit, 1, "<", "u1", (5, 4, 3), unit=unit)
    volume(f"v2-{unit}", 2, "<", "u1", (5, 4, 3), pair=True, unit=unit)

# Longer than 16 bits can say, as maps of surfaces are.
for version in (1, 2):
    volume(f"v{version}-long", version, "<", "i2", (40_000, 1, 1, 2))

samples = os.path.join(os.path.dirname(nib.__file__), "tests", "data")
for path in sorted(glob.glob(os.path.join(samples, "*.*"))):
    if path.endswith((".nii", ".nii.gz")) and "dconn" not in path:
        expect(path)
    else:
        found.append({"path": path})
print(json.dumps(found))
