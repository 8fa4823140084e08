"""Grass, leaves, bushes and trees. Each function gives a model; `scatter` and `put` of shapes.py set it into the garden."""

from math import cos, pi, sin

import numpy as np

import materials
from shapes import mesh, random, scatter, tube_shape, unit


def greens():
    """The leaf colours that most settings use."""
    return {
        'green': materials.leaf('green', (0.04, 0.09, 0.02), (0.09, 0.15, 0.04)),
        'dark': materials.leaf('dark', (0.03, 0.07, 0.02), (0.07, 0.12, 0.035)),
        'pale': materials.leaf('pale', (0.25, 0.24, 0.12), (0.42, 0.38, 0.2)),
    }


def tuft(count, length, width, material, lean=0.5, arch=1.0, root=0.05, joints=6, is_fern=False):
    """Blades from one root, arching outward; those of a fern are widest in their middle."""
    t = np.linspace(0, 1, joints + 1)
    turn = random.uniform(0, 2 * pi, count)
    lengths = length * random.uniform(0.55, 1.1, count)
    leans = lean * random.uniform(0.1, 1.2, count)
    outward = np.c_[np.cos(turn), np.sin(turn), np.zeros(count)]
    across = np.c_[-np.sin(turn), np.cos(turn), np.zeros(count)]
    across = across * np.cos(0.3) + outward * np.sin(0.3) * random.uniform(-1, 1, count)[:, None]
    from_upright = leans[:, None] + arch * random.uniform(0.4, 1.3, count)[:, None] * t[None] ** 1.5
    out = np.cumsum(np.sin(from_upright), 1) / joints
    up = np.cumsum(np.cos(from_upright), 1) / joints
    out, up = out - out[:, :1], up - up[:, :1]
    roots = random.normal(0, root, (count, 3)) * [1, 1, 0]
    middle = (
        roots[:, None]
        + outward[:, None] * (out * lengths[:, None])[..., None]
        + np.array([0, 0, 1.0]) * (up * lengths[:, None])[..., None]
    )
    breadth = np.sin(pi * np.clip(t * 0.93 + 0.07, 0, 1)) ** 0.8 if is_fern else (1 - t) ** 0.6
    side = across[:, None] * (breadth * width / 2)[None, :, None]
    points = np.stack([middle - side, middle + side], 2).reshape(-1, 3)
    first = np.arange(count)[:, None] * (joints + 1) * 2 + np.arange(joints)[None] * 2
    faces = np.stack([first, first + 1, first + 3, first + 2], -1).reshape(-1, 4)
    return mesh('tuft', points, faces, material)


def leaves(count, radius, size, material, squash=1.0, breadth=0.55, depth=0.25):
    """A ball of leaves: a clipped bush, a tuft of a crown, or with one leaf a fallen leaf."""
    place = unit(random.normal(size=(count, 3)))
    facing = unit(place + random.normal(0, 0.55, (count, 3)))
    place = place * radius * (1 - depth * random.random(count) ** 1.5)[:, None] * [1, 1, squash]
    length = unit(np.cross(facing, random.normal(size=(count, 3))))
    across = np.cross(facing, length)
    sizes = size * random.uniform(0.6, 1.2, count)[:, None]
    fold = facing * sizes * 0.15
    points = np.stack(
        [
            place - length * sizes,
            place - across * sizes * breadth + fold,
            place + length * sizes,
            place + across * sizes * breadth + fold,
        ],
        1,
    ).reshape(-1, 3)
    first = np.arange(count)[:, None] * 4
    halves = [np.c_[first, first + 1, first + 2], np.c_[first, first + 2, first + 3]]
    return mesh('leaves', points, halves, material, smooth=False)


def tree(height, trunk, bark, seed, stems=1, depth=3, branches_from=(0.45, 1.0), spread=0.5, forks=4):
    """A tree without leaves, and the ends of its twigs, where leaves or lamps can hang."""
    own_random = np.random.default_rng(seed)
    points, faces, ends = [], [], []

    def grow(start, direction, length, radius, level):
        joints = 10
        line = [start]
        for _ in range(joints):
            wobble = own_random.normal(0, 0.07 if level == 0 else 0.13, 3)
            direction = unit(direction + wobble + np.array([0, 0, 0.03 * level]))
            line.append(line[-1] + direction * length / joints)
        line = np.array(line)
        taper = np.linspace(1, 0.45 if level < depth else 0.1, joints + 1)
        shape, sides = tube_shape(line, radius * taper, 10 if level == 0 else 5)
        faces.append(sides + sum(len(each) for each in points))
        points.append(shape)
        if level >= depth:
            ends.extend([line[-1], line[joints // 2]])
            return
        for index in range(forks + (2 if level == 0 else 0)):
            low, high = branches_from
            along = (
                low + (high - low) * (index + own_random.random()) / (forks + 2)
                if level == 0
                else own_random.uniform(0.35, 1)
            )
            joint = min(int(along * joints), joints)
            side = own_random.normal(size=3)
            side = unit(side - side @ direction * direction)
            branch = unit(direction * own_random.uniform(0.5, 1) + side * spread * own_random.uniform(0.7, 1.4))
            grow(line[joint], branch, length * own_random.uniform(0.38, 0.6), radius * taper[joint] * 0.55, level + 1)

    for stem in range(stems):
        angle = 2 * pi * stem / stems + own_random.random()
        lean = 0.03 if stems == 1 else own_random.uniform(0.08, 0.22)
        outward = np.array([cos(angle), sin(angle), 0])
        foot = outward * (0 if stems == 1 else trunk * 1.6)
        upward = np.array([0, 0, 1.0]) + outward * lean
        grow(foot, upward, height * own_random.uniform(0.8, 1.1), trunk * own_random.uniform(0.75, 1.1), 0)
    return mesh('tree', np.vstack(points), np.vstack(faces), bark), np.array(ends)


def crown(ends, tips, at, looseness=0.15):
    """Leaves on the ends of a tree's twigs."""
    around = np.repeat(ends, 2, 0) + random.normal(0, looseness, (len(ends) * 2, 3))
    scatter(tips, around + at, tilt=1)


def woods(height=1.0, count=46, nearest=16, ground=0.0, material=None, columns=(-26, 26), heights=(2.5, 6.0)):
    """The dark line of trees behind everything. Keep it low where the sky matters."""
    bush = leaves(900, 0.8, 0.07, material or greens()['dark'], depth=0.8)
    for _ in range(count):
        x, y = random.uniform(*columns), random.uniform(nearest, nearest + 7)
        size = random.uniform(*heights) * height
        inside = unit(random.normal(size=(26, 3)))
        scatter([bush], inside * [size * 0.45, size * 0.45, size * 0.5] + [x, y, ground + size * 0.5], tilt=2)


def fir(count, height, width, twigs, at, size=1.0, tilt=0.5, start=0.2):
    """Twigs in tiers, wide below and pointed at the top."""
    up = random.random(count) ** 1.35
    tier = 0.6 + 0.4 * ((up * 8.5) % 1 < 0.55)
    radius = (1 - up) * width * tier
    turn = random.uniform(0, 2 * pi, count)
    places = np.c_[radius * np.cos(turn), radius * np.sin(turn), start + up * (height - start) - 0.1 * radius]
    scatter(twigs, places + at, size=size, tilt=tilt)
