"""
Writes HDF5 files of every kind into a folder, and prints what the HDF5 library finds in each. The files in the folder
"refused" hold what our reader does not know.
"""
import base64, json, os, pathlib, subprocess, sys
import h5py
import numpy as np
from h5py import h5d, h5f, h5p, h5s, h5t

os.chdir(sys.argv[1])
os.mkdir('refused')
random = np.random.default_rng(1)
SMALL = 'i1 i2 u1 u2'.split()
WIDE = 'i4 i8 u4 u8 f4 f8'.split()


def write_tables(file, kinds=SMALL + WIDE):
    for kind in kinds:
        whole = kind[0] != 'f'
        values = random.integers(0, 100, (37, 5)) if whole else random.normal(0, 30, (37, 5))
        if kind[0] == 'i':
            values -= 50
        for order in '<>':
            file[order + kind] = values.astype(order + kind)


def write_values(file):
    write_tables(file.create_group('tables'))
    file['list'] = np.arange(1000) / 7
    file['scalar'] = 42.5
    file['special'] = np.array([np.nan, np.inf, -np.inf, -0.0])
    file['empty'] = np.zeros((0, 4))
    file.create_dataset('arrays', (3,), '(2,4)i2')[:] = np.arange(24).reshape(3, 2, 4)
    file['committed type'] = np.dtype('>i4')
    file.create_dataset('committed', data=[1, 2, -3], dtype=file['committed type'])
    file.create_dataset('never written', (3, 2), 'f4')
    attributes = file['list'].attrs
    for i in range(40):  # more than a header's first block holds
        attributes[f'attribute {i}'] = i
    attributes['text'] = 'µM'
    attributes['texts'] = ['a', '', 'µ']
    attributes['fixed'] = np.bytes_('mm')
    attributes['list of one'] = [2.5]
    attributes['table'] = np.arange(6, dtype='>i2').reshape(2, 3)
    write_texts(file.create_group('texts'))
    write_links(file)


def write_texts(group):
    group['variable'] = np.array(['µM', '', 'S1', '', '', 'oxyhaemoglobin ' * 9], h5py.string_dtype())
    group['ascii'] = np.array([b'S1', b'caf\xe9'], h5py.string_dtype('ascii'))
    group['scalar'] = 'hbo'
    for padding in h5t.STR_NULLTERM, h5t.STR_NULLPAD, h5t.STR_SPACEPAD:
        for charset in h5t.CSET_ASCII, h5t.CSET_UTF8:
            kind = h5t.C_S1.copy()
            kind.set_size(8)
            kind.set_strpad(padding)
            kind.set_cset(charset)
            filling = b' ' if padding == h5t.STR_SPACEPAD else b'\0'
            texts = np.array([text.encode().ljust(8, filling) for text in ('µM', 'a b', '1234567', '')])
            dataset = h5d.create(group.id, f'{padding} {charset}'.encode(), kind, h5s.create_simple((4,)))
            dataset.write(h5s.ALL, h5s.ALL, texts, mtype=kind)


def write_links(file):
    links = file.create_group('links')
    links['1'] = h5py.SoftLink('/texts')
    for i in range(2, 10):
        links[f'{i}'] = h5py.SoftLink(f'{i - 1}')
    links['nowhere'] = h5py.SoftLink('/nothing')
    links['outside'] = h5py.ExternalLink('tables.h5', '/<i4')


def write_many_links(file):
    file['one/link'] = 1
    many = file.create_group('many')
    for i in range(10_000):
        many[i % 50 * 'x' + f'channel {i}'] = file['one/link']


