"""Does again with scikit-learn what mvpa-decodificacao.R wrote into a folder. Prints what differs, and at last "compared"."""
import sys
import numpy as np
import pandas as pd
from sklearn.linear_model import Ridge, RidgeClassifier
from sklearn.model_selection import GridSearchCV, LeaveOneGroupOut, cross_val_predict
from sklearn.neighbors import NearestCentroid

data = pd.read_csv(f'{sys.argv[1]}/patterns.csv')
run, label = data['run'].to_numpy(), data['class'].to_numpy()
patterns = data.iloc[:, 5:].to_numpy()


def most_alike(train, classes, test):
    means = [train[classes == one].mean(axis=0) for one in (1, 2, 3)]
    return 1 + np.argmax([[np.corrcoef(example, mean)[0, 1] for mean in means] for example in test], axis=1)


def penalised(train, classes, test, runs):
    centred = train - train.mean(axis=0)
    strengths = np.linalg.eigvalsh(centred @ centred.T).mean() * 10.0 ** np.arange(3, -4, -1)
    search = GridSearchCV(
        RidgeClassifier(), {'alpha': strengths}, cv=LeaveOneGroupOut(), scoring='balanced_accuracy')
    return search.fit(train, classes, groups=runs).predict(test)


for one in np.unique(run):
    test = run == one
    train = patterns[~test]
    mean, spread = train.mean(axis=0), train.std(axis=0, ddof=1)
    train, new = (train - mean) / spread, (patterns[test] - mean) / spread
    classes = label[~test]
    theirs = {
        'media_proxima': NearestCentroid().fit(train, classes).predict(new),
        'correlacao': most_alike(train, classes, new),
        'ridge': penalised(train, classes, new, run[~test]),
    }
    for name, predicted in theirs.items():
        if not np.array_equal(predicted, data.loc[test, name]):
            print(name, 'in run', one)

ours = pd.read_csv(f'{sys.argv[1]}/ridge.csv')
train, target = patterns[run > 1], np.where(label[run > 1] == 2, 1, -1)
new = Ridge(alpha=7).fit(train, target).predict(patterns[run == 1])
left = cross_val_predict(Ridge(alpha=7), train, target, groups=run[run > 1], cv=LeaveOneGroupOut())
if not np.allclose(ours['new'][:9], new, atol=1e-6) or not np.allclose(ours['left'], left, atol=1e-6):
    print('ridge scores')
print('compared')
