"""What a PET scanner sees of tracers that flow from plasma into tissue: pet-cinetica.py plasma.tsv.

Each line that it prints is a tissue, by its rates K1, k2, k3 and k4 (mL/mL/min and 1/min), and its mean in each frame. The
file gets the plasma's curve, in minutes."""
import sys
import numpy as np
from scipy.integrate import odeint

TISSUES = [
    # The reference, and one compartment with R1 = 1.2 and 0.8, k2 = 0.18 and 0.12, and BP = 2 and 0.5.
    (.1, .15, 0, 0), (.12, .06, 0, 0), (.08, .08, 0, 0),
    # Two compartments with V = 3 and 5 mL/mL, and one that never lets go, with Ki = 0.02.
    (.1, .1, .1, .05), (.15, .15, .2, .05), (.1, .08, .02, 0),
]
DURATIONS = np.repeat([10, 30, 60, 120, 300], [6, 4, 5, 5, 15]) / 60


def plasma(t):
    """A bolus, as Feng (1993) describes it."""
    t = np.maximum(t, 0)
    return 100 * ((8.5 * t - .22 - .21) * np.exp(-4.1 * t) + .22 * np.exp(-.12 * t) + .21 * np.exp(-.01 * t))


def flow(state, t, k1, k2, k3, k4):
    free, bound, _ = state
    return [k1 * plasma(t) - (k2 + k3) * free + k4 * bound, k3 * free - k4 * bound, free + bound]


edges = np.concatenate([[0], np.cumsum(DURATIONS)])
for rates in TISSUES:
    total = odeint(flow, [0, 0, 0], edges, rates, rtol=1e-10, atol=1e-10, hmax=.05)[:, 2]
    print(*map(repr, map(float, np.diff(total) / DURATIONS)))

times = np.concatenate([np.arange(0, 3, .05), np.arange(3, 10, .5), np.arange(10, edges[-1] + 1, 5)])
np.savetxt(sys.argv[1], np.c_[times, plasma(times)], delimiter='\t', header='tempo\tplasma', comments='')
