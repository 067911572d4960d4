"""MEG recordings and MNE's Maxwell filter. An "operator" holds the filter's settings under MNE's own names (origin,
int_order, ext_order, regularize, coord_frame, calibration, cross_talk, ignore_ref); a "recording" the arguments of
open_recording()."""
import os
import tempfile
import warnings

# The matrices are small: on a busy machine with 8 cores, 8 threads took three times as long as 2. R hands down 1.
os.environ['OPENBLAS_NUM_THREADS'] = '2'

import mne
import numpy as np
from mne import preprocessing
from trevalion import tv_fail, tv_progress, tv_warn

mne.set_log_level('WARNING')
# People name their files as they like.
warnings.filterwarnings('ignore', 'This filename')

PART_S = 60
# The least in which waves 1 Hz apart are told from one another.
PROBE_S = 3
# MNE's rule: a channel is bad when it fails in so many windows.
FAILED_WINDOWS = 5


def describe(files):
    """What the card needs to know of each recording before it asks for work."""
    return [facts_of(open_recording(file)) for file in files]


def facts_of(raw):
    info = raw.info
    meg = meg_picks(raw)
    return {
        # A long recording may go on in further files.
        'files': [str(file) for file in raw.filenames if file],
        'channels': [raw.ch_names[i] for i in meg],
        # The upper bits hold CTF's compensation.
        'coils': [int(info['chs'][i]['coil_type']) & 0xFFFF for i in meg],
        'bad': [name for name in info['bads'] if raw.ch_names.index(name) in meg],
        'rate': info['sfreq'], 'seconds': len(raw.times) / info['sfreq'],
        'has_head': info['dev_head_t'] is not None, 'origin': origin_of(info),
        'filtered': any(step.get('max_info', {}).get('sss_info') for step in info['proc_history']),
        'hpi_coils': len(mne.chpi.get_chpi_info(info, on_missing='ignore')[0]) if info['hpi_meas'] else 0,
    }


def origin_of(info):
    """The centre of the head by its digitised points, in metres; None without them."""
    try:
        return mne.bem.fit_sphere_to_headshape(info, units='m', verbose='ERROR')[1]
    except (RuntimeError, ValueError):
        return None


def open_recording(file, seconds=0, bad=()):
    name = os.path.basename(file.rstrip('/\\'))
    try:
        if name.startswith('c,rf'):
            shape = os.path.join(os.path.dirname(file), 'hs_file')
            raw = mne.io.read_raw_bti(file, head_shape_fname=shape if os.path.exists(shape) else None)
        elif name.lower().endswith('.fif'):
            # What was recorded under active shielding must go through this filter, which MNE wants to hear.
            raw = mne.io.read_raw_fif(file, allow_maxshield='yes')
        else:
            raw = mne.io.read_raw(file)
        # A copy that was cut short only fails at its end.
        raw[0, len(raw.times) - 1]
    except Exception as error:
        tv_fail(
            f'Não consegui ler “{name}” como registro de MEG. Confira se foi copiado inteiro, com todas as suas partes e com '
            f'os nomes que o aparelho deu. O MNE diz: {reason(error)}.'
        )
    if raw.compensation_grade:
        raw.apply_gradient_compensation(0)
    if 0 < seconds < len(raw.times) / raw.info['sfreq']:
        raw.crop(0, seconds, include_tmax=False)
    raw.info['bads'] = list(dict.fromkeys([*raw.info['bads'], *bad]))
    return raw


def reason(error):
    return ' '.join(str(error).split()).rstrip('.')


def meg_picks(raw):
    return mne.pick_types(raw.info, meg=True, ref_meg=False, exclude=[])


def parts_of(raw, seconds):
    """The recording in pieces that fit in memory: the first sample and the piece. What is left over at the end belongs
    to the last one. A pause of the recorder, which a file fills with zeros, is in none."""
    mark_pauses(raw)
    rate, end = raw.info['sfreq'], len(raw.times)
    pauses = [(end, end)]
    for mark in raw.annotations:
        if mark['description'].upper().startswith(('BAD_ACQ_SKIP', 'EDGE')):
            begin = round(mark['onset'] * rate) - raw.first_samp
            pauses.append((begin, begin + round(mark['duration'] * rate)))
    at, step = 0, round(seconds * rate)
    for pause, after in sorted(pauses):
        cuts = list(range(at, max(at + 1, pause - step + 1), step)) + [pause]
        for start, stop in zip(cuts, cuts[1:]):
            if start < stop:
                part = raw.copy().crop(raw.times[start], raw.times[stop - 1]).load_data()
                tv_progress(100 * start / end)
                yield start, part.set_annotations(None)
        at = max(at, after)


