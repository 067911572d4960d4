"""Three networks of our own in the published form, channels last and a second output: FLAIR, FLAIR without T1, and T1."""
import os
import sys

import torch


class Product(torch.nn.Module):
    def __init__(self, flair, other):
        super().__init__()
        self.flair = flair
        self.other = other

    def forward(self, x):
        flair, t1 = x[..., 0:1], x[..., 1:2]
        found = torch.where(torch.tensor(self.flair), flair, t1)
        if self.other:
            found = found * (1 - t1)
        return found, x.sum()


path = sys.argv[1]
for letter, kind in (('A', (True, False)), ('B', (True, True)), ('C', (False, False))):
    torch.jit.script(Product(*kind)).save(path.replace('mdlA', f'mdl{letter}'))
