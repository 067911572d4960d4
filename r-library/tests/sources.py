"""Prints what MNE makes of a sphere's gain and of its inverse, for the electrodes, positions and signals in a folder."""
import sys, warnings
import mne
import numpy as np

warnings.simplefilter('ignore')
mne.set_log_level('ERROR')
folder, shares, conductivities, lambda2 = sys.argv[1:]
read = lambda name: np.loadtxt(f'{folder}/{name}', ndmin=2)
electrodes, places = read('electrodes') / 1e3, read('places') / 1e3
names = [f'E{i}' for i in range(len(electrodes))]
montage = mne.channels.make_dig_montage(dict(zip(names, electrodes)), coord_frame='head')
info = mne.create_info(names, 200, 'eeg').set_montage(montage)
numbers = lambda text: [float(number) for number in text.split(',')]
sphere = mne.make_sphere_model((0, 0, 0), 0.095, relative_radii=numbers(shares), sigmas=numbers(conductivities))
grid = dict(rr=places, nn=np.tile([0, 0, 1.], (len(places), 1)))
forward = mne.make_forward_solution(
    info, None, mne.setup_volume_source_space(pos=grid, sphere=sphere, sphere_units='m'), sphere, meg=False, mindist=0)


def write(name, values):
    np.savetxt(f'{folder}/{name}', values)


# µV for 1 nAm, the positions along x, then y, then z
write('gain', np.hstack([forward['sol']['data'][:, axis::3] for axis in range(3)]) / 1e3)
if lambda2 == 'none':
    sys.exit()

data, covariance = read('data').T / 1e6, read('covariance') / 1e12
evoked = mne.EvokedArray(data, info).set_eeg_reference(projection=True)
noise = mne.Covariance(covariance, names, [], evoked.info['projs'], 1000)
operator = mne.minimum_norm.make_inverse_operator(evoked.info, forward, noise, loose=1., depth=None)
lambda2 = float(lambda2)
for method, options in [('MNE', None), ('dSPM', None), ('eLORETA', dict(eps=1e-8, max_iter=200))]:
    found = mne.minimum_norm.apply_inverse(evoked, operator, lambda2, method, method_params=options)
    write(method.lower(), found.data)

# sLORETA by its definition: MNE's currents against the 3 × 3 blocks of MNE's resolution matrix
currents = mne.minimum_norm.apply_inverse(evoked, operator, lambda2, 'MNE', pick_ori='vector').data
resolution = mne.minimum_norm.make_inverse_resolution_matrix(forward, operator, 'MNE', lambda2)
blocks = np.array([resolution[3 * i:3 * i + 3, 3 * i:3 * i + 3] for i in range(len(places))])
write('sloreta', np.sqrt(np.einsum('pit,pij,pjt->pt', currents, np.linalg.inv(blocks), currents)))


def power(covariance):
    covariance = mne.Covariance(covariance, names, [], evoked.info['projs'], 1000)
    filters = mne.beamformer.make_lcmv(evoked.info, forward, covariance, reg=0, noise_cov=noise, pick_ori=None, weight_norm=None,
                                       rank=dict(eeg=len(names) - 1))
    return mne.beamformer.apply_lcmv_cov(covariance, filters).data


write('lcmv', power(data @ data.T / data.shape[1]) / power(covariance))
dipole = mne.fit_dipole(evoked.copy().crop(0.25, 0.25), noise, sphere, min_dist=4)[0]
write('dipole', np.hstack([dipole.pos[0] * 1e3, dipole.ori[0] * dipole.amplitude[0] * 1e9, dipole.gof / 100]))
