"""Writes recordings in several formats, and prints what MNE reads of each: rate, counts, checksums and marks."""
import os, sys, warnings
import mne
import numpy as np
from scipy.io import savemat
from support import meg

warnings.simplefilter('ignore')
mne.set_log_level('ERROR')
folder = sys.argv[1]
random = np.random.default_rng(1)


def show(name, raw, data=None):
    """Electrodes in microvolts, everything else as it is; marks in seconds from the first sample."""
    data = raw.get_data() if data is None else data
    electrodes = [channel['kind'] in (2, 202, 302, 402, 802, 902) for channel in raw.info['chs']]
    data = data * np.where(electrodes, 1e6, 1)[:, None]
    scale = np.abs(data).mean(1, keepdims=True) + 1e-30
    weighted = (data / scale * (np.arange(data.shape[1]) % 97 + 1)).sum(1)
    onset = duration = []
    if isinstance(raw, mne.io.BaseRaw):
        start = raw.first_time if raw.info['meas_date'] else 0
        # MNE tells a gap twice when the file marks it too.
        marks = {(round(mark['onset'] - start, 2), round(mark['duration'], 2), mark['description']) for mark in raw.annotations}
        onset, duration, _ = zip(*marks) if marks else ([], [], [])
    print(name, raw.info['sfreq'], *data.shape, len(onset), sum(onset), sum(duration), *scale[:, 0], *weighted)


# EEGLAB, with the samples inside, compressed, or beside
count, samples = 33, 700
data = random.normal(0, 20, (count, samples)).astype('f4')
channels = np.zeros(count, [('labels', 'O'), ('type', 'O'), ('X', 'f8'), ('Y', 'f8'), ('Z', 'f8')])
for i in range(count):
    channels[i] = (f'E{i}', 'EEG', 80 * np.cos(i), 80 * np.sin(i), 20)
kinds = [('latency', 'f8'), ('type', 'O'), ('duration', 'f8')]
eeg = dict(setname='repouso', subject='S01', nbchan=count, trials=1, pnts=samples, srate=250.0, xmin=0.0, xmax=2.8)
eeg['event'] = np.array([(1.0, 'início', 0.0), (250.5, 'boundary', 10.0), (600, 7, 0.0)], kinds)
eeg.update(data=data, chanlocs=channels)
savemat(f'{folder}/inside.set', {'EEG': eeg}, do_compression=True, appendmat=False)
savemat(f'{folder}/flat.set', eeg, appendmat=False)
savemat(f'{folder}/beside.set', {'EEG': dict(eeg, data='an old name.fdt')}, appendmat=False)
data.T.astype('<f4').tofile(f'{folder}/beside.fdt')
for name in ['inside', 'flat', 'beside']:
    show(f'{name}.set', mne.io.read_raw_eeglab(f'{folder}/{name}.set', preload=True))
epochs = data[:, :600].reshape(count, 3, 200).transpose(0, 2, 1)
nothing = np.zeros((0, 0))
savemat(f'{folder}/bare.set', {'EEG': dict(eeg, chanlocs=nothing, event=nothing)}, appendmat=False)
savemat(f'{folder}/epochs.set', {'EEG': dict(eeg, data=epochs, trials=3, pnts=200)}, appendmat=False)
# Cut from -0.2 to 0.6 s around three tones, 0.4 s apart, each with a picture shortly before and an answer after 0.25 s; all events go
# into every epoch
tones = [('tone', 100 + 100 * i, i) for i in range(3)]
others = [(name, at + later, i + count) for name, later, count in (('answer', 62, 3), ('picture', -5, 6)) for _, at, i in tones]
inside = [
    (latency - start + 200 * epoch + 1, name, 0, original + 1)
    for epoch, start in enumerate([50, 150, 250]) for name, latency, original in tones + others if 0 <= latency - start < 200
]
overlapping = dict(eeg, data=epochs, trials=3, pnts=200, xmin=-0.2, event=np.array(inside, [*kinds, ('urevent', 'f8')]))
savemat(f'{folder}/overlapping.set', {'EEG': overlapping}, appendmat=False)

# fNIRS as NIRx writes it: two of the three pairs were measured
exam = f'{folder}/exam'
os.mkdir(exam)
header = """[GeneralInfo]
Date="Fri, Aug 23, 2019"
Time="11:56:14.640"
Device="NIRScout"
NIRStar="15.2"
[ImagingParameters]
Wavelengths="760\t850"
SamplingRate=12.5
[Markers]
Events="#
0.80\t4\t10
3.20\t2\t40
#"
[DataStructure]
S-D-Key="1-1:1,1-2:2,1-3:3,"
S-D-Mask="#
1\t0\t1
#"
"""
light = random.uniform(0.1, 2, (2, 50, 3)).round(6)
texts = {'hdr': header, 'evt': '10\t0\t0\t1\t0\n40\t0\t1\t0\t0\n', 'set': '', 'tpl': '', '_config.txt': '', 'dat': ''}
texts['inf'] = '[Subject Demographics]\nname="A B"\nage=\ngender="F"\n'
for i in range(2):
    texts[f'wl{i + 1}'] = ''.join(' '.join(map(str, row)) + ' \n' for row in light[i])