def write_chunks(file):
    cube = np.arange(7 * 6 * 5, dtype='i4').reshape(7, 6, 5)
    file.create_dataset('cube', data=cube, chunks=(3, 4, 2), compression=1)
    file.create_dataset('long', data=np.arange(5000), chunks=(7,))
    file.create_dataset('texts', data=['a', 'é' * 9] * 20, chunks=(7,), compression=1)
    holes = file.create_dataset('holes', (100, 9), 'f8', chunks=(8, 4))
    holes[20:30, 3:8] = 1
    masked = file.create_dataset('masked', (4,), '<i4', chunks=(2,), compression=1, shuffle=True)
    # Two elements with their bytes apart, not compressed.
    masked.id.write_direct_chunk((2,), bytes([1, 2, 0, 0, 0, 0, 0, 0]), filter_mask=2)


def write_scaled(file):
    """With a fill value, which has a number of its own among the packed ones."""
    for kind in WIDE:
        for decimals in 0, 3:
            if kind[0] == 'f' and not decimals:
                continue
            options = {'chunks': (9,), 'scaleoffset': decimals if kind[0] == 'f' else None, 'fillvalue': 77}
            if kind[0] != 'f':
                options['scaleoffset'] = 0 if not decimals else 12
            values = np.round(random.normal(500, 90, 45), 3).astype(kind)
            values[[3, 4, 12]] = 77
            values[18:27] = 77
            values[27:36] = 5
            file.create_dataset(f'{kind} {decimals}', data=values, **options)
    file.create_dataset('exact', data=[2**53 + 1, 2**53 + 4, 2**53 + 99], scaleoffset=0, chunks=(3,))
    file.create_dataset('beyond', data=np.array([2**32 - 1, 2**31 + 5], 'u4'), scaleoffset=0, chunks=(2,))
    file.create_dataset('extremes', data=[-(2**62) - 1, 2**62 + 3], scaleoffset=0, chunks=(2,))


def write_noise(file):
    """Chunks that stay large when they are compressed."""
    file.create_dataset('noise', data=random.random(20_000), chunks=(10_000,), compression=1)


def write_new_chunks(file):
    values = np.arange(60, dtype='f4').reshape(12, 5)
    file.create_dataset('only', data=values, chunks=(12, 5))
    file.create_dataset('only, compressed', data=values, chunks=(12, 5), compression=1)
    early = h5p.create(h5p.DATASET_CREATE)
    early.set_chunk((5, 2))
    early.set_alloc_time(h5d.ALLOC_TIME_EARLY)
    dataset = h5d.create(file.id, b'in a row', h5t.IEEE_F32LE, h5s.create_simple(values.shape), early)
    dataset.write(h5s.ALL, h5s.ALL, values)


def write_unknown_types(file):
    file['compound'] = np.zeros(2, 'i4,f4')
    file['enumerated'] = np.array([True, False])
    file['opaque'] = np.zeros(2, 'V5')
    file['reference'] = file['opaque'].ref
    file['half'] = np.zeros(2, 'f2')
    file['sequences'] = np.array([np.zeros(2), np.zeros(3)], object).astype(h5py.vlen_dtype('f8'))
    kinds = {'time': h5t.UNIX_D32LE, 'bit field': h5t.STD_B8LE, 'three bytes': h5t.STD_I32LE.copy()}
    kinds['three bytes'].set_size(3)
    kinds['twelve bits'] = h5t.STD_I16LE.copy()
    kinds['twelve bits'].set_precision(12)
    kinds['odd float'] = h5t.IEEE_F32LE.copy()
    kinds['odd float'].set_ebias(99)
    for name, kind in kinds.items():
        h5d.create(file.id, name.encode(), kind, h5s.create_simple((2,)))


def write_unknown_storage(file):
    file.create_dataset('lzf', data=np.arange(99), compression='lzf')
    file.create_dataset('szip', data=np.arange(99), compression='szip')
    file.create_dataset('scaled', data=np.arange(99, dtype='i2'), scaleoffset=0)
    file.create_dataset('arrays', (9,), '(2,)i4', chunks=(3,))
    file.create_dataset('vast', (2**40,), 'f4', chunks=(2**20,))
    file.create_dataset('vast chunk', (10,), 'f8', chunks=(2**28,), maxshape=(None,))
    file.create_dataset('texts', (2**30,), 'S1', chunks=(2**20,))


