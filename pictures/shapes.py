"""Meshes made from arrays of points. Lengths are metres; x runs right, y away from the camera, z up."""

from math import pi

import bpy
import numpy as np

random = np.random.default_rng()


def start_over():
    """Empties the scene. Chance starts over too, so that a picture comes out the same every time."""
    bpy.ops.wm.read_factory_settings(use_empty=True)
    random.bit_generator.state = np.random.default_rng(7).bit_generator.state


def mesh(name, points, faces, material, smooth=True, colors=None):
    """Puts an object into the scene. `faces` is one array of corner numbers, or several with different corner counts."""
    groups = [np.asarray(group, np.int32) for group in (faces if isinstance(faces, list) else [faces])]
    groups = [group for group in groups if len(group)]
    corners = np.concatenate([group.ravel() for group in groups])
    corner_counts = np.concatenate([np.full(len(group), group.shape[1], np.int32) for group in groups])
    first_corners = np.concatenate([[0], np.cumsum(corner_counts)[:-1]]).astype(np.int32)

    data = bpy.data.meshes.new(name)
    points = np.asarray(points, np.float32)
    data.vertices.add(len(points))
    data.vertices.foreach_set('co', points.ravel())
    data.loops.add(len(corners))
    data.loops.foreach_set('vertex_index', corners)
    data.polygons.add(len(corner_counts))
    data.polygons.foreach_set('loop_start', first_corners)
    data.polygons.foreach_set('loop_total', corner_counts)
    data.polygons.foreach_set('use_smooth', np.full(len(corner_counts), smooth))
    if colors is not None:
        attribute = data.attributes.new('Color', 'FLOAT_COLOR', 'POINT')
        attribute.data.foreach_set('color', np.c_[colors, np.ones(len(points))].astype(np.float32).ravel())
    data.update(calc_edges=True)
    data.materials.append(material)
    return link(bpy.data.objects.new(name, data))


def link(thing):
    bpy.context.scene.collection.objects.link(thing)
    return thing


def put(model, at, turn=0, size=(1, 1, 1), rotation=None):
    """Sets a copy of a model down; the model itself then stays out of the picture."""
    copy = link(bpy.data.objects.new(model.name, model.data))
    copy.location = at
    copy.rotation_euler = rotation or (0, 0, turn)
    copy.scale = size
    model.hide_render = True
    return copy


def scatter(models, points, size=1.0, tilt=0.15):
    """Grows copies of the models on many points. Blender keeps each model once, however many copies there are."""
    points = np.asarray(points, float)
    count = len(points)
    if count == 0:
        return
    up = np.tile([0, 0, 1.0], (count, 1)) + random.normal(0, tilt, (count, 3))
    up /= np.linalg.norm(up, axis=1)[:, None]
    across = unit(np.cross(up, random.normal(size=(count, 3))))
    along_side = np.cross(up, across)
    half = (size * random.uniform(0.7, 1.3, count))[:, None] / 2
    # One small square for each copy: it carries the copy's place, direction and size.
    squares = np.stack(
        [
            points - across * half - along_side * half,
            points + across * half - along_side * half,
            points + across * half + along_side * half,
            points - across * half + along_side * half,
        ],
        axis=1,
    )
    choice = random.integers(0, len(models), count)
    for index, model in enumerate(models):
        chosen = squares[choice == index]
        if not len(chosen):
            continue
        corners = np.arange(len(chosen) * 4).reshape(-1, 4)
        carrier = mesh('scattered', chosen.reshape(-1, 3), corners, model.data.materials[0])
        carrier.instance_type = 'FACES'
        carrier.use_instance_faces_scale = True
        carrier.show_instancer_for_render = False
        child = model if model.parent is None else link(bpy.data.objects.new(model.name, model.data))
        child.parent = carrier


def unit(vectors):
    return vectors / np.linalg.norm(vectors, axis=-1)[..., None]


def curve(stations, count=200):
    """A smooth line through the stations, as evenly spaced points."""
    stations = np.asarray(stations, float)
    stations = np.vstack([2 * stations[0] - stations[1], stations, 2 * stations[-1] - stations[-2]])
    t = np.linspace(0, 1, 60, endpoint=False)[:, None]
    pieces = []
    for a, b, c, d in zip(stations, stations[1:], stations[2:], stations[3:]):
        pieces.append(
            0.5 * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t**2 + (3 * b - a - 3 * c + d) * t**3)
        )
    line = np.vstack([*pieces, stations[-2:-1]])
    return at_distance(line, np.linspace(0, length_along(line)[-1], count))


def length_along(line):
    """How far each point of a line is from its start."""
    return np.r_[0, np.cumsum(np.linalg.norm(np.diff(line, axis=0), axis=1))]


def at_distance(line, distances):
    lengths = length_along(line)
    return np.stack([np.interp(distances, lengths, line[:, axis]) for axis in range(3)], axis=-1)


def right_of(line):
    """For each point of a line on the ground, the direction to its right."""
    ahead = unit(np.gradient(line, axis=0))
    return np.c_[ahead[:, 1], -ahead[:, 0], np.zeros(len(line))]


