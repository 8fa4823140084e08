"""
Light strips, lamps, the sky and the camera.

A strip is two things: a thin glowing line that the eye sees (`strip`), and a chain of hidden lamps that light the garden
(`strip_light`). Only so does the line keep its colour while its light is strong enough to reach the leaves.
"""

from math import pi

import bpy
import numpy as np
from mathutils import Matrix, Vector

import materials
from shapes import link, mesh, tube_shape


def blend(colors, count):
    """That many colours, running through the given ones."""
    colors = np.asarray(colors, float)
    stations = np.linspace(0, 1, len(colors))
    return np.stack([np.interp(np.linspace(0, 1, count), stations, colors[:, i]) for i in range(3)], -1)


def strip(line, colors, brightness=3.0, radius=0.01):
    points, faces = tube_shape(line, radius, 6)
    point_colors = np.repeat(blend(colors, len(line)), 6, 0)
    return mesh('strip', points, faces, materials.glow(brightness), smooth=False, colors=point_colors)


def strip_light(line, colors, watts_per_metre, toward, lamps=14, width=0.03):
    """
    Long narrow lamps along a line, shining `toward` a direction (one for all, or one for each point). Forty to sixty lamps
    are the most that a picture takes; a curve needs about ten, or its light comes in patches.
    """
    line = np.asarray(line, float)
    ends = np.linspace(0, len(line) - 1, lamps + 1).astype(int)
    for start, end, color in zip(ends, ends[1:], blend(colors, lamps)):
        a, b = Vector(line[start]), Vector(line[end])
        direction = toward[(start + end) // 2] if np.ndim(toward) == 2 else toward
        x = (b - a).normalized()
        z = -Vector(direction)
        z = (z - z.dot(x) * x).normalized()

        light = bpy.data.lights.new('strip light', 'AREA')
        light.shape, light.size, light.size_y = 'RECTANGLE', (b - a).length, width
        light.color, light.energy, light.spread = color, watts_per_metre * light.size, pi
        lamp = hide(link(bpy.data.objects.new('strip light', light)))
        lamp.matrix_world = Matrix((x, z.cross(x), z)).transposed().to_4x4()
        lamp.location = (a + b) / 2


def lamp(at, toward_point, color, watts, size=1.0, height=None, spread=None):
    """A soft light; it shows in water and glass unless hidden."""
    light = bpy.data.lights.new('lamp', 'AREA')
    light.color, light.energy, light.size = color, watts, size
    if height:
        light.shape, light.size_y = 'RECTANGLE', height
    if spread:
        light.spread = spread
    made = link(bpy.data.objects.new('lamp', light))
    made.location = at
    made.rotation_euler = (Vector(toward_point) - Vector(at)).to_track_quat('-Z', 'Y').to_euler()
    return made


def hidden_lamp(*place, **options):
    return hide(lamp(*place, **options))


def hide(made):
    """Neither the camera nor water sees it; its light stays."""
    made.visible_camera = made.visible_glossy = False
    return made


def moonlight(direction=(0.3, -1, -0.5), color=(0.5, 0.7, 1.0), strength=0.04):
    light = bpy.data.lights.new('moonlight', 'SUN')
    light.color, light.energy, light.angle = color, strength, 0.2
    made = link(bpy.data.objects.new('moonlight', light))
    made.rotation_euler = Vector(direction).to_track_quat('-Z', 'Y').to_euler()


def sky(horizon, above, strength=1.0):
    world = bpy.data.worlds.new('sky')
    bpy.context.scene.world = world
    world.use_nodes = True
    tree = world.node_tree
    place = tree.nodes.new('ShaderNodeTexCoord')
    height = tree.nodes.new('ShaderNodeSeparateXYZ')
    colors = tree.nodes.new('ShaderNodeValToRGB')
    background = tree.nodes['Background']
    tree.links.new(place.outputs['Generated'], height.inputs[0])
    tree.links.new(height.outputs['Z'], colors.inputs[0])
    tree.links.new(colors.outputs[0], background.inputs[0])
    colors.color_ramp.elements[0].color = (*horizon, 1)
    colors.color_ramp.elements[1].color = (*above, 1)
    colors.color_ramp.elements[1].position = 0.45
    background.inputs[1].default_value = strength


def camera(at, toward_point, lens_mm, focus, aperture):
    data = bpy.data.cameras.new('camera')
    made = link(bpy.data.objects.new('camera', data))
    bpy.context.scene.camera = made
    made.location = at
    made.rotation_euler = (Vector(toward_point) - Vector(at)).to_track_quat('-Z', 'Y').to_euler()
    data.lens, data.clip_end = lens_mm, 500
    data.dof.use_dof, data.dof.focus_distance, data.dof.aperture_fstop = True, focus, aperture
