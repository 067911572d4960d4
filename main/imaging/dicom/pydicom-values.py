"""Says what pydicom finds in its own samples and in files that dcmtk's tools write.

Given an empty folder, and on standard input the rows to show as a JSON list of [tag, format, unit, decimals].
Puts each file into a folder of its own, and the grey values of its frames beside that as 32-bit floats.
Prints a JSON list.
"""
import glob
import gzip
import json
import os
import shutil
import subprocess
import sys
import warnings
from decimal import ROUND_HALF_UP, Decimal

import nibabel
import numpy as np
import pydicom
from pydicom.dataset import Dataset
from pydicom.pixel_data_handlers.util import apply_color_lut

warnings.simplefilter("ignore")
out = sys.argv[1]
rows_shown = json.load(sys.stdin)
samples = os.path.join(os.path.dirname(pydicom.__file__), "data")
refused_syntaxes = ("1.2.840.10008.1.2.4.9", "1.2.840.10008.1.2.1.99")
lossy_jpeg = {"1.2.840.10008.1.2.4.50", "1.2.840.10008.1.2.4.51"}
jpeg = lossy_jpeg | {"1.2.840.10008.1.2.4.57", "1.2.840.10008.1.2.4.70"}
jpegls = {"1.2.840.10008.1.2.4.80", "1.2.840.10008.1.2.4.81"}
found = []


def number(value, decimals):
    exact = Decimal(float(value)).quantize(Decimal(1).scaleb(-decimals), ROUND_HALF_UP)
    text = f"{exact:f}"
    text = text.rstrip("0").rstrip(".") if decimals else text
    return text.replace(".", ",")


def shown(element, kind, unit, decimals):
    values = element.value if element.VM > 1 else [element.value] if element.VM else []
    texts = [str(value).strip() for value in values]
    if not any(texts):
        return ""
    unit = f" {unit}" if unit else ""
    if kind == "nome":
        name = values[0]
        parts = [name.given_name, name.middle_name, name.name_prefix, name.name_suffix, name.family_name]
        return " ".join(" ".join(parts).split())
    if kind in ("data", "hora"):  # older files write 1997.04.24 and 14:04:38
        texts[0] = texts[0].replace(".", "").replace(":", "")
    if kind == "data":
        return "/".join([texts[0][6:8], texts[0][4:6], texts[0][:4]])
    if kind == "hora":
        return ":".join([texts[0][:2], texts[0][2:4], texts[0][4:6] or "00"])
    if kind == "sexo":
        return {"M": "masculino", "F": "feminino", "O": "outro"}[texts[0]]
    if kind == "idade":
        return f"{int(texts[0][:-1])} " + {"Y": "anos", "M": "meses"}[texts[0][-1]]
    if kind == "numero":
        return number(values[0], decimals) + unit
    if kind == "espacamento":
        return " × ".join(number(value, 3) for value in values) + unit
    return ", ".join(text for text in texts if text) if kind == "lista" else "\\".join(texts) + unit


MACROS = [
    "MRTimingAndRelatedParametersSequence", "MREchoSequence", "MRModifierSequence", "PlaneOrientationSequence",
    "PixelMeasuresSequence", "FrameVOILUTSequence", "PixelValueTransformationSequence",
]


def seen_by(data, frame):
    """The data set with what the functional groups say of one frame."""
    seen = Dataset()
    seen.update(data)
    for groups, index in (("SharedFunctionalGroupsSequence", 0), ("PerFrameFunctionalGroupsSequence", frame)):
        for macro in MACROS:
            if data.get(groups) and macro in data[groups][index]:
                seen.update(data[groups][index][macro][0])
    if "EffectiveEchoTime" in seen:
        seen.EchoTime = seen.EffectiveEchoTime
    if "InversionTimes" in seen:
        seen.InversionTime = seen["InversionTimes"][0]
    return seen


def frames_of(data):
    return int(data.get("NumberOfFrames") or 1)


def first(data, name, otherwise=None):
    value = data.get(name)
    value = value[0] if isinstance(value, pydicom.multival.MultiValue) and value else value
    return otherwise if value in (None, "") else float(value)


def in_colour(data):
    """Then the window and the scale are those of the scan that the picture was made of."""
    return data.SamplesPerPixel == 3 or data.PhotometricInterpretation == "PALETTE COLOR"


def sides_of(seen):
    names = ["right", "bottom"]
    if len(seen.get("ImageOrientationPatient") or []) != 6:
        sides = [{"H": "S", "F": "I"}.get(side[0], side[0]) for side in seen.get("PatientOrientation") or [] if side]
        return dict(zip(names, sides)) if len(sides) == 2 else None
    row, column = np.reshape(seen.ImageOrientationPatient, (2, 3)).astype(float)
    affine = np.eye(4)
    affine[:3, :3] = np.diag([-1, -1, 1]) @ np.transpose([row, column, np.cross(row, column)])
    return dict(zip(names, nibabel.aff2axcodes(affine)))


