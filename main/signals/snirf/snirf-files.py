# Writes SNIRF recordings into a folder, and prints as JSON what MNE reads from them.
import json, sys, warnings
from pathlib import Path
import h5py, mne, numpy as np

warnings.simplefilter('ignore')
folder = Path(sys.argv[1])
SOURCES = np.array([[0., 0, 0], [30, 0, 5]])
DETECTORS = np.array([[10., 20, 0], [40, 20, 5], [70, 20, 0]])
PAIRS = [(1, 1), (1, 2), (2, 2), (2, 3)]
RATE, SAMPLES = 12.5, 400
text = lambda value: np.array(value, dtype=h5py.string_dtype())


def write(name, lists='groups', transposed=False, labels=True, kinds=('',) * 2, unit='', time='all', tags={}, clock=lambda t: t):
    columns = [(s, d, w + 1) for s, d in PAIRS for w in range(2)]
    t = np.arange(SAMPLES) / RATE
    data = np.stack([2 + s + d / 10 + w * np.sin(t * (s + d)) / 9 for s, d, w in columns], axis=1)
    with h5py.File(folder / name, 'w') as file:
        file['formatVersion'] = text('1.1')
        nirs = file.create_group('nirs')
        for tag, value in {
            'SubjectID': 'sub-01', 'MeasurementDate': '2024-05-06', 'MeasurementTime': '09:05:07',
            'LengthUnit': 'mm', 'TimeUnit': 's', 'FrequencyUnit': 'Hz', **tags,
        }.items():
            nirs[f'metaDataTags/{tag}'] = text(value)
        block = nirs.create_group('data1')
        block['dataTimeSeries'] = data.T if transposed else data
        block['time'] = clock(t) if time == 'all' else time
        fields = {
            'sourceIndex': [c[0] for c in columns], 'detectorIndex': [c[1] for c in columns],
            'wavelengthIndex': [c[2] for c in columns], 'dataType': [1 if not kinds[0] else 99999] * len(columns),
            'dataTypeLabel': [kinds[c[2] - 1] for c in columns], 'dataUnit': [unit] * len(columns),
        }
        for field, values in fields.items():
            if lists == 'arrays':
                block[f'measurementLists/{field}'] = text(values) if isinstance(values[0], str) else np.int32(values)
            else:
                for i, value in enumerate(values):
                    own = text(value) if isinstance(value, str) else np.int32(value)
                    if value != '':
                        block[f'measurementList{i + 1}/{field}'] = own
        probe = nirs.create_group('probe')
        probe['wavelengths'] = [760., 850.5]
        probe['sourcePos3D'], probe['detectorPos3D'] = SOURCES, DETECTORS
        if labels:
            two = labels == 'by colour'
            probe['sourceLabels'] = text([['S1', 'red'], ['S2', 'dark']] if two else ['S1', 'S2'])
            probe['detectorLabels'] = text(['D1', 'D2', 'D3'])
        for i, (stimulus, rows) in enumerate([('Tapping', [[4, 2, 1], [1, 2, 2.5]]), ('Rest', [[2, 3, 1]])]):
            rows = [[clock(onset), clock(onset + seconds) - clock(onset), size] for onset, seconds, size in rows]
            nirs[f'stim{i + 1}/name'], nirs[f'stim{i + 1}/data'] = text(stimulus), np.array(rows, float)


write('light.snirf')
write('arrays.snirf', lists='arrays', transposed=True, labels=False, time=[0, 1000 / RATE], tags={'TimeUnit': 'ms', 'LengthUnit': 'cm'})
write('blood.snirf', kinds=('HbO', 'HbR'), unit='M')
write('unitless.snirf', kinds=('HbO', 'HbR'))
write('absorbed.snirf', kinds=('dOD', 'dOD'))
write('responses.snirf', kinds=('HRF HbO', 'HRF HbR'), labels='by colour')
write('late.snirf', clock=lambda t: t + 37.5)
write('paused.snirf', clock=lambda t: t + 60 * (t >= 2.4))
write('rounded.snirf', clock=lambda t: np.floor(t * 2 + 1e-9) / 2)
write('rounded-paused.snirf', clock=lambda t: np.floor(t * 2 + 1e-9) / 2 + 60 * (t >= 2.4))
write('turned.snirf', transposed=True, time=[np.arange(SAMPLES) / RATE])

raw = mne.io.read_raw_snirf(folder / 'light.snirf', preload=True, verbose='error')
print(json.dumps({
    'names': raw.ch_names,
    'rate': raw.info['sfreq'],
    'start': raw.info['meas_date'].isoformat()[:19],
    'samples': raw.get_data()[:, [0, 137, 399]].tolist(),
    'positions': [(ch['loc'][:3] * 1000).tolist() for ch in raw.info['chs']],
    'stimuli': [[a['onset'], a['description']] for a in raw.annotations],
}))

# Each lacks something, or holds what can't be.
BROKEN = {
    'no-nirs': lambda file: file.move('nirs', 'other'),
    'no-data': lambda file: file.move('nirs/data1', 'nirs/other'),
    'no-series': lambda file: file.__delitem__('nirs/data1/dataTimeSeries'),
    'one-channel-less': lambda file: file.__delitem__('nirs/data1/measurementList3'),
    'no-list': lambda file: [file.__delitem__(f'nirs/data1/measurementList{i + 1}') for i in range(8)],
    'no-time': lambda file: file.__delitem__('nirs/data1/time'),
    'no-step': lambda file: file['nirs/data1/time'].__setitem__(..., 3),
}
for name, spoil in BROKEN.items():
    write(f'{name}.snirf')
    with h5py.File(folder / f'{name}.snirf', 'a') as file:
        spoil(file)
