"""Writes made-up MEG recordings for meg-preparo.R: a real helmet's sensors, sources of known fields in and around it, and
coils on the head. Prints the field of the source inside, a number for each channel."""
import os
import sys
import warnings

import mne
import numpy as np
from mne.io._digitization import _format_dig_points
from mne.io.constants import FIFF
from mne.io.proc_history import _write_maxfilter_record
from mne.io.write import end_block, start_and_end_file, start_block, write_int, write_string
from mne.transforms import Transform
from scipy import sparse

mne.set_log_level('ERROR')
warnings.simplefilter('ignore')
RATE = 200
START_S = 2
ORIGIN = np.array([0, 0, .04])


def sensors(one_in=1, planar=3012, flat=3024):
    """102 places, or one in so many, with two planar gradiometers and a magnetometer each. Types without a number are left
    out."""
    path = os.path.join(os.path.dirname(mne.__file__), 'data', 'helmets', '306m.fif.gz')
    helmet = mne.bem.read_bem_surfaces(path, False, FIFF.FIFFV_MNE_SURF_MEG_HELMET)
    names, kinds, coils, places = [], [], [], []
    for i, (place, normal) in enumerate(zip(helmet['rr'][:102:one_in], helmet['nn'][:102:one_in]), 1):
        normal = normal / np.linalg.norm(normal)
        side = np.cross([0, 1, 0], normal)
        side /= np.linalg.norm(side)
        front = np.cross(normal, side)
        for end, kind, coil, axes in [
            (2, 'grad', planar, (front, -side)), (3, 'grad', planar, (side, front)), (1, 'mag', flat, (side, front)),
        ]:
            if coil:
                names.append(f'MEG{i:03d}{end}')
                kinds.append(kind)
                coils.append(coil)
                places.append(np.concatenate([place, *axes, normal]))
    info = mne.create_info(names + ['STI201'], RATE, kinds + ['stim'])
    with info._unlock():
        for channel, coil, place in zip(info['chs'], coils, places):
            channel.update(coil_type=coil, coord_frame=FIFF.FIFFV_COORD_DEVICE)
            channel['loc'][:] = place
        shift = np.eye(4)
        shift[:3, 3] = ORIGIN
        info['dev_head_t'] = Transform('meg', 'head', shift)
    return info


def dipole(info, place=(.03, .02, .08), moment=(0, 1e-7, 0)):
    """The field of a current in the brain, a number for each MEG channel."""
    strength = np.linalg.norm(moment)
    source = mne.Dipole([0], [place], [strength], [np.array(moment) / strength], [100])
    sphere = mne.make_sphere_model(ORIGIN, None)
    return mne.make_forward_dipole(source, sphere, info)[0]['sol']['data'][:, 0] * strength


def uniform(info, field=(1e-10, 5e-11, 3e-11)):
    """The same field everywhere, as of something large and far away. It has no gradient."""
    return np.array([
        channel['loc'][9:12] @ field if kind == 'mag' else 0
        for channel, kind in zip(info['chs'], info.get_channel_types()) if kind != 'stim'
    ])


def recording(info, seconds, sources=(), seed=1):
    """Sensor noise and sources, each a field and its frequency in Hz."""
    time = np.arange(round(seconds * info['sfreq'])) / info['sfreq']
    kinds = np.array(info.get_channel_types())
    noise = np.select([kinds == 'mag', kinds == 'grad'], [3e-14, 3e-12], 0)
    data = np.random.default_rng(seed).normal(size=(len(kinds), len(time))) * noise[:, None]
    for field, frequency in sources:
        data[:len(field)] += np.outer(field, np.sin(2 * np.pi * frequency * time))
    # Machines count the samples from before they write them.
    return mne.io.RawArray(data, info, round(START_S * info['sfreq']))


def with_coils(info, rate=600):
    """The same sensors in a machine that follows the head: four coils on it, and how they were found at the start."""
    coils = np.array([[-.07, .02, .03], [.07, .02, .03], [-.04, .08, .07], [.04, .08, .07]])
    points = lambda places, kind, frame: _format_dig_points([
        {'kind': kind, 'ident': i, 'r': place.astype('f4'), 'coord_frame': frame} for i, place in enumerate(places, 1)
    ])
    scalp = np.random.default_rng(0).normal(size=(60, 3))
    scalp[:, 2] = np.abs(scalp[:, 2])
    scalp = ORIGIN + .09 * scalp / np.linalg.norm(scalp, axis=1, keepdims=True)
    head, coil = FIFF.FIFFV_COORD_HEAD, FIFF.FIFFV_POINT_HPI
    with info._unlock():
        info.update(
            sfreq=float(rate), lowpass=rate / 2, line_freq=50,
            dig=points(coils, coil, head) + points(scalp, FIFF.FIFFV_POINT_EXTRA, head),
            hpi_meas=[{'hpi_coils': [{'number': i, 'coil_freq': f} for i, f in enumerate([83, 143, 203, 263], 1)]}],
            hpi_results=[{
                'dig_points': points(coils - ORIGIN, coil, FIFF.FIFFV_COORD_UNKNOWN), 'order': np.arange(1, 5),
                'used': np.arange(1, 5), 'goodness': np.ones(4), 'good_limit': .98, 'dist_limit': .005, 'accept': 1,
                'coord_trans': info['dev_head_t'],
            }],
            hpi_subsystem={
                'ncoil': 4, 'event_channel': 'STI201',
                'hpi_coils': [{'event_bits': np.array([bit, 0, 0, 0])} for bit in [256, 512, 1024, 2048]],
            },
        )
    return info


