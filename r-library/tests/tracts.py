"""For each bundle of tracts.R: how many lines follow it, how far they stray from their radius or from a straight
line and how far from its ends they end (mm, the worst line), and how far the two files differ."""
import sys

import numpy as np
from nibabel import streamlines

files = [streamlines.load(path).streamlines for path in sys.argv[1:]]
difference = max(np.abs(a - b).max() for a, b in zip(*files, strict=True))
found = {"arc": [], "straight": []}
for line in files[0]:
    if line[0, 0] > -1:
        radius = np.hypot(line[:, 0], line[:, 1])
        ends = [line[[0, -1], 0].min(), line[[0, -1], 1].min()]
        found["arc"].append((np.ptp(radius), max(map(abs, ends))))
    else:
        ends = np.sort(line[[0, -1], 1]) - (0, 30)
        found["straight"].append((np.ptp(line[:, 0]), np.abs(ends).max()))
for bundle, lines in found.items():
    print(bundle, len(lines), *np.max(lines, axis=0), difference)
