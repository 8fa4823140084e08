"""
What hangs in the sky or flies in the air: stars, moon, comets, fireworks, beams, flames, snow, confetti. These are flat
glowing shapes that only the eye sees; where they should light the garden, a hidden lamp stands beside them.
"""

from math import cos, pi, sin

import numpy as np

import materials
from lights import blend, hidden_lamp, lamp
from plants import leaves
from shapes import ball, grid_faces, mesh, noise_along, random, scatter, unit
from stonework import block

# Shapes as (angle, distance from the middle, brightness).
STAR = [(k * pi / 4, (1, 0.12)[k % 2], (0, 0.25)[k % 2]) for k in range(8)]
FIVE_POINTS = [(k * pi / 5, (1, 0.42)[k % 2], 0.9) for k in range(10)]
DISC = [(k * pi / 24, 1, 1) for k in range(48)]
SOFT_DISC = [(k * pi / 24, 1, 0) for k in range(48)]
DOT = DISC[::8]


def sprites(places, sizes, colors, shape, brightness, adds_up=True):
    """The same flat shape at many places, turned to the camera."""
    places = np.asarray(places, float)
    count, shape = len(places), np.array(shape)
    sizes, colors = np.broadcast_to(sizes, count), np.broadcast_to(colors, (count, 3))
    turn = np.arctan2(places[:, 0], places[:, 1] + 2)[:, None]
    x, z = np.sin(shape[:, 0]) * shape[:, 1], np.cos(shape[:, 0]) * shape[:, 1]
    rim = np.stack([x * np.cos(turn), -x * np.sin(turn), z + 0 * turn], -1)
    points = np.concatenate([places[:, None], places[:, None] + rim * sizes[:, None, None]], 1)
    point_colors = np.concatenate([colors[:, None], colors[:, None] * shape[None, :, 2:]], 1)
    middle = np.arange(count)[:, None] * (len(shape) + 1)
    corner = np.arange(len(shape))[None]
    faces = np.stack([middle + 0 * corner, middle + 1 + corner, middle + 1 + (corner + 1) % len(shape)], -1)
    return ghost(
        mesh(
            'sprites',
            points.reshape(-1, 3),
            faces.reshape(-1, 3),
            materials.glow(brightness, adds_up),
            smooth=False,
            colors=point_colors.reshape(-1, 3),
        )
    )


def ghost(made):
    """It throws no light on others and no shadow."""
    made.visible_diffuse = made.visible_shadow = False
    return made


def halo(places, sizes, color, brightness):
    """A soft glow round something bright. One disc alone would show its edge, so there are five."""
    for size, share in ((1, 0.12), (0.7, 0.16), (0.48, 0.22), (0.3, 0.3), (0.17, 0.4)):
        sprites(places, np.asarray(sizes) * size, color, SOFT_DISC, brightness * share)


def stars(count=90):
    def on_the_sky(number):
        turn, height = random.uniform(-0.75, 0.75, number), random.uniform(0.05, 0.55, number)
        return 110 * np.c_[np.sin(turn), np.cos(turn), np.tan(height)]

    bright = random.random(count)[:, None] ** 3
    sprites(on_the_sky(count), 0.5 + 2.6 * bright[:, 0], np.array([0.8, 0.88, 1]) * (0.4 + 2 * bright), STAR, 2.5)
    sprites(on_the_sky(260), 0.22, (0.7, 0.8, 1), DOT, 0.8)


def disc(at, radius, color, brightness, halo_size=4.0, halo_share=0.12):
    """Moon or sun."""
    sprites([at], radius, color, DISC, brightness)
    halo([np.array(at) + [0, -1, 0]], radius * halo_size, color, brightness * halo_share)


def crescent(at, radius, color, brightness, lit_from=-0.7):
    """A young moon; `lit_from` is the angle of its bright side, 0 being the right."""
    angle = np.linspace(-pi / 2, pi / 2, 40)
    outer = np.c_[np.cos(angle), np.sin(angle)]
    inner = np.c_[0.6 * np.cos(angle), np.sin(angle)]
    turned = np.array([[cos(lit_from), sin(lit_from)], [-sin(lit_from), cos(lit_from)]]) * radius
    x, z = (np.stack([outer, inner], 1).reshape(-1, 2) @ turned).T
    points = np.c_[x, 0 * x, z] + np.array(at)
    colors = np.tile(color, (80, 1))
    ghost(mesh('crescent', points, grid_faces(40, 2), materials.glow(brightness), False, colors))
    halo([np.array(at) + [0, -1, 0]], radius * 4, color, brightness * 0.12)


