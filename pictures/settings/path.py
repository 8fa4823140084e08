"""A winding path through lavender and bushes, lit along both sides; a garden house may stand at its end."""

from math import atan2

import numpy as np

import materials
from lights import camera, lamp, strip, strip_light
from plants import crown, greens, leaves, tree, tuft, woods
from shapes import at_distance, curve, floor, length_along, quad, random, right_of, scatter
from stonework import any_of, block, blocks, put


def build(scene):
    colors = greens() | {
        'green': materials.leaf('green', (0.022, 0.062, 0.016), (0.055, 0.105, 0.03)),
        'lavender': materials.leaf('lavender', (0.1, 0.075, 0.2), (0.2, 0.15, 0.32)),
    }
    way = curve(
        [(0.2, -3, 0), (0.1, -0.5, 0), (0.75, 2.2, 0), (0.55, 5, 0), (-1.1, 7.6, 0), (-1.7, 10.4, 0), (-0.9, 13, 0)], 600
    )
    right = right_of(way)
    length = length_along(way)[-1]

    def place(distance, aside=0):
        return at_distance(way + right * np.asarray(aside), distance)

    _slabs(place, length)
    floor(materials.stone('soil', (0.02, 0.03, 0.01), (0.04, 0.05, 0.02)), -0.01)
    _lawn(way, place, length, colors)
    _beds(place, length, colors)
    if scene.has('house'):
        _house(np.array([-0.7, 14.6, 0]))
    if not scene.has_open_sky:
        _trees(scene, colors)
    woods(scene.woods_height, 40, 17, 0, colors['dark'], (-22, 22))

    for side in (-1, 1):
        edge = way[60:] + right[60:] * side * 0.665 + [0, 0, 0.12]
        strip(edge, scene.strip, 5, 0.011)
        strip_light(edge + [0, 0, 0.01], scene.strip, 30, -right[60:] * side - [0, 0, 0.8], lamps=7)
        strip_light(edge + [0, 0, 0.01], scene.strip, 19, right[60:] * side + [0, 0, 0.3], lamps=5)

    scene.hang_sky()
    looks_at_height = 1.15 if scene.has('sunrise') else 1.55 if scene.has_open_sky else 0.72
    camera((-0.3, -2.3, 1.05), (0.1, 5, looks_at_height), 31, focus=5, aperture=4)
    return {'haze': 0.3, 'exposure': 0.5}


def _slabs(place, length):
    slab = materials.stone('slab', (0.1, 0.095, 0.09), (0.33, 0.31, 0.28), (0.2, 0.6), grain=2.5, fine_grain=30)
    models = blocks(slab, 6, squareness=14, roughness=0.025)
    done = 0.1
    while done < length - 0.5:
        depth = random.uniform(0.42, 0.5)
        x, y, _ = place(done + depth / 2)
        ahead = place(done + depth) - place(done)
        at = (x, y, random.normal(0, 0.003))
        put(any_of(models), at, atan2(ahead[1], ahead[0]), (depth, 1.14, 0.09))
        done += depth + 0.075


def _lawn(way, place, length, colors):
    grass = [tuft(90, 0.075, 0.0045, colors['green'], 0.4, 1, 0.05, 3) for _ in range(4)]
    points = np.c_[random.uniform(-7, 7, 60_000), -2.2 + 15 * random.random(60_000) ** 1.4, np.zeros(60_000)]
    points = points[np.abs(points[:, 0]) < 1.6 + 0.62 * (points[:, 1] + 2.6)]
    from_way = np.hypot(points[:, None, 0] - way[None, ::6, 0], points[:, None, 1] - way[None, ::6, 1]).min(1)
    scatter(grass, points[from_way > 0.7], size=1.1)
    between_slabs = np.array(
        [place(along, aside) for along, aside in zip(random.uniform(0, length, 900), random.uniform(-0.55, 0.55, 900))]
    )
    scatter(grass, between_slabs - [0, 0, 0.04], size=0.5)


def _beds(place, length, colors):
    bushes = [leaves(3400, 0.36, 0.016, colors['dark'], squash=0.95) for _ in range(2)]
    tall = [tuft(170, 0.8, 0.007, colors['pale'], 0.25, 1.5, 0.07, 8) for _ in range(3)]
    lavender = [tuft(120, 0.42, 0.012, colors['lavender'], 0.3, 0.5, 0.06, 5) for _ in range(3)]
    for side in (-1, 1):
        for along in np.arange(3.4 + (side > 0) * 0.6, length, 1.25):
            scatter(bushes, [place(along, side * 1.28) + [0, 0, 0.27]], size=random.uniform(0.8, 1.1), tilt=0.05)

        def bed(count, start, nearest, farthest):
            return np.array([place(random.uniform(start, length), side * random.uniform(nearest, farthest)) for _ in range(count)])

        scatter(lavender, bed(46, 3, 1.15, 1.7))
        scatter(tall, bed(26, 3.5, 1.9, 3.2))


def _house(at):
    plank = block(
        materials.stone('wood', (0.05, 0.035, 0.025), (0.12, 0.08, 0.05), bump=0.3, grain=3, stretch=(8, 8, 0.5)), 30, 0
    )
    for x in np.r_[np.arange(-3.3, -1.3, 0.155), np.arange(1.38, 3.35, 0.155)]:
        put(plank, at + [x, random.normal(0, 0.008), 1.3], size=(0.135, 0.2, 2.6))
    put(plank, at + [0, 0, 2.45], size=(6.6, 0.2, 0.4))
    put(plank, at + [0, -0.5, 2.8], size=(7.6, 2.2, 0.14))
    corners = [at + corner for corner in ([-1.3, 0.3, 0], [1.3, 0.3, 0], [1.3, 0.3, 2.3], [-1.3, 0.3, 2.3])]
    quad('room', corners, materials.lit('room', (1, 0.5, 0.16), 1.6))
    for x in (-0.9, -0.3, 0.3, 0.9):
        put(plank, at + [x, 0.1, 1.1], size=(0.05, 0.05, 2.3))


def _trees(scene, colors):
    bark = materials.stone('bark', (0.05, 0.04, 0.03), (0.16, 0.13, 0.1), bump=0.8, grain=9, stretch=(1, 1, 0.3))
    tips = [leaves(46, 0.25, 0.04, colors['dark'], breadth=0.7, depth=0.9) for _ in range(2)]
    uplight = (1, 0.62, 0.3) if scene.has('house') else scene.strip[0]
    for index, (x, y) in enumerate([(-3.6, 7.5), (3.3, 7), (4.4, 11), (-5.2, 12)]):
        made, ends = tree(3.6, 0.09, bark, index + 3, branches_from=(0.4, 1), spread=0.8)
        made.location = (x, y, 0)
        crown(ends, tips, made.location, 0.2)
        lamp((x + 0.2, y - 1.3, 0.7), (x, y, 3.2), uplight, 120, 0.4)
