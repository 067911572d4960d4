"""Applies several networks to one volume and averages what they find."""
import os
import time

import numpy as np
from networks import first_output, load_graph, load_script, run_script
from trevalion import time_left, tv_fail, tv_progress
from volumes import read_channels


def mean_probability(networks, volume, channels, size, out):
    """Applies the networks, which take the channels last and whose first output counts, to those in the file "volume"."""
    head = np.moveaxis(read_channels(volume, channels, size), 0, -1)[None].copy()
    total = np.zeros(size, 'f4')
    began = time.monotonic()
    for number, path in enumerate(networks):
        share = number / len(networks)
        tv_progress(100 * share, f'Aplicando a rede {number + 1} de {len(networks)}{time_left(began, share) if share else ""}')
        found = np.squeeze(apply_script(path, head) if path.endswith('.ts') else first_output(load_graph(path)(head)))
        if found.shape != total.shape:
            tv_fail(
                f'A rede “{os.path.basename(path)}” não devolveu um mapa do tamanho da imagem. Remova o modelo na tela Modelos de IA '
                'e instale-o de novo.'
            )
        total += found / len(networks)
    total.transpose().astype('<f4').tofile(out)


def apply_script(path, head):
    import torch

    with torch.inference_mode():
        return run_script(load_script(path), torch.from_numpy(head)).numpy()
