"""Round steps up to a maple: for warm scenes. Light runs under the edge of each step."""

from math import cos, pi, sin

import numpy as np

import air
import materials
from lights import camera, hidden_lamp, lamp, strip, strip_light
from plants import crown, leaves, tree, tuft, woods
from shapes import grid_faces, mesh, noise, random, scatter, turned
from stonework import any_of, blocks, paving, put

MIDDLE = np.array([0.5, 6.2])
STEPS, RISE, DEPTH, OUTER = 6, 0.17, 0.44, 4.3
TOP = STEPS * RISE
CROWNS = {
    'red': ((0.5, 0.07, 0.01), (0.75, 0.3, 0.03)),
    'pink': ((0.72, 0.3, 0.4), (0.9, 0.62, 0.66)),
    'green': ((0.06, 0.12, 0.03), (0.13, 0.2, 0.06)),
    'bare': ((0.1, 0.05, 0.02), (0.2, 0.1, 0.02)),
}


def build(scene):
    colors = {
        'green': materials.leaf('green', (0.05, 0.1, 0.02), (0.1, 0.16, 0.04)),
        'dark': materials.leaf('dark', (0.03, 0.06, 0.015), (0.06, 0.1, 0.03)),
        'pale': materials.leaf('pale', (0.3, 0.24, 0.1), (0.45, 0.36, 0.18)),
    }
    paving(6, -3, 2)
    _soil()
    for index, (edge, outward) in enumerate(_steps()):
        step_colors = [scene.strip[index % len(scene.strip)]] * 2 if scene.has('striped') else scene.strip
        strip(edge, step_colors, 4, 0.0095)
        strip_light(edge - [0, 0, 0.014] + outward * [0.03, 0.03, 0], step_colors, 7, outward, lamps=9)
    _beds(scene, colors)
    _maple(scene)
    woods(1, 40, 14, TOP, colors['dark'], (-20, 20), (2, 5))

    if scene.has('fire-bowl'):
        _fire_bowl()
    if scene.has('pumpkins'):
        on_the_ground = [(-1, 1.25, 0, 0.36, 0.25), (-0.25, 1.05, 0, 0.24, 0.05), (2, 1.45, 0, 0.32, -0.25)]
        on_the_steps = [(0.35, 2.98, 0.51, 0.2, 0), (1.25, 3.45, 0.68, 0.2, -0.1), (-0.55, 3.5, 0.68, 0.18, 0.1)]
        air.pumpkins(on_the_ground + on_the_steps)

    scene.hang_sky((0.018, 0.026, 0.038), (0.003, 0.006, 0.012))
    camera((0.9, -2.7, 0.95), (0.05, 3.4, 1.05), 33, focus=5.2, aperture=4)
    return {'haze': 0.3}


def _ring(radius, height, count=160):
    angle = np.linspace(-pi / 2 - 1.03, -pi / 2 + 1.03, count)
    return np.c_[MIDDLE[0] + radius * np.cos(angle), MIDDLE[1] + radius * np.sin(angle), np.full(count, height)]


def _steps():
    """Lays the slabs, and gives for each step the line of its light and where that shines."""
    slab = materials.stone(
        'slab', (0.05, 0.047, 0.045), (0.34, 0.31, 0.27), (0.2, 0.6), bump=0.5, grain=4, fine_grain=38, contrast=(0.36, 0.62)
    )
    models = blocks(slab, 7, squareness=12, roughness=0.03, unevenness=1.4)
    angle = np.linspace(-pi / 2 - 1.03, -pi / 2 + 1.03, 160)
    outward = np.c_[np.cos(angle), np.sin(angle), np.full(160, -2.2)]
    for step in range(STEPS):
        radius, bottom = OUTER - step * DEPTH, step * RISE
        turn = -pi / 2 - 1.05
        while turn < -pi / 2 + 1.05:
            length = random.uniform(0.55, 0.95)
            middle = turn + length / radius / 2
            x, y = MIDDLE + (radius - 0.33) * np.array([cos(middle), sin(middle)])
            at = (x, y, bottom + RISE - 0.027 + random.normal(0, 0.002))
            put(any_of(models), at, middle + pi / 2 + random.normal(0, 0.006), (length - 0.01, 0.68, 0.055))
            turn += length / radius
        riser = np.vstack([_ring(radius - 0.07, bottom - 0.05), _ring(radius - 0.07, bottom + RISE - 0.04)])
        mesh('riser', riser, grid_faces(2, 160), slab)
        yield _ring(radius - 0.03, bottom + RISE - 0.066), outward


def _height(x, y):
    """The ground rises with the steps."""
    return np.clip((OUTER + 0.04 - np.hypot(x - MIDDLE[0], y - MIDDLE[1])) / DEPTH, 0, STEPS) * RISE


def _soil():
    x, y = (each.ravel() for each in np.meshgrid(np.linspace(-14, 15, 240), np.linspace(0.5, 26, 200)))
    z = _height(x, y) - 0.1 + 0.05 * noise(np.c_[x, y, x * 0], 1.5)
    soil = materials.stone('soil', (0.03, 0.025, 0.015), (0.07, 0.05, 0.03))
    mesh('soil', np.c_[x, y, z], grid_faces(200, 240), soil)


