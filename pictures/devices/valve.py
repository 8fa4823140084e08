"""A brass valve with its coil and two wires."""

from math import cos, pi, sin

import materials
from devices.studio import cable, drop, sign, studio, thread
from lights import camera
from shapes import box, keep_edges, turned

HEIGHT = 0.4


def build():
    studio()
    brass = materials.plain('brass', (0.78, 0.5, 0.18), 0.26, metal=1, smudges=0.1, bump=0.25, fine_grain=90)
    black = materials.plain('black', (0.014, 0.015, 0.016), 0.36, bump=0.2)
    steel = materials.plain('steel', (0.6, 0.6, 0.6), 0.2, metal=1)

    belly = [(0, -0.5), (0.27, -0.5), (0.3, -0.46), (0.34, -0.3), (0.36, 0)]
    turned('body', belly + [(r, -z) for r, z in belly[-2::-1]], brass, (0, 0, HEIGHT), 'X')
    for side in (-1, 1):
        _fitting(side, brass)
    turned('lid', [(0, 0.2), (0.42, 0.2), (0.43, 0.23), (0.43, 0.38), (0.41, 0.41), (0, 0.41)], brass, (0, 0, HEIGHT))
    for index in range(4):
        angle = index * pi / 2 + 0.78
        screw = [(0, 0.49), (0.05, 0.49), (0.06, 0.47), (0.06, 0.4)]
        turned('screw', screw, steel, (0.33 * cos(angle), 0.33 * sin(angle), HEIGHT), steps=24)
    turned('neck', [(0.17, 0.38), (0.17, 0.56), (0, 0.56)], steel, (0, 0, HEIGHT))

    box((0.62, 0.62, 0.62), (0, 0, HEIGHT + 0.88), black, 0.07)
    turned('nut', [(0, 1.32), (0.07, 1.32), (0.085, 1.3), (0.085, 1.18)], steel, (0, 0, HEIGHT), steps=6)
    turned('washer', [(0, 1.235), (0.15, 1.235), (0.16, 1.22), (0.16, 1.17)], steel, (0, 0, HEIGHT), steps=6)
    box((0.36, 0.02, 0.3), (0, -0.305, HEIGHT + 0.9), materials.plain('label', (0.75, 0.42, 0.1), 0.5), 0.008)
    sign(drop(0.085), (0, -0.317, HEIGHT + 0.9), materials.plain('ink', (0.01, 0.012, 0.014), 0.5))
    box((0.3, 0.34, 0.3), (0.42, 0, HEIGHT + 0.88), black, 0.04)
    for aside, color in ((0.06, (0.45, 0.02, 0.015)), (-0.06, (0.5, 0.5, 0.48))):
        from_coil = [(0.5, aside, HEIGHT + 0.88), (0.75, aside, HEIGHT + 0.9), (1.05, aside * 2, HEIGHT + 0.75)]
        down = [(1.3, aside * 3 + 0.1, HEIGHT + 0.2), (1.5, aside * 4 + 0.3, 0.035)]
        away = [(2.2, aside * 3 + 0.7, 0.03), (3.4, aside * 2 + 1.3, 0.03)]
        cable(from_coil + down + away, 0.032, materials.plain('wire', color, 0.35))
    camera((-2.1, -4.9, 1.75), (0.1, 0, 0.76), 70, focus=5.2, aperture=8)


def _fitting(side, brass):
    """The six-sided end and the thread beyond it."""
    profile = [(0, 0.5), (0.37, 0.5), (0.385, 0.53), (0.385, 0.73), (0.37, 0.76), (0, 0.76)]
    hexagon = turned('hexagon', [(r, z * side) for r, z in profile], brass, (0, 0, HEIGHT), 'X', steps=6)
    keep_edges(hexagon, 0.3)
    rounding = hexagon.modifiers.new('rounding', 'BEVEL')
    rounding.width, rounding.segments = 0.02, 3
    ridges = [(r, z * side) for r, z in thread(0.3, 0.76, 1.06, 0.05, 0.026)]
    end = [(0.27, 1.08 * side), (0.21, 1.08 * side), (0.21, 0.8 * side)]
    turned('thread', [(0.3, 0.7 * side), *ridges, *end], brass, (0, 0, HEIGHT), 'X', steps=128)
