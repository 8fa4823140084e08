"""A stone fountain with two basins, lit from below."""

from math import cos, pi, sin

import numpy as np

import materials
from devices.studio import studio
from lights import camera, hidden_lamp
from shapes import random, scatter, tube, turned
from stonework import block


def build():
    studio()
    sand = materials.stone('sand', (0.16, 0.14, 0.115), (0.44, 0.39, 0.32), (0.35, 0.7), grain=3, fine_grain=40)
    water = materials.water(0.012, 5)
    basin = [(0, 0), (1.62, 0), (1.66, 0.05), (1.6, 0.12), (1.58, 0.36), (1.68, 0.42), (1.7, 0.5)]
    turned('basin', [*basin, (1.66, 0.55), (1.46, 0.55), (1.43, 0.5), (1.43, 0.2), (0, 0.2)], sand)
    turned('pool', [(0, 0.46), (1.43, 0.46)], water)
    foot = [(0.3, 0.2), (0.3, 0.5), (0.2, 0.58), (0.15, 0.75), (0.2, 0.95), (0.14, 1.08), (0.2, 1.16)]
    turned('bowl', [*foot, (0.62, 1.27), (0.86, 1.42), (0.88, 1.47), (0.84, 1.49), (0.6, 1.38), (0, 1.36)], sand)
    turned('upper pool', [(0, 1.462), (0.83, 1.462)], water)
    stem = [(0.12, 1.36), (0.1, 1.55), (0.07, 1.7), (0.11, 1.8), (0.12, 1.86)]
    turned('top', [*stem, (0.36, 1.96), (0.42, 2.05), (0.4, 2.07), (0, 2)], sand)

    spray = materials.clear('spray', (0.8, 0.92, 1), 0.1, 1, 0.5, see_through=0.35)
    drops = [
        *_jets(spray, 22, (0.03, 2.06), (0.62, 1.47), 0.42, 0.009),
        *_jets(spray, 34, (0.86, 1.47), (1.22, 0.47), 0.03, 0.011),
        *_jets(spray, 5, (0, 2.05), (0.06, 2.06), 0.72, 0.011),
    ]
    scatter([block(spray, 2, 0, detail=4)], drops, size=0.026)

    for angle in np.linspace(0, 2 * pi, 6, endpoint=False) + 0.4:
        x, y = cos(angle), sin(angle)
        hidden_lamp((1.15 * x, 1.15 * y, 0.5), (0.5 * x, 0.5 * y, 2), (0.1, 0.65, 1), 16, 0.14)
    hidden_lamp((0.5, -0.5, 1.5), (0, 0, 2.6), (1, 0.55, 0.2), 14, 0.2)
    camera((-2.2, -6.6, 2.5), (0, 0, 1.27), 58, focus=7, aperture=8)


def _jets(material, count, start, end, rise, thickness):
    """Arcs of water from one (radius, height) to another; gives the drops into which they break."""
    along = np.linspace(0, 1, 40)
    for angle in np.linspace(0, 2 * pi, count, endpoint=False) + random.random():
        angle += random.normal(0, 0.03)
        radius = start[0] + (end[0] * random.uniform(0.94, 1.05) - start[0]) * along
        height = start[1] + (end[1] - start[1]) * along + rise * random.uniform(0.9, 1.1) * 4 * along * (1 - along)
        arc = np.c_[radius * cos(angle), radius * sin(angle), height]
        ripples = thickness * (1 + 0.25 * np.sin(along[:28] * 60 + angle * 9))
        tube('jet', arc[:28], ripples, material, 6)
        yield from arc[random.integers(20, 40, 26)] + random.normal(0, 0.014, (26, 3))
