"""Signals of mixed tissue for a table of gradients, with dipy's own answers before them: mean, axial and radial
kurtosis, or the fraction of free water, the tissue's FA and a zero."""
import sys

import numpy as np
from dipy.core.gradients import gradient_table
from dipy.reconst.dki import DiffusionKurtosisModel
from dipy.reconst.fwdti import FreeWaterTensorModel
from dipy.sims.voxel import multi_tensor, multi_tensor_dki

table = np.loadtxt(sys.argv[1])
gradients = gradient_table(table[:, 0], table[:, 1:])
random = np.random.default_rng(1)


def angles():
    return [tuple(pair) for pair in random.uniform(0, 180, (2, 2))]


def tell(name, answers, signals):
    for row in np.column_stack([*answers, signals]):
        print(name, *row)


tissues = np.array([[0.0017, 0.0004, 0.0003], [0.0011, 0.0007, 0.0007]])
signals = np.array([
    multi_tensor_dki(gradients, tissues, S0=300, angles=angles(), fractions=[part, 100 - part], snr=None)[0]
    for part in random.uniform(20, 80, 30)
])
fit = DiffusionKurtosisModel(gradients).fit(signals)
tell("kurtosis", [fit.mk(), fit.ak(), fit.rk()], signals)

tissues = np.array([[0.0017, 0.0003, 0.0003], [0.003, 0.003, 0.003]])
signals = np.array([
    multi_tensor(gradients, tissues, S0=300, angles=angles(), fractions=[100 - water, water], snr=None)[0]
    for water in random.uniform(0, 80, 30)
])
fit = FreeWaterTensorModel(gradients).fit(signals)
tell("water", [fit.f, fit.fa, fit.f * 0], signals)