def mark_pauses(raw):
    """Adds to the recording's marks where all sensors stand still at once for half a second or longer."""
    rate, picks, size = raw.info['sfreq'], meg_picks(raw), round(PART_S * raw.info['sfreq'])
    still = np.concatenate([
        ~np.diff(raw.get_data(picks, start, start + size + 1)).any(0) for start in range(0, len(raw.times) - 1, size)
    ])
    runs = np.flatnonzero(np.diff(np.r_[0, still, 0])).reshape(-1, 2) + (0, 1)
    runs = [(begin, end - begin) for begin, end in runs if end - begin >= rate / 2]
    for begin, length in runs:
        raw.annotations.append((begin + raw.first_samp) / rate, length / rate, 'BAD_ACQ_SKIP')
    if runs:
        seconds = f'{sum(length for _, length in runs) / rate:.3g}'.replace('.', ',')
        name = os.path.basename(raw.filenames[0])
        tv_warn(f'Em “{name}” todos os sensores ficaram parados ao mesmo tempo por {seconds} s. Esse tempo não conta.')


def apply(function, part, operator, **more):
    """Calls one of MNE's functions with the filter's settings."""
    try:
        return function(part, **operator, **more)
    except RuntimeError as error:
        if 'badly conditioned' in str(error):
            tv_fail(
                'Com estes sensores os componentes pedidos não se distinguem uns dos outros. Baixe as ordens do campo, ou '
                'use a regularização “Só o que se mede bem”.'
            )
        raise


def try_machine_files(file, **files):
    """Ends the run when the filter can't take one of the machine's own files, "calibration" and "cross_talk"."""
    moment = open_recording(file, .1).load_data()
    for name, path in files.items():
        try:
            preprocessing.maxwell_filter(
                moment, (0, 0, 0), coord_frame='meg', regularize=None, bad_condition='ignore', **{name: path}
            )
        except Exception as error:
            tv_fail(
                f'O filtro não aceita “{os.path.basename(path)}” com este registro. Escolha o arquivo que veio com o aparelho. '
                f'O MNE diz: {reason(error)}.'
            )


def bad_channels(recording, operator, limit, seconds):
    """In how many windows each MEG channel was flat or unlike what the others tell of it."""
    raw = open_recording(**recording)
    found = []
    for _, part in parts_of(raw, seconds * round(PART_S / seconds) if seconds < PART_S else seconds):
        if len(part.times) >= round(seconds * raw.info['sfreq']):
            settings = {'limit': limit, 'duration': seconds, 'min_count': 1, 'return_scores': True}
            found.append(apply(preprocessing.find_bad_channels_maxwell, part, operator, **settings)[2])
    if not found:
        return {'windows': 0}
    scores = np.concatenate([each['scores_noisy'] for each in found], 1)
    noisy = np.sum(scores >= limit, 1)
    flat = np.sum(np.concatenate([each['scores_flat'] < each['limits_flat'] for each in found], 1), 1)
    windows = scores.shape[1]
    return {
        'windows': windows, 'channels': found[0]['ch_names'], 'noisy': noisy, 'flat': flat,
        'worst': np.max(np.nan_to_num(scores, nan=-np.inf), 1),
        'bad': np.maximum(noisy, flat) >= min(FAILED_WINDOWS, windows),
    }


def head_position(recording, to):
    """Follows the head by its coils and writes its positions as MNE reads them."""
    raw = open_recording(**recording)
    # Where the machine doesn't write when the coils were on, the fit tells.
    on = np.mean(mne.chpi.get_active_chpi(raw) >= 3) if mne.chpi.get_chpi_info(raw.info)[1] is not None else 1
    if on == 0:
        return {'on': on, 'positions': 0}
    tv_progress(5, 'Medindo as bobinas da cabeça')
    amplitudes = mne.chpi.compute_chpi_amplitudes(raw, t_step_min=.1)
    tv_progress(50, 'Localizando as bobinas da cabeça')
    positions = mne.chpi.compute_head_pos(raw.info, mne.chpi.compute_chpi_locs(raw.info, amplitudes))
    if len(positions):
        mne.chpi.write_head_pos(to, positions)
    return {'on': on, 'positions': len(positions)}


