"""Spectra of one voxel at 2.89 T whose lines are known: 1.5 NAA and 0.25 choline for each creatine, 6 Hz wide, with water at
1,000 times the signal. espectroscopia-voxel-unico.py folder"""
import json
import struct
import sys
import warnings
import numpy as np
from pydicom.dataset import FileDataset, FileMetaDataset
from pydicom.uid import ExplicitVRLittleEndian, generate_uid

warnings.filterwarnings('ignore')
folder = sys.argv[1]
random = np.random.default_rng(61)
f0, width, points = 123.25, 1600, 1024
seconds = np.arange(points) / width


def line(ppm, hertz):
    return np.exp((2j * np.pi * (ppm - 4.7) * f0 - np.pi * hertz) * seconds)


metabolites = 1.5 * 3 * line(2.008, 6) + 3 * line(3.027, 6) + 2 * line(3.913, 6) + 0.25 * 9 * line(3.21, 6)
water = 1000 * (4 * line(4.69, 9) + line(4.75, 14))


def noise(size, sd):
    return random.normal(0, sd, size) + 1j * random.normal(0, sd, size)


def write_text(name, signals, sidecar=None, separator='\t', decimal='.', heading=''):
    columns = np.stack([signals.real, signals.imag], -1).reshape(points, -1)
    rows = (separator.join(f'{value:.5f}' for value in row).replace('.', decimal) for row in columns)
    open(f'{folder}/{name}.txt', 'w').write(heading + '\n'.join(rows))
    if sidecar is not None:
        json.dump(sidecar, open(f'{folder}/{name}.json', 'w'))


def write_dicom(name, change, **fields):
    meta = FileMetaDataset()
    meta.TransferSyntaxUID = ExplicitVRLittleEndian
    file = FileDataset(None, {}, file_meta=meta, preamble=bytes(128), is_implicit_VR=False, is_little_endian=True)
    fields = dict(SOPInstanceUID=generate_uid(), SeriesInstanceUID='1.2.3', Modality='MR', **fields)
    for key, value in fields.items():
        setattr(file, key, value)
    change(file)
    file.save_as(f'{folder}/{name}.dcm', write_like_original=False)


def floats(signal):
    return np.stack([signal.real, signal.imag], -1).astype('<f4').tobytes()


def csa(**fields):
    """The header that Siemens writes within the header."""
    parts = [b'SV10\4\3\2\1', struct.pack('<II', len(fields), 77)]
    for name, value in fields.items():
        parts.append(struct.pack('<64sI4sIII', name.encode(), 1, b'DS', 0, 1, 77))
        text = str(value).encode() + b'\0'
        parts += [struct.pack('<IIII', 0, len(text), 77, 0), text + bytes(-len(text) % 4)]
    return b''.join(parts)


# Sixteen transients whose frequency and phase drift, stored as their mirror image.
drift = np.arange(16)[:, None]
transients = (metabolites + water) * np.exp(2j * np.pi * (0.8 * drift * seconds + 0.03 * drift)) + noise((16, points), 0.2)
known = {'SpectralWidth': width, 'SpectrometerFrequency': f0, 'EchoTime': float('nan')}
write_text('drifting', transients.conj().T, known)
# What Excel writes in Brazil, and nothing beside it.
single = metabolites * np.exp(1j) + noise(points, 0.05)
write_text('single', single, separator=';', decimal=',', heading='1H, PRESS\n')


def standard(file):
    file.add_new(0x56000020, 'OF', floats(transients))


write_dicom(
    'standard', standard, SOPClassUID='1.2.840.10008.5.1.4.1.1.4.2', NumberOfFrames=16, Rows=1, Columns=1, DataPointRows=1,
    DataPointColumns=points, SpectralWidth=float(width), TransmitterFrequency=f0, DataRepresentation='COMPLEX',
    SignalDomainColumns='TIME',
)


def siemens(file):
    header = csa(RealDwellTime=round(1e9 / width), ImagingFrequency=f0, DataPointColumns=points, Rows=1, Columns=1)
    file.private_block(0x29, 'SIEMENS CSA NON-IMAGE', create=True).add_new(0x10, 'OB', header)
    file.private_block(0x7FE1, 'SIEMENS CSA NON-IMAGE', create=True).add_new(0x10, 'OB', floats(single.conj()))


write_dicom('siemens', siemens, SOPClassUID='1.3.12.2.1107.5.9.1', Manufacturer='SIEMENS')

# The spectrum beside the signal.
both = np.stack([single, np.fft.fftshift(np.fft.fft(single))])
write_text('with-spectrum', both.T, known, heading='Points: 1024\n\nsig(real)\tsig(imag)\tfft(real)\tfft(imag)\nSignal 1 out of 1\n')

# Without noise.
write_text('clean', metabolites + water, known)
# A simulated basis, in the mirror image of the carrier's usual direction.
basis = {'NAA': 3 * line(2.008, 1), 'tCr': 3 * line(3.027, 1) + 2 * line(3.913, 1), 'tCho': 9 * line(3.21, 1)}
columns = {f'{name}_{part}': getattr(signal.conj(), full) for name, signal in basis.items() for part, full in (('re', 'real'), ('im', 'imag'))}
rows = [','.join(columns), *(','.join(map(repr, map(float, row))) for row in zip(*columns.values()))]
open(f'{folder}/basis.csv', 'w').write('\n'.join(rows))
json.dump(known, open(f'{folder}/basis.json', 'w'))
