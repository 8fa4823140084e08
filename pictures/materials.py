"""What surfaces are made of. Colours are linear red, green, blue from 0 to 1."""

import bpy
import numpy as np

# Set by a scene before its garden is built: how much snow lies on what looks up, and how white all leaves are.
weather = {'snow': 0.0, 'frost': 0.0}


class Nodes:
    """Blender's materials are graphs of nodes; this writes one down as calls."""

    def __init__(self, name):
        self.material = bpy.data.materials.new(name)
        self.material.use_nodes = True
        self.tree = self.material.node_tree
        self.tree.nodes.clear()
        self.output = self.tree.nodes.new('ShaderNodeOutputMaterial')

    def add(self, kind, *inputs, **settings):
        """A node whose inputs are given in order or by name: numbers, colours, or another node's output."""
        node = self.tree.nodes.new(f'ShaderNode{kind}')
        for socket, value in zip(node.inputs, inputs):
            self.fill(socket, value)
        for name, value in settings.items():
            label = name.replace('_', ' ').lower()
            socket = next((each for each in node.inputs if each.name.lower() == label), None)
            if socket is None:
                setattr(node, name, value)
            else:
                self.fill(socket, value)
        return node

    def fill(self, socket, value):
        if isinstance(value, bpy.types.NodeSocket):
            self.tree.links.new(value, socket)
        elif value is not None:
            socket.default_value = value

    def range(self, value, from_range, to_range=(0, 1)):
        (low, high), (to_low, to_high) = from_range, to_range
        return self.add('MapRange', value, low, high, to_low, to_high).outputs[0]

    def done(self, surface, lights_others=True):
        self.tree.links.new(surface.outputs[0], self.output.inputs[0])
        self.material.cycles.sample_as_light = lights_others
        return self.material


def rgba(color):
    return (*color, 1)


def snowed(nodes, color):
    """White wherever a surface looks up."""
    if not weather['snow']:
        return color
    height = nodes.add('SeparateXYZ', nodes.add('NewGeometry').outputs['Normal']).outputs['Z']
    upward = nodes.add('Math', height, operation='ABSOLUTE').outputs[0]
    covered = nodes.range(upward, (0.95 - weather['snow'] * 0.5, 1 - weather['snow'] * 0.3))
    return nodes.add('MixRGB', covered, color, rgba((0.75, 0.8, 0.86))).outputs[0]


def leaf(name, dark, light, lets_through=0.45, roughness=0.45):
    """Leaves and grass, each in its own shade between two colours."""
    frost = weather['frost']
    dark, light = (np.array(color) * (1 - frost) + np.array([0.6, 0.64, 0.7]) * frost for color in (dark, light))
    nodes = Nodes(name)
    plant = nodes.add('ObjectInfo').outputs['Random']
    blade = nodes.add('NewGeometry').outputs['Random Per Island']
    both = nodes.add('Math', plant, blade, operation='ADD').outputs[0]
    shade = nodes.add('Math', both, 0.5, operation='MULTIPLY').outputs[0]
    color = snowed(nodes, nodes.add('MixRGB', shade, rgba(dark), rgba(light)).outputs[0])
    front = nodes.add('BsdfPrincipled', Base_Color=color, Roughness=roughness, Specular=0.4)
    through = nodes.add('BsdfTranslucent', Color=color)
    return nodes.done(nodes.add('MixShader', lets_through, front.outputs[0], through.outputs[0]))


def stone(
    name, dark, light, roughness=(0.35, 0.8), bump=0.4, grain=6.0, fine_grain=60.0, shine=0.5, stretch=(1, 1, 1), contrast=(0.3, 0.7)
):
    """Anything mottled and uneven: stone, soil, bark, wood (stretched), plaster, cloth."""
    nodes = Nodes(name)
    place = nodes.add('TexCoord').outputs['Object']
    own_place = nodes.add('VectorMath', place, nodes.add('ObjectInfo').outputs['Random'], operation='ADD').outputs[0]
    stretched = nodes.add('Mapping', own_place, Scale=stretch).outputs[0]
    coarse = nodes.add('TexNoise', Vector=stretched, Scale=grain, Detail=8.0).outputs[0]
    fine = nodes.add('TexNoise', Vector=stretched, Scale=fine_grain, Detail=4.0).outputs[0]
    mottled = nodes.range(nodes.add('MixRGB', 0.35, coarse, fine).outputs[0], contrast)
    color = nodes.add('MixRGB', mottled, rgba(dark), rgba(light)).outputs[0]
    relief = nodes.add('MixRGB', 0.4, coarse, fine).outputs[0]
    surface = nodes.add(
        'BsdfPrincipled',
        Base_Color=snowed(nodes, color),
        Roughness=nodes.range(coarse, (0.35, 0.65), roughness),
        Normal=nodes.add('Bump', Strength=bump, Distance=0.02, Height=relief).outputs[0],
        Specular=shine,
    )
    return nodes.done(surface)


