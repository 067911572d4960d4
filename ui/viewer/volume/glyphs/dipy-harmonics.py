"""Prints the harmonics up to an order, as DIPY computes them, for directions given on the standard input."""
import json
import sys

import numpy as np
from dipy.core.geometry import cart2sphere
from dipy.reconst.shm import real_sh_descoteaux

lmax, directions = json.load(sys.stdin)
_, theta, phi = cart2sphere(*np.array(directions, dtype=float).reshape(-1, 3).T)
basis, _, _ = real_sh_descoteaux(lmax, theta, phi)
json.dump(basis.ravel().tolist(), sys.stdout)
