"""plant FOLDER: copies of pydicom's sample files, each in a folder of its own, with a made-up person in every text element,
in sequences and in private groups.

fill SOURCE COPY KEYWORD=VALUE …: a copy that says so.

scan SOURCE COPY: a copy that is of a PET begun before midnight.

wait FILE …: for each such file the seconds from the injection to the series, by times alone and with their days; then all days
and times in it.

mark SOURCE COPY: a copy in which every text element has a mark of its own, outside sequences and in one within another.

left COPY: the tags and types of the elements whose marks are still there.

judge SOURCE COPY …: for each pair a line with what is wrong with the copy, or nothing.
"""
import re
import subprocess
import sys
import warnings
from datetime import datetime
from pathlib import Path

import pydicom
from pydicom.datadict import DicomDictionary
from pydicom.dataset import Dataset

warnings.simplefilter('ignore')
SAMPLES = Path(pydicom.__file__).parent / 'data' / 'test_files'
TEXTS = {'LO': 'Crânio de Souza, Anamaria 7654321', 'SH': 'souza 7654321', 'AE': 'SOUZA', 'DA': '19870623', 'DT': '19870623101112'}
TEXTS |= dict.fromkeys(['ST', 'LT', 'UT', 'UC'], TEXTS['LO'])
PLANTED = [b'souza', b'anamaria', b'7654321', b'19870623', b'hospital central']


def fill(dataset, element):
    if element.VR == 'PN':
        element.value = 'SOUZA^ANAMARIA'
    elif element.VR in TEXTS:
        element.value = TEXTS[element.VR]


def plant(folder):
    for path in sorted(SAMPLES.glob('*.dcm')):
        try:
            dataset = pydicom.dcmread(path)
            if min(dataset.keys()) < 0x00080000:  # no file of the real world begins so
                continue
            dataset.SpecificCharacterSet = 'ISO_IR 100'
            dataset.InstanceCreationDate = '19870623'
            dataset.walk(fill)
            dataset.PatientName, dataset.PatientID = 'SOUZA^ANAMARIA', '7654321'
            code = Dataset()
            code.CodeValue, code.CodingSchemeDesignator, code.CodeMeaning = '17', 'L', 'Hospital Central'
            operator = Dataset()
            operator.PersonIdentificationCodeSequence = [code]
            dataset.InstitutionCodeSequence, dataset.OperatorIdentificationSequence = [code], [operator]
            dataset.RetrieveAETitle = 'HOSPITAL CENTRAL'
            signature = Dataset()
            signature.CertificateOfSigner = b'O=Hospital Central'
            dataset.DigitalSignaturesSequence = [signature]
            # A thumbnail, whose bytes may pass for letters that there are none of.
            icon = Dataset()
            icon.SamplesPerPixel, icon.PhotometricInterpretation, icon.PixelRepresentation = 1, 'MONOCHROME2', 0
            icon.Rows, icon.Columns, icon.BitsAllocated, icon.BitsStored, icon.HighBit = 2, 8, 8, 8, 7
            icon.add_new('PixelData', 'OB', b'\1\xef\xbf\xbf\xf5\x80\x80\x80 \xf4\x90\x80\x80\xff\xfe\x80')
            if 'PixelData' in dataset:
                dataset.IconImageSequence = [icon]
            block = dataset.private_block(0x0099, 'LAB', create=True)
            inner = Dataset()
            inner.PatientComments = TEXTS['LT']
            block.add_new(1, 'LO', TEXTS['LO'])
            block.add_new(2, 'SQ', [inner])
            block.add_new(3, 'UN', b'\1\2SOUZA^ANAMARIA\0\0')
            block.add_new(4, 'UN', bytes(20001))  # longer than what is read at first, and of odd length
            target = Path(folder) / path.stem / 'Souza.dcm'
            target.parent.mkdir()
            dataset.save_as(target)
            pydicom.dcmread(target).walk(lambda *_: None)
            print(target)
        except Exception:  # samples that are broken on purpose
            (Path(folder) / path.stem / 'Souza.dcm').unlink(missing_ok=True)


def mark(dataset, depth):
    for tag, (kind, *_, keyword) in DicomDictionary.items():
        if kind in ('SH', 'LO', 'UC', 'ST', 'LT', 'UT', 'CS', 'AE', 'UR', 'PN') and keyword and tag > 0x00080000:
            dataset.add_new(tag, kind, f'{depth}x{tag:08X}x')
    return dataset


