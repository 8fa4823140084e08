"""An iron gate between two stone posts, one wing open."""

from math import pi

import numpy as np
from mathutils import Matrix, Vector

import materials
from devices.studio import circle, sign
from lights import camera, hidden_lamp, lamp, sky
from plants import greens, leaves, woods
from shapes import box, floor, random, scatter, tube, turned
from stonework import any_of, blocks, put

POST = 1.35


def build():
    masonry = materials.stone('wall', (0.1, 0.09, 0.08), (0.33, 0.3, 0.27), bump=0.5, grain=4, fine_grain=40)
    pave = materials.stone(
        'pave', (0.03, 0.03, 0.032), (0.1, 0.1, 0.1), (0.08, 0.4), bump=0.25, grain=2.5, fine_grain=30, shine=0.7
    )
    iron = materials.plain('iron', (0.05, 0.045, 0.04), 0.3, metal=0.8, bump=0.1)
    dark = greens()['dark']
    hedge = [leaves(260, 0.3, 0.035, dark, depth=0.8) for _ in range(3)]
    floor(pave, 0, -9, 30, 30)
    for side in (-1, 1):
        _post(side, masonry, iron)
        places = np.c_[side * random.uniform(1.75, 5, 620), random.normal(0.1, 0.1, 620), random.uniform(0.1, 1.85, 620)]
        scatter(hedge, places, tilt=1)
        _wing(side, iron, turn=0 if side < 0 else -0.75)
    box((0.12, 0.1, 0.2), (-0.06, -0.03, 0.98), iron, 0.02)
    sign(circle(0.022), (-0.06, -0.085, 1.02), materials.lit('ready', (0.1, 1, 0.35), 6))
    _garden_behind(hedge, dark)

    sky((0.03, 0.045, 0.07), (0.008, 0.014, 0.028))
    lamp((-4, -6, 5), (0, 0, 1), (0.8, 0.88, 1), 260, 2.4)
    lamp((4, -3, 3.4), (0, 0, 1), (1, 0.65, 0.3), 60, 0.8)
    camera((-1.3, -6.6, 1.45), (0, 0, 1.32), 52, focus=6.8, aperture=8)
    return {'exposure': 0.55}


def _post(side, masonry, iron):
    stones = blocks(masonry, 6, squareness=12, roughness=0.03, unevenness=1.6)
    x = side * POST
    for row in range(8):
        put(any_of(stones), (x, 0, 0.14 + row * 0.27), random.integers(4) * pi / 2, (0.52, 0.52, 0.262))
    put(stones[0], (x, 0, 2.22), size=(0.66, 0.66, 0.1))
    box((0.2, 0.2, 0.3), (x, 0, 2.46), materials.lit('lantern', (1, 0.55, 0.2), 7), 0.02)
    box((0.3, 0.3, 0.05), (x, 0, 2.64), iron, 0.02)
    for a in (-0.11, 0.11):
        for b in (-0.11, 0.11):
            box((0.02, 0.02, 0.34), (x + a, b, 2.45), iron, 0.004, 1)
    hidden_lamp((x, -0.35, 2.5), (side * 1.1, -1.2, 0), (1, 0.5, 0.18), 42, 0.3)


def _wing(side, iron, turn):
    """Nine bars under a rising rail, turned about the hinge."""
    bars = -side * (0.04 + 0.122 * np.arange(9))
    heights = 1.62 + 0.32 * np.sin(np.arange(9) / 8 * pi / 2)
    parts = []
    for index, (x, height) in enumerate(zip(bars, heights)):
        is_frame = index in (0, 8)
        line = [(x, 0, 0.1), (x, 0, height * 0.5), (x, 0, height)]
        parts.append(tube('bar', line, 0.028 if is_frame else 0.016, iron, 10))
        if not is_frame:
            tip = [(0, height + 0.13), (0.012, height + 0.08), (0.032, height + 0.02), (0.016, height - 0.02)]
            parts.append(turned('tip', tip, iron, (x, 0, 0), steps=12))
    along = np.linspace(0, 8, 30)
    x = -side * (0.04 + 0.122 * along)
    for height in (1.5 + 0.32 * np.sin(along / 8 * pi / 2), np.full(30, 0.22), np.full(30, 0.85)):
        parts.append(tube('rail', np.c_[x, np.zeros(30), height], 0.024, iron))
    hinge = Matrix.Translation(Vector((side * 1.07, 0, 0))) @ Matrix.Rotation(turn, 4, 'Z')
    for part in parts:
        part.matrix_world = hinge @ Matrix.Translation(part.location)


def _garden_behind(hedge, dark):
    woods(1, 46, 13, 0, dark)
    scatter(hedge, np.c_[random.uniform(-3, 3, 900), random.normal(7.6, 0.15, 900), random.uniform(0.1, 2.3, 900)], tilt=1)
    for x in (-1.2, 0, 1.2):
        hidden_lamp((x, 6.6, 0.12), (x, 7.6, 1.7), (1, 0.62, 0.28), 150, 0.5)
    hidden_lamp((0, 2.2, 2.8), (0, -0.2, 1), (1, 0.7, 0.4), 120, 1.5)
    bush = leaves(2600, 0.4, 0.022, dark, squash=0.92)
    for side in (-1, 1):
        scatter([bush], [(side * 1.2, y, 0.3) for y in (2, 3.2, 4.6, 6)], tilt=0.05)
        hidden_lamp((side * 0.5, 3, 0.12), (side * 1.5, 3.6, 0.3), (1, 0.55, 0.2), 40, 0.3)
