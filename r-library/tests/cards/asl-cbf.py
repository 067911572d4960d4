"""The difference between control and label that a flow of 60 mL/100 g/min leaves, as a part of M0:
asl-cbf.py kind duration delay efficiency.

Blood is labelled bit by bit while it flows by, or all at once (pasl), reaches the tissue, stays there, and loses its
label with the T1 of blood."""
import sys
from math import exp
from scipy.integrate import quad

kind = sys.argv[1]
duration, delay, efficiency = map(float, sys.argv[2:])
age = (lambda labelled: delay) if kind == 'pasl' else (lambda labelled: duration + delay - labelled)
arrived, _ = quad(lambda labelled: exp(-age(labelled) / 1.65), 0, duration, epsabs=1e-14, epsrel=1e-12)
blood = 1 / 0.9  # for each unit of signal of the tissue
print(repr(60 / 100 / 60 * 2 * efficiency * blood * arrived))
