"""Writes DICOM series of the example head with pydicom, and prints what dcm2niix makes of each, turned towards right,
front and top: its size, a sum of its voxels, its affine and its gradients in the world."""
import glob, gzip, os, subprocess, sys, warnings

warnings.filterwarnings('ignore')
import nibabel as nib
import numpy as np
import pydicom
from nibabel.nicom.dicomwrappers import wrapper_from_file
from pydicom.dataset import FileDataset, FileMetaDataset
from pydicom.encaps import encapsulate
from pydicom.uid import UID, generate_uid

folder = sys.argv[1]
head = nib.load('../../examples/cabeca-t1.nii.gz')
voxels = np.asarray(head.dataobj)[::4, ::4, ::12].astype('u2')
PLAIN = UID('1.2.840.10008.1.2.1')

# Row and column directions of the images.
oblique = nib.eulerangles.euler2mat(0.3, -0.2, 0.1)[:, :2].T
PLANES = {
    'axial': [[1, 0, 0], [0, 1, 0]], 'coronal': [[1, 0, 0], [0, 0, -1]], 'sagittal': [[0, 1, 0], [0, 0, -1]],
    'oblique': oblique,
}


def series(name, plane='oblique', volumes=1, syntax=PLAIN, change=lambda image, slice, volume: None, **common):
    """A folder of images, named so that their order says nothing. "change" may give an image more elements."""
    os.makedirs(f'{folder}/{name}')
    row, column = np.array(PLANES[plane], float)
    normal = np.cross(row, column)
    uid = generate_uid()
    random = np.random.default_rng(1)
    count = voxels.shape[2]
    names = random.permutation(count * volumes)
    for volume in range(volumes):
        for slice in range(count):
            meta = FileMetaDataset()
            meta.TransferSyntaxUID = syntax
            image = FileDataset(
                None, {}, file_meta=meta, preamble=bytes(128), is_implicit_VR=syntax.is_implicit_VR,
                is_little_endian=syntax.is_little_endian,
            )
            number = volume * count + slice
            pixels = voxels[:, :, slice].T + 10 * volume
            fields = dict(
                SOPClassUID='1.2.840.10008.5.1.4.1.1.4', SOPInstanceUID=f'{uid}.{number + 1}', SeriesInstanceUID=uid,
                StudyInstanceUID='1.2.3', Modality='MR', Manufacturer='Acme', ImageType=['ORIGINAL', 'PRIMARY'],
                PatientName='Souza^Ana', PatientID='77', SeriesDescription='cabeça', SeriesNumber=4, SliceThickness=2,
                RepetitionTime=2500, EchoTime=3.5, InstanceNumber=number + 1, ImageOrientationPatient=[*row, *column],
                ImagePositionPatient=[*(np.array([-90, -100, 20]) + slice * 3 * normal).round(5)],
                SpecificCharacterSet='ISO_IR 100', PixelSpacing=[2.5, 1.5], Rows=pixels.shape[0],
                Columns=pixels.shape[1], SamplesPerPixel=1, PhotometricInterpretation='MONOCHROME2', BitsAllocated=16,
                BitsStored=12, HighBit=11, PixelRepresentation=0, StudyDate='20240102', StudyTime='1200',
                PixelData=pixels.astype('<u2').tobytes(),
            )
            for key, value in {**fields, **common}.items():
                setattr(image, key, value)
            if change(image, slice, volume) is False:
                continue
            image.save_as(f'{folder}/{name}/IM{names[number]:04}', write_like_original=False)


DIRECTIONS = np.array([[0, 0, 0], [1, 0, 0], [0.6, 0, 0.8], [0.48, 0.6, -0.64]])


def standard(image, slice, volume):
    image.DiffusionBValue = 1000.0 if volume else 0.0
    image.DiffusionGradientOrientation = list(DIRECTIONS[volume])


