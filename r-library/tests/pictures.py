"""Writes TIFF pictures and prints the pixels that the viewer should show, or prints those of our PNG pictures."""
import os, struct, sys, zlib
import numpy as np
from PIL import Image

folder = sys.argv[1]


def show(name, pixels):
    data = np.asarray(pixels, 'f8')
    print(name.split('.')[0], *data.shape, (data.ravel() * (np.arange(data.size) % 97 + 1)).sum())


if sys.argv[2] == 'read':
    for name in os.listdir(folder):
        show(name, Image.open(f'{folder}/{name}'))
    sys.exit()

random = np.random.default_rng(1)
grey = (np.add.outer(np.arange(290) * 2, np.arange(231)) + random.integers(0, 3, (290, 231))).astype('u1')
rgb = np.stack([grey, 255 - grey, grey // 3], 2)
blank = np.full((900, 800), 7, 'u1')
deep = grey.astype('u2') * 15

packed = {'raw': None, 'lzw': 'tiff_lzw', 'deflate': 'tiff_adobe_deflate', 'packbits': 'packbits'}
for packing, compression in packed.items():
    for kind, data in {'grey': grey, 'rgb': rgb, 'blank': blank}.items():
        Image.fromarray(data).save(f'{folder}/{kind}-{packing}.tif', compression=compression)
        show(f'{kind}-{packing}', data)
for kind, data in {'rgb': rgb, 'deep': deep}.items():
    Image.fromarray(data).save(f'{folder}/{kind}-differences.tif', compression='tiff_lzw', tiffinfo={317: 2})
    show(f'{kind}-differences', data if kind == 'rgb' else data * 16)
line = Image.fromarray(grey > 99)
line.save(f'{folder}/line.tif')
show('line', np.asarray(line) * 255)
palette = Image.fromarray(rgb).quantize(50)
palette.save(f'{folder}/palette.tif')
show('palette', palette.convert('RGB'))
real = grey / 7 - 3
Image.fromarray(real.astype('f4')).save(f'{folder}/real.tif')
show('real', np.round((real - real.min()) / np.ptp(real) * 65535))


def write(name, order, fields, pieces, wide=False):
    """A file with one page, as no library here writes it."""
    head, size = (16, 20) if wide else (8, 12)
    position = order + ('Q' if wide else 'I')
    body = b''.join(pieces)
    starts = head + np.cumsum([0] + [len(piece) for piece in pieces[:-1]])
    tiled = 322 in fields
    fields = {**fields, 324 if tiled else 273: [int(start) for start in starts]}
    fields[325 if tiled else 279] = [len(piece) for piece in pieces]
    far = head + len(body)
    entries = b''
    for tag, values in sorted(fields.items()):
        values = values if isinstance(values, list) else [values]
        data = struct.pack(f'{order}{len(values)}I', *values)
        if len(data) > (8 if wide else 4):
            body, data, far = body + data, struct.pack(position, far), far + len(data)
        entries += struct.pack(order + 'HH', tag, 4) + struct.pack(position, len(values))
        entries += data.ljust(8 if wide else 4, b'\0')
    mark = b'II' if order == '<' else b'MM'
    start = struct.pack(order + 'HHHQ', 43, 8, 0, far) if wide else struct.pack(order + 'HI', 42, far)
    count = struct.pack(order + ('Q' if wide else 'H'), len(fields))
    open(f'{folder}/{name}.tif', 'wb').write(mark + start + body + count + entries + struct.pack(position, 0))


edges = np.pad(rgb, ((0, 30), (0, 25), (0, 0)))
tiles = [edges[y:y + 64, x:x + 64] for y in range(0, 320, 64) for x in range(0, 256, 64)]
common = {256: 231, 257: 290, 258: 8, 262: 2, 277: 3}
write('tiles', '<', {**common, 259: 8, 322: 64, 323: 64}, [zlib.compress(tile.tobytes()) for tile in tiles], wide=True)
planes = [rgb[y:y + 100, :, i].tobytes() for i in range(3) for y in range(0, 290, 100)]
write('planes', '>', {**common, 278: 100, 284: 2}, planes)
write('big', '>', {**common, 262: 0, 258: 16, 277: 1, 278: 290}, [deep.astype('>u2').tobytes()])
clear = np.stack([grey, 255 - grey], 2)
for number, name in enumerate(['premultiplied', 'opacity'], 1):
    write(name, '<', {**common, 277: 2, 278: 290, 338: number}, [clear.tobytes()])
    show(name, clear)
for name in ['tiles', 'planes']:
    show(name, rgb)
show('big', 65535 - deep * 16.0)
pages = [Image.fromarray(deep[i:i + 200]) for i in range(4)]
pages[0].save(f'{folder}/stack.tif', save_all=True, append_images=pages[1:])
Image.fromarray(rgb).save(f'{folder}/album.tif', save_all=True, append_images=[Image.fromarray(grey)])
write('fax', '<', {**common, 259: 4}, [b'x'])