def grey_values(data):
    """Of all frames, as the application shows them."""
    syntax = data.file_meta.TransferSyntaxUID
    if syntax in jpeg or syntax in jpegls:
        plain = os.path.join(out, "plain.dcm")
        data.is_implicit_VR = False  # SC_rgb_jpeg.dcm is, though it says otherwise
        data.save_as(plain)
        program = ["dcmdjpls"] if syntax in jpegls else ["dcmdjpeg"]
        if "jpeg_lossy_gdcm" in data.filename:  # its pixels are YCbCr, though it says RGB
            program.append("+ca")
        subprocess.run([*program, plain, plain], check=True)
        data = pydicom.dcmread(plain)
    if syntax == "1.2.840.10008.1.2.2" and data.BitsAllocated <= 8:  # this pydicom takes the bytes as they come
        plain = os.path.join(out, "plain.dcm")
        subprocess.run(["dcmconv", "+te", data.filename, plain], check=True)
        data = pydicom.dcmread(plain)
    pixels = data.pixel_array.astype("f8")
    in_palette = data.PhotometricInterpretation == "PALETTE COLOR"
    if in_palette:
        pixels = apply_color_lut(data.pixel_array, data).astype("f8")
    if in_colour(data):
        if data.PhotometricInterpretation.startswith("YBR"):
            pixels = pixels[..., 0]
        else:
            pixels = 0.299 * pixels[..., 0] + 0.587 * pixels[..., 1] + 0.114 * pixels[..., 2]
    frames = pixels.reshape(-1, data.Rows, data.Columns)
    for index, frame in enumerate([] if in_colour(data) else frames):
        seen = seen_by(data, index)
        frame[:] = frame * first(seen, "RescaleSlope", 1) + first(seen, "RescaleIntercept", 0)
    return frames


def refusal(data):
    """The code of the sentence that says why there is no picture."""
    if data.file_meta.get("TransferSyntaxUID", "").startswith(refused_syntaxes):
        return "COMPRIMIDO"
    if "rtplan_truncated" in data.filename:
        return "DICOM_INVALIDO"
    if "Rows" not in data:
        return "SEM_IMAGEM"
    if "PixelData" not in data:
        return "SEM_PIXELS"
    return "PIXELS_TRUNCADOS" if "truncated" in data.filename else None


def describe(path):
    case = {"path": path, "code": None, "image": None, "rows": [], "frames": []}
    found.append(case)
    with open(path, "rb") as file:
        headerless = file.read(2) == b"\x08\0"
    try:
        data = pydicom.dcmread(path, force=headerless)
        data.decode()
    except pydicom.errors.InvalidDicomError:
        case["code"] = "SEM_DICOM"
        return
    if "TransferSyntaxUID" not in data.file_meta:
        data.file_meta.TransferSyntaxUID = "1.2.840.10008.1.2" + (".1" if not data.is_implicit_VR else "")
    case["code"] = refusal(data)
    if "Rows" not in data:
        return
    if data.get("NumberOfFrames") == "1A":  # in badVR.dcm
        data.NumberOfFrames = 1
    seen = seen_by(data, 0)
    case["image"] = {
        "sopInstanceUid": data.SOPInstanceUID,
        "instanceNumber": int(data.get("InstanceNumber") or 0),
        "rows": data.Rows,
        "columns": data.Columns,
        "windowCenter": first(seen, "WindowCenter"),
        "windowWidth": first(seen, "WindowWidth"),
        "rescaleSlope": first(seen, "RescaleSlope", 1),
        "rescaleIntercept": first(seen, "RescaleIntercept", 0),
    }
    if seen.get("PixelSpacing"):
        case["image"]["pixelSpacingMm"] = [float(size) for size in seen.PixelSpacing]
    for tag, *kind in rows_shown:
        text = shown(seen[tag[1:]], *kind) if tag[1:] in seen else ""
        if text:
            case["rows"].append([tag, text])
    if not case["code"]:
        case["lossy"] = data.file_meta.TransferSyntaxUID in lossy_jpeg
        for index in range(frames_of(data)):
            seen = seen_by(data, index)
            window = [None, None] if in_colour(data) else [first(seen, "WindowCenter"), first(seen, "WindowWidth")]
            case["frames"].append([*window, sides_of(seen)])
        grey_values(data).astype("<f4").tofile(path + ".f32")


def folder():
    path = os.path.join(out, str(len(found)))
    os.mkdir(path)
    return path


def item(**values):
    data = Dataset()
    for name, value in values.items():
        setattr(data, name, value)
    return data


def group(**macros):
    return item(**{name: [item(**values)] for name, values in macros.items()})


