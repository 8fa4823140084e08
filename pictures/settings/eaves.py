"""The corner of a garden house, seen along its snowy roof edge with icicles."""

from math import pi

import numpy as np

import air
import materials
from lights import camera, hidden_lamp, strip, strip_light
from plants import fir, leaves
from shapes import grid_faces, mesh, noise, noise_along, quad, random, tube
from stonework import block, put

ROOF, LENGTH = 2.55, 11


def build(scene):
    wood = materials.stone(
        'wood', (0.05, 0.035, 0.025), (0.14, 0.095, 0.06), bump=0.3, grain=3, stretch=(8, 8, 0.5)
    )
    snow = materials.stone(
        'snow', (0.7, 0.74, 0.8), (0.82, 0.85, 0.9), (0.5, 0.8), bump=0.35, grain=3, fine_grain=50
    )
    plank = block(wood, 30, 0)
    for y in np.arange(0.4, LENGTH, 0.17):
        put(plank, (1.5, y, ROOF / 2), size=(0.12, 0.155, ROOF))
    put(plank, (0.95, LENGTH / 2 + 0.2, ROOF + 0.06), size=(1.3, LENGTH, 0.1))
    put(plank, (0.31, LENGTH / 2 + 0.2, ROOF + 0.1), size=(0.05, LENGTH, 0.22))
    _snow_on_roof(snow)
    _icicles()
    _windows(plank)

    edge = np.c_[np.full(60, 0.36), np.linspace(-0.3, LENGTH, 60), np.full(60, ROOF - 0.01)]
    strip(edge, scene.strip, 5, 0.016)
    strip_light(edge, scene.strip, 34, (0.5, 0, -1), lamps=9)
    strip_light(edge - [0.22, 0, 0.35], scene.strip, 15, (0.4, 0, 1), lamps=7)

    x, y = (each.ravel() for each in np.meshgrid(np.linspace(-12, 1.5, 90), np.linspace(-2, 24, 110)))
    mesh('ground', np.c_[x, y, 0.1 + 0.12 * noise(np.c_[x, y, 0 * x], 0.5, 3)], grid_faces(110, 90), snow)
    _firs(scene)
    air.snowflakes(700, (-4, 0, 0), (1.2, 9, 4), 0.018)
    scene.hang_sky()
    camera((-1.15, -1.5, 1.35), (-0.45, 5, 2.05), 28, focus=4.6, aperture=3.2)
    return {'haze': 0.35, 'exposure': 0.2}


def _snow_on_roof(snow):
    y = np.linspace(-0.3, LENGTH, 150)
    lip = 0.09 * noise_along(y, scale=1.7, octaves=3)[:, None]
    depth = 0.34 + 0.07 * noise_along(y, 4, 0.9, 3)[:, None]
    round_edge = np.linspace(0, pi, 12)[:9]
    x = np.c_[
        np.full((150, 1), 0.24), 0.24 - 0.1 * np.sin(round_edge) + lip * 0.6, np.full((150, 1), 0.6), np.full((150, 1), 2.6)
    ]
    z = ROOF + 0.2 + depth * np.r_[0, (1 - np.cos(round_edge)) / 2, 1.08, 1.9]
    points = np.stack([x, np.broadcast_to(y[:, None], x.shape), z], -1)
    mesh('snow', points.reshape(-1, 3), grid_faces(150, x.shape[1]), snow)


def _icicles():
    ice = materials.clear('ice', (0.72, 0.9, 1), 0.12, 0.9, 0.55)
    down = np.linspace(0, 1, 14)
    for y in np.arange(0.3, LENGTH, 0.085):
        length = 0.62 * random.random() ** 2.2 + 0.06
        x, y = 0.26 + random.normal(0, 0.012), y + random.normal(0, 0.03)
        line = np.c_[np.full(14, x), np.full(14, y), ROOF + 0.03 - length * down]
        radius = (0.009 + 0.026 * length**0.5) * (1 - down) ** 0.75 * (1 + 0.12 * np.sin(down * 40)) + 0.001
        tube('icicle', line, radius, ice, 7)


def _windows(plank):
    pane = materials.lit('pane', (1, 0.5, 0.16), 1.5, lights_others=False)
    frame = [(0.6, 0.575, 0.05, 1.2), (0.6, 0.575, 1.25, 0.05), (0, 0.575, 0.08, 1.25)]
    frame += [(1.2, 0.575, 0.08, 1.25), (0.6, 0, 1.3, 0.08), (0.6, 1.15, 1.3, 0.08)]
    for y in (3.4, 6.8):
        quad('pane', [(1.42, y, 0.95), (1.42, y + 1.2, 0.95), (1.42, y + 1.2, 2.1), (1.42, y, 2.1)], pane)
        for along, up, width, height in frame:
            put(plank, (1.39, y + along, 0.95 + up), size=(0.06, width, height))


def _firs(scene):
    needles = materials.leaf('fir', (0.02, 0.06, 0.03), (0.05, 0.1, 0.045), lets_through=0.2)
    twigs = [leaves(70, 0.2, 0.06, needles, squash=0.5, breadth=0.2, depth=0.95) for _ in range(3)]
    places = [(-2.2, 7.5, 3.2), (-4.2, 9, 4.4), (-1.5, 11, 4), (-6.2, 8, 3.6)]
    places += [(-3.2, 13, 5.2), (-7.5, 12, 5), (-5.4, 15, 6), (-1, 15.5, 5.5)]
    for x, y, height in places:
        fir(700, height, height * 0.33, twigs, np.array([x, y, 0]), size=1.5, tilt=0.4)
    for x, y in ((-1.6, 5.4), (-3.4, 7), (-0.6, 9.4)):
        hidden_lamp((x, y, 0.4), (x - 0.6, y + 2.2, 2), scene.strip[-1], 70, 0.5)
