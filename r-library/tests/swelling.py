"""FOLDER: a DICOM image (imagem.dcm) and a surface (superficie.gii) of a few hundred kilobytes that unpack to a gigabyte."""
import base64
import sys
import zlib
from pathlib import Path

import pydicom
from pydicom.data import get_testdata_file
from pydicom.filebase import DicomBytesIO
from pydicom.filewriter import write_file_meta_info

folder = Path(sys.argv[1])


def packed(start, **options):
    stream = zlib.compressobj(9, **options)
    zeros = bytes(2**24)
    return b''.join([stream.compress(start), *(stream.compress(zeros) for _ in range(64)), stream.flush()])


meta = pydicom.dcmread(get_testdata_file('CT_small.dcm')).file_meta
meta.TransferSyntaxUID = '1.2.840.10008.1.2.1.99'
file = DicomBytesIO()
file.is_little_endian, file.is_implicit_VR = True, False
file.write(bytes(128) + b'DICM')
write_file_meta_info(file, meta)
private = b'\x09\x00\x10\x10OB\0\0' + (2**30).to_bytes(4, 'little')
file.write(packed(private, wbits=-15))
(folder / 'imagem.dcm').write_bytes(file.getvalue())

numbers = base64.b64encode(packed(b'')).decode()
(folder / 'superficie.gii').write_text(
    '<?xml version="1.0"?><GIFTI Version="1.0" NumberOfDataArrays="1"><DataArray Intent="NIFTI_INTENT_POINTSET" '
    f'DataType="NIFTI_TYPE_FLOAT32" ArrayIndexingOrder="RowMajorOrder" Dimensionality="2" Dim0="{2**28 // 4}" Dim1="4" '
    f'Encoding="GZipBase64Binary" Endian="LittleEndian"><Data>{numbers}</Data></DataArray></GIFTI>'
)
