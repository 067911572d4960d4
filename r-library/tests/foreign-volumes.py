"""Brings volumes in other formats, and prints what nibabel reads of each, turned towards right, front and top."""
import bz2, glob, gzip, os, shutil, sys
import nibabel as nib
import numpy as np

folder = sys.argv[1]
samples = os.path.join(os.path.dirname(nib.__file__), 'tests/data')
random = np.random.default_rng(1)
affine = np.eye(4)
affine[:3, :3] = nib.eulerangles.euler2mat(0.3, -0.2, 0.1) @ np.diag([-1.5, 2, 2.5])
affine[:3, 3] = [10, -20, 30]


def show(name, image):
    # MINC's slowest axis comes first.
    if name.endswith('.mnc'):
        data = np.asarray(image.dataobj)
        space = image.affine[:, [2, 1, 0, 3]]
        image = nib.Nifti1Image(data.transpose(range(data.ndim)[::-1]), space)
    image = nib.as_closest_canonical(image)
    data = np.asarray(image.dataobj, 'f8').ravel('F')
    print(name, *image.shape, (data * (np.arange(data.size) % 97 + 1)).sum(), *image.affine.ravel('F'))


for path in glob.glob(f'{samples}/*.mnc') + [f'{samples}/test.mgz']:
    name = os.path.basename(path)
    shutil.copy(path, folder)
    if open(path, 'rb').read(3) != b'\x89HD':
        show(name, nib.load(path))

for kind in 'u1 i2 i4 f4'.split():
    image = nib.MGHImage(random.integers(0, 99, (7, 6, 5, 3)).astype(kind), affine)
    nib.save(image, f'{folder}/{kind}.mgz')
    show(f'{kind}.mgz', image)

data = random.integers(-999, 999, (7, 6, 5)).astype('i2')
image = nib.Nifti1Image(data, affine)
lps = np.diag([-1, -1, 1]) @ affine[:3]
vectors = [f'({a},{b},{c})' for a, b, c in lps.T]
place = f'space: left-posterior-superior\nspace directions: {" ".join(vectors[:3])}\nspace origin: {vectors[3]}\n'
fields = 'NRRD0004\n# a comment\ntype: short\ndimension: 3\nsizes: 7 6 5\n' + place
raw = data.tobytes('F')
written = {
    'raw.nrrd': (f'{fields}encoding: raw\nendian: little\n\n', raw),
    'big.nrrd': (f'{fields}encoding: raw\r\nendian: big\r\nbyte skip: -1\r\n\r\n', b'xx' + data.astype('>i2').tobytes('F')),
    'gzip.nrrd': (f'{fields}encoding: gzip\nendian: little\nkey:=value\n\n', gzip.compress(raw)),
    'bzip.nrrd': (f'{fields}encoding: bzip2\nendian: little\n\n', bz2.compress(raw)),
    'text.nrrd': (f'{fields}encoding: ascii\n\n', ' '.join(map(str, data.ravel('F'))).encode()),
    'list.nhdr': (f'{fields}encoding: gz\nendian: little\ndata file: LIST\n' + '\n'.join(f'slice{i}.gz' for i in range(5)), b''),
    'series.nhdr': (f'{fields}encoding: raw\nendian: little\nline skip: 1\ndatafile: part%02d.raw 1 5 1\n', b''),
}
for name, (header, content) in written.items():
    open(f'{folder}/{name}', 'wb').write(header.encode() + content)
    show(name, image)
for i in range(5):
    open(f'{folder}/slice{i}.gz', 'wb').write(gzip.compress(data[..., i].tobytes('F')))
    open(f'{folder}/part{i + 1:02}.raw', 'wb').write(b'a line\n' + data[..., i].tobytes('F'))

colours = random.integers(0, 255, (3, 7, 6, 5)).astype('u1')
header = fields.replace('short', 'uchar').replace('3\nsizes:', '4\nsizes: 3').replace('directions:', 'directions: none')
open(f'{folder}/colours.nrrd', 'wb').write(f'{header}encoding: raw\n\n'.encode() + colours.tobytes('F'))
show('colours.nrrd', nib.Nifti1Image(np.moveaxis(colours, 0, 3), affine))
