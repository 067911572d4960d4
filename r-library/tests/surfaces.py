"""Writes surface files with nibabel, and prints what nibabel reads of each: counts and checksums."""
import os, shutil, struct, sys
import nibabel as nib
import numpy as np
from nibabel import freesurfer as fs

folder = sys.argv[1]
samples = os.path.join(os.path.dirname(nib.__file__), 'gifti/tests/data')
random = np.random.default_rng(1)


def show(name, vertices, faces, maps):
    sums = [(np.asarray(a, 'f8').ravel() * (np.arange(np.size(a)) % 97 + 1)).sum() for a in [vertices, faces, *maps]]
    print(name, np.size(vertices) // 3, np.size(faces) // 3, *sums)


for name in 'ascii base64bin external gzipbase64 label rh.aparc.annot rh.shape.curv task.func'.split():
    shutil.copy(f'{samples}/{name}.gii', folder)
    image = nib.load(f'{samples}/{name}.gii')
    of = lambda code: [a.data for a in image.darrays if nib.nifti1.intent_codes.niistring[a.intent] == f'NIFTI_INTENT_{code}']
    points, triangles = of('POINTSET') or [[]], of('TRIANGLE') or [[]]
    maps = [a.data for a in image.darrays if a.intent not in (1008, 1009)]
    show(f'{name}.gii', points[0], triangles[0], maps)
shutil.copy(f'{samples}/external.dat', folder)

count = 60
vertices = random.normal(0, 50, (count, 3)).astype('f4')
faces = random.integers(0, count, (80, 3))
fs.write_geometry(f'{folder}/lh.inflated', vertices, faces)
show('lh.inflated', *fs.read_geometry(f'{folder}/lh.inflated'), [])
quads = random.integers(0, count, (40, 4))
three = lambda numbers: b''.join(struct.pack('>I', int(n))[1:] for n in np.ravel(numbers))
with open(f'{folder}/rh.orig', 'wb') as file:
    file.write(three([0xFFFFFF, count, 40]) + (vertices * 100).astype('>i2').tobytes() + three(quads))
show('rh.orig', *fs.read_geometry(f'{folder}/rh.orig'), [])

fs.write_morph_data(f'{folder}/lh.thickness', vertices[:, 0])
with open(f'{folder}/lh.sulc', 'wb') as file:
    file.write(three([count, 80]) + (vertices[:, 1] * 100).astype('>i2').tobytes())
for name in ['lh.thickness', 'lh.sulc']:
    show(name, [], [], [fs.read_morph_data(f'{folder}/{name}')])
regions = random.integers(-1, 3, count)
colors = np.array([[25, 5, 25, 0, 0], [200, 40, 10, 0, 0], [10, 90, 250, 0, 0]])
fs.write_annot(f'{folder}/lh.aparc.annot', regions, colors, ['unknown', 'précuneus', 'insula'])
show('lh.aparc.annot', [], [], [fs.read_annot(f'{folder}/lh.aparc.annot')[0]])

points = nib.gifti.GiftiDataArray(vertices, 'NIFTI_INTENT_POINTSET')
nib.save(nib.gifti.GiftiImage(darrays=[points]), f'{folder}/points.surf.gii')
show('points.surf.gii', vertices, [], [])
