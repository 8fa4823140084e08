"""Strings of round lamps over a terrace, with a set table, a feast or an empty floor beneath."""

from math import pi

import numpy as np

import air
import materials
from lights import camera, hidden_lamp
from plants import greens, leaves, tuft, woods
from shapes import ball, floor, random, scatter, tube
from stonework import block, paving, put

POLES_ASIDE = 3.1


def build(scene):
    has_table, has_confetti = scene.has('table'), scene.has('confetti')
    wood = materials.stone(
        'wood', (0.08, 0.05, 0.03), (0.24, 0.16, 0.1), (0.25, 0.5), bump=0.25, grain=3, stretch=(1, 8, 8)
    )
    plank = block(wood, 26, 0.004)
    _garden()
    is_empty = not has_table and not has_confetti
    poles = [5.2, 8.4, 11.6]
    strings = [5.2, 6.3, 7.4, 8.4, 10, 11.6]
    if has_table:
        poles, strings = [2.2, *poles], [2.2, 3.7, 5.2, 6.8, 8.4, 10, 11.6]
    if is_empty:
        strings = [4.2, 5.2, 6.0, 6.8, 7.6, 8.4, 9.4, 10.5, 11.6]
    for y in poles:
        for side in (-1, 1):
            put(plank, (side * POLES_ASIDE, y, 1.45), size=(0.09, 0.09, 2.9))

    # Over the empty floor each colour has its own column, so that the light below is coloured too and not a grey mix.
    lamps = np.concatenate([_string(y, len(scene.strip) if is_empty else 13) for y in strings])
    air.bulbs(lamps, scene.strip, 0.058 if has_table else 0.085, 5 if has_table else 1.5)
    for index in range(0, len(lamps), 2 if is_empty else 4):
        at, color = lamps[index], scene.strip[index % len(scene.strip)]
        watts, spread = (48, pi) if has_table else (130, 1.2 if is_empty else pi)
        hidden_lamp(at - [0, 0, 0.1], at - [0, 0, 2], color, watts, 0.15, spread=spread)

    if has_table:
        _table(plank)
    if has_confetti:
        air.confetti(1100, (-3.2, 0, 0.1), (3.2, 8, 3.2), scene.strip, 0.075)
        air.confetti(500, (-3.4, -1, 0.012), (3.4, 8, 0.02), scene.strip, 0.07)
        _balloons(scene.strip)

    scene.hang_sky()
    if has_table:
        camera((0.2, -2, 1.35), (0, 5, 1.5), 27, focus=6, aperture=4)
    elif has_confetti:
        camera((0.2, -2, 0.72), (0, 5, 1.08), 25, focus=6, aperture=5)
    else:
        camera((0.2, 1.1, 0.55), (0, 8, 1.35), 24, focus=6, aperture=5)
    return {'haze': 0.3, 'exposure': 0.2}


def _garden():
    paving(6, -3, 12.4)
    floor(materials.stone('soil', (0.02, 0.03, 0.01), (0.04, 0.05, 0.02)), -0.02, 12.3)
    colors = greens()
    tall = [tuft(150, 0.8, 0.01, colors['pale'], 0.25, 1.5, 0.07, 8) for _ in range(3)]
    bushes = [leaves(2600, 0.4, 0.022, colors['dark'], squash=0.92) for _ in range(2)]
    for side in (-1, 1):
        scatter(tall, np.c_[side * random.uniform(3.5, 6, 70), random.uniform(2, 13, 70), np.zeros(70)])
        row = np.c_[side * random.uniform(3.3, 4.4, 12), np.linspace(2.4, 12.4, 12), np.full(12, 0.3)]
        scatter(bushes, row, size=1.2, tilt=0.05)
    x = np.arange(-6, 6, 0.8)
    scatter(bushes, np.c_[x, np.full_like(x, 12.7), np.full_like(x, 0.35)], size=1.4, tilt=0.05)
    woods(1, 46, 16)


def _string(y, lamps=13, sag=0.52):
    """One cord from pole to pole, and the places of its lamps."""
    along = np.linspace(0, 1, 40)
    line = np.c_[(2 * along - 1) * POLES_ASIDE, np.full(40, y), 2.85 - 4 * sag * along * (1 - along)]
    tube('cord', line, 0.008, materials.plain('cord', (0.015, 0.015, 0.015)), 5)
    at = (np.arange(lamps) + 0.5) / lamps * 39
    return np.stack([np.interp(at, np.arange(40), line[:, axis]) for axis in range(3)], -1) - [0, 0, 0.075]


def _table(plank):
    at = np.array([0, 4.3, 0])
    linen = materials.stone('linen', (0.5, 0.47, 0.42), (0.6, 0.57, 0.52), (0.7, 0.9), bump=0.1)
    china = materials.stone('china', (0.7, 0.68, 0.64), (0.75, 0.73, 0.7), (0.08, 0.15), bump=0)
    put(plank, at + [0, 0, 0.74], size=(2.9, 1.15, 0.06))
    put(block(linen, 30, 0), at + [0, 0, 0.775], size=(2.95, 0.42, 0.012))
    for x in (-1.3, 1.3):
        put(plank, at + [x, 0, 0.36], size=(0.09, 0.8, 0.72))
    plate = ball(0.13, china, 12, 0.1)
    for x in (-1, -0.33, 0.33, 1):
        for side in (-1, 1):
            put(plate, at + [x, side * 0.38, 0.785])
            _chair(plank, at + [x, side * 0.86, 0], side)
    candles = [at + [x, random.normal(0, 0.05), 0.785] for x in (-1.1, -0.75, -0.4, -0.05, 0.3, 0.65, 1.05)]
    air.candles(candles, 0.13, 0.035, 5)


def _chair(plank, at, side):
    put(plank, at + [0, 0, 0.45], size=(0.42, 0.4, 0.05))
    put(plank, at + [0, side * 0.19, 0.78], size=(0.42, 0.04, 0.3))
    for x in (-0.18, 0.18):
        for y in (-0.17, 0.17):
            put(plank, at + [x, y, 0.22], size=(0.035, 0.035, 0.45))


def _balloons(colors):
    places = [(-2.2, 4.2, 1.5), (-2.5, 4.5, 1.15), (-1.95, 4.5, 1.05), (2.3, 4.2, 1.45)]
    places += [(2.65, 4.5, 1.2), (2.05, 4.6, 1.0), (-2.8, 4.2, 1.7), (2.75, 4.3, 1.75)]
    for index, at in enumerate(places):
        color = colors[index % len(colors)]
        balloon = ball(0.21, materials.candy('balloon', color, (color, 0.12), 0.12, shine=0.7), 16, 1.18)
        balloon.location = at
