"""Does again with scikit-learn and NumPy what confounds.R wrote into a folder. Prints what differs, and at last "compared"."""
import sys
import numpy as np
from scipy import fft
from sklearn.decomposition import PCA
from sklearn.preprocessing import StandardScaler


def read(name):
    return np.loadtxt(f'{sys.argv[1]}/{name}.txt', ndmin=2)


def check(name, ours, theirs, tolerance=1e-6):
    if ours.shape != theirs.shape or not np.allclose(ours, theirs, rtol=0, atol=tolerance):
        print(name)


def residuals(data, columns):
    return data - columns @ np.linalg.lstsq(columns, data, rcond=None)[0]


data, columns = read('data'), read('columns')
count = len(data)

pca = PCA(4, svd_solver='full').fit(StandardScaler().fit_transform(data))
scores = pca.transform(StandardScaler().fit_transform(data))
scores /= np.linalg.norm(scores, axis=0)
ours = read('components')
check('components', ours * np.sign((ours * scores).sum(0)), scores)
check('explained', read('explained')[:, 0], pca.explained_variance_ratio_)

# One regression on the confounds and on all cosines outside the band.
cosines = fft.idct(np.eye(count), norm='ortho', axis=0)
frequency = np.arange(count) / (2 * count * 2)
outside = cosines[:, (frequency < 0.01) | (frequency > 0.1)]
everything = np.hstack([outside, columns])
check('band', read('band'), residuals(data, everything))
left = count - np.linalg.matrix_rank(everything)

# One column for each censored volume.
censored = np.arange(count) % 11 == 5
spikes = np.eye(count)[:, censored]
kept = ~censored
check('censored', read('censored')[kept], residuals(data, np.hstack([spikes, columns]))[kept])
check('left', read('left')[0], np.array([left, count - censored.sum() - np.linalg.matrix_rank(columns)]))
print('compared')
