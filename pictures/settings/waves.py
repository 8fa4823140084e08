"""Low white walls, one behind the other, whose rims rise and fall like the sea; light runs under each rim."""

import numpy as np

import materials
from lights import blend, camera, strip, strip_light
from plants import woods
from shapes import floor, grid_faces, keep_edges, mesh


def build(scene):
    lime = materials.stone(
        'lime', (0.42, 0.42, 0.41), (0.62, 0.61, 0.59), (0.4, 0.7), bump=0.15, grain=2, fine_grain=70, contrast=(0.25, 0.75)
    )
    floor(materials.water(0.004, 2))
    x = np.linspace(-9, 9, 260)
    for row in range(4):
        colors = [scene.strip[row % len(scene.strip)]] * 2 if scene.has('striped') else scene.strip
        y = 4.2 + 1.5 * row + 0.35 * np.sin(x * 0.5 + row * 2)
        big_wave = (0.2 + 0.035 * row) * np.sin(x * (1.15 - 0.1 * row) + row * 2.1 + 0.4)
        top = 0.48 + 0.42 * row + big_wave + 0.07 * np.sin(x * 2.3 + row)
        _wall(x, y, top, -0.1 if row == 0 else 0.2 * row, lime)

        rim = np.c_[x, y, top]
        foam = scene.second * 2 if len(scene.second) == 1 else scene.second
        strip(rim - [0, 0.068, 0.02], foam or colors, 4, 0.012)
        is_near = np.abs(x) < 4.3 + 0.9 * row
        below_rim = (rim - [0, 0.07, 0.06])[is_near]
        strip_light(below_rim, blend(colors, len(x))[is_near], 17 * scene.power**0.5, (0, 0.25, -1), width=0.04)
    woods(scene.woods_height, 46, 13, 1.2)
    scene.hang_sky()
    camera((0.3, -1.6, 1.25), (0, 6, 1.25), 30, focus=7, aperture=5)
    return {'haze': 0.25, 'exposure': 0.1}


def _wall(x, y, top, bottom, material):
    profile = [(0, bottom + 0 * x), (0, top - 0.05), (-0.05, top - 0.045), (-0.06, top)]
    profile += [(0.1, top + 0.01), (0.22, top - 0.02), (0.24, bottom + 0 * x)]
    points = np.concatenate([np.c_[x, y + away, height] for away, height in profile])
    keep_edges(mesh('wave', points, grid_faces(len(profile), len(x)), material), 0.5)
