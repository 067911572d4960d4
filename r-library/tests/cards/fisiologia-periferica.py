"""Judges heartbeats: "beats FILE RATE" prints where MNE finds them in the column ECG (s), "spectrum FILE" scipy's
periodogram of the columns time and interval at the frequencies in the column frequency."""
import csv, sys, warnings
import numpy as np

with open(sys.argv[2]) as file:
    rows = list(csv.DictReader(file))
column = lambda name: np.array([float(row[name]) for row in rows if row[name]])

if sys.argv[1] == 'beats':
    import mne
    warnings.simplefilter('ignore')
    mne.set_log_level('ERROR')
    rate = float(sys.argv[3])
    raw = mne.io.RawArray(column('ECG')[np.newaxis] * 1e-3, mne.create_info(['ECG'], rate, 'ecg'))
    found = mne.preprocessing.find_ecg_events(raw)[0][:, 0] / rate
else:
    from scipy.signal import lombscargle
    interval = column('interval')
    found = lombscargle(column('time'), interval - interval.mean(), 2 * np.pi * column('frequency'))
print(*(repr(float(value)) for value in found))
