"""A garage whose door is opening onto a warm room."""

import materials
from devices.studio import bar, sign
from lights import camera, hidden_lamp, lamp, sky
from plants import greens, leaves
from shapes import box, floor, quad, scatter, turned
from stonework import block, put

RAISED = 0.62


def build():
    pave = materials.stone(
        'pave', (0.03, 0.03, 0.032), (0.1, 0.1, 0.1), (0.08, 0.4), bump=0.25, grain=2.5, fine_grain=30, shine=0.7
    )
    plaster = materials.stone(
        'plaster', (0.07, 0.08, 0.09), (0.12, 0.13, 0.14), (0.6, 0.85), bump=0.3, grain=2, fine_grain=50
    )
    frame = materials.plain('frame', (0.02, 0.022, 0.025), 0.4)
    floor(pave, 0, -9, 30, 30)
    front = block(plaster, 40, 0)
    for at, size in [((-3.35, 0, 1.6), (3.5, 0.3, 3.2)), ((3.35, 0, 1.6), (3.5, 0.3, 3.2)), ((0, 0, 2.86), (3.3, 0.3, 0.72))]:
        put(front, at, size=size)
    put(front, (0, 0.2, 3.3), size=(12, 1.6, 0.16))
    for x in (-1.63, 1.63):
        box((0.09, 0.36, 2.5), (x, 0, 1.25), frame, 0.01, 2)
    box((3.35, 0.36, 0.09), (0, 0, 2.5), frame, 0.01, 2)
    _door(frame)

    room = materials.stone('room', (0.3, 0.28, 0.25), (0.4, 0.38, 0.34), (0.6, 0.8))
    quad('back', [(-2, 4, 0), (5, 4, 0), (5, 4, 3), (-2, 4, 3)], room)
    lamp((0, 1.8, 2.4), (0, 1.2, 0), (1, 0.62, 0.28), 330, 1.6).visible_camera = False
    lamp((0, 0.5, 0.5), (0, -2.4, 0), (1, 0.58, 0.24), 90, 2.6, 0.3).visible_camera = False
    for side in (-1, 1):
        _beside(side, frame)

    sky((0.03, 0.045, 0.07), (0.008, 0.014, 0.028))
    lamp((-4, -6, 5), (0, 0, 1), (0.8, 0.88, 1), 260, 2.4)
    lamp((4, -3, 3.4), (0, 0, 1), (1, 0.65, 0.3), 60, 0.8)
    camera((-1.5, -8.2, 1.5), (0, 0, 1.42), 52, focus=8.2, aperture=8)


def _door(frame):
    white = materials.plain('white', (0.42, 0.42, 0.41), 0.45, bump=0.1, smudges=0.05)
    window = materials.lit('window', (1, 0.6, 0.25), 1.5)
    for row in range(4):
        z = RAISED + 0.27 + row * 0.54
        if z > 2.6:
            continue
        box((3.16, 0.07, 0.525), (0, 0.08, z), white, 0.015, 3)
        for x in (-1.17, -0.39, 0.39, 1.17):
            if row == 2:
                box((0.6, 0.02, 0.3), (x, 0.038, z), window, 0.01, 1)
                box((0.66, 0.018, 0.36), (x, 0.045, z), frame, 0.01, 1)
            else:
                box((0.66, 0.03, 0.36), (x, 0.045, z), white, 0.014, 3)


def _beside(side, frame):
    """A wall lamp and a bush in a pot."""
    x = side * 2.15
    box((0.13, 0.12, 0.34), (x, -0.22, 1.9), frame, 0.02)
    sign(bar(0.07, 0.2), (x, -0.285, 1.9), materials.lit('wall lamp', (1, 0.55, 0.2), 7))
    hidden_lamp((x, -0.3, 1.7), (x, -0.2, 0), (1, 0.55, 0.2), 26, 0.12)
    hidden_lamp((x, -0.3, 2.1), (x, -0.2, 4), (1, 0.55, 0.2), 16, 0.12)
    x = side * 2.6
    scatter([leaves(3200, 0.4, 0.02, greens()['dark'], squash=0.92)], [(x, -0.7, 0.62)], size=1.1, tilt=0.05)
    pot = [(0, 0.02), (0.2, 0.02), (0.28, 0.42), (0.3, 0.44), (0.26, 0.44), (0.2, 0.38), (0, 0.38)]
    turned('pot', pot, frame, (x, -0.7, 0))
