"""Makes up thirty cases in a folder, and prints what nibabel, scipy and scikit-learn measure of them: a name and numbers in
each line."""
import sys
import nibabel as nib
import numpy as np
from scipy import ndimage as nd, optimize
from sklearn import linear_model, metrics

folder = sys.argv[1]
random = np.random.default_rng(5)
SPACING = np.array([1, 1.5, 2])
AFFINE = np.diag([*SPACING, 1])


def write(name, mask, affine=AFFINE):
    nib.save(nib.Nifti1Image(mask.astype(np.uint8), affine), f'{folder}/{name}.nii.gz')


def surface_distances(one, other):
    edges = [mask & ~nd.binary_erosion(mask) for mask in (one, other)]
    return [nd.distance_transform_edt(~edges[1 - i], sampling=SPACING)[edges[i]] for i in (0, 1)]


def measure(reference, prediction):
    sizes = reference.sum(), prediction.sum()
    both = (reference & prediction).sum()
    dice = 2 * both / sum(sizes) if any(sizes) else np.nan
    iou = both / (sum(sizes) - both) if any(sizes) else np.nan
    volume = 100 * (sizes[1] / sizes[0] - 1) if sizes[0] else np.nan
    hd95 = assd = found = np.nan
    if all(sizes):
        distances = surface_distances(reference, prediction)
        hd95 = max(np.percentile(each, 95) for each in distances)
        assd = np.concatenate(distances).mean()
    drawn, marked = (nd.label(mask, np.ones((3, 3, 3))) for mask in (reference, prediction))
    if sizes[0]:
        found = len(set(drawn[0][prediction]) - {0}) / drawn[1]
    false = marked[1] - len(set(marked[0][reference]) - {0})
    return dice, iou, hd95, assd, volume, found, false


measured = []
for case in range(30):
    smooth = nd.gaussian_filter(random.normal(size=(26, 22, 18)), 2)
    reference = smooth > np.quantile(smooth, 0.95)
    prediction = nd.shift(smooth + 0.02 * random.normal(size=smooth.shape), (1, 0, 0), order=0) > np.quantile(smooth, 0.96)
    if case in (1, 2):
        reference[:] = False
    if case == 2:
        prediction[:] = False
    write(f'{case:02}, manual', reference)
    write(f'{case:02}, modelo', prediction)
    measured.append(measure(reference, prediction))
for count in 3, 30:
    for name, values in zip('dice iou hd95 assd erro_volume sensibilidade_lesao falsos_positivos'.split(), zip(*measured[:count])):
        print(f'masks{count}.{name}', np.nanmedian(values), *np.nanpercentile(values, (25, 75)), np.nanmean(values))

# Maps of two regions; one exam lacks the second.
regions = []
for case in range(3):
    reference, prediction = (np.zeros((12, 12, 12), int) for _ in range(2))
    reference[2:8, 3:9, 2:9] = 4
    prediction[3:8, 3:9, 2:9] = 4
    if case:
        reference[8:11, 3:9, 2:9] = 7
        prediction[8:11, 3 + case:9, 2:9] = 7
    write(f'regioes-{case}-manual', reference)
    write(f'regioes-{case}-modelo', prediction)
    regions.append([measure(reference == label, prediction == label)[:5] for label in (4, 7)])
write('lesao', reference == 7)
write('lesao-255', 255 * (reference == 7))
print('regions.dice', np.nanmean(regions, 1)[:, 0].mean())
print('regions.assd', np.nanmean(np.nanmean(np.array(regions)[:, :, 3], 1)))
write('outra-grade', np.ones((26, 22, 18)), np.diag([1, 1, 1, 1]))

case = np.arange(30) % 3 == 0
chance = np.round(np.clip(random.normal(np.where(case, 0.6, 0.35), 0.2), 0.01, 0.99), 3)
age = np.round(random.normal(60, 10, 30), 2)
guess = np.round(age + random.normal(1, 4, 30), 2)
with open(f'{folder}/escores.csv', 'w', encoding='cp1252', newline='') as table:
    table.write('paciente;condição;probabilidade;idade;idade prevista\r\n')
    for i in range(30):
        row = f'João {i};{"sim" if case[i] else "não"};{chance[i]};{age[i]};{guess[i]}'
        table.write(row.replace('.', ',') + '\r\n')
for count in 3, 30:
    truth, p = case[:count], chance[:count]
    marked = p >= 0.5
    print(f'classes{count}.auc', metrics.roc_auc_score(truth, p))
    print(f'classes{count}.brier', metrics.brier_score_loss(truth, p))
    print(f'classes{count}.sensibilidade', metrics.recall_score(truth, marked))
    if marked.any():
        print(f'classes{count}.precisao', metrics.precision_score(truth, marked))
    print(f'classes{count}.f1', metrics.f1_score(truth, marked))
    print(f'classes{count}.kappa', metrics.cohen_kappa_score(truth, marked))
    error = guess[:count] - age[:count]
    print(f'numbers{count}.mae', np.median(abs(error)), *np.percentile(abs(error), (25, 75)), abs(error).mean())
    print(f'numbers{count}.vies', np.median(error), *np.percentile(error, (25, 75)), error.mean())
odds = np.log(chance / (1 - chance))
slope = linear_model.LogisticRegression(C=1e10, tol=1e-10, max_iter=1000).fit(odds[:, None], case).coef_[0, 0]
# With a slope of 1, the mean of what is predicted is that of what is true.
intercept = optimize.brentq(lambda shift: (1 / (1 + np.exp(-odds - shift)) - case).sum(), -9, 9)
print('classes30.calibracao_inclinacao', slope)
print('classes30.calibracao_intercepto', intercept)

STAGES = 'W', 'N1', 'N2', 'N3', 'R'
scored = random.integers(0, 5, 200)
staged = np.where(random.random(200) < 0.7, scored, random.integers(0, 5, 200))
for name, stages in ('manual', scored), ('modelo', staged):
    with open(f'{folder}/noite-{name}.tsv', 'w') as table:
        table.write('onset\tduration\ttrial_type\n')
        table.writelines(f'{30 * i}\t30\tSleep stage {STAGES[stage]}\n' for i, stage in enumerate(stages))
print('night.kappa', metrics.cohen_kappa_score(scored, staged))
