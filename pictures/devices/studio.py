"""The photographer's studio that most devices stand in, and small shapes for their displays."""

from math import pi

import numpy as np

import materials
from lights import lamp, sky
from shapes import curve, grid_faces, mesh, tube


def studio():
    bend = np.linspace(0, 1, 40)
    y = np.r_[-6, 3 + 2 * np.sin(bend * pi / 2), 5]
    z = np.r_[0, 2 - 2 * np.cos(bend * pi / 2), 12]
    points = np.r_[np.c_[np.full_like(y, -14), y, z], np.c_[np.full_like(y, 14), y, z]]
    backdrop = materials.plain('backdrop', (0.02, 0.032, 0.043), 0.55, shine=0.25, smudges=0.05)
    mesh('backdrop', points, grid_faces(2, len(y)), backdrop)
    lamp((-3.2, -2.6, 4.6), (0, 0, 0.9), (1, 0.95, 0.88), 420, 2.4, 2.4)
    lamp((3.6, 1.6, 2.4), (0, 0, 1), (1, 0.62, 0.28), 200, 0.5, 3.2)
    lamp((-3.4, 2.2, 1.8), (0, 0, 1), (0.45, 0.7, 1), 110, 0.5, 3)
    lamp((0, 4.2, 0.3), (0, 5.2, 2.4), (0.25, 0.45, 0.6), 40, 3, 0.5)
    sky((0.01, 0.016, 0.022), (0.004, 0.007, 0.01))


def sign(outline, at, material):
    """A flat shape on a front that faces the camera."""
    outline = np.array(outline)
    points = np.c_[outline[:, 0], np.zeros(len(outline)), outline[:, 1]]
    made = mesh('sign', points, np.arange(len(outline))[None], material, smooth=False)
    made.location = at
    return made


def circle(radius):
    angle = np.linspace(0, 2 * pi, 32, endpoint=False)
    return np.c_[radius * np.cos(angle), radius * np.sin(angle)]


def drop(size):
    angle = np.linspace(0, 2 * pi, 64, endpoint=False)
    return np.c_[0.78 * size * np.sin(angle) * np.sin(angle / 2) ** 1.6, size * np.cos(angle)]


def bar(width, height):
    return np.array([(-1, -1), (1, -1), (1, 1), (-1, 1)]) * [width / 2, height / 2]


def cable(stations, radius, material):
    return tube('cable', curve(stations, 160), radius, material, 24)


def thread(radius, start, end, pitch, depth):
    """The profile of a screw thread."""
    heights = np.arange(start, end, pitch / 4)
    return [(radius - depth * (index % 4 in (0, 3)), height) for index, height in enumerate(heights)]
