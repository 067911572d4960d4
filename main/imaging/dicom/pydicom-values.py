"""Says what pydicom finds in its own samples and in files that dcmtk's tools write.

Given an empty folder, and on standard input the rows to show as a JSON list of [tag, format, unit, decimals].
Puts each file into a folder of its own, and the grey values of its frames beside that as 32-bit floats.
Prints a JSON list.
"""
import glob
import json
import os
import shutil
import subprocess
import sys
import warnings
from decimal import ROUND_HALF_UP, Decimal

import numpy as np
import pydicom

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
    if data.get("NumberOfFrames") == "1A":  # in badVR.dcm
        data.NumberOfFrames = 1
    pixels = data.pixel_array.astype("f8")
    if data.SamplesPerPixel == 3:
        if data.PhotometricInterpretation.startswith("YBR"):
            pixels = pixels[..., 0]
        else:
            pixels = 0.299 * pixels[..., 0] + 0.587 * pixels[..., 1] + 0.114 * pixels[..., 2]
    return pixels * float(data.get("RescaleSlope", 1)) + float(data.get("RescaleIntercept", 0))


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
    case = {"path": path, "code": None, "image": None, "rows": []}
    found.append(case)
    with open(path, "rb") as file:
        headerless = file.read(2) == b"\x08\0"
    try:
        data = pydicom.dcmread(path, force=headerless)
        data.decode()
    except pydicom.errors.InvalidDicomError:
        case["code"] = "SEM_DICOM"
        return
    if headerless:
        data.file_meta.TransferSyntaxUID = "1.2.840.10008.1.2" + (".1" if not data.is_implicit_VR else "")
    case["code"] = refusal(data)
    if "Rows" not in data:
        return
    case["image"] = {
        "sopInstanceUid": data.SOPInstanceUID,
        "instanceNumber": int(data.get("InstanceNumber") or 0),
        "rows": data.Rows,
        "columns": data.Columns,
    }
    for tag, *kind in rows_shown:
        text = shown(data[tag[1:]], *kind) if tag[1:] in data else ""
        if text:
            case["rows"].append([tag, text])
    if not case["code"]:
        case["lossy"] = data.file_meta.TransferSyntaxUID in lossy_jpeg
        grey_values(data).astype("<f4").tofile(path + ".f32")


def folder():
    path = os.path.join(out, str(len(found)))
    os.mkdir(path)
    return path


for path in sorted(glob.glob(samples + "/**", recursive=True)):
    if os.path.isfile(path) and not path.endswith((".py", ".pyc")):
        describe(shutil.copy(path, folder()))
for command in """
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
    subprocess.run([program, *options, f"{samples}/test_files/{name}.dcm", written], check=True)
    describe(written)
print(json.dumps(found))
