"""Weights that are written, read and put into a network, for tests/weights.R."""
import os
import sys
import zipfile
from typing import Tuple

sys.path.insert(0, os.path.join(os.environ['TV_LIB_DIR'], 'python'))
import torch
from support.safetensors import write_safetensors
from trevalion import Failure
from weights import fill, read_weights


class Trap(torch.nn.Module):
    """Writes a file as soon as it is opened."""
    place: str

    def __init__(self, place):
        super().__init__()
        self.place = place

    def forward(self, x):
        return x

    @torch.jit.export
    def __getstate__(self):
        return self.place, self.training

    @torch.jit.export
    def __setstate__(self, state: Tuple[str, bool]):
        self.place, self.training = state
        torch.save(torch.zeros(1), self.place)


def refusal(work, *arguments):
    try:
        work(*arguments)
    except Failure as failure:
        return str(failure)


folder = sys.argv[1]
path = lambda name: os.path.join(folder, name)
make = lambda: torch.nn.Sequential(torch.nn.Linear(3, 2), torch.nn.BatchNorm1d(2))
network, other = make(), make()
state = network.state_dict()

write_safetensors(path('a.safetensors'), {**state, 'half': torch.tensor([1.5, -2], dtype=torch.bfloat16)})
read = read_weights(path('a.safetensors'))
print(read.pop('half').tolist())
torch.save({'epoch': 3, 'state_dict': state}, path('a.pt'))
for weights in (read, read_weights(path('a.pt'))):
    fill(other, weights)
    asked = torch.randn(4, 3)
    print(torch.equal(network.eval()(asked), other(asked)))

print(refusal(fill, make(), {name: tensor for name, tensor in state.items() if name != '0.bias'}))
print(refusal(fill, make(), {**state, 'extra': torch.zeros(1), '0.weight': torch.zeros(3, 2)}))
torch.save({'network': network}, path('code.pt'))
print(refusal(read_weights, path('code.pt')))
with open(path('a.safetensors'), 'r+b') as file:
    file.truncate(60)
print(refusal(read_weights, path('a.safetensors')))
with open(path('page.pt'), 'wb') as file:
    file.write(b'abc')
print(refusal(read_weights, path('page.pt')))

torch.jit.script(Trap(path('ran'))).save(path('trap.pt'))
print(refusal(read_weights, path('trap.pt')))
print(os.path.exists(path('ran')))

torch.save({'a': torch.zeros(10**6)}, path('full.pt'))
with zipfile.ZipFile(path('full.pt')) as full, zipfile.ZipFile(path('tiny.pt'), 'w', zipfile.ZIP_DEFLATED) as tiny:
    for name in full.namelist():
        tiny.writestr(name, full.read(name))
print(refusal(read_weights, path('tiny.pt')))
