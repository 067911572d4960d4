"""Writes SNIRF files of the same head into a folder, as light, optical density and haemoglobin, and prints what MNE makes of
the light: HbO and HbR of two pairs in µM, a line for each channel, at a path six times as long as the distance."""
import sys, warnings
import h5py, mne, numpy as np

warnings.simplefilter('ignore')
mne.set_log_level('ERROR')
folder = sys.argv[1]
rate = 10
time = np.arange(900) / rate
rng = np.random.default_rng(5)
waves = [np.sin(2 * np.pi * f * time + p) for f, p in ((0.05, 0), (0.08, 1), (0.11, 2), (0.07, 3))]
light = np.column_stack([(0.5 + i) * np.exp(0.02 * wave + 0.001 * rng.normal(size=900)) for i, wave in enumerate(waves)])


def write(name, data, label='', unit=''):
    with h5py.File(f'{folder}/{name}.snirf', 'w') as file:
        text = lambda group, key, value: group.create_dataset(key, data=value, dtype=h5py.string_dtype())
        text(file, 'formatVersion', '1.0')
        nirs = file.create_group('nirs')
        for key, value in dict(SubjectID='x', MeasurementDate='2024-01-02', MeasurementTime='10:00:00',
                               LengthUnit='mm', TimeUnit='s', FrequencyUnit='Hz').items():
            text(nirs.require_group('metaDataTags'), key, value)
        series = nirs.create_group('data1')
        series['dataTimeSeries'] = data
        series['time'] = time
        for i in range(4):
            one = series.create_group(f'measurementList{i + 1}')
            one['sourceIndex'] = np.int32(1 + i // 2)
            one['detectorIndex'] = np.int32(1)
            one['wavelengthIndex'] = np.int32(1 + i % 2)
            one['dataType'] = np.int32(99999 if label else 1)
            one['dataTypeIndex'] = np.int32(1)
            if label:
                text(one, 'dataTypeLabel', label.split()[i % len(label.split())])
            if unit:
                text(one, 'dataUnit', unit)
        probe = nirs.create_group('probe')
        probe['wavelengths'] = np.array([760.0, 850.0])
        probe['sourcePos3D'] = np.array([[0.0, 0, 90], [60, 0, 90]])
        probe['detectorPos3D'] = np.array([[30.0, 0, 90]])
        text(probe, 'sourceLabels', ['S1', 'S2'])
        text(probe, 'detectorLabels', ['D1'])
        stim = nirs.create_group('stim1')
        text(stim, 'name', 'som')
        stim['data'] = np.array([[10.0, 2, 1], [40, 2, 1], [65, 2, 1]])


write('light', light)
raw = mne.io.read_raw_snirf(f'{folder}/light.snirf', preload=True)
density = mne.preprocessing.nirs.optical_density(raw)
blood = mne.preprocessing.nirs.beer_lambert_law(density, ppf=6)
write('density', density.get_data().T, 'dOD')
write('blood', blood.get_data().T, 'HbO HbR', 'M')
for name, row in zip(blood.ch_names, blood.get_data()):
    print(name, *(repr(float(value) * 1e6) for value in row[::10]), sep=';')
