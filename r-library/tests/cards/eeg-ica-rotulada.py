"""Takes out of a recording the components that a solution marks, with MNE, and prints how far the result lies from another
recording (µV), and the components that were taken out, from 0."""
import json, sys
from pathlib import Path

import mne, numpy as np

mne.set_log_level('ERROR')


def read(folder):
    header = json.loads((Path(folder) / 'sinal.json').read_text())
    names = [channel['label'] for channel in header['channels']]
    data = np.fromfile(Path(folder) / 'sinal.f32', np.float32).reshape(len(names), -1)
    return names, header['samplingRate'], data.astype(float)


solution, before, after = sys.argv[1:]
names, rate, data = read(before)
ica = mne.preprocessing.read_ica(solution)
types = ['eeg' if name in ica.ch_names else 'misc' for name in names]
raw = mne.io.RawArray(data * 1e-6, mne.create_info(names, rate, types))
ica.apply(raw)
print(abs(raw.get_data() * 1e6 - read(after)[2]).max())
print(*ica.exclude)