for extension, text in texts.items():
    open(f'{exam}/NIRS{"" if extension[0] == "_" else "."}{extension}', 'w').write(text)
places = np.ones((3, 3))
probes = dict(index_c=np.array([[1, 1], [1, 3]]), coords_s3=places, coords_d3=places, coords_c3=places)
savemat(f'{exam}/NIRS_probeInfo.mat', {'probeInfo': {'probes': probes}})
nirx = mne.io.read_raw_nirx(exam)
nirx.annotations.duration[:] = 0
show('exam/NIRS.wl1', nirx)

# HOMER keeps the same in a MATLAB file
pairs = [[1, 1, 1, 1], [1, 1, 1, 2], [1, 3, 1, 1], [1, 3, 1, 2]]
marks = np.zeros((50, 2))
marks[10, 0] = marks[40, 1] = 1
homer = dict(t=np.arange(50)[:, None] / 12.5, d=nirx.get_data().T, s=marks, CondNames=np.array(['4', '2'], object))
homer['SD'] = dict(MeasList=np.array(pairs, float), Lambda=[760.0, 850.0])
savemat(f'{folder}/homer.nirs', homer, appendmat=False)
show('homer.nirs', nirx)
# At rest nothing is marked, and nothing needs a name.
rest = dict(homer, s=np.zeros((50, 1)))
del rest['CondNames']
savemat(f'{folder}/repouso.nirs', rest, appendmat=False)

# The formats of other MEG machines; the last channel is a clock that stops
counts = random.integers(-3000, 3000, (9, 400))
counts[-1] = np.arange(400) + 1
counts[-1, 350:] = 0
meg.write_ctf(f'{folder}/run.ds', counts)
show('run.ds', mne.io.read_raw_ctf(f'{folder}/run.ds', preload=True))
meg.write_kit(f'{folder}/yokogawa.sqd', counts)
show('yokogawa.sqd', mne.io.read_raw_kit(f'{folder}/yokogawa.sqd', stim=None, preload=True))
meg.write_bti(f'{folder}/4d', counts)
show('4d/c,rfDC', mne.io.read_raw_bti(f'{folder}/4d/c,rfDC', head_shape_fname=None, preload=True))

# FIF, in each number format, split, averaged and in epochs
kinds = ['grad', 'mag', 'eeg', 'eog', 'stim', 'ref_meg', 'misc'] + ['eeg'] * 30
names = [f'{kind} {i}' for i, kind in enumerate(kinds)]
info = mne.create_info(names, 500.0, kinds)
usual = {'grad': 1e-11, 'mag': 1e-12, 'ref_meg': 1e-12, 'stim': 1, 'misc': 1}
scales = np.array([usual.get(kind, 1e-5) for kind in kinds])
for channel, scale in zip(info['chs'], scales):
    channel['cal'] = scale / 1000
raw = mne.io.RawArray(random.normal(0, 1, (len(kinds), 15000)) * scales[:, None], info, first_samp=1500)
raw.set_meas_date(1_700_000_000.25)
raw.info['bads'] = [names[2]]
marks = ['a: b', 'BAD', 'BAD_ACQ_SKIP']
raw.set_annotations(mne.Annotations([4, 5.5, 5.8], [0.5, 0, 1.4], marks, raw.info['meas_date']))
for format in ['single', 'double', 'int', 'short']:
    path = f'{folder}/{format}_raw.fif'
    raw.save(path, fmt=format, buffer_size_sec=0.7, split_size='2MB')
    show(os.path.basename(path), mne.io.read_raw_fif(path, preload=True))
for channel in [raw.info['chs'][0]['ch_name']]:
    raw.rename_channels({channel: 'a name of more than fifteen letters'})
epochs = mne.make_fixed_length_epochs(raw, 2, preload=True)
epochs.save(f'{folder}/some-epo.fif')
data = epochs.get_data()
show('some-epo.fif', epochs, np.concatenate(data, 1))
averages = [epochs[:5].average('all'), epochs[5:].average('all')]
mne.write_evokeds(f'{folder}/some-ave.fif', averages)
show('some-ave.fif', averages[0], np.concatenate([average.data for average in averages], 1))
