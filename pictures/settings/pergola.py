"""A row of wooden gates, each framed by light: for running colours."""

from math import pi

import numpy as np
from mathutils import Vector

import materials
from lights import camera, lamp, strip, strip_light
from plants import greens, leaves, tuft, woods
from shapes import floor, quad, random, scatter
from stonework import block, paving, put

GATES, GAP = 9, 1.25
HALF_WIDTH, HEIGHT = 1.45, 2.45


def build(scene):
    wood = materials.stone(
        'wood', (0.04, 0.03, 0.022), (0.16, 0.12, 0.085), bump=0.3, grain=3, stretch=(6, 6, 0.5), contrast=(0.35, 0.65)
    )
    beam = block(wood, 26, 0.004)
    paving(1.9, -3, 13)
    floor(materials.stone('soil', (0.02, 0.03, 0.01), (0.04, 0.05, 0.02)), -0.06)
    for index in range(GATES):
        _gate(beam, 1.2 + index * GAP, scene.strip[index % len(scene.strip)])
    for side in (-1, 1):
        middle = 1.2 + GAP * (GATES - 1) / 2
        put(beam, (side * HALF_WIDTH, middle, HEIGHT - 0.05), size=(0.1, 0.14, GAP * GATES), rotation=(pi / 2, 0, 0))
    _plants()
    if scene.has('door'):
        _house(wood)
    scene.hang_sky()
    camera((0.45, -2.1, 0.8), (-0.1, 5, 1.12), 25, focus=4.6, aperture=4)
    return {'haze': 0.35, 'exposure': 0.2}


def _gate(beam, y, color):
    for side in (-1, 1):
        put(beam, (side * HALF_WIDTH, y, HEIGHT / 2), size=(0.13, 0.13, HEIGHT))
        beside = (side * (HALF_WIDTH + 0.5), y - 0.1, 1.5)
        lamp(beside, (side * (HALF_WIDTH + 1), y + 0.2, 0), color, 60, 0.3, spread=1.6)
    put(beam, (0, y, HEIGHT + 0.08), size=(0.17, 0.1, 2 * HALF_WIDTH + 0.9), rotation=(0, pi / 2, 0))

    x, top = HALF_WIDTH - 0.075, HEIGHT - 0.02
    corners = [(-x, y, 0.04), (-x, y, top), (x, y, top), (x, y, 0.04)]
    for start, end, inward in zip(corners, corners[1:], [(1, 0, 0), (0, 0, -1), (-1, 0, 0)]):
        line = np.linspace(start, end, 8)
        strip(line, [color, color], 4, 0.014)
        strip_light(line, [color, color], 70, Vector(inward) - Vector((0, 0, 0.25)), lamps=1)


def _plants():
    colors = greens()
    climbing = [leaves(60, 0.2, 0.035, colors['green'], breadth=0.75, depth=0.9) for _ in range(3)]
    tall = [tuft(170, 0.75, 0.008, colors['pale'], 0.25, 1.5, 0.07, 8) for _ in range(3)]
    low = [tuft(80, 0.35, 0.012, colors['green'], 0.5, 1.2, 0.07) for _ in range(3)]
    bushes = [leaves(3200, 0.4, 0.018, colors['dark'], squash=0.92) for _ in range(2)]

    def along_roof(count, x, height, thickness):
        return np.c_[x, 1 + GAP * GATES * random.random(count), HEIGHT + random.normal(height, thickness, count)]

    edges = random.choice([-1, 1], 900) * (HALF_WIDTH + random.normal(0, 0.12, 900))
    scatter(climbing, along_roof(900, edges, 0.1, 0.14), tilt=1)
    scatter(climbing, along_roof(260, random.uniform(-HALF_WIDTH, HALF_WIDTH, 260), 0.22, 0.05), tilt=1)
    for side in (-1, 1):

        def bed(count, nearest, farthest):
            return np.c_[side * random.uniform(nearest, farthest, count), random.uniform(0.8, 13, count), np.full(count, -0.03)]

        scatter(low, bed(160, 1.75, 3.5))
        scatter(tall, bed(50, 2.0, 3.8))
        scatter(bushes, bed(14, 1.95, 2.8) + [0, 0, 0.31], tilt=0.05)
    woods(1, 40, 17, 0, colors['dark'], (-22, 22))


def _house(wood):
    """The lit door at the end of the way."""
    board, y = block(wood, 30, 0), 13.2
    for x in np.arange(-5, 5, 0.2):
        put(board, (x, y + 0.12, 1.9), size=(0.18, 0.1, 3.8))
    corners = [(-0.75, y, 0), (0.75, y, 0), (0.75, y, 2.15), (-0.75, y, 2.15)]
    quad('door', corners, materials.lit('room', (1, 0.5, 0.16), 2.2))
    for x in (-0.78, 0, 0.78):
        put(board, (x, y - 0.04, 1.08), size=(0.08, 0.06, 2.16))
