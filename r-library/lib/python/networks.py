"""Networks that were saved whole, with what they need of Python's packages and no more."""
import os
import re

from trevalion import tv_fail


def load_script(path):
    """From TorchScript: takes and gives tensors."""
    import torch

    try:
        return torch.jit.load(path, map_location='cpu').eval()
    except (RuntimeError, ValueError) as error:
        damaged(path, error)


def load_graph(path):
    """From ONNX: takes and gives arrays."""
    import onnxruntime

    try:
        session = onnxruntime.InferenceSession(path, providers=['CPUExecutionProvider'])
    except Exception as error:  # Its own exceptions have no common kind.
        damaged(path, error)
    return lambda x: session.run(None, {session.get_inputs()[0].name: x})


def damaged(path, error):
    reason = ' '.join(str(error).split())[:120]
    tv_fail(f'O arquivo do modelo “{os.path.basename(path)}” está danificado ou é de outro tipo ({reason}).')


def run_script(network, images):
    """The first output of a network in TorchScript. One made for other images would answer with pages of its own code."""
    try:
        return first_output(network(images))
    except RuntimeError as error:
        if 'allocate memory' in str(error):
            raise
        wanted = re.search(r'to have (\d+) channels, but got (\d+)', str(error))
        reason = f'ela lê {wanted[1]} imagens de uma vez, e não {wanted[2]}' if wanted else str(error).strip().split('\n')[-1][:200]
        tv_fail(f'A rede do modelo não é a que este cartão usa ({reason}). Remova o modelo na tela Modelos de IA e instale-o de novo.')


def first_output(answer):
    return answer[0] if isinstance(answer, (tuple, list)) else answer