def plain(name, color, roughness=0.4, metal=0.0, shine=0.5, bump=0.0, fine_grain=200.0, lacquer=0.0, smudges=0.0):
    """Made things: plastic, glass, brass, paint."""
    nodes = Nodes(name)
    place = nodes.add('TexCoord').outputs['Object']
    patches = nodes.add('TexNoise', Vector=place, Scale=3.0, Detail=6.0).outputs[0]
    surface = nodes.add(
        'BsdfPrincipled',
        Base_Color=rgba(color),
        Roughness=nodes.range(patches, (0, 1), (roughness - smudges, roughness + smudges)),
        Metallic=metal,
        Specular=shine,
        Clearcoat=lacquer,
    )
    if bump:
        grain = nodes.add('TexNoise', Vector=place, Scale=fine_grain, Detail=2.0).outputs[0]
        relief = nodes.add('Bump', Strength=bump, Distance=0.002, Height=grain).outputs[0]
        nodes.fill(surface.inputs['Normal'], relief)
    return nodes.done(surface)


def water(ripple=0.03, ripple_size=3.0):
    nodes = Nodes('water')
    place = nodes.add('Mapping', nodes.add('TexCoord').outputs['Object'], Scale=(0.6, 1.6, 1)).outputs[0]
    waves = nodes.add('TexNoise', Vector=place, Scale=ripple_size, Detail=3.0).outputs[0]
    surface = nodes.add(
        'BsdfPrincipled',
        Base_Color=rgba((0.002, 0.004, 0.006)),
        Roughness=0.015,
        Specular=1.0,
        Normal=nodes.add('Bump', Strength=1.0, Distance=ripple, Height=waves).outputs[0],
    )
    return nodes.done(surface)


def clear(name, color, roughness, shine, lets_through, see_through=0.0):
    """Ice and water in the air: light passes, and some of what is behind shows."""
    nodes = Nodes(name)
    front = nodes.add('BsdfPrincipled', Base_Color=rgba(color), Roughness=roughness, Specular=shine)
    through = nodes.add('BsdfTranslucent', Color=rgba(color))
    surface = nodes.add('MixShader', lets_through, front.outputs[0], through.outputs[0])
    if see_through:
        behind = nodes.add('BsdfTransparent')
        surface = nodes.add('MixShader', 1 - see_through, behind.outputs[0], surface.outputs[0])
    return nodes.done(surface)


def lit(name, color, strength, lights_others=True):
    """A lamp's glass, a lit window: one colour that glows by itself."""
    nodes = Nodes(name)
    return nodes.done(nodes.add('Emission', rgba(color), strength), lights_others)


def glow(strength, adds_up=False):
    """
    Glows in the colours of the mesh, for the eye and its mirror images only: nothing is lit by it, which keeps the picture
    free of speckles. With `adds_up` what stands behind shines through.
    """
    nodes = Nodes('glow')
    color = nodes.add('Attribute', attribute_name='Color').outputs['Color']
    ray = nodes.add('LightPath')
    is_seen = nodes.add('Math', ray.outputs['Is Camera Ray'], ray.outputs['Is Glossy Ray'], operation='MAXIMUM').outputs[0]
    seen_strength = nodes.add('Math', is_seen, strength, operation='MULTIPLY').outputs[0]
    surface = nodes.add('Emission', color, seen_strength)
    if adds_up:
        surface = nodes.add('AddShader', surface.outputs[0], nodes.add('BsdfTransparent').outputs[0])
    return nodes.done(surface, lights_others=False)


def candy(name, color, glow_strength, roughness, shine=0.5, lights_others=False):
    """Wax, pumpkins, balloons: a body that is a little lit from within."""
    nodes = Nodes(name)
    glow_color, strength = glow_strength
    surface = nodes.add(
        'BsdfPrincipled',
        Base_Color=rgba(color),
        Roughness=roughness,
        Specular=shine,
        Emission=rgba(glow_color),
        Emission_Strength=strength,
    )
    return nodes.done(surface, lights_others)