def calibration(info, path, turned):
    """The sensors' true places for the machine's calibration file; in "info" they are turned by some degrees."""
    rng = np.random.default_rng(2)
    picks = mne.pick_types(info, meg=True)
    mne.preprocessing.write_fine_calibration(path, {
        'ch_names': [info['ch_names'][i] for i in picks], 'locs': [info['chs'][i]['loc'].copy() for i in picks],
        'imb_cals': [[1. if info['ch_names'][i].endswith('1') else 0.] for i in picks],
    })
    for i in picks:
        axis = rng.normal(size=3)
        turn = mne.transforms.rotation3d(*np.radians(turned) * axis / np.linalg.norm(axis))
        info['chs'][i]['loc'][3:] = (info['chs'][i]['loc'][3:].reshape(3, 3) @ turn.T).ravel()


def cross_talk(info, path, share):
    """The file that takes back what each sensor hears of the next one."""
    names = [info['ch_names'][i] for i in mne.pick_types(info, meg=True)]
    heard = np.eye(len(names)) + share * np.eye(len(names), k=1)
    with start_and_end_file(path) as file:
        start_block(file, FIFF.FIFFB_DATA_CORRECTION)
        write_string(file, FIFF.FIFF_COMMENT, 'cross-talk compensation matrix')
        write_string(file, FIFF.FIFF_CREATOR, 'helmet.py')
        write_int(file, FIFF.FIFF_MEAS_DATE, [0, 0])
        _write_maxfilter_record(file, {'sss_info': {}, 'max_st': {}, 'sss_cal': {}, 'sss_ctc': {
            'date': [0, 0], 'creator': 'helmet.py', 'proj_items_chs': names,
            'decoupler': sparse.csc_matrix(np.linalg.inv(heard)),
        }})
        end_block(file, FIFF.FIFFB_DATA_CORRECTION)
    return heard


def main(folder):
    at = lambda name: os.path.join(folder, name)
    # Half of the sensors are enough here, and quicker.
    info = sensors(2)
    inside, outside = dipole(info), uniform(info, (1e-11, 5e-12, 3e-12))

    # A source of each kind, something near that reaches each sensor in its own way, a noisy channel and a dead one.
    near = np.random.default_rng(4).normal(size=153) * np.tile([1e-11, 1e-11, 1e-13], 51)
    raw = recording(info, 12, [(inside, 10), (outside, 17), (near, 23)])
    raw._data[7] += np.random.default_rng(3).normal(size=len(raw.times)) * 1e-10
    raw._data[20] = 0
    # Two electrodes, one of them bad, which the empty room hasn't.
    scalp = mne.create_info(['EEG001', 'EEG002'], RATE, 'eeg')
    raw.add_channels([mne.io.RawArray(raw.get_data(picks=[0, 1]), scalp, raw.first_samp)], force_update_info=True)
    raw.info['bads'] = ['EEG002']
    raw.set_annotations(mne.Annotations(5, 1, 'som')).save(at('sub-01_meg.fif'))
    # The empty room, with a pause of the recorder that it doesn't mark, and a sensor that jumps.
    raw = recording(info, 12, [(outside, 17)], seed=5)
    raw._data[30, 8 * RATE:] += 2e-9
    raw._data[:, 5 * RATE:7 * RATE] = 0
    raw.save(at('sala_raw.fif'))

    # A machine whose file tells its sensors' places and cross-talk wrongly.
    poor = sensors(2)
    heard = cross_talk(poor, at('ct_sparse.fif'), .03)
    calibration(poor, at('sss_cal.dat'), 3)
    recording(poor, 5, [(heard @ inside, 10), (10 * heard @ outside, 17)]).save(at('torto_raw.fif'))

    # The head moves by 8 mm to the right after 5 seconds, and its source with it.
    info = with_coils(sensors())
    positions = np.zeros((2, 10))
    positions[:, 4:7] = ORIGIN
    positions[:, 0] = START_S, START_S + 5
    positions[1, 4] = -.008
    moved = info.copy()
    moved['dev_head_t']['trans'][0, 3] = -.008
    raw = recording(info, 10)
    half = len(raw.times) // 2
    wave = np.sin(2 * np.pi * 10 * raw.times)
    raw._data[:306] += np.c_[np.outer(dipole(info), wave[:half]), np.outer(dipole(moved), wave[half:])]
    mne.simulation.add_chpi(raw, positions, 'zero').save(at('movido_raw.fif'))
    recording(info, 5).save(at('desligado_raw.fif'))

    # Point magnetometers that all look away from one centre can't tell inside from outside.
    info = sensors(1, None, FIFF.FIFFV_COIL_POINT_MAGNETOMETER)
    for channel in info['chs'][:-1]:
        away = channel['loc'][:3] / np.linalg.norm(channel['loc'][:3])
        side = np.cross([0, 1, 0], away)
        side /= np.linalg.norm(side)
        channel['loc'][:] = np.concatenate([.11 * away, side, np.cross(away, side), away])
    recording(info, 5).save(at('pontual_raw.fif'))

    print('\n'.join(map(str, inside)))


if __name__ == '__main__':
    main(sys.argv[1])
