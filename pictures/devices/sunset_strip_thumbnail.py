"""The light strip itself, on the wall of a pool at sunset."""

import numpy as np

import air
import materials
from lights import blend, camera, sky, strip, strip_light
from plants import tuft
from shapes import at_distance, curve, floor, length_along, random, right_of, scatter, tube
from stonework import blocks, coping, wall

COLORS = [(1, 0.5, 0.12), (1, 0.3, 0.05), (1, 0.1, 0.12), (0.9, 0.03, 0.4), (0.5, 0.05, 1)]


def build():
    slab = materials.stone('slab', (0.05, 0.045, 0.045), (0.3, 0.27, 0.24), (0.2, 0.6), bump=0.5, grain=4, fine_grain=38)
    shore = curve([(1.5, -2.6, 0), (0.62, -0.6, 0), (0.35, 1, 0), (-0.35, 2.8, 0), (-1.9, 5.2, 0), (-5, 8, 0)], 500)
    right = right_of(shore)
    wall(shore + right * 0.36, 0, 0.5, slab, 3, 0.5)
    coping(shore + right * 0.36, 0.53, blocks(slab, 4, squareness=14, roughness=0.02), (22, 34), 0.66, 0.09)
    floor(materials.water(0.006, 2), 0.1, -9, 300, 300)

    edge = shore + [0, 0, 0.535]
    tube('sleeve', edge, 0.034, materials.plain('sleeve', (0.75, 0.7, 0.62), 0.25, shine=0.6), 10)
    strip(edge - right * 0.016, COLORS, 2.2, 0.03)
    diodes = at_distance(edge - right * 0.03, np.arange(0, length_along(edge)[-1], 0.062))
    pale = np.minimum(blend(COLORS, len(diodes)) * 0.5 + 0.5, 1)
    air.sprites(diodes - [0, 0.01, 0], 0.021, pale, air.DISC[::4], 8, adds_up=False)
    strip_light(edge - right * 0.05, COLORS, 26, -right - [0, 0, 0.8], lamps=12)
    strip_light(edge + [0, 0, 0.08], COLORS, 9, right - [0, 0, 0.35], lamps=9)

    grass = materials.leaf('grass', (0.1, 0.09, 0.03), (0.2, 0.16, 0.06))
    tall = [tuft(170, 0.9, 0.009, grass, 0.25, 1.5, 0.07, 8) for _ in range(3)]
    index = random.integers(60, 480, 120)
    scatter(tall, shore[index] + right[index] * random.uniform(0.8, 2.2, 120)[:, None] + [0, 0, 0.4])
    sky((0.8, 0.2, 0.06), (0.06, 0.03, 0.16), 0.6)
    air.disc((-24, 100, 7), 8, (1, 0.34, 0.07), 4, 5, 0.3)
    camera((-0.75, -2.9, 1.25), (-0.12, 2, 0.72), 42, focus=3.4, aperture=3.2)
