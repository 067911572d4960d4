"""Prints the ocular factors that MNE finds in a recording: a line for each channel."""
import sys, warnings
import mne

warnings.simplefilter('ignore')
mne.set_log_level('ERROR')
raw = mne.io.read_raw_edf(sys.argv[1], preload=True)
raw.set_channel_types({'VEOG': 'eog', 'HEOG': 'eog'}).set_eeg_reference([])
model = mne.preprocessing.EOGRegression(picks='eeg', picks_artifact='eog').fit(raw)
for row in model.coef_:
    print(*(repr(float(value)) for value in row))
