"""Small recordings in the formats of CTF, KIT and 4D, which no library here writes. MNE reads them back."""
import os, struct
import numpy as np


def fields(size, **places):
    """Bytes with values at places: _8='>i4', 5 puts a number at byte 8."""
    record = bytearray(size)
    for place, (kind, *values) in places.items():
        data = values[0] if kind == 's' else np.array(values, kind).tobytes()
        at = int(place[1:])
        record[at:at + len(data)] = data
    return bytes(record)


def write_ctf(folder, data, trials=2):
    """Magnetometers with an EEG, a trigger and a clock channel at the end, in microvolts and teslas."""
    os.mkdir(folder)
    name = os.path.splitext(os.path.basename(folder))[0]
    count, samples = len(data), data.shape[1] // trials
    kinds = [5] * (count - 3) + [9, 11, 17]
    gains = [1e12] * (count - 3) + [1e6, 1, 1]
    names = [f'MLC{i}' for i in range(count - 3)] + ['EEG001', 'UPPT001', 'SCLK01-177']
    head = fields(
        1844, _0=('s', b'MEG41RS\0'), _778=('s', b'14:30'), _1033=('s', b'31-May-2024'), _1288=('>i4', samples),
        _1292=('>i2', count), _1296=('>f8', 600), _1312=('>i2', trials), _1836=('>i4', 5),
    )
    coil = fields(80, _0=('>f8', 1, 2, 3), _32=('>f8', 0, 0, 1))
    records = [
        fields(48, _0=('>i2', kind), _8=('>f8', gain, 2, 1), _40=('>i2', 1)) + (coil if kind == 5 else bytes(80)) * 16
        for kind, gain in zip(kinds, gains)
    ]
    filters = struct.pack('>h', 1) + struct.pack('>diihd', 150, 1, 1, 1, 0)
    with open(f'{folder}/{name}.res4', 'wb') as file:
        file.write(head + b'desc\0' + filters + b''.join(label.encode().ljust(32, b'\0') for label in names))
        # MNE wants at least one coefficient of the reference channels.
        balance = fields(1992, _0=('s', b'MLC0'), _32=('>i4', 0x47314252), _40=('>i2', 1), _42=('s', b'MLC1'))
        file.write(b''.join(records) + struct.pack('>h', 1) + balance)
    with open(f'{folder}/{name}.meg4', 'wb') as file:
        file.write(b'MEG41CP\0')
        for trial in np.split(data, trials, 1):
            file.write(trial.astype('>i4').tobytes())
    with open(f'{folder}/MarkerFile.mrk', 'w') as file:
        file.write('NUMBER OF MARKERS:\n1\n\nNAME:\nbip\n\nNUMBER OF SAMPLES:\n2\n\nLIST OF SAMPLES:\n')
        file.write('TRIAL NUMBER\t\tTIME FROM SYNC POINT (in seconds)\n   +0\t\t +0.1\n   +1\t\t +0.05\n')


def write_kit(path, data):
    """Axial gradiometers, then EEG, ECG and a trigger channel."""
    count = len(data)
    kinds = [2] * (count - 3) + [-2, -3, -1]
    system = fields(
        736, _0=('<i4', 2, 4, 35), _268=('<i4', count), _564=('<i4', 100), _716=('<f8', 10), _724=('<i4', 0, 16, 16)
    )
    gain = {-2: {'_26': ('<f8', 3e-6)}}
    channels = [fields(128, _0=('<i4', kind, i), **gain.get(kind, {})) for i, kind in enumerate(kinds)]
    blocks = {
        1: system, 4: b''.join(channels), 5: np.array([[0, 2e-9]] * count, '<f8').tobytes(),
        7: struct.pack('<I', 0x12005000), 8: struct.pack('<idii', 1, 500, 0, data.shape[1]) + bytes(8),
        9: data.T.astype('<i2').tobytes(),
    }
    at, table, body = 16 * 30, [], b''
    for index in range(30):
        block = blocks.get(index, b'')
        table.append((at, 128 if index == 4 else len(block), 30, 30 if index == 0 else 0))
        at, body = at + len(block), body + block
    open(path, 'wb').write(np.array(table, '<i4').tobytes() + body)


def write_bti(folder, data):
    """Magnetometers, an EEG channel and a trigger."""
    os.mkdir(folder)
    count, samples = data.shape
    names = [f'A{i + 1}' for i in range(count - 2)] + ['EEG1', 'TRIGGER']
    kinds = [1] * (count - 2) + [2, 5]
    pad = lambda data: data.ljust(-(-len(data) // 8) * 8, b'\0')
    # The last row of a place holds the axes' scales.
    place = np.vstack([np.eye(4)[:3], np.ones(4)]).astype('>f8').tobytes()
    config = fields(112, _58=('>i2', count), _68=('>i2', 1, 2)) + place
    for block, length in [(b'B_E_table_used', 60), (b'B_weights_used', 204)]:
        config += pad(fields(100, _4=('s', block), _64=('>i4', length))) + pad(fields(length, _0=('>i4', 2)))
    sizes = {1: 216 + 104, 2: 208, 5: 78}
    for i, (name, kind) in enumerate(zip(names, kinds)):
        unit = 1e-12 if kind == 1 else 1e-6
        config += pad(fields(92, _0=('s', name.encode()), _16=('>i2', i + 1, kind), _24=('>f4', 4, unit)))
        config += pad(fields(sizes[kind], _48=('s', place), _176=('>i2', 0, 1)) if kind == 1 else bytes(sizes[kind]))
    open(f'{folder}/config', 'wb').write(config)

    body = pad(data.T.astype('>i2').tobytes())
    header = fields(96, _8=('>i2', 1), _12=('>i4', 1), _28=('>f4', 1 / 678.17), _48=('>i4', 1), _52=('>i2', count))
    header += fields(56, _0=('>i4', samples))
    for i, name in enumerate(names):
        header += fields(104, _0=('s', name.encode()), _16=('>i2', i + 1), _20=('>f4', 1), _64=('>i4', i))
    header += pad(fields(356))
    open(f'{folder}/c,rfDC', 'wb').write(body + header + struct.pack('>q', len(body)))
