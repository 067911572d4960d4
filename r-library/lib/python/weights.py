"""The weights of neural networks: files that hold tensors and nothing that could run, and networks that take every one."""
import json
import mmap
import os
import zipfile

import torch
from trevalion import tv_fail

TYPES = {
    'F64': torch.float64, 'F32': torch.float32, 'F16': torch.float16, 'BF16': torch.bfloat16, 'I64': torch.int64,
    'I32': torch.int32, 'I16': torch.int16, 'I8': torch.int8, 'U8': torch.uint8, 'BOOL': torch.bool,
}


def read_weights(path):
    """The tensors of a .safetensors or .pt file, by name."""
    try:
        if path.endswith('.safetensors'):
            return read_safetensors(path)
        if holds_program(path):
            raise ValueError('traz um programa TorchScript, que rodaria ao ser aberto; peça os pesos salvos com state_dict()')
        if swells(path):
            raise ValueError('ocuparia na memória muitas vezes o seu tamanho')
        # Other files of this kind can run code, too.
        held = torch.load(path, map_location='cpu', weights_only=True)
        if not isinstance(held, dict):
            raise ValueError('os pesos não têm nomes')
    except MemoryError:
        raise
    except Exception as error:  # any kind, in a file that is anything
        tv_fail(f'O arquivo de pesos “{os.path.basename(path)}” está danificado ou não traz só pesos ({reason(error)}).')
    # Training programs like to wrap them.
    for wrapper in ('state_dict', 'model_state_dict', 'model'):
        if isinstance(held.get(wrapper), dict):
            held = held[wrapper]
    return {name: tensor for name, tensor in held.items() if isinstance(tensor, torch.Tensor)}


def holds_program(path):
    """Whether the file is a TorchScript archive: some versions of torch run the code in it, whatever they are told. Names stand
    plainly in an archive, also in one that only torch can read."""
    with open(path, 'rb') as file, mmap.mmap(file.fileno(), 0, access=mmap.ACCESS_READ) as data:
        return data.find(b'constants.pkl') >= 0


def swells(path):
    """Whether the file was made to take all memory: torch itself packs nothing in its archives."""
    if not zipfile.is_zipfile(path):
        return False
    with zipfile.ZipFile(path) as archive:
        return sum(part.file_size for part in archive.infolist()) > 10 * os.path.getsize(path)


def reason(error):
    # Before this, torch recommends to load the file in a way that could run code.
    told = str(error).split('WeightsUnpickler error:')[-1]
    return ' '.join(told.split())[:200].rstrip('.')


def read_safetensors(path):
    """A length, a JSON head with the place of each tensor, then raw numbers."""
    with open(path, 'rb') as file:
        data = bytearray(file.read())
    start = 8 + int.from_bytes(data[:8], 'little')
    head = json.loads(data[8:start])
    head.pop('__metadata__', None)
    tensors = {}
    for name, told in head.items():
        begin, end = told['data_offsets']
        kind = TYPES[told['dtype']]
        count = (end - begin) // torch.empty(0, dtype=kind).element_size()
        numbers = torch.frombuffer(data, dtype=kind, count=count, offset=start + begin) if count else torch.empty(0)
        tensors[name] = numbers.reshape(told['shape'])
    return tensors


def count_of(weights, name):
    """How many layers have weights under this name: “name.0.…”, “name.1.…” and so on."""
    return 1 + max(int(key[len(name) + 1:].split('.')[0]) for key in weights if key.startswith(f'{name}.'))


def network_of(kind, weights, task, unused=()):
    """A network made to the measure of its weights, ready to be applied. "task" is what it does, in words that go on with “que”.
    Some files also hold layers that the network never uses; their names begin with "unused"."""
    weights = {name: tensor for name, tensor in weights.items() if not name.startswith(unused)}
    try:
        network = kind(weights)
    except (KeyError, IndexError, ValueError, AssertionError) as error:
        some = '”, “'.join(list(weights)[:8])
        missing = f' Falta “{error.args[0]}”; o arquivo traz “{some}”…' if isinstance(error, KeyError) else ''
        tv_fail(f'O modelo não pode rodar aqui: os pesos não são os da rede que {task}.{missing}')
    return fill(network, weights)


def fill(network, weights):
    """Gives a network its weights, ready to be applied. Each tensor must find its place, and each place its tensor: a
    network that is filled in part answers something all the same."""
    places = network.state_dict()
    # Counted by some layers while they are trained; no result depends on it.
    places = {name: place for name, place in places.items() if not name.endswith('num_batches_tracked')}
    weights = {name: tensor for name, tensor in weights.items() if not name.endswith('num_batches_tracked')}
    differences = (
        [f'falta “{name}”' for name in places if name not in weights]
        + [f'“{name}” não tem lugar' for name in weights if name not in places]
        + [
            f'“{name}” tem {shape_of(weights[name])} em vez de {shape_of(place)}'
            for name, place in places.items()
            if name in weights and weights[name].shape != place.shape
        ]
    )
    if differences:
        more = f' (e mais {len(differences) - 8})' if len(differences) > 8 else ''
        tv_fail(f'O modelo não pode rodar aqui, porque os pesos têm outra estrutura: {"; ".join(differences[:8])}{more}.')
    network.load_state_dict(weights, strict=False)
    return network.eval()


def shape_of(tensor):
    return '×'.join(str(size) for size in tensor.shape) or 'um só número'