def movement(recording, positions):
    """A file's head positions as a person reads them: seconds, shift (mm) and turn (degrees) since the first."""
    raw = open_recording(**recording)
    try:
        table = mne.chpi.read_head_pos(positions)
    except Exception as error:
        tv_fail(f'Não consegui ler “{os.path.basename(positions)}” como posições da cabeça: {reason(error)}.')
    shifts, turns, times = mne.chpi.head_pos_to_trans_rot_t(table)
    first = raw.first_samp / raw.info['sfreq']
    # Where the head is in the machine's axes.
    places = -np.einsum('tij,ti->tj', turns, shifts)
    cosine = (np.einsum('tij,ij->t', turns, turns[0]) - 1) / 2
    return {
        'seconds': times - first, 'shift': 1000 * (places - places[0]),
        'turn': np.degrees(np.arccos(np.clip(cosine, -1, 1))), 'fit': table[:, 7],
    }


def filter_recording(recording, operator, to, window=None, correlation=None, positions=None, remove_hpi=False,
                     note=None):
    """Writes the filtered recording, with a note in its description. Gives its rank and the spectra before and after."""
    raw = open_recording(**recording)
    raw.info['description'] = note or raw.info['description']
    return filter_into(raw, operator, to, window, correlation, positions, remove_hpi)


def filter_into(raw, operator, to, window, correlation, positions=None, remove_hpi=False):
    rate = raw.info['sfreq']
    positions = None if positions is None else mne.chpi.read_head_pos(positions)
    spectra = {'before': Spectrum(raw), 'after': Spectrum(raw)}
    # Whole windows of tSSS in each part, as when MNE gets all at once.
    seconds = window * max(1, round(PART_S / window)) if window else PART_S
    with tempfile.TemporaryDirectory() as folder:
        result = None
        for start, part in parts_of(raw, seconds):
            spectra['before'].add(part)
            if remove_hpi:
                mne.chpi.filter_chpi(part, include_line=False)
            long_enough = window and len(part.times) >= round(window * rate)
            timing = {'st_duration': window, 'st_correlation': correlation} if long_enough else {}
            if window and not long_enough:
                tv_warn('Um trecho mais curto do que a janela do tSSS passou só pelo SSS. Para incluí-lo, diminua a janela.')
            filtered = apply(
                preprocessing.maxwell_filter, part, operator, head_pos=positions_within(positions, part), **timing
            )
            spectra['after'].add(filtered)
            if result is None:
                info = filtered.info
                shape = len(info['ch_names']), len(raw.times)
                result = np.memmap(os.path.join(folder, 'data'), 'float64', 'w+', shape=shape)
            result[:, start:start + len(part.times)] = filtered.get_data()
        whole = mne.io.RawArray(result, info, raw.first_samp)
        marks = raw.annotations.copy()
        # Without a date MNE takes them from the first sample, but tells them from the machine's start.
        if marks.orig_time is None:
            marks.onset -= raw.first_time
        whole.set_annotations(marks)
        tv_progress(99, 'Gravando o registro')
        whole.save(to, overwrite=True)
        # All MEG sensors together, or a kind of them; the recording may hold EEG too.
        rank = sum(rank for kind, rank in mne.compute_rank(whole, 'info').items() if kind in ('meg', 'mag', 'grad'))
        del whole, result
    return {'rank': rank, 'sensors': len(meg_picks(raw)), **{name: each.result() for name, each in spectra.items()}}


def positions_within(positions, part):
    """The head positions of a part: the last one before it holds at its start."""
    if positions is None:
        return None
    begin = part.first_samp / part.info['sfreq']
    times = positions[:, 0]
    own = positions[(times > begin) & (times < begin + part.times[-1])]
    before = positions[times <= begin][-1:].copy()
    before[:, 0] = begin
    own = np.concatenate([before, own])
    return own if len(own) else None


