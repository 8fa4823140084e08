"""A dark controller box with a lit display and its row of terminals."""

from math import pi

import numpy as np

import materials
from devices.studio import bar, cable, sign, studio
from lights import camera
from shapes import box, turned


def build():
    studio()
    black = materials.plain('black', (0.013, 0.015, 0.017), 0.32, metal=0.3, bump=0.12, smudges=0.05)
    glass = materials.plain('glass', (0.005, 0.007, 0.009), 0.07, shine=0.6, lacquer=1)
    rib = materials.plain('rib', (0.16, 0.17, 0.18), 0.3, metal=1)
    box((2.5, 0.8, 1.5), (0, 0, 0.85), black, 0.11, 8)
    box((2.26, 0.04, 0.98), (0, -0.395, 1.06), glass, 0.02)
    for index in range(15):
        box((0.05, 0.7, 0.2), (-1.05 + 0.15 * index, 0.02, 1.66), rib, 0.012, 2)
    _display(-0.4225)
    _terminals()
    camera((-2, -5.2, 2.3), (0, 0, 0.86), 66, focus=5.6, aperture=8)


def _display(front):
    """A bulb, and a bar for each output."""
    amber = (1, 0.42, 0.08)
    angle = np.linspace(-0.62 * pi, 0.62 * pi, 40)
    bulb = np.r_[np.c_[0.2 * np.sin(angle), 0.2 * np.cos(angle)], [(0.085, -0.2), (-0.085, -0.2)]]
    sign(bulb, (-0.66, front, 1.14), materials.lit('bulb', amber, 2.6))
    sign(bar(0.15, 0.03), (-0.66, front, 0.9), materials.lit('socket', amber, 2))
    sign(bar(0.1, 0.03), (-0.66, front, 0.855), materials.lit('socket', amber, 2))
    outputs = [(1, 0.05, 0.02), (1, 0.5, 0.05), (0.05, 0.9, 0.2), (0.03, 0.5, 1), (0.45, 0.08, 1), (1, 0.08, 0.4)]
    for index, color in enumerate(outputs):
        height, brightness, up = (0.34, 2, 0.17) if index < 4 else (0.12, 0.35, 0.06)
        sign(bar(0.13, height), (-0.14 + 0.22 * index, front, 1.03 + up), materials.lit('output', color, brightness))


def _terminals():
    green = materials.plain('green', (0.02, 0.16, 0.07), 0.35)
    steel = materials.plain('steel', (0.6, 0.6, 0.6), 0.22, metal=1)
    black = materials.plain('hole', (0.013, 0.015, 0.017), 0.4)
    wires = [materials.plain('wire', color, 0.35) for color in ((0.5, 0.02, 0.015), (0.55, 0.55, 0.52), (0.02, 0.1, 0.45))]
    box((2.1, 0.26, 0.28), (0, -0.42, 0.3), green, 0.02, 3)
    for index in range(8):
        x = -0.91 + 0.26 * index
        turned('screw', [(0, 0.455), (0.06, 0.455), (0.07, 0.445), (0.07, 0.4)], steel, (x, -0.42, 0), steps=24)
        box((0.1, 0.02, 0.1), (x, -0.553, 0.27), black, 0.004, 1)
        if index % 4 != 3:
            near = [(x, -0.5, 0.27), (x, -0.72, 0.26), (x * 1.05, -0.95, 0.1), (x * 1.25, -1.35, 0.035)]
            cable([*near, (x * 1.9, -2.4, 0.03), (x * 2.6, -4, 0.03)], 0.036, wires[index % 4])
