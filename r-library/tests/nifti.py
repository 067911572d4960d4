"""Writes volumes with nibabel, or reads ours back with it. Prints one line per file."""
import glob, os, sys
import nibabel as nib
import numpy as np

folder = sys.argv[2]
affine = np.eye(4)
affine[:3, :3] = nib.eulerangles.euler2mat(0.3, -0.2, 0.1) @ np.diag([-1.5, 2, 2.5])
affine[:3, 3] = [10, -20, 30]

if sys.argv[1] == 'write':
    random = np.random.default_rng(1)
    for kind in 'u1 i1 u2 i2 u4 i4 u8 i8 f4 f8'.split():
        data = random.integers(0, 100, (7, 6, 5, 3)).astype(kind)
        if kind == 'u4':
            data[0, 0, 0, 0], data[1, 0, 0, 0] = 2**31, 2**32 - 1
        if kind[0] == 'i':
            data[2, 0, 0, 0] = -5
        nib.save(nib.Nifti1Image(data, affine, dtype=data.dtype), f'{folder}/{kind}.nii.gz')
        nib.save(nib.Nifti2Image(data, affine, dtype=data.dtype), f'{folder}/{kind}-2.nii')
    big = nib.Nifti1Image(random.integers(-50, 99, (4, 5, 6)).astype('>i2'), affine, nib.Nifti1Header(endianness='>'))
    big.set_sform(None, 0)
    big.set_qform(affine, 1)
    big.header.set_slope_inter(2, 3)
    nib.save(big, f'{folder}/big.nii')
    # Maps of surfaces: longer than 16 bits can say, which the first version tells elsewhere in its header.
    long = random.integers(-50, 99, (40000, 1, 1, 2)).astype('i2')
    nib.save(nib.Nifti1Image(long, affine), f'{folder}/long.nii.gz')
    nib.save(nib.Nifti2Image(long, affine), f'{folder}/long-2.nii')
    nib.save(nib.Nifti1Pair(random.integers(-50, 99, (4, 5, 6)).astype('i2'), affine), f'{folder}/pair.img')
    # Of a small animal, in thousandths of a millimetre.
    small = nib.Nifti1Image(random.integers(-50, 99, (4, 5, 6)).astype('i2'), affine)
    small.header.set_xyzt_units('micron', 'sec')
    nib.save(small, f'{folder}/small.nii')

for path in sorted(glob.glob(f'{folder}/*.nii*') + glob.glob(f'{folder}/*.img')):
    image = nib.load(path)
    if sys.argv[1] == 'canonical':
        image = nib.as_closest_canonical(image)
    data = np.asarray(image.dataobj, 'f8').ravel('F')
    mm = 0.001 if image.header.get_xyzt_units()[0] == 'micron' else 1
    places = [(np.diag([mm, mm, mm, 1]) @ place).ravel('F') for place in (image.affine, image.get_qform())]
    numbers = [*image.shape, (data * (np.arange(data.size) % 97)).sum(), *places[0], *places[1]]
    print(os.path.basename(path), *numbers)