def philips(image, slice, volume):
    block = image.private_block(0x2001, 'Philips Imaging DD 001', create=True)
    block.add_new(3, 'FL', 1000.0 if volume else 0.0)
    block.add_new(0x0A, 'IS', slice + 1)
    block = image.private_block(0x2005, 'Philips MR Imaging DD 001', create=True)
    for i in range(3):
        block.add_new(0xB0 + i, 'FL', DIRECTIONS[volume][i])


def ge(image, slice, volume):
    b = [1000001000, 8, 0, 0] if volume else [0, 8, 0, 0]
    image.private_block(0x43, 'GEMS_PARM_01', create=True).add_new(0x39, 'IS', b)
    block = image.private_block(0x19, 'GEMS_ACQU_01', create=True)
    for i in range(3):
        block.add_new(0xBB + i, 'DS', DIRECTIONS[volume][i])


def judge(name):
    """What dcm2niix makes of a series."""
    out = f'{folder}/judged-{name}'
    os.mkdir(out)
    subprocess.run(['dcm2niix', '-p', 'n', '-f', 'x', '-o', out, f'{folder}/{name}'], capture_output=True, check=True)
    [path] = glob.glob(f'{out}/*.nii')
    image = nib.load(path)
    gradients = []
    if os.path.exists(f'{out}/x.bvec'):
        axes = image.affine[:3, :3] / np.linalg.norm(image.affine[:3, :3], axis=0)
        vectors = np.loadtxt(f'{out}/x.bvec').reshape(3, -1)
        if np.linalg.det(axes) > 0:
            vectors[0] *= -1
        gradients = [*np.loadtxt(f'{out}/x.bval', ndmin=1), *(axes @ vectors).ravel('F')]
    if name == 'mosaic':
        # Of a single mosaic, dcm2niix tells no gradient.
        wrapper = wrapper_from_file(f'{folder}/{name}/IM0000')
        axes = wrapper.affine[:3, :3] / np.linalg.norm(wrapper.affine[:3, :3], axis=0)
        gradients = [wrapper.b_value, *([-1, -1, 1] * (axes @ wrapper.b_vector))]
    image = nib.as_closest_canonical(image)
    data = np.asarray(image.dataobj, 'f8').ravel('F')
    print(name, *image.shape, (data * (np.arange(data.size) % 97 + 1)).sum(), *image.affine.ravel('F'), *gradients)


for plane in PLANES:
    series(plane, plane, RescaleSlope=1, RescaleIntercept=-1024)
series('standard', 'sagittal', 4, change=standard)
series('philips', 'oblique', 4, change=philips, Manufacturer='Philips Medical Systems')
series(
    'ge', 'oblique', 4, change=ge, Manufacturer='GE MEDICAL SYSTEMS', PatientPosition='HFS',
    InPlanePhaseEncodingDirection='COL',
)
series('scales', RescaleIntercept=0, change=lambda image, slice, _: setattr(image, 'RescaleSlope', 1 + slice / 4))
samples = os.path.join(os.path.dirname(nib.__file__), 'nicom/tests/data')
mosaic, frames = (
    pydicom.dcmread(gzip.open(f'{samples}/{name}.dcm.gz')) for name in ['siemens_dwi_1000', 'philips_mprage']
)
mosaic.PixelData = np.arange(mosaic.Rows * mosaic.Columns, dtype='u4').astype('<u2').tobytes()  # all were zero
frames.NumberOfFrames = frames[0x2001, 0x1018].value = 9
frames.PerFrameFunctionalGroupsSequence = frames.PerFrameFunctionalGroupsSequence[:9]
frames.PixelData = frames.PixelData[:9 * 2 * frames.Rows * frames.Columns]
for name, image in {'mosaic': mosaic, 'frames': frames}.items():
    os.mkdir(f'{folder}/{name}')
    image.save_as(f'{folder}/{name}/IM0000')
for path in sorted(glob.glob(f'{folder}/*')):
    judge(os.path.basename(path))