def grid_faces(rows, columns, closed=False):
    """Squares between the points of a grid; a closed one joins its last column to the first."""
    row = np.arange(rows - 1)[:, None] * columns
    column = np.arange(columns if closed else columns - 1)[None]
    following = (column + 1) % columns
    return np.stack(
        [row + column, row + following, row + following + columns, row + column + columns], axis=-1
    ).reshape(-1, 4)


def tube_shape(line, radius, sides=8):
    """Points and faces of a tube round a line; the radius may change along it."""
    line = np.asarray(line, float)
    ahead = unit(np.gradient(line, axis=0))
    # The direction in which the line turns least, or the tube would be pinched where it runs that way.
    reference = np.eye(3)[np.argmin(abs(ahead).mean(0) - [0, 0, 1e-6])]
    u = unit(np.cross(ahead, reference))
    v = np.cross(u, ahead)
    angle = np.linspace(0, 2 * pi, sides, endpoint=False) + pi / sides
    radius = np.broadcast_to(radius, len(line))[:, None, None]
    ring = u[:, None] * np.cos(angle)[None, :, None] + v[:, None] * np.sin(angle)[None, :, None]
    return (line[:, None] + ring * radius).reshape(-1, 3), grid_faces(len(line), sides, closed=True)


def tube(name, line, radius, material, sides=8):
    return mesh(name, *tube_shape(line, radius, sides), material)


def turned(name, profile, material, at=(0, 0, 0), axis='Z', steps=96, grip=0, grip_depth=0.0):
    """Turns a profile of (radius, height) round an axis, as a lathe does; `grip` cuts that many grooves."""
    profile = np.array(profile, float)
    angle = np.linspace(0, 2 * pi, steps, endpoint=False)
    groove = 1 - grip_depth * (np.cos(angle * grip) > 0.3) if grip else np.ones(steps)
    radius, height = profile[:, None, 0], np.repeat(profile[:, 1:2], steps, 1)
    points = np.stack([radius * np.cos(angle) * groove, radius * np.sin(angle) * groove, height], -1)
    made = mesh(name, points.reshape(-1, 3), grid_faces(len(profile), steps, closed=True), material)
    keep_edges(made, 0.7)
    made.location = at
    made.rotation_euler = {'X': (0, pi / 2, 0), 'Y': (pi / 2, 0, 0), 'Z': (0, 0, 0)}[axis]
    return made


def box(size, at, material, bevel=0.05, segments=6):
    """A box with rounded edges."""
    half = np.array(size) / 2
    corners = [(a, b, c) for a in (-1, 1) for b in (-1, 1) for c in (-1, 1)] * half
    sides = [[0, 1, 3, 2], [4, 6, 7, 5], [0, 4, 5, 1], [2, 3, 7, 6], [0, 2, 6, 4], [1, 5, 7, 3]]
    made = mesh('box', corners, np.array(sides), material)
    rounding = made.modifiers.new('rounding', 'BEVEL')
    rounding.width, rounding.segments, rounding.harden_normals = bevel, segments, True
    keep_edges(made, 0.6)
    made.location = at
    return made


def keep_edges(made, angle):
    """Edges sharper than the angle stay edges; all else looks round."""
    made.data.use_auto_smooth = True
    made.data.auto_smooth_angle = angle


def quad(name, corners, material):
    return mesh(name, corners, np.array([[0, 1, 2, 3]]), material)


def floor(material, height=0.0, near=-6, far=60, half_width=40):
    corners = [(-half_width, near), (half_width, near), (half_width, far), (-half_width, far)]
    return quad('floor', [(x, y, height) for x, y in corners], material)


def ball(radius, material, rings=24, squash=1.0, ribs=0, rib_depth=0.1):
    """A ball, or with ribs a pumpkin."""
    around = np.linspace(0, 2 * pi, rings * 3, endpoint=False)
    upward = np.linspace(-pi / 2, pi / 2, rings)[:, None]
    ribbed = radius * (1 - rib_depth * np.abs(np.cos(around * ribs / 2)) ** 6 if ribs else np.ones(len(around)))
    points = np.stack(
        [
            np.cos(upward) * np.cos(around) * ribbed,
            np.cos(upward) * np.sin(around) * ribbed,
            np.repeat(np.sin(upward) * radius * squash, len(around), 1),
        ],
        -1,
    )
    return mesh('ball', points.reshape(-1, 3), grid_faces(rings, len(around), closed=True), material)


_table = np.random.default_rng(1).random((64, 64, 64))


def noise(points, scale=1.0, octaves=4):
    """Smooth random heights from about -1 to 1, as hills, dents and wind have them."""
    points = np.atleast_2d(np.asarray(points, float)) * scale
    total, strength = 0, 1.0
    for _ in range(octaves):
        cell = np.floor(points).astype(int)
        inside = points - cell
        inside = inside * inside * (3 - 2 * inside)
        value = 0
        for corner in np.ndindex(2, 2, 2):
            weight = np.where(corner, inside, 1 - inside).prod(axis=1)
            value = value + weight * _table[tuple(((cell + corner) % 64).T)]
        total = total + strength * (value * 2 - 1)
        strength *= 0.5
        points = points * 2 + 17.3
    return total


def noise_along(values, seed=0, scale=1.0, octaves=4):
    """Noise for a row of numbers instead of points."""
    values = np.asarray(values, float)
    return noise(np.c_[values, np.full_like(values, seed), np.zeros_like(values)], scale, octaves)
