"""Prints where a picture's red lies: from the left and from the top, as parts of its size."""
import sys
import numpy as np
from PIL import Image

red, green, _ = np.moveaxis(np.asarray(Image.open(sys.argv[1]).convert('RGB')).astype(int), 2, 0)
rows, columns = np.nonzero((red > 200) & (green < 60))
print(columns.mean() / red.shape[1], rows.mean() / red.shape[0])
