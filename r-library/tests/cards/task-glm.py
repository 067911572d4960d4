"""Does again with NiPy and statsmodels what fmri-tarefa-glm.R wrote into a folder. Prints what differs, and at last "compared"."""
import sys
import nibabel as nib
import numpy as np
import pandas as pd
from nipy.modalities.fmri.hrf import ddspmt, dspmt, spmt
from statsmodels.api import GLS

folder, path = sys.argv[1:]

step = 0.01
grid = np.arange(-40, 140, step)
stimulus = np.zeros(len(grid))
for event in pd.read_csv(f'{folder}/events.csv').itertuples():
    long = max(event.duration, step)
    height = 1 if event.duration else 1 / step
    stimulus[(grid >= event.onset - 1e-9) & (grid < event.onset + long - 1e-9)] += event.weight * height
ours = pd.read_csv(f'{folder}/regressors.csv').to_numpy()
for column, shape in enumerate([spmt, dspmt, ddspmt], 1):
    course = np.convolve(stimulus, shape(np.arange(0, 32, step)))[:len(grid)]
    if np.corrcoef(np.interp(ours[:, 0], grid, course), ours[:, column])[0, 1] < 0.999:
        print('regressor', column)

design = pd.read_csv(f'{folder}/design.csv')
weights = np.zeros(design.shape[1])
weights[:2] = 0.5, -1
series = np.asarray(nib.load(path).dataobj, dtype=float)
effect, error = (nib.load(f'{folder}/{name}.nii.gz').get_fdata() for name in ('efeito', 'erro'))
places = np.arange(len(design))
sigma = 0.4 ** np.abs(places[:, None] - places)
for voxel in np.argwhere(error > 0)[::400]:
    signal = series[tuple(voxel)]
    test = GLS(100 * signal / signal.mean(), design.to_numpy(), sigma=sigma).fit().t_test(weights)
    found = effect[tuple(voxel)], error[tuple(voxel)]
    if not np.allclose(found, (test.effect[0], test.sd[0, 0]), rtol=1e-6, atol=1e-6):
        print('voxel', voxel, found, test.effect, test.sd)
print('compared')
