"""Applies several networks to one volume and averages what they find."""
import os

import numpy as np
from trevalion import tv_fail, tv_progress


def mean_probability(networks, volume, channels, size, out):
    """Reads the channels, one after the other with the first axis changing fastest, from the file "volume". The networks take
    them last, and their first output counts."""
    head = np.fromfile(volume, '<f4').reshape(1, channels, *size[::-1]).transpose(0, 4, 3, 2, 1).copy()
    total = np.zeros(size, 'f4')
    for number, path in enumerate(networks):
        tv_progress(100 * number / len(networks), f'Aplicando a rede {number + 1} de {len(networks)}')
        found = np.squeeze((scripted if path.endswith('.ts') else graph)(path, head))
        if found.shape != total.shape:
            tv_fail(
                f'A rede “{os.path.basename(path)}” não devolveu um mapa do tamanho da imagem. Remova o modelo na tela Modelos de IA '
                'e instale-o de novo.'
            )
        total += found / len(networks)
    total.transpose().astype('<f4').tofile(out)


def graph(path, head):
    import onnxruntime

    try:
        session = onnxruntime.InferenceSession(path, providers=['CPUExecutionProvider'])
    except Exception as error:  # Its own exceptions have no common kind.
        damaged(path, error)
    return session.run(None, {session.get_inputs()[0].name: head})[0]


def scripted(path, head):
    import torch

    try:
        network = torch.jit.load(path, map_location='cpu').eval()
    except (RuntimeError, ValueError) as error:
        damaged(path, error)
    with torch.inference_mode():
        answer = network(torch.from_numpy(head))
    return (answer[0] if isinstance(answer, (tuple, list)) else answer).numpy()


def damaged(path, error):
    reason = ' '.join(str(error).split())[:120]
    tv_fail(f'O arquivo do modelo “{os.path.basename(path)}” está danificado ou é de outro tipo ({reason}).')