def ribbon(middle, half_width, colors, brightness):
    """A band that is bright in its middle and fades to both sides."""
    ahead = np.gradient(middle, axis=0)
    side = unit(np.stack([-ahead[:, 2], np.zeros(len(middle)), ahead[:, 0]], -1)) * half_width[:, None]
    points = np.stack([middle - side, middle, middle + side], 1).reshape(-1, 3)
    point_colors = np.stack([colors * 0, colors, colors * 0], 1).reshape(-1, 3)
    faces = grid_faces(len(middle), 3)
    return ghost(mesh('ribbon', points, faces, materials.glow(brightness, True), colors=point_colors))


def comet(head, tail, width, color, brightness=5.0):
    head, tail = np.array(head, float), np.array(tail, float)
    along = np.linspace(0, 1, 30)
    ribbon(
        head + (tail - head) * along[:, None],
        width * (1 - along) ** 0.7 + 1e-4,
        (1 - along[:, None]) ** 2 * np.array(color),
        brightness,
    )
    sprites([head], width * 5, (0.9, 0.95, 1), STAR, brightness)
    halo([head], width * 5, color, brightness * 0.8)


def beams(at, directions, length, colors, width=0.045, brightness=1.6):
    """Narrow rays through the haze."""
    along = np.linspace(0, 1, 24)
    fade = (1 - along[:, None]) ** 1.3 * (0.8 + 0.2 * np.sin(along[:, None] * 50))
    for index, (x, z) in enumerate(directions):
        ray = unit(np.array([x, 0, z], float))
        middle = np.array(at) + ray * length * along[:, None]
        ribbon(middle, width * (1 + 2.5 * along), fade * np.array(colors[index % len(colors)]), brightness)


def burst(at, radius, color, trails, tip, width=0.16, brightness=4.0):
    """One firework: trails that leave the middle, slow down and fall."""
    leaving = unit(random.normal(size=(trails, 3))) * random.uniform(0.8, 1.05, trails)[:, None]
    steps = 16
    time = np.linspace(0.12, 1, steps)
    slowed = (1 - (1 - time) ** 1.8)[None, :, None]
    fallen = np.array([0, 0, 0.22]) * time[None, :, None] ** 2
    path = np.array(at) + radius * (leaving[:, None] * slowed - fallen)
    ahead = np.gradient(path, axis=1)
    side = np.stack([-ahead[..., 2], 0 * ahead[..., 0], ahead[..., 0]], -1)
    side /= np.linalg.norm(side, axis=-1)[..., None] + 1e-6
    side *= (width * (0.35 + 0.65 * time))[None, :, None]
    points = np.stack([path - side, path + side], 2).reshape(-1, 3)
    start, end = np.array(color), np.array(tip)
    trail_colors = (start * (1 - time[:, None]) + end * time[:, None]) * (0.15 + 1.2 * time[:, None] ** 1.5)
    first = np.arange(trails)[:, None] * steps * 2 + np.arange(steps - 1)[None] * 2
    faces = np.stack([first, first + 1, first + 3, first + 2], -1).reshape(-1, 4)
    point_colors = np.tile(np.repeat(trail_colors, 2, 0), (trails, 1))
    ghost(mesh('burst', points, faces, materials.glow(brightness, True), colors=point_colors))
    sprites(path[:, -1], width * 4, end, STAR, brightness * 0.8)
    halo([at], radius * 1.5, (start + end) / 2, brightness * 0.07)


def fireworks(colors, fills_sky=False):
    few = [(-36, 14, 9.5), (-10, 15, 7.5), (-58, 11, 6), (4, 10, 4)]
    many = [(-25, 14, 8), (-8, 17, 9), (13, 14, 9), (29, 17, 7.5), (-38, 19, 6), (2, 9, 4), (24, 8, 4), (-15, 8, 3.5)]
    for index, (x, z, radius) in enumerate(many if fills_sky else few):
        color = colors[index % len(colors)]
        tip = np.minimum(np.array(color) * 1.2 + 0.15, 1.3)
        burst((x, 60, z), radius, color, 80 if radius > 6 else 50, tip)
        lamp((x * 0.5, 30, z * 0.6), (x * 0.05, 3, 0), color, 900, 8).visible_glossy = False