def write_unknown_indexes(file):
    for name, sizes in {'fixed': (9, 9), 'extensible': (None, 9), 'tree': (None, None)}.items():
        file.create_dataset(name, data=np.zeros((9, 9)), chunks=(2, 2), maxshape=sizes)


def write(name, content, **options):
    with h5py.File(f'{name}.h5', 'w', **options) as file:
        content(file)


def repack(source, name, *options):
    """In chunks that don't fit the tables, unless the options tell another layout."""
    layout = [] if '-l' in options else ['-l', 'CHUNK=10x2']
    subprocess.run(['h5repack', *layout, *options, f'{source}.h5', f'{name}.h5'], check=True)


def write_small_addresses():
    properties = h5p.create(h5p.FILE_CREATE)
    properties.set_sizes(4, 2)
    with h5py.File(h5f.create(b'small addresses.h5', fcpl=properties)) as file:
        write_tables(file)


write('values', write_values)
write('values, latest', write_values, libver='latest')
write('values, after a block', write_values, userblock_size=1024)
write('values, in order', write_values, libver='latest', track_order=True)
write('links', write_many_links)
write('links, latest', write_many_links, libver='latest')
write('chunks', write_chunks)
write('chunks of noise', write_noise)
write('chunks, latest', write_new_chunks, libver='latest')
write('scaled', write_scaled)
write_small_addresses()
write('tables', write_tables)
write('wide tables', lambda file: write_tables(file, WIDE))
repack('tables', 'compact', '-l', 'COMPA')
repack('tables', 'chunked')
repack('tables', 'compressed', '-f', 'SHUF', '-f', 'GZIP=5', '-f', 'FLET')
repack('tables', 'shuffled', '-f', 'FLET', '-f', 'SHUF')
repack('wide tables', 'decimals', '-f', 'SOFF=2,DS')
repack('wide tables', 'decimals, compressed', '-f', 'SOFF=5,DS', '-f', 'GZIP=1', '-f', 'FLET')
write('refused/types', write_unknown_types)
write('refused/storage', write_unknown_storage)
write('refused/indexes', write_unknown_indexes, libver='latest')
repack('tables', 'refused/shared messages', '-l', 'CONTI', '-s', '8')


def describe(file):
    """The names in every group, the values of every dataset (texts, or bytes with the lowest first), the attributes."""
    groups, datasets, attributes = {'/': list(file)}, {}, {}

    def visit(path, item):
        if isinstance(item, h5py.Group):
            groups[path] = list(item)
        elif isinstance(item, h5py.Dataset):
            datasets[path] = describe_dataset(item)
            attributes[path] = {name: plain(value) for name, value in item.attrs.items()}

    file.visititems(visit)
    return {'groups': groups, 'datasets': datasets, 'attributes': attributes}


def plain(value):
    value = value.ravel().tolist() if isinstance(value, np.ndarray) else getattr(value, 'tolist', lambda: value)()
    return value.decode() if isinstance(value, bytes) else value


def describe_dataset(dataset):
    values = np.asarray(dataset[()])
    text = h5py.check_string_dtype(dataset.dtype)
    if text:
        charset = 'latin1' if text.encoding == 'ascii' else 'utf8'
        return {'dims': dataset.shape, 'values': [value.decode(charset) for value in values.astype(object).ravel()]}
    kind = dataset.dtype.base
    bytes = values.astype(kind.newbyteorder('<')).tobytes()
    return {'dims': values.shape, 'dtype': kind.name, 'values': base64.b64encode(bytes).decode()}


json.dump({path.name: describe(h5py.File(path)) for path in sorted(pathlib.Path().glob('*.h5'))}, sys.stdout)
