"""Figures of light that stand in still water before a hedge: hoops, hearts, a curtain of light."""

from math import pi

import numpy as np

import air
import materials
from lights import blend, camera, hidden_lamp, strip, strip_light
from plants import greens, leaves, tuft, woods
from shapes import floor, random, scatter
from stonework import wall


def build(scene):
    hedge_leaf = materials.leaf('hedge', (0.12, 0.115, 0.095), (0.21, 0.2, 0.17))
    floor(materials.water(0.006, 2))
    stones = materials.stone('edge', (0.05, 0.05, 0.05), (0.25, 0.24, 0.22), bump=0.6, grain=4, fine_grain=30)
    x = np.linspace(-9, 9, 100)
    wall(np.c_[x, 7.2 + 0 * x, 0 * x], -0.1, 0.35, stones, 2, 0.5, (0.4, 0.9))
    hedge = [leaves(260, 0.3, 0.035, hedge_leaf, depth=0.8) for _ in range(3)]
    places = np.c_[random.uniform(-8, 8, 1500), 8.1 + random.normal(0, 0.07, 1500), random.uniform(0.2, 3.1, 1500)]
    scatter(hedge, places, tilt=1)
    reeds = [tuft(150, 0.8, 0.01, greens()['pale'], 0.25, 1.5, 0.07, 8) for _ in range(3)]
    for side in (-1, 1):
        scatter(reeds, np.c_[side * random.uniform(1.9, 8, 36), random.uniform(7.3, 7.6, 36), np.full(36, 0.2)])
    woods(1, 46, 12)

    if scene.form == 'curtain':
        _curtain(scene.strip)
    else:
        for outline, at, radius, colors in _figures(scene):
            _figure(outline * radius + at, np.array(at), colors)
    if scene.form == 'loop':
        _comets()
    if scene.has('petals'):
        petal = materials.leaf('petal', (0.8, 0.1, 0.16), (1, 0.35, 0.4), lets_through=0.3)
        air.petals(330, (-3.5, 0.6, 0.012), (3.5, 6.6, 0.012), petal)

    scene.hang_sky()
    camera((0, -1.5, 1.05), (0, 6, 1.12), 33, focus=7.8, aperture=5)
    return {'haze': 0.25, 'exposure': 0.15}


def _figures(scene):
    middle = (0, 6.4, 1.5)
    if scene.form == 'hearts':
        return [(_heart(), (-0.75, 6.5, 1.5), 1.15, scene.strip), (_heart(), (0.95, 6.2, 1.28), 0.88, scene.second)]
    if scene.form == 'echo':
        rings = [(0.7, 1.3), (1.02, 0.5), (1.34, 0.17)]
        return [(_ring(), middle, radius, [color * share for color in scene.strip]) for radius, share in rings]
    outline = {'heart': _heart, 'loop': _loop, 'ring': _ring}[scene.form]()
    return [(outline, middle, 1.3 if scene.form == 'loop' else 1.26, scene.strip)]


def _heart():
    t = np.linspace(0, 2 * pi, 220)
    height = 13 * np.cos(t) - 5 * np.cos(2 * t) - 2 * np.cos(3 * t) - np.cos(4 * t) + 2.5
    return np.c_[16 * np.sin(t) ** 3, 0 * t, height] / 15


def _loop():
    t = np.linspace(0, 2 * pi, 220)
    return np.c_[1.75 * np.sin(t), 0 * t, 0.86 * np.sin(2 * t)]


def _ring():
    t = np.linspace(0, 2 * pi, 220)
    return np.c_[np.sin(t), 0 * t, -np.cos(t)]


def _figure(line, middle, colors):
    closed = [*colors, colors[0]]
    strip(line, closed, 4.5, 0.034)
    strip_light(line + [0, 0.06, 0], closed, 55, (line - middle) * 0.35 + [0, 1, 0], lamps=12)
    for side, color in ((-0.7, colors[0]), (0.7, colors[-1])):
        hidden_lamp(middle + [side, -0.1, 0], (middle[0] + side, 9, middle[2]), color, 30, 1)


def _comets():
    """Two bright heads run round the loop."""
    line = _loop() * 1.3 + (0, 6.4, 1.5)
    for along, color in ((0.42, (1, 0.25, 0.6)), (0.92, (0.3, 0.85, 1))):
        head = [line[int(along * len(line))] - [0, 0.1, 0]]
        air.halo(head, 0.9, color, 2.6)
        air.sprites(head, 0.5, (1, 1, 1), air.STAR, 5)


def _curtain(colors):
    """Upright bars, one colour giving way to the other; the bar where they meet is the brightest."""
    count = 17
    for index, color in enumerate(blend(colors, count)):
        x = (index - (count - 1) / 2) * 0.3
        from_middle = abs(index - (count - 1) / 2) / (count / 2)
        bar = np.linspace((x, 6.4, 0.03), (x, 6.4, 2.7 - 1.1 * from_middle**2), 12)
        strip(bar, [color, color], 6 - 3 * from_middle, 0.026)
        strip_light(bar + [0, 0.06, 0], [color, color], 26, (0, 1, 0), lamps=2)
