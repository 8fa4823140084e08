"""A low stone wall along still water, with birches behind it: for cool and slow scenes."""

import numpy as np

import air
import materials
from lights import camera, strip, strip_light
from plants import crown, greens, leaves, tree, tuft, woods
from shapes import curve, floor, grid_faces, mesh, noise, random, right_of, scatter
from stonework import blocks, coping, wall

HEIGHT = 0.5


def build(scene):
    colors = greens()
    grey = materials.stone('grey', (0.07, 0.07, 0.07), (0.36, 0.34, 0.31), bump=0.7, grain=5, fine_grain=40)
    slab = materials.stone('slab', (0.1, 0.1, 0.1), (0.2, 0.2, 0.19), bump=0.25, grain=3)
    shore = curve(
        [(4.6, -1.2, 0), (3.3, 0.9, 0), (1.7, 2.5, 0), (-0.4, 3.6, 0), (-2.6, 4.9, 0), (-4.6, 7.2, 0), (-8, 11, 0)], 400
    )
    inland = right_of(shore)

    floor(materials.water(0.008, 2.5), 0, -5, 300, 300)
    wall(shore + inland * 0.2, -0.12, HEIGHT + 0.1, grey, 4, 0.36)
    coping(shore + inland * 0.17, HEIGHT + 0.025, blocks(slab, 4, squareness=14, roughness=0.02), (9, 14), 0.5, 0.06)
    _ground(shore, inland)
    _plants(scene, shore, inland, colors)

    edge = shore - inland * 0.035 + [0, 0, HEIGHT - 0.02]
    strip(edge, scene.strip, 4)
    strip_light(edge - [0, 0, 0.01], scene.strip, 7, inland * 0.35 - [0, 0, 1])
    strip_light(shore + inland * 0.47 + [0, 0, HEIGHT + 0.05], scene.strip, 45, inland * 0.6 + [0, 0, 1])

    if scene.has('candles'):
        floating = [(-0.9, 2.6), (-0.2, 1.9), (0.6, 1.5), (-1.9, 3.6), (0.1, 2.7)]
        floating += [(-2.9, 3.4), (-1.3, 1.7), (-2.2, 2.4), (-3.6, 4.6), (-2.7, 5.2)]
        air.candles([(x, y, 0) for x, y in floating], 0.07, 0.05, 7)

    scene.hang_sky((0.012, 0.022, 0.036), (0.003, 0.006, 0.012))
    camera((1.3, -1.5, 0.5), (-0.75, 4.2, 0.86), 30, focus=5.2, aperture=4)
    return {'haze': 0.4, 'exposure': 0.2}


def _ground(shore, inland):
    away = 0.35 + 20 * np.linspace(0, 1, 60) ** 2
    points = (shore[:, None] + inland[:, None] * away[None, :, None]).reshape(-1, 3)
    points[:, 2] += HEIGHT - 0.04 + 0.03 * noise(points, 2)
    soil = materials.stone('soil', (0.03, 0.025, 0.015), (0.07, 0.06, 0.04))
    mesh('ground', points, grid_faces(len(shore), 60), soil)


def _plants(scene, shore, inland, colors):
    def bed(count, nearest, farthest):
        index = random.integers(0, 399, count)
        places = shore[index] + inland[index] * random.uniform(nearest, farthest, count)[:, None]
        places[:, 2] = HEIGHT - 0.03
        return places

    low = [tuft(70, 0.22, 0.008, colors['green'], 0.5, 1.2, 0.06) for _ in range(3)]
    middle = [tuft(90, 0.5, 0.012, colors['green'], 0.35, 1.3, 0.05, 7) for _ in range(3)]
    tall = [tuft(170, 0.9, 0.008, colors['pale'], 0.25, 1.6, 0.07, 8) for _ in range(3)]
    bushes = [leaves(2600, 0.42, 0.022, colors['dark'], squash=0.92) for _ in range(2)]
    scatter(low, bed(1500, 1.1, 5), size=1.4)
    scatter(middle, bed(60, 0.75, 1.2))
    scatter(tall, bed(60, 0.85, 2.2))
    scatter(low, bed(26, 0.3, 0.4), size=0.9)
    scatter(bushes, bed(16, 1.0, 2.2) + [0, 0, 0.25], size=1.1, tilt=0.05)

    if not scene.has_open_sky or scene.has('twilight'):
        bark = materials.stone(
            'birch', (0.06, 0.05, 0.045), (0.62, 0.58, 0.5), bump=0.5, grain=4, fine_grain=18, stretch=(1, 1, 4), contrast=(0.36, 0.5)
        )
        places = [(2.9, 3.0), (3.4, 3.6), (1.2, 4.5), (0.6, 5.0), (-1.3, 5.8), (-1.8, 7.2), (4.6, 2.0), (1.3, 6.5), (4.2, 5.5)]
        for seed, (x, y) in enumerate(places):
            birch, ends = tree(4.2, 0.045 + 0.02 * random.random(), bark, seed, depth=2, branches_from=(0.3, 1), forks=5)
            birch.location = (x, y, HEIGHT - 0.1)
            crown(ends, [leaves(60, 0.28, 0.026, colors['green'], depth=0.9)], birch.location)

    # Where the sky matters, the woods leave its left side free.
    left = -3 if scene.has_open_sky else -26
    woods(scene.woods_height, 46, 15, 0, colors['dark'], (left, 22), (1.5, 4.5))
