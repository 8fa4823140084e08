"""One tree on a wet terrace, hung with light: bare branches, a fir, or trees clipped into clouds."""

from math import pi

import numpy as np

import air
import materials
from lights import camera, hidden_lamp, lamp, strip, strip_light
from plants import fir, greens, leaves, tree, tuft, woods
from shapes import curve, floor, random, scatter, tube
from stonework import paving

PLACE = np.array([0.3, 5.6, 0])


def build(scene):
    colors = greens()
    paving(7, -3, 6.4)
    floor(materials.stone('soil', (0.02, 0.03, 0.01), (0.04, 0.05, 0.02)), -0.02, 6.3)
    tall = [tuft(150, 0.7, 0.01, colors['pale'], 0.25, 1.5, 0.07, 8) for _ in range(3)]
    scatter(tall, np.c_[random.uniform(-9, 9, 150), random.uniform(6.5, 8.5, 150), np.zeros(150)])
    bushes = [leaves(2600, 0.36, 0.02, colors['dark'], squash=0.92) for _ in range(2)]
    row = np.arange(-8, 8.1, 0.85)
    scatter(bushes, np.c_[row, np.full_like(row, 7.2), np.full_like(row, 0.28)], size=1.2, tilt=0.05)
    woods(scene.woods_height, 46, 13)

    {'bare': _bare, 'fir': _fir, 'clouds': _clouds}[scene.form](scene)

    edge = np.c_[np.linspace(-9, 9, 60), np.full(60, 6.42), np.full(60, 0.05)]
    colors = scene.strip * 2 if len(scene.strip) == 1 else scene.strip
    strip(edge, colors, 3 * scene.power, 0.016)
    strip_light(edge + [0, 0, 0.03], colors, 26 * scene.power, (0, 0.5, 0.6), lamps=8)
    if scene.has('snow'):
        air.snowflakes(600, (-4, -0.5, 0), (4, 8, 4.6))
    scene.hang_sky()
    camera((0.2, -2.3, 0.95), (0, 5, 1.45), 27, focus=7.6, aperture=5)
    return {'haze': 0.3, 'exposure': 0.25}


def _bark():
    return materials.stone(
        'bark', (0.03, 0.025, 0.02), (0.2, 0.16, 0.12), bump=0.8, grain=9, fine_grain=40, stretch=(1, 1, 0.3)
    )


def _bare(scene):
    color = scene.strip[0]
    made, ends = tree(3.3, 0.11, _bark(), 11, branches_from=(0.34, 1), spread=1.3, forks=5)
    made.location = PLACE
    branches = np.array([vertex.co for vertex in made.data.vertices])
    branches = branches[branches[:, 2] > 0.25]
    count = 150 if scene.has('soft') else 330
    hung = branches[random.choice(len(branches), count, replace=False)] + random.normal(0, 0.012, (count, 3)) + PLACE
    air.bulbs(hung, scene.strip, 0.018, 7)
    sparkling = hung[random.choice(count, 70, replace=False)] - [0, 0.1, 0]
    air.sprites(sparkling, random.uniform(0.08, 0.3, 70), color, air.STAR, 6)
    for _ in range(12):
        end = ends[random.integers(len(ends))] + PLACE
        lamp(end - [0, 0.25, 0.1], end + [0, 0.5, 0.1], color, 9 * scene.power, 0.25).visible_camera = False
    for side in (-0.9, 0.9):
        hidden_lamp((PLACE[0] + side, 4.7, 0.06), (PLACE[0], 5.6, 2.6), color, 90 * scene.power, 0.3)


def _fir(scene):
    height = 3.05
    needles = materials.leaf('fir', (0.015, 0.05, 0.02), (0.04, 0.1, 0.035), lets_through=0.2)
    twigs = [leaves(70, 0.17, 0.05, needles, squash=0.5, breadth=0.16, depth=0.95) for _ in range(4)]
    fir(2600, height, 1.3, twigs, PLACE, start=0.25)
    fir(2600, height, 0.9, twigs, PLACE, start=0.25)

    count = 300
    along = np.arange(count) / count
    turn, radius = along * 2 * pi * 9, (1 - along) * 1.4 + 0.03
    garland = PLACE + np.c_[radius * np.cos(turn), radius * np.sin(turn), 0.35 + along * (height - 0.35)]
    air.bulbs(garland[random.permutation(count)], scene.strip, 0.042)
    for index in range(0, count, 12):
        inside = PLACE + [0, 0, garland[index][2]]
        hidden_lamp(garland[index], inside, scene.strip[(index // 12) % len(scene.strip)], 8, 0.2)
    top = PLACE + [0, -0.2, height + 0.18]
    air.sprites([top], 0.3, (1, 0.8, 0.35), air.FIVE_POINTS, 5, adds_up=False)
    air.halo([top - [0, 0.1, 0]], 1.1, (1, 0.6, 0.2), 1.2)
    lamp(PLACE + [-1.6, -2.6, 0.6], PLACE + [0, 0, 1.6], (1, 0.75, 0.5), 50, 0.5).visible_glossy = False


def _clouds(scene):
    """Crowns clipped round and soft, each in a colour of its own."""
    blossom = materials.leaf('blossom', (0.5, 0.5, 0.46), (0.75, 0.74, 0.7), lets_through=0.6)
    puffs = [leaves(9000, 0.5, 0.017, blossom, squash=0.92, depth=0.1) for _ in range(2)]
    bark = _bark()
    crowns = [(-3.5, 5.9, 1.5, 1.5), (-1.75, 5.7, 2, 1.7), (0.1, 5.9, 1.45, 1.5), (1.8, 5.7, 2.1, 1.75), (3.6, 5.9, 1.5, 1.5)]
    for index, (x, y, z, size) in enumerate(crowns):
        for _ in range(7):
            aside = random.normal(size=3) * [0.34, 0.2, 0.13] * size
            scatter([puffs[index % 2]], [np.array([x, y, z]) + aside], size=size * 0.85, tilt=0.2)
        stem = curve([(x * 0.8 + 0.1, y + 0.2, 0), (x * 0.9, y + 0.1, z * 0.5), (x, y, z)], 20)
        tube('stem', stem, 0.05, bark)
        color = scene.strip[index % len(scene.strip)]
        hidden_lamp((x - 0.1, y - 1.3, 0.08), (x, y, z), color, 95, 0.35, spread=1.3)
        hidden_lamp((x, y - 1.6, z + 0.5), (x, y, z), color, 40, 0.4, spread=1.1)
