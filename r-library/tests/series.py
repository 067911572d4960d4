"""Does again with SciPy and NumPy what series.R wrote into a folder. Prints what differs, and at last "compared"."""
import sys
import nibabel as nib
import numpy as np
from scipy import fft


def read(name):
    return np.loadtxt(f'{sys.argv[1]}/{name}.txt', ndmin=2)


def check(name, ours, theirs, tolerance=1e-6):
    if ours.shape != theirs.shape or not np.allclose(ours, theirs, rtol=0, atol=tolerance):
        print(name)


data, columns = read('data'), read('columns')
for count in (len(data), len(data) - 1):
    cosines = fft.dct(data[:count], norm='ortho', axis=0)
    frequency = np.arange(count) / (2 * count * 2.5)
    cosines[(frequency < 0.01) | (frequency > 0.1)] = 0
    check(f'band of {count}', read(f'band-{count}'), fft.idct(cosines, norm='ortho', axis=0))

used = np.arange(len(data)) % 7 != 3
fit = np.linalg.lstsq(columns[used], data[used], rcond=None)[0]
check('projection', read('rest'), data - columns @ fit)

steps = np.sqrt((np.diff(data, axis=0) ** 2).mean(axis=1)) * 100 / data.mean()
check('dvars', read('dvars')[:, 0], steps)

written = nib.load(f'{sys.argv[1]}/series.nii.gz')
real = nib.load(sys.argv[2])
check('series', np.asarray(written.dataobj), np.asarray(real.dataobj), 1e-3)
if written.header.get_zooms() != real.header.get_zooms():
    print('zooms')
print('compared')