def as_older(header):
    """A Siemens header as scanners wrote it before: without its mark, and with lengths that are too high."""
    count, excess = (int.from_bytes(header[at:at + 4], 'little') for at in (8, 92))
    written, at = header[8:16], 16
    for _ in range(count):
        values = int.from_bytes(header[at + 76:at + 80], 'little')
        written += header[at:at + 84]
        at += 84
        for _ in range(values):
            length = int.from_bytes(header[at + 4:at + 8], 'little')
            end = at + 16 + -(-length // 4) * 4
            written += np.array([length + excess, length, 77, length], '<i4').tobytes() + header[at + 16:end]
            at = end
    return written


mosaic[0x29, 0x1010].value = as_older(mosaic[0x29, 0x1010].value)
for element in mosaic.group_dataset(0x19):
    del mosaic[element.tag]
os.mkdir(f'{folder}/older-mosaic')
mosaic.save_as(f'{folder}/older-mosaic/IM0000')


def camera(image, slice, volume):
    """All slices of SPECT are in one file, and the first detector tells where they lie."""
    place = pydicom.Dataset()
    place.ImagePositionPatient, place.ImageOrientationPatient = image.ImagePositionPatient, image.ImageOrientationPatient
    del image.ImagePositionPatient, image.ImageOrientationPatient
    image.DetectorInformationSequence = [place]
    image.NumberOfFrames = voxels.shape[2]
    image.SliceVector = list(range(1, voxels.shape[2] + 1))
    image.SpacingBetweenSlices = 3
    image.PixelData = voxels.T.tobytes()
    return slice == 0


series('camera', change=camera, Modality='NM', RescaleSlope=1, RescaleIntercept=-1024)


def nowhere(image, slice, volume):
    del image.ImagePositionPatient, image.ImageOrientationPatient


series('nowhere', change=nowhere, RescaleSlope=1, RescaleIntercept=-1024)


def encoded(name, encode=lambda pixels: pixels.astype('<u2'), finish=lambda image: None, **common):
    """The oblique series once more, written in another way."""
    def change(image, slice, volume):
        image.PixelData = encode(voxels[:, :, slice].T).tobytes()
        finish(image)
    series(f'encoded-{name}', change=change, **{'RescaleSlope': 1, 'RescaleIntercept': -1024, **common})


encoded('big', lambda pixels: pixels.astype('>u2'), syntax=UID('1.2.840.10008.1.2.2'))
encoded('deflated', syntax=UID('1.2.840.10008.1.2.1.99'))
encoded('rle', finish=lambda image: image.compress(UID('1.2.840.10008.1.2.5')))
# Twelve bits among others that don't count.
encoded('signed', lambda pixels: (pixels - 50) & 0xFFF | 0xA000, PixelRepresentation=1, RescaleIntercept=-974)
encoded('high', lambda pixels: pixels << 4 | 5, HighBit=15)


def by_turns(image):
    """Images of one series may differ in how their numbers are stored."""
    pixels = image.pixel_array.astype('i4')
    if pixels.max() < 256:
        image.BitsAllocated, image.BitsStored, image.HighBit, image.PixelData = 8, 8, 7, pixels.astype('u1').tobytes()
    elif image.InstanceNumber % 3 == 0:
        image.HighBit, image.PixelData = 15, (pixels << 4 | 5).astype('<u2').tobytes()
    elif image.InstanceNumber % 3 == 1:
        image.BitsStored, image.HighBit, image.PixelRepresentation = 16, 15, 1


encoded('mixed', finish=by_turns)
for name, option in {'jpeg-ls': '--jpegls', 'jpeg-2000': '--j2k', 'unmarked': '--implicit'}.items():
    os.mkdir(f'{folder}/encoded-{name}')
    for path in glob.glob(f'{folder}/oblique/*'):
        copy = f'{folder}/encoded-{name}/{os.path.basename(path)}'
        subprocess.run(['gdcmconv', option, path, copy], check=True)
        if name == 'unmarked':
            image = pydicom.dcmread(copy)
            image.preamble, image.file_meta = None, FileMetaDataset()
            image.save_as(copy)


def thin(image, slice, volume):
    """Thin slices at positions rounded to 0.1 mm, one of which was measured again."""
    image.ImagePositionPatient = [-90, -100, round(20 + 0.44 * slice, 1)]
    return volume == 0 or slice == 3


series('thin', 'axial', 2, change=thin)


def told(name, change, volumes=3, numbers=np.random.default_rng(2).permutation(99), **common):
    """Volumes whose images have numbers at random, and another way to know their moment."""
    def with_number(image, slice, volume):
        image.InstanceNumber = int(numbers[volume * voxels.shape[2] + slice])
        return change(image, slice, volume)
    series(f'told-{name}', 'axial', volumes, change=with_number, **common)


def time_of(slice, volume):
    """Slices have times of their own, here around midnight."""
    seconds = (86395 + 4 * volume + slice * 5 % 8 * 0.45) % 86400
    return f'{int(seconds // 3600):02}{int(seconds // 60 % 60):02}{seconds % 60:05.2f}'


def of_kind(image, slice, volume):
    kind = [['M_FFE', 'M'], ['PHASE MAP', 'P'], ['R_FFE', 'R'], ['I_FFE', 'I']][volume]
    image.ImageType = ['ORIGINAL', 'PRIMARY', *kind, 'FFE']


told('position', lambda image, _, volume: setattr(image, 'TemporalPositionIdentifier', volume + 1))
told('acquisition', lambda image, _, volume: setattr(image, 'AcquisitionNumber', volume + 1))
told('time', lambda image, slice, volume: setattr(image, 'AcquisitionTime', time_of(slice, volume)))
told('kind', of_kind, 4)
told('gradient', standard, 4, numbers=np.zeros(99))
told('inversion', lambda image, _, volume: setattr(image, 'InversionTime', 700 + 900 * volume))
told('pace', lambda image, _, volume: setattr(image, 'RepetitionTime', [500, 2500, 500][volume]), numbers=np.arange(99))
# Each run counts its images from 1.
told('run', lambda image, slice, volume: image.update({'SeriesNumber': 4 + volume, 'InstanceNumber': slice + 1}))
told('frame', lambda image, _, volume: setattr(image, 'FrameReferenceTime', 1000.5 * 2**volume), Modality='PT')
told('map', lambda image, _, volume: setattr(
    image, 'ImageType', ['DERIVED', 'PRIMARY', 'DIFFUSION', ['FA', 'TRACEW', 'ADC'][volume]]
))
told(
    'echo', lambda image, slice, volume: setattr(image, 'EchoTime', '30.0000991821289' if slice + volume == 3 else 30),
    numbers=np.arange(99),
)
# The last volume was cut short; slices may be numbered by their place though they were taken in another order.
told('cut-short', lambda image, slice, volume: volume < 2 or slice < 5, numbers=np.arange(1, 99))
told('cut-between', lambda image, slice, volume: setattr(
    image, 'AcquisitionTime', time_of(slice, volume)
) if volume < 2 or slice * 5 % 8 < 4 else False, numbers=np.arange(1, 99))
# Two mosaics are two images at one place.
os.mkdir(f'{folder}/told-mosaics')
for i in range(2):
    mosaic.InstanceNumber, mosaic.SOPInstanceUID = i + 1, f'1.2.3.{i}'
    mosaic.PixelData = np.full(mosaic.Rows * mosaic.Columns, 10 * i, '<u2').tobytes()
    mosaic.save_as(f'{folder}/told-mosaics/IM{i:04}')
# One file of three slices at three moments, which the indices of its dimensions tell.
frames.NumberOfFrames = 9
for i, frame in enumerate(frames.PerFrameFunctionalGroupsSequence):
    slice, volume = i * 2 % 3, [2, 0, 1][i // 3]
    frame.PlanePositionSequence[0].ImagePositionPatient = [0, 0, 0]
    frame.PlanePositionSequence[0].ImagePositionPatient = list(slice * np.cross(
        *np.reshape(frame.PlaneOrientationSequence[0].ImageOrientationPatient, (2, 3))
    ))
    frame.FrameContentSequence[0].DimensionIndexValues = [1, slice + 1, volume + 1]
    frame.FrameContentSequence[0].TemporalPositionIndex = 1
    frame.PixelValueTransformationSequence[0].RescaleSlope = 1
    frame.PixelValueTransformationSequence[0].RescaleIntercept = 10 * volume
frames.PixelData = bytes(len(frames.PixelData))
os.mkdir(f'{folder}/told-dimensions')
frames.save_as(f'{folder}/told-dimensions/IM0000')


def faulty(name, change, **common):
    series(f'faulty-{name}', change=change, **common)


def with_value(key, value):
    return lambda image, slice, volume: setattr(image, key, value) if slice == 3 else None


faulty('missing', lambda image, slice, volume: slice != 5)
faulty('incomplete', lambda image, slice, volume: (slice, volume) != (4, 1), volumes=4)
faulty('uneven', with_value('ImagePositionPatient', [-90, -100, 30]), plane='axial')
faulty('sizes', with_value('Rows', 13))
faulty('directions', with_value('ImageOrientationPatient', [0, 1, 0, 0, 0, -1]))


def lacking_others(image, slice, volume):
    image.TemporalPositionIdentifier = volume + 1
    return volume != (1 if slice == 3 else 2)


faulty('moments', lacking_others, volumes=3)
# Without it, the second volume's first slice would follow the others of the first.
# Of two echoes one lacks an image, and of a weighted volume only some were copied, which are no b0 measured again.
faulty('echo', lambda image, slice, volume: setattr(image, 'EchoTime', 5 + volume) if slice + volume < 8 else False, volumes=2)
faulty('weighted', lambda image, slice, volume: standard(image, slice, volume) if volume == 0 or slice in (0, 4, 5) else False, volumes=2)
faulty('first', lambda image, slice, volume: slice + volume > 0, volumes=3)
# Rather than seven slices measured again.
faulty('second', lambda image, slice, volume: (slice, volume) != (3, 1), volumes=2)
faulty('twins', lambda image, slice, volume: setattr(image, 'InstanceNumber', slice), volumes=2)


numbers = iter(np.random.default_rng(3).permutation(99))
faulty('numbers', lambda image, *_: setattr(image, 'InstanceNumber', int(next(numbers))), volumes=3)


def between(name, key, values):
    """Two series under one UID, which differ in one element."""
    def change(image, slice, volume):
        image.ImagePositionPatient = [-90, -100, 20 + 3 * slice + 1.5 * volume]
        setattr(image, key, values[volume])
    faulty(name, change, plane='axial', volumes=2)


between('between', 'SeriesNumber', [4, 5])
between('names', 'SeriesDescription', ['T1', 'T2'])
between('angles', 'FlipAngle', [5, 15])
between('inversions', 'InversionTime', [50, 400])
between('paces', 'RepetitionTime', [500, 2500])


def gated(image, slice, volume):
    """The breath set the pace of slices taken in two turns, whose angle was lowered for some."""
    image.SpacingBetweenSlices = 3
    image.RepetitionTime, image.FlipAngle, image.InversionTime = [(3240, 90, 180), (3610, 87, '180.00001')][slice % 2]


series('gated', change=gated)


def lacking_a_time(image, slice, volume):
    """Numbers that go against the times of the other images."""
    image.InstanceNumber = slice * 3 + (volume + slice) % 3
    if slice + volume != 4:
        image.AcquisitionTime = time_of(slice, volume)


faulty('times', lacking_a_time, volumes=3)
faulty('colours', with_value('SamplesPerPixel', 3))
series('faulty-compression', syntax=UID('1.2.840.10008.1.2.4.100'), PixelData=encapsulate([b'film']))