def scan(dataset):
    dataset.SOPClassUID = dataset.file_meta.MediaStorageSOPClassUID = '1.2.840.10008.5.1.4.1.1.128'
    dataset.StudyDate, dataset.StudyTime = '20210314', '230211'
    dataset.SeriesDate = dataset.AcquisitionDate = dataset.ContentDate = '20210315'
    dataset.SeriesTime, dataset.AcquisitionTime, dataset.ContentTime = '001122.250000', '001344', '001345'
    dataset.AcquisitionDateTime, dataset.PerformedProcedureStepStartTime = '20210315001344', '230312'
    injection = Dataset()
    injection.RadiopharmaceuticalStartTime = '230717'
    injection.RadiopharmaceuticalStartDateTime = '20210314230717.000000-0300'
    dataset.RadiopharmaceuticalInformationSequence = [injection]


def wait(dataset):
    injection = dataset.RadiopharmaceuticalInformationSequence[0]
    series, start = (time_of(text) for text in (dataset.SeriesTime, injection.RadiopharmaceuticalStartTime))
    moment = time_of(injection.RadiopharmaceuticalStartDateTime[8:14])
    days = (day_of(dataset.SeriesDate) - day_of(injection.RadiopharmaceuticalStartDateTime[:8])).days
    told = []
    dataset.walk(lambda _, element: told.append(str(element.value)) if element.VR in ('DA', 'TM', 'DT') else None)
    return ' '.join([f'{(series - start) % 86400:.2f}', f'{series - moment + 86400 * days:.2f}', *filter(None, told)])


def time_of(text):
    return int(text[:2]) * 3600 + int(text[2:4]) * 60 + float(text[4:])


def day_of(text):
    return datetime.strptime(text, '%Y%m%d')


def complaints(path):
    found = subprocess.run(['dciodvfy', path], capture_output=True).stderr.decode('latin1')
    return {re.sub(r'= <[^>]*>|<[0-9.]{20,}>', '', line) for line in found.splitlines() if line.startswith('Error')}


def faults(source, copy):
    before, after = pydicom.dcmread(source), pydicom.dcmread(copy)
    written = Path(copy).read_bytes()
    header = written.lower()
    for word in PLANTED:
        if word in header:
            yield f'holds {word}'
    if source_uid := before.get('SOPInstanceUID'):
        if source_uid.encode() in written:
            yield 'keeps its identifier'
        same = [one.SOPInstanceUID == one.file_meta.MediaStorageSOPInstanceUID for one in (before, after)]
        if same[0] != same[1]:
            yield 'two identifiers'
    if before.file_meta.get('TransferSyntaxUID') != after.file_meta.get('TransferSyntaxUID'):
        yield 'another transfer syntax'
    for pixels in ('PixelData', 'FloatPixelData'):
        if before.get(pixels) != after.get(pixels):
            yield 'other pixels'
    if after.PatientName != 'P-01' or after.PatientID != 'P-01' or after.PatientIdentityRemoved != 'YES':
        yield 'no pseudonym'
    if subprocess.run(['dcmdump', '-q', copy], capture_output=True).returncode and not subprocess.run(
        ['dcmdump', '-q', source], capture_output=True
    ).returncode:
        yield 'dcmdump refuses it'
    yield from sorted(complaints(copy) - complaints(source))


if sys.argv[1] == 'plant':
    plant(sys.argv[2])
elif sys.argv[1] == 'fill':
    filled = pydicom.dcmread(sys.argv[2])
    for keyword, value in (argument.split('=') for argument in sys.argv[4:]):
        setattr(filled, keyword, value)
    filled.save_as(sys.argv[3])
elif sys.argv[1] == 'scan':
    scanned = pydicom.dcmread(sys.argv[2])
    scan(scanned)
    scanned.save_as(sys.argv[3])
elif sys.argv[1] == 'wait':
    for path in sys.argv[2:]:
        print(wait(pydicom.dcmread(path)))
elif sys.argv[1] == 'mark':
    marked = pydicom.dcmread(sys.argv[2])
    marked.ReferencedStudySequence = [mark(Dataset(), 'B')]
    marked.ReferencedStudySequence[0].ReferencedSeriesSequence = [mark(Dataset(), 'C')]
    mark(marked, 'A').SpecificCharacterSet = 'ISO_IR 100'
    marked.save_as(sys.argv[3])
elif sys.argv[1] == 'left':
    for tag in sorted(set(re.findall('[ABC]x([0-9A-F]{8})x', Path(sys.argv[2]).read_text('latin1')))):
        print(f'({tag[:4]},{tag[4:]})', DicomDictionary[int(tag, 16)][0])
else:
    pairs = sys.argv[2:]
    for source, copy in zip(pairs[::2], pairs[1::2]):
        print('; '.join(faults(source, copy)))
