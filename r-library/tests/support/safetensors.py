"""Writes weights as the library reads them, for networks of our own, and to the byte as large as the format's own library does.
The library's folder of Python programs must be on the path."""
import json

import torch
from weights import TYPES


def write_safetensors(path, tensors):
    names = {kind: name for name, kind in TYPES.items()}
    head, at = {}, 0
    tensors = dict(sorted(tensors.items(), key=lambda entry: (-entry[1].element_size(), entry[0])))
    for name, tensor in tensors.items():
        end = at + tensor.numel() * tensor.element_size()
        head[name] = {'dtype': names[tensor.dtype], 'shape': list(tensor.shape), 'data_offsets': [at, end]}
        at = end
    text = json.dumps(head, separators=(',', ':')).encode()
    text += b' ' * (-len(text) % 8)
    with open(path, 'wb') as file:
        file.write(len(text).to_bytes(8, 'little') + text)
        for tensor in tensors.values():
            file.write(tensor.contiguous().view(-1).view(torch.uint8).numpy().tobytes() if tensor.numel() else b'')