def aurora(colors, strength=1.6):
    """A curtain of light in the sky."""
    columns, rows = 900, 24
    x, up = np.linspace(-70, 70, columns), np.linspace(0, 1, rows)
    y = 60 + 14 * noise_along(x * 0.05, 0, octaves=2)
    lift = 3 * noise_along(x * 0.03, 5, octaves=2)
    folds = np.clip(0.5 + 0.9 * noise_along(x * 0.22, 3, octaves=5), 0.2, 1.6)
    patches = np.clip(0.6 + 0.8 * noise_along(x * 0.03, 8, octaves=2), 0, 2)
    rays = folds * patches
    z = 5 + lift[:, None] + 16 * up[None] * (0.7 + 0.5 * rays[:, None])
    points = np.stack([np.repeat(x[:, None], rows, 1), np.repeat(y[:, None], rows, 1), z], -1)
    fade = np.clip(up / 0.2, 0, 1) ** 1.5 * (1 - up) ** 1.6
    point_colors = blend(colors, rows)[None] * (rays[:, None] * fade[None])[..., None]
    ghost(
        mesh(
            'aurora',
            points.reshape(-1, 3),
            grid_faces(columns, rows),
            materials.glow(strength, True),
            colors=point_colors.reshape(-1, 3),
        )
    )


def specks(count, low, high, size, color, strength):
    """Snowflakes, fireflies, sparks: the lens turns them into soft discs."""
    speck = block(materials.lit('speck', color, strength, lights_others=False), 2, 0, detail=2)
    scatter([speck], random.uniform(low, high, (count, 3)), size=size)


def snowflakes(count, low, high, size=0.02):
    specks(count, low, high, size, (0.8, 0.9, 1), 1.6)


