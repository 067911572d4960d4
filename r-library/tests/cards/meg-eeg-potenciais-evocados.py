"""Prints what MNE and scipy make of a recording with two conditions: a line each for the epochs that stay below a limit (µV),
the averages of both conditions, and the corrected p of their difference at each time and channel."""
import sys, warnings
import mne
import numpy as np
from scipy import stats

warnings.simplefilter('ignore')
mne.set_log_level('ERROR')
path, conditions, limit = sys.argv[1], sys.argv[2:4], float(sys.argv[4])
raw = mne.io.read_raw_edf(path, preload=True).drop_channels(['VEOG', 'HEOG', 'EEG T5'])
events, ids = mne.events_from_annotations(raw)
epochs = mne.Epochs(raw, events, {name: ids[name] for name in conditions}, -0.2, 0.8, (-0.2, 0), preload=True)
epochs.drop(np.abs(epochs.get_data()).max((1, 2)) > limit * 1e-6)
print(*(len(epochs[name]) for name in conditions))
for name in conditions:
    print(*(repr(float(value)) for value in epochs[name].average('all').data.ravel() * 1e6))
data = [epochs[name].get_data() for name in conditions]
t = stats.ttest_ind(*data, equal_var=False).statistic
error = [some.var(0, ddof=1).mean(1, keepdims=True) / len(some) for some in data]
p = 2 * stats.t.sf(abs(t), sum(error) ** 2 / sum(e ** 2 / (len(some) - 1) for e, some in zip(error, data)))
print(*(repr(float(value)) for value in mne.stats.fdr_correction(p)[1].ravel()))