def enhanced():
    """Three frames. The top level, the shared group and the frames' own say different things."""
    data = pydicom.dcmread(f"{samples}/test_files/CT_small.dcm")
    pixels = data.pixel_array
    data.PixelData = np.stack([pixels, pixels + 5, pixels // 2]).tobytes()
    data.NumberOfFrames = 3
    shared = group(
        MRTimingAndRelatedParametersSequence={"RepetitionTime": 2300, "FlipAngle": 8.5},
        MREchoSequence={"EffectiveEchoTime": 2.46},
        MRModifierSequence={"InversionTimes": [900.5, 2700.0]},
        PixelMeasuresSequence={"PixelSpacing": [0.5, 0.75], "SliceThickness": 2},
        FrameVOILUTSequence={"WindowCenter": 40, "WindowWidth": 400},
        PixelValueTransformationSequence={"RescaleIntercept": -1000, "RescaleSlope": 1},
    )
    data.SharedFunctionalGroupsSequence = [shared]
    data.PerFrameFunctionalGroupsSequence = [
        group(FrameVOILUTSequence={"WindowCenter": [50, 60], "WindowWidth": [350, 90]}),
        group(PixelValueTransformationSequence={"RescaleIntercept": -7, "RescaleSlope": 2.5}),
        group(),
    ]
    return data


def palette(entries, begin, bits, signed=0, **segments):
    """An image of as many values as it has pixels, whose colours run in three ways."""
    data = pydicom.dcmread(f"{samples}/test_files/CT_small.dcm")
    for name in ("RescaleSlope", "RescaleIntercept", "WindowCenter", "WindowWidth"):
        if name in data:
            delattr(data, name)
    data.PhotometricInterpretation = "PALETTE COLOR"
    data.PixelRepresentation = signed
    beyond = 10 if bits == 16 else 0  # this pydicom counts to 255 there, and then begins again
    pixels = np.arange(data.Rows * data.Columns) % (entries + 10 + beyond) + begin - 10
    data.PixelData = pixels.astype("<i2").tobytes()
    for i, colour in enumerate(("Red", "Green", "Blue")):
        setattr(data, f"{colour}PaletteColorLookupTableDescriptor", [entries, begin, bits])
        data[f"{colour}PaletteColorLookupTableDescriptor"].VR = "SS" if signed else "US"
        values = np.roll(np.arange(entries) * (2**bits // entries), 40 * i)
        if segments:
            # Ten colours as they are, and then even steps: of an odd number, none falls between two whole numbers.
            first = [0, 10, *range(i, i + 10), 1, 101, 2**bits - 1 - i, 1, 145, 7]
            setattr(data, f"Segmented{colour}PaletteColorLookupTableData", np.array(first, "<u2").tobytes())
        else:
            kind = "u1" if bits == 8 else "<u2"
            setattr(data, f"{colour}PaletteColorLookupTableData", values.astype(kind).tobytes())
    return data


for path in sorted(glob.glob(samples + "/**", recursive=True)):
    if os.path.isfile(path) and not path.endswith((".py", ".pyc")):
        describe(shutil.copy(path, folder()))

scan = os.path.join(folder(), "philips.dcm")
with gzip.open(os.path.dirname(nibabel.__file__) + "/nicom/tests/data/philips_mprage.dcm.gz") as packed:
    open(scan, "wb").write(packed.read())
describe(scan)
made = os.path.join(folder(), "enhanced.dcm")
enhanced().save_as(made)
describe(made)

unmarked = os.path.join(folder(), "without-meta.dcm")
with open(f"{samples}/test_files/CT_small.dcm", "rb") as file:
    start, length = file.read(144), pydicom.dcmread(file.name).file_meta.FileMetaInformationGroupLength
    open(unmarked, "wb").write(start[:132] + file.read()[length:])
describe(unmarked)

for arguments in ({"bits": 8}, {"bits": 16, "begin": 50}, {"bits": 16, "begin": -50, "signed": 1}, {"bits": 16, "segmented": True}):
    made_palette = os.path.join(folder(), "palette.dcm")
    palette(**{"entries": 256, "begin": 10, **arguments}).save_as(made_palette)
    describe(made_palette)

for command in """
    dcmconv ENHANCED -e
    dcmconv ENHANCED +tb
    dcmconv ENHANCED +ti -e
    dcmconv CT_small +ti
    dcmconv CT_small +tb
    dcmconv CT_small +td
    dcmconv SC_rgb_small_odd +tb
    dcmconv liver_1frame +tb
    dcmconv CT_small -e +p 4096 128
    dcmconv CT_small -F
    dcmconv CT_small -F +ti
    dcmconv rtplan -e
    dcmconv SC_rgb_jpeg_dcmd +tb
    dcmcjpeg CT_small +e1
    dcmcjpls CT_small
    dcmcjpls SC_rgb_jpeg_dcmd +en
    dcmcrle SC_rgb_jpeg_dcmd +fs 1
    dcmcrle rtdose
    dcmcrle rtdose -ot
""".strip().splitlines():
    program, name, *options = command.split()
    written = os.path.join(folder(), "written.dcm")
    source = made if name == "ENHANCED" else f"{samples}/test_files/{name}.dcm"
    subprocess.run([program, *options, source, written], check=True)
    describe(written)
print(json.dumps(found))
