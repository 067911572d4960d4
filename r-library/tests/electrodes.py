"""Writes a recording of 30 electrodes in four formats, and prints what MNE and scipy make of it: a name and numbers a line."""
import sys, warnings
import mne
import numpy as np
from scipy import signal
from scipy.io import savemat

warnings.simplefilter('ignore')
mne.set_log_level('ERROR')
folder = sys.argv[1]
random = np.random.default_rng(3)
names = 'Fp1 Fp2 F7 F3 Fz F4 F8 FC5 FC1 FC2 FC6 T7 C3 Cz C4 T8 CP5 CP1 CP2 CP6 P7 P3 Pz P4 P8 PO3 PO4 O1 Oz O2'.split()
rate, samples = 200, 4000


def show(name, *values):
    print(name, *np.concatenate([np.ravel(value) for value in values]))


# Brownish noise that neighbours share, in volts
montage = mne.channels.make_standard_montage('standard_1020')
places = montage.get_positions()['ch_pos']
spread = np.array([[np.exp(-np.linalg.norm(places[a] - places[b]) / 0.05) for a in names] for b in names])
data = spread @ signal.lfilter([1], [1, -0.95], random.normal(0, 3e-6, (len(names), samples)))
info = mne.create_info(names, rate, 'eeg')
raw = mne.io.RawArray(data.astype('f4'), info).set_montage(montage)
onsets = np.array([0.05, 2.5, 5.003, 7.5, 11, 19.5])
raw.set_annotations(mne.Annotations(onsets, 0, ['a', 'a', 'b', 'a', 'b', 'b']))
raw.save(f'{folder}/cap_raw.fif', overwrite=True)
raw = mne.io.read_raw_fif(f'{folder}/cap_raw.fif', preload=True)
show('fif', [channel['loc'][:3] * 1e3 for channel in raw.info['chs']])

# The same places as EEGLAB and BrainVision keep them
x, y, z = np.array([places[name] for name in names]).T * 1e3
places_of = np.zeros(len(names), [('labels', 'O'), ('X', 'f8'), ('Y', 'f8'), ('Z', 'f8')])
for i, name in enumerate(names):
    places_of[i] = name, y[i], -x[i], z[i]
savemat(f'{folder}/cap.set', {'EEG': dict(
    setname='', nbchan=len(names), trials=1, pnts=samples, srate=float(rate), xmin=0., xmax=20., event=np.zeros((0, 0)),
    data=(data * 1e6).astype('f4'), chanlocs=places_of,
)}, appendmat=False)
show('set', [channel['loc'][:3] * 1e3 for channel in mne.io.read_raw_eeglab(f'{folder}/cap.set').info['chs']])
with open(f'{folder}/cap.vhdr', 'w') as header:
    header.write(f'''Brain Vision Data Exchange Header File Version 1.0
[Common Infos]
DataFile=cap.eeg
MarkerFile=cap.vmrk
DataFormat=BINARY
DataOrientation=MULTIPLEXED
NumberOfChannels=3
SamplingInterval=5000
[Binary Infos]
BinaryFormat=INT_16
[Channel Infos]
Ch1=Fp1,,0.1,µV
Ch2=C4,,0.1,µV
Ch3=VEOG,,0.1,µV
[Coordinates]
Ch1=1,-90,-72
Ch2=1,45,0
Ch3=0,0,0
''')
np.zeros(300, '<i2').tofile(f'{folder}/cap.eeg')
with open(f'{folder}/cap.vmrk', 'w') as marks:
    marks.write('Brain Vision Data Exchange Marker File, Version 1.0\n[Common Infos]\nDataFile=cap.eeg\n[Marker Infos]\n')
read = mne.io.read_raw_brainvision(f'{folder}/cap.vhdr')
show('vhdr', [channel['loc'][:3] * 1e3 for channel in read.info['chs'][:2]])
easy = mne.channels.make_standard_montage('easycap-M1').get_positions()['ch_pos']
show('easycap', [easy[name] / np.linalg.norm(easy[name]) for name in names])

# The sphere comes from the R side, so that both have the same one.
sphere = np.array([float(value) for value in sys.argv[2:6]]) / 1e3 if len(sys.argv) > 2 else None
if sphere is not None:
    mended = raw.copy()
    mended.info['bads'] = ['C3', 'Oz']
    mended.interpolate_bads(origin=sphere[:3])
    show('mended', mended.get_data(['C3', 'Oz'])[:, ::500] * 1e6)
    prepared = raw.copy().filter(0.5, 45)
    prepared.info['bads'] = ['C3', 'Oz']
    good = prepared.get_data([name for name in names if name not in ['C3', 'Oz']]).mean(0)
    prepared.interpolate_bads(origin=sphere[:3])
    show('prepared', (prepared.get_data() - good)[:, ::500] * 1e6)
    density = mne.preprocessing.compute_current_source_density(raw, sphere=tuple(sphere))
    show('density', density.get_data()[:, 100])

# Epochs: the first event and the last lie too near the ends.
events, codes = mne.events_from_annotations(raw, {'a': 1, 'b': 2})
epochs = mne.Epochs(raw, events, codes, -0.2, 0.8, baseline=(-0.2, 0), preload=True)
show('count', [len(epochs)])
show('averages', [epochs[name].average().data[:, ::50].T * 1e6 for name in 'ab'])

# Windows, and recursive sections run over the signal both ways
uneven = np.arange(4000) ** 2 % 101 + 50.
for window, taps in [('hamming', 265), ('hann', 249), ('blackman', 401)]:
    show(window, signal.firwin(taps, 11.25, window=window, fs=200)[::30])
for order in [4, 3]:
    band = zip([0.5, 30], ['high', 'low'])
    sections = np.vstack([signal.butter(order, edge, kind, output='sos', fs=rate) for edge, kind in band])
    show(f'butterworth{order}', signal.sosfiltfilt(sections, uneven, padlen=1500)[1500:2500:100])
    settled = signal.sosfilt_zi(sections) * uneven[0]
    show(f'causal{order}', signal.sosfilt(sections, uneven, zi=settled)[0][::400])
