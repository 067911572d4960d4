"""Two windows that meet in the middle of a head and disagree about it, for tests/windows.R."""
import os
import sys

sys.path.insert(0, os.path.join(os.environ['TV_LIB_DIR'], 'python'))
import numpy as np
import torch
from windows import slide

answers = iter([3.0, -1.0])
found = slide(lambda window: torch.full_like(window, next(answers)), np.zeros((1, 9, 1, 1), 'f4'), [6, 1, 1], 0.5)
print(*found.flatten().tolist())
