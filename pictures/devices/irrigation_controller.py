"""A white box on a wall, with four outlets and their hoses."""

import materials
from devices.studio import bar, cable, circle, drop, sign, thread
from lights import camera, lamp, sky
from shapes import box, quad, turned


def build():
    plaster = materials.stone(
        'wall', (0.018, 0.026, 0.033), (0.05, 0.062, 0.07), (0.5, 0.8), bump=0.5, grain=1.2, fine_grain=14
    )
    quad('wall', [(-9, 0.3, -6), (9, 0.3, -6), (9, 0.3, 9), (-9, 0.3, 9)], plaster)
    white = materials.plain('white', (0.62, 0.6, 0.56), 0.42, bump=0.12, smudges=0.05)
    black = materials.plain('black', (0.012, 0.013, 0.014), 0.38, bump=0.15)
    glass = materials.plain('glass', (0.004, 0.006, 0.008), 0.04, shine=0.6, lacquer=1)
    brass = materials.plain('brass', (0.75, 0.47, 0.16), 0.24, metal=1, smudges=0.08)
    hose = materials.plain('hose', (0.03, 0.12, 0.06), 0.35, bump=0.2, fine_grain=60)

    box((1.5, 0.52, 1.62), (0, 0, 1.42), white, 0.2, 12)
    box((1.27, 0.06, 1.38), (0, -0.245, 1.43), black, 0.03)
    box((1.2, 0.05, 1.3), (0, -0.262, 1.43), glass, 0.024)
    _display(-0.2885)
    for index in range(4):
        x = -0.51 + 0.34 * index
        nut = [(0, 0.62), (0.1, 0.62), (0.1, 0.5), (0.13, 0.49), (0.135, 0.47), (0.135, 0.36), (0.13, 0.34), (0.1, 0.33)]
        turned('nut', nut, black, (x, 0, 0), steps=180, grip=18, grip_depth=0.05)
        outlet = [(0.1, 0.34), *thread(0.098, 0.2, 0.34, 0.035, 0.018)[::-1], (0.085, 0.2), (0.07, 0.2), (0.07, 0.3)]
        turned('outlet', outlet, brass, (x, 0, 0))
    for x, aside in ((-0.51, -0.25), (-0.17, -0.1), (0.51, 0.3)):
        stations = [(x, 0, 0.3), (x, 0, 0.1), (x + aside * 0.2, 0.05, -0.3), (x + aside, 0.1, -1.1)]
        cable([*stations, (x + aside * 1.3, 0.1, -2)], 0.075, hose)

    lamp((-2.8, -3.6, 4.2), (0, 0, 1.2), (1, 0.95, 0.88), 330, 1.8, 1.8)
    lamp((2.9, -0.35, 2.6), (-0.2, 0.1, 1), (1, 0.6, 0.25), 75, 0.3, 2.6)
    lamp((-2.6, -0.5, 0.6), (0, 0, 1), (0.45, 0.7, 1), 25, 0.4, 2.4)
    # Seen only as a bright pane in the glass.
    softbox = lamp((2.75, -5.2, 2.35), (0.9, 0, 1.5), (0.75, 0.85, 1), 30, 2, 2.6)
    softbox.visible_diffuse = False
    softbox.rotation_euler.rotate_axis('Z', 0.5)
    sky((0.02, 0.03, 0.04), (0.01, 0.015, 0.02))
    camera((-1.5, -5.6, 1.5), (0, 0, 1.2), 74, focus=5.5, aperture=8)


def _display(front):
    sign(drop(0.2), (0, front, 1.66), materials.lit('water', (0.05, 0.6, 0.8), 1.7))
    running, resting = materials.lit('running', (1, 0.42, 0.08), 2.4), materials.lit('resting', (0.3, 0.4, 0.45), 0.12)
    for index in range(4):
        sign(bar(0.15, 0.035), (-0.33 + 0.22 * index, front, 1.17), running if index < 2 else resting)
    sign(circle(0.016), (0.49, front, 1.98), materials.lit('ready', (0.2, 1, 0.4), 5))
