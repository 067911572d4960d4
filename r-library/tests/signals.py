"""Writes recordings in every form that the library reads, and prints what MNE finds in each: its name, rate,
samples, a sum over each channel in volts, and the times and lengths of its annotations."""
import json, os, shutil, sys
import mne
import numpy as np

folder = sys.argv[1]
random = np.random.default_rng(5)


def edf(name, rates, seconds, notes, bdf=False, subtype='C', starts=None):
    width = 3 if bdf else 2
    top = 2 ** (8 * width - 1) - 1
    labels = [f'EEG {electrode}' for electrode in 'Fz Cz Pz Oz'.split()][: len(rates)]
    kind = 'BDF' if bdf else 'EDF'
    count = len(rates) + 1
    starts = starts or list(range(seconds))
    each = lambda values, last, size: ''.join(str(v).ljust(size) for v in [*values, last])
    header = ('\xffBIOSEMI' if bdf else '0'.ljust(8)) + 'X X X X'.ljust(80) + 'Startdate X X X X'.ljust(80)
    header += '02.01.2410.00.00' + str(256 * (count + 1)).ljust(8) + f'{kind}+{subtype}'.ljust(44)
    header += str(seconds).ljust(8) + '1'.ljust(8) + str(count).ljust(4)
    header += each(labels, f'{kind} Annotations', 16) + each([''] * len(rates), '', 80)
    header += each(['uV', 'mV', 'uV', 'uV'][: len(rates)], '', 8) + each([-500.5] * len(rates), -1, 8)
    header += each([499] * len(rates), 1, 8) + each([-top - 1] * len(rates), -top - 1, 8)
    header += each([top] * len(rates), top, 8) + each([''] * len(rates), '', 80) + each(rates, 60, 8)
    header += ' ' * 32 * count
    with open(f'{folder}/{name}', 'wb') as file:
        file.write(header.encode('latin1'))
        for second in range(seconds):
            for rate in rates:
                for value in random.integers(-top - 1, top + 1, rate):
                    file.write(int(value).to_bytes(width, 'little', signed=True))
            text = f'+{starts[second]}\x14\x14\0' + ''.join(note for at, note in notes if at == second)
            file.write(text.encode().ljust(60 * width, b'\0'))


def brainvision(name, format, orientation, dtype):
    values = random.integers(-3000, 3000, (3, 700)).astype(dtype)
    (values if orientation == 'VECTORIZED' else values.T).tofile(f'{folder}/{name}.eeg')
    text = f"""Brain Vision Data Exchange Header File Version 1.0
; a note
[Common Infos]
Codepage=UTF-8
DataFile={name}.eeg
MarkerFile={name}.vmrk
DataFormat=BINARY
DataOrientation={orientation}
NumberOfChannels=3
DataPoints=700
SamplingInterval=3906.25
[Binary Infos]
BinaryFormat={format}
[Channel Infos]
Ch1=Fp1,,0.1,µV
Ch2=C\\1z,,0.5,µV
Ch3=ECG,,2,mV
"""
    open(f'{folder}/{name}.vhdr', 'w').write(text)
    marks = """Brain Vision Data Exchange Marker File, Version 1.0
[Common Infos]
Codepage=UTF-8
[Marker Infos]
Mk1=New Segment,,1,1,0,20240102100000000000
Mk2=Stimulus,S  1,257,128,0
Mk3=New Segment,,513,1,0,20240102100500000000
Mk4=Response,R  2,600,1,0
"""
    open(f'{folder}/{name}.vmrk', 'w').write(marks)


def converted(name):
    values = random.standard_normal((2, 500)).astype('<f4')
    os.mkdir(f'{folder}/{name}')
    values.tofile(f'{folder}/{name}/sinal.f32')
    channels = [{'label': 'Cz', 'unit': 'V', 'type': 'EEG'}, {'label': 'Fz', 'unit': 'V', 'type': 'EOG'}]
    notes = [{'onset': 1.5, 'label': 'S1'}, {'label': 'lost'}, {'onset': 2, 'duration': 0.5, 'label': 'S2'}]
    header = {'samplingRate': 250, 'nChannels': 2, 'nSamples': 500}
    header |= {'channels': channels, 'annotations': notes}
    json.dump(header, open(f'{folder}/{name}/sinal.json', 'w'))
    tell(name, 250, values.astype(float), [1.5, 2], [0, 0.5])


def tell(name, rate, data, onsets, durations):
    sums = (data * (np.arange(data.shape[1]) % 97)).sum(axis=1)
    print(name, rate, data.shape[1], *sums, *onsets, *durations)


notes = [(2, '+2.5\x150.5\x14Olhos fechados\x14ação\x14\0'), (7, '+7.25\x14S1\x14\0+7.5\x151\x14S2\x14\0')]
edf('plain.edf', [128] * 4, 9, notes)
edf('wide.bdf', [100, 100], 9, notes, bdf=True)
late = [second + 0.25 for second in range(9)]
edf('late.edf', [200, 200], 9, [(3, '+3.75\x152\x14Fuso\x14\0')], starts=late)
brainvision('whole', 'INT_16', 'MULTIPLEXED', '<i2')
brainvision('float', 'IEEE_FLOAT_32', 'MULTIPLEXED', '<f4')
brainvision('bands', 'INT_16', 'VECTORIZED', '<i2')
shutil.copy('../../examples/repouso.edf', folder)
for name in 'plain.edf wide.bdf late.edf whole.vhdr float.vhdr bands.vhdr repouso.edf'.split():
    raw = mne.io.read_raw(os.path.join(folder, name), preload=True, verbose='error')
    tell(name, raw.info['sfreq'], raw.get_data(), raw.annotations.onset, raw.annotations.duration)

converted('converted')
# What MNE doesn't know: a recording with a pause of ten seconds, and one whose channels differ in rate.
edf('paused.edf', [200], 6, [(3, '+13.75\x152\x14Fuso\x14\0')], subtype='D', starts=[0, 1, 2, 13, 14, 15])
edf('mixed.edf', [100, 50, 100], 9, [])

# The same recordings with decimal commas, and with the samples in a folder below.
whole = open(f'{folder}/plain.edf', 'rb').read()
open(f'{folder}/comma.edf', 'wb').write(whole.replace(b'-500.5', b'-500,5'))
header = open(f'{folder}/whole.vhdr').read()
open(f'{folder}/comma.vhdr', 'w').write(header.replace('0.1', '0,1'))
open(f'{folder}/below.vhdr', 'w').write(header.replace('DataFile=whole', 'DataFile=sub\\whole'))
os.mkdir(f'{folder}/sub')
np.ones(2100, '<i2').tofile(f'{folder}/sub/whole.eeg')
