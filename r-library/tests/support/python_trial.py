"""What a program of lib/python/ may do, for tests/python.R."""
import os
import time

from trevalion import tv_fail, tv_progress, tv_warn


def work(do, mark=None):
    tv_progress(50, 'No meio')
    print('a própria linha')
    if do == 'answer':
        print('sem fim de linha', end='')
        tv_warn('só metade')
        return {'asked': do, 'numbers': [1.5, float('nan')]}
    if do == 'refuse':
        tv_fail('Escolha outro arquivo.')
    if do == 'import':
        import sklearn_that_nobody_has.part
    if do == 'fail':
        return [][1]
    if do == 'memory':
        raise MemoryError
    if do == 'die':
        os._exit(9)
    # Until it is stopped.
    with open(mark, 'w') as file:
        file.write(f'{os.getpid()} {os.getpgrp()}')
    while True:
        time.sleep(1)