def confetti(count, low, high, colors, size):
    for color in colors:
        corners = [(-0.5, -0.3, 0), (0.5, -0.3, 0.12), (0.5, 0.3, 0), (-0.5, 0.3, 0.12)]
        bit = mesh('bit', corners, np.array([[0, 1, 2, 3]]), materials.glow(1.5), False, np.tile(color, (4, 1)))
        scatter([bit], random.uniform(low, high, (count // len(colors), 3)), size=size, tilt=3)


def petals(count, low, high, material, size=0.05):
    """Leaves or petals that lie on the ground or float on water."""
    models = [leaves(1, 0.001, size, material, breadth=0.7) for _ in range(4)]
    scatter(models, random.uniform(low, high, (count, 3)), tilt=0.08)


def flame(at, height, width, brightness, low=(1, 0.62, 0.18), high=(1, 0.1, 0.004), tongues=1):
    """Thin shells, bright below. A fire has many tongues, a candle one."""
    up, around = np.linspace(0, 1, 18), np.linspace(0, 2 * pi, 12, endpoint=False)
    is_fire = tongues > 1
    for _ in range(tongues):
        tall = height * (random.uniform(0.6, 1.1) if is_fire else 1)
        foot = random.normal(0, width * 0.55, 2) if is_fire else np.zeros(2)
        phase = random.random() * 6
        radius = width * (0.55 if is_fire else 1) * np.sin(pi * np.clip(up * 0.86 + 0.14, 0, 1)) ** 1.2 * (1 - up * 0.4)
        sway = np.c_[np.sin(up * 5 + phase), np.cos(up * 4 + phase)] * (width * 0.5 * up[:, None] if is_fire else 0)
        middle = np.array(at[:2]) + foot * (1 - up[:, None] * 0.6) + sway
        points = np.stack(
            [
                middle[:, :1] + radius[:, None] * np.cos(around),
                middle[:, 1:] + radius[:, None] * np.sin(around),
                np.repeat((at[2] + tall * up)[:, None], 12, 1),
            ],
            -1,
        )
        shell_colors = np.array(low) * (1 - up[:, None]) ** 0.8 + np.array(high) * up[:, None]
        material = materials.glow(brightness / (3 if is_fire else 1), is_fire)
        ghost(
            mesh(
                'flame',
                points.reshape(-1, 3),
                grid_faces(18, 12, closed=True),
                material,
                colors=np.repeat(shell_colors * (1.1 - up[:, None]), 12, 0),
            )
        )


def candles(places, height=0.1, radius=0.04, watts=3.0):
    """Every second one really lights its surroundings: too many lamps make a picture noisy."""
    wax = materials.candy('wax', (0.8, 0.6, 0.35), ((1, 0.36, 0.06), 1.2), 0.5)
    around = np.linspace(0, 2 * pi, 16, endpoint=False)
    for index, place in enumerate(np.array(places, float)):
        tall = height * random.uniform(0.7, 1.5)
        rim = np.c_[radius * np.cos(around), radius * np.sin(around), 0 * around]
        points = np.r_[rim, rim + [0, 0, tall], [[0, 0, tall]]] + place
        corner, following = np.arange(16), (np.arange(16) + 1) % 16
        sides = np.c_[corner, following, following + 16, corner + 16]
        top = np.c_[corner + 16, following + 16, np.full(16, 32)]
        mesh('candle', points, [sides, top], wax).visible_diffuse = False
        flame(place + [0, 0, tall + 0.008], radius * 2.3, radius * 0.5, 9, (1, 0.8, 0.4), (1, 0.35, 0.05))
        halo([place + [0, -radius * 2, tall + radius]], radius * 8, (1, 0.4, 0.08), 0.9)
        if index % 2 == 0:
            above = place + [0, -0.02, tall + 0.1]
            hidden_lamp(above, place + [0, 0, -1], (1, 0.42, 0.1), watts, 0.1, spread=pi)


def bulbs(places, colors, radius=0.045, brightness=5.0):
    """Round lamps, coloured in turn, with a glow round each."""
    places = np.asarray(places)
    for index, color in enumerate(colors):
        nodes = materials.Nodes('bulb')
        toward_rim = nodes.add('LayerWeight', Blend=0.35).outputs['Facing']
        bright = np.minimum(np.array(color) * 0.9 + 0.1, 1)
        shade = nodes.add('MixRGB', toward_rim, materials.rgba(bright), materials.rgba(color)).outputs[0]
        glass = nodes.done(nodes.add('Emission', shade, brightness), lights_others=False)
        own = places[index :: len(colors)]
        scatter([ball(1, glass, 8)], own, size=radius)
        if len(places) < 250:
            halo(own - [0, radius * 1.5, 0], radius * 6, color, brightness * 0.12)


def pumpkins(places):
    """Carved ones, lit from within: (x, y, z, radius, turn)."""
    skin = materials.candy('pumpkin', (0.75, 0.2, 0.015), ((1, 0.16, 0.005), 0.1), 0.4)
    stem = materials.leaf('stem', (0.05, 0.07, 0.02), (0.08, 0.1, 0.03))
    hole = materials.glow(6)
    eye = [(-0.5, 0.12), (-0.16, 0.12), (-0.3, 0.46)]
    other_eye = [(-x, z) for x, z in eye]
    nose = [(-0.09, -0.08), (0.09, -0.08), (0, 0.08)]
    teeth = np.linspace(-0.62, 0.62, 9)
    notch = np.arange(9) % 2 * 0.1
    upper_lip = np.c_[teeth, -0.22 - 0.12 * np.cos(teeth * 2.2) - notch]
    lower_lip = np.c_[teeth, -0.34 - 0.22 * np.cos(teeth * 2.2) + notch]

    for x, y, z, radius, turn in places:
        body = ball(radius, skin, squash=0.82, ribs=10)
        body.location, body.rotation_euler = (x, y, z + radius * 0.78), (0, 0, turn + pi / 10)
        stalk = ball(radius * 0.13, stem, 8, 2.2)
        stalk.location, stalk.rotation_euler = (x, y, z + radius * 1.62), (0.2, 0.15, 0)

        def on_the_skin(outline):
            flat = np.array(outline) * 0.92
            bulge = -np.sqrt(np.maximum(0.05, 1 - flat[:, 0] ** 2 - (flat[:, 1] / 0.82) ** 2)) * 1.08
            turned = np.array([[cos(turn), sin(turn), 0], [-sin(turn), cos(turn), 0], [0, 0, 1]])
            return np.c_[flat[:, 0], bulge, flat[:, 1]] * radius @ turned + [x, y, z + radius * 0.78]

        for cut in (eye, other_eye, nose):
            colors = np.tile((1, 0.5, 0.08), (3, 1))
            ghost(mesh('cut', on_the_skin(cut), np.array([[0, 1, 2]]), hole, False, colors))
        first = np.arange(8)[:, None]
        grin = np.r_[on_the_skin(upper_lip), on_the_skin(lower_lip)]
        faces = np.c_[first, first + 1, first + 10, first + 9]
        ghost(mesh('grin', grin, faces, hole, False, np.tile((1, 0.42, 0.05), (18, 1))))

        front = (x + sin(turn) * radius * 1.3, y - cos(turn) * radius * 1.3, z + radius * 0.8)
        ahead = (x + sin(turn) * 3, y - cos(turn) * 3, z - 0.6)
        hidden_lamp(front, ahead, (1, 0.3, 0.03), 14 * radius / 0.3, radius)