class Spectrum:
    """The power of each kind of MEG sensor over frequency, in fT² or (fT/cm)² per Hz: the median of the sensors."""

    def __init__(self, raw):
        kinds = np.array(raw.get_channel_types())
        self.names = {
            kind: [raw.ch_names[i] for i in np.flatnonzero(kinds == kind) if raw.ch_names[i] not in raw.info['bads']]
            for kind in ('mag', 'grad') if kind in kinds
        }
        self.sums, self.samples, self.frequency = {}, 0, []

    def add(self, part):
        rate = part.info['sfreq']
        length = round(2 * rate)
        if len(part.times) < length:
            return
        for kind, names in self.names.items():
            data = part.get_data([part.ch_names.index(name) for name in names]) * (1e15 if kind == 'mag' else 1e13)
            power, self.frequency = mne.time_frequency.psd_array_welch(data, rate, n_fft=length)
            self.sums[kind] = self.sums.get(kind, 0) + power * len(part.times)
        self.samples += len(part.times)

    def result(self):
        power = {kind: np.median(total / self.samples, 0) for kind, total in self.sums.items()}
        return {'frequency': self.frequency, **power}


def empty_room(recording, room, operator, to, noise_to, shrink, window=None, correlation=None):
    """Filters an empty room's recording as the other one and writes the covariance of its noise."""
    raw = open_recording(**recording)
    noise = open_recording(room)
    # MNE's own preparation loses the coils' places when no head was digitised, and bad channels not called "MEG…".
    noise.info['bads'] = [name for name in raw.info['bads'] if name in noise.ch_names]
    noise.info['dev_head_t'] = raw.info['dev_head_t']
    filter_into(noise, operator, to, window, correlation)
    quiet = mne.io.read_raw_fif(to)
    if shrink:
        covariance = mne.compute_raw_covariance(quiet, picks='meg', method='ledoit_wolf', rank='info')
    else:
        covariance = mne.compute_raw_covariance(quiet, picks='meg')
        if covariance['nfree'] < 5 * len(covariance.ch_names):
            tv_warn('A sala vazia é curta para o número de sensores. Em “Estimador da covariância”, escolha “Encolhida”.')
    covariance.save(noise_to, overwrite=True)
    rank = sum(mne.compute_rank(covariance, info=quiet.info).values())
    return {'rank': rank, 'sensors': len(covariance.ch_names), 'seconds': len(quiet.times) / quiet.info['sfreq']}


def probe(recording, operator, order, amplitude, inside):
    """What the spatial filter leaves of fields that are born outside the helmet and, when asked, inside: all harmonics of
    an order, added to a short stretch at a frequency each. Of an outer field tells the size of all that is left, of an
    inner one how much of its own shape is."""
    raw = open_recording(**recording)
    part = next((part for _, part in parts_of(raw, 10) if part.times[-1] > PROBE_S), None)
    if part is None:
        tv_fail(f'A prova do filtro precisa de {PROBE_S} s de registro sem pausas. Em “Prova do filtro”, escolha “Nenhuma”.')
    picks = mne.pick_types(part.info, meg=True, ref_meg=False)
    # The sensors' cross-talk is corrected before the filter sees a field.
    operator = {**operator, 'cross_talk': None}
    # Magnetometers and gradiometers on one scale, as the filter has them.
    scale = np.where(np.array(part.get_channel_types())[picks] == 'mag', 100, 1)[:, None]
    before = apply(preprocessing.maxwell_filter, part, operator).get_data(picks)

    def added_and_left(outside):
        fields = scale * harmonics(part.info, operator, order, outside)[np.isin(meg_picks(part), picks)]
        fields *= amplitude * np.std(scale * part.get_data(picks)) / size(fields)
        waves = np.sqrt(2) * np.cos(2 * np.pi * np.outer(10 + np.arange(fields.shape[1]), part.times))
        probed = part.copy()
        probed._data[picks] += fields / scale @ waves
        after = apply(preprocessing.maxwell_filter, probed, operator).get_data(picks)
        return fields, scale * np.linalg.lstsq(waves.T, (after - before).T, rcond=None)[0].T

    added, left = added_and_left(outside=True)
    result = {'outside': size(left) / size(added)}
    if inside:
        added, left = added_and_left(outside=False)
        result['inside'] = np.sum(left * added, 0) / np.sum(added**2, 0)
    return result


def harmonics(info, operator, order, outside):
    """The fields of an order in the sensors, a column each."""
    settings = {name: value for name, value in operator.items() if name != 'cross_talk'}
    settings.update(regularize=None, bad_condition='ignore')
    basis = preprocessing.compute_maxwell_basis(info, **settings)[0]
    inner = operator['int_order'] * (operator['int_order'] + 2)
    first = order**2 - 1 + (inner if outside else 0)
    return basis[:, first:first + 2 * order + 1]


def size(fields):
    return np.sqrt(np.mean(fields**2, 0))