def _beside(count, side, angles, distances=(2.2, 5.2)):
    """Places left (-1) or right (1) of the steps."""
    angle = -pi / 2 + side * random.uniform(*angles, count)
    distance = random.uniform(*distances, count)
    x, y = MIDDLE[0] + distance * np.cos(angle), MIDDLE[1] + distance * np.sin(angle)
    return np.c_[x, y, _height(x, y) - 0.05]


def _beds(scene, colors):
    low = [tuft(80, 0.3, 0.01, colors['green'], 0.5, 1.2, 0.07) for _ in range(3)]
    tall = [tuft(170, 0.95, 0.008, colors['pale'], 0.25, 1.6, 0.07, 8) for _ in range(3)]
    fern = [tuft(26, 0.55, 0.07, colors['green'], 0.6, 1.1, 0.03, 8, is_fern=True) for _ in range(3)]
    bushes = [leaves(3200, 0.42, 0.02, colors['dark'], squash=0.92) for _ in range(2)]
    for side in (-1, 1):
        scatter(low, _beside(260, side, (1.0, 1.8)))
        scatter(fern, _beside(34, side, (1.02, 1.4), (3, 5.2)))
        scatter(tall, _beside(24, side, (1.2, 1.7), (3.9, 5.2)))
        scatter(bushes, _beside(9, side, (1.1, 1.5)) + [0, 0, 0.3], size=1.2, tilt=0.05)
        for index in range(3):
            angle, distance = 1.12 + 0.16 * index, 4.9 - index * 0.5
            x, y, z = _beside(1, side, (angle, angle), (distance, distance))[0]
            lamp((x, y - 0.5, z + 0.55), (x, y + 1, z + 0.1), scene.strip[0 if side < 0 else -1], 26, 0.5)


def _maple(scene):
    bark = materials.stone(
        'bark', (0.008, 0.006, 0.005), (0.07, 0.05, 0.035), bump=1, grain=14, fine_grain=50, stretch=(1, 1, 0.22), contrast=(0.4, 0.6)
    )
    crown_leaves = materials.leaf('crown', *CROWNS[scene.form], lets_through=0.55)
    is_leafy = scene.form != 'bare'
    maple, ends = tree(3, 0.062, bark, 5, stems=5, branches_from=(0.3, 1), spread=1.1)
    maple.location = (-1.3, 6, TOP - 0.1)
    tips = [leaves(46 if is_leafy else 1, 0.2, 0.035, crown_leaves, breadth=0.7, depth=0.9) for _ in range(3)]
    crown(ends, tips, maple.location, 0.16)

    fallen = [leaves(1, 0.001, 0.035, crown_leaves, breadth=0.7) for _ in range(4)]
    count = 500 if is_leafy else 60
    angle, step = random.uniform(-2.3, -0.85, count), random.integers(0, STEPS, count)
    distance = OUTER - step * DEPTH - random.uniform(0.02, 0.38, count)
    on_steps = np.c_[
        MIDDLE[0] + distance * np.cos(angle), MIDDLE[1] + distance * np.sin(angle), (step + 1) * RISE + 0.008
    ]
    scatter(fallen, on_steps, tilt=0.12)
    air.petals(260, (-4, -1.5, 0.012), (4, 2.2, 0.012), crown_leaves, 0.035)

    uplight = scene.second[0] if scene.second else scene.strip[len(scene.strip) // 2]
    for index in range(3):
        at = (-1.9 + index * 0.85, 4.5 + 0.1 * index, TOP + 0.12)
        lamp(at, (-1.5 + 0.2 * index, 6.2, TOP + 2.8), uplight, 85, 0.4)


def _fire_bowl():
    iron = materials.stone('iron', (0.01, 0.01, 0.01), (0.05, 0.03, 0.02), bump=0.4)
    x, y = MIDDLE - [0.1, 1.1]
    profile = [(0, 0), (0.3, 0), (0.34, 0.05), (0.7, 0.36), (0.72, 0.4), (0.66, 0.4), (0, 0.3)]
    turned('fire bowl', profile, iron, (x, y, TOP), steps=48)
    fire = np.array([x, y, TOP + 0.38])
    air.flame(fire, 1.25, 0.42, 2.6, tongues=11)
    air.flame(fire, 0.6, 0.4, 2.4, tongues=5)
    air.halo([fire + [0, -0.8, 0.5]], 2.4, (1, 0.12, 0.01), 0.8)
    air.specks(60, fire + [-0.9, -0.5, 0.6], fire + [0.9, 0.5, 2.4], 0.014, (1, 0.25, 0.03), 12)
    for side in (-0.5, 0.5):
        hidden_lamp(fire + [side, -0.5, 0.9], (x + side * 4, y - 4, 0), (1, 0.22, 0.03), 130, 0.6)
