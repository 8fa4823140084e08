"""Takes the picture, removes its grain, adds the haze and the glow of a real lens, and saves it in the sizes of the app."""

import os
import tempfile

import bpy
import numpy as np

def take(width, height, samples, brightest_reflection=4.0, bounces=5):
    """Gives the picture and what helps to clean it: the colour, direction and distance of what each pixel shows."""
    scene = bpy.context.scene
    scene.render.engine = 'CYCLES'
    scene.render.resolution_x, scene.render.resolution_y, scene.render.resolution_percentage = width, height, 100

    cycles = scene.cycles
    cycles.device, cycles.samples, cycles.use_denoising = 'CPU', samples, False
    cycles.use_adaptive_sampling, cycles.adaptive_threshold = True, 0.02
    cycles.adaptive_min_samples = samples // 4
    cycles.max_bounces = bounces
    cycles.diffuse_bounces = cycles.glossy_bounces = cycles.transmission_bounces = 3
    cycles.sample_clamp_indirect, cycles.blur_glossy = brightest_reflection, 1.0
    cycles.caustics_reflective = cycles.caustics_refractive = False

    layer = scene.view_layers[0]
    layer.use_pass_diffuse_color = layer.use_pass_normal = layer.use_pass_z = True
    with tempfile.TemporaryDirectory() as folder:
        wanted = {'light': 'Image', 'surface': 'DiffCol', 'direction': 'Normal', 'distance': 'Depth'}
        _save_passes(scene, folder, wanted)
        bpy.ops.render.render()
        return {name: _load(f'{folder}/{name}{scene.frame_current:04d}.exr') for name in wanted}


def _save_passes(scene, folder, wanted):
    scene.use_nodes = True
    tree = scene.node_tree
    tree.nodes.clear()
    layers = tree.nodes.new('CompositorNodeRLayers')
    tree.links.new(layers.outputs['Image'], tree.nodes.new('CompositorNodeComposite').inputs[0])
    files = tree.nodes.new('CompositorNodeOutputFile')
    files.base_path = folder
    files.format.file_format, files.format.color_depth = 'OPEN_EXR', '32'
    files.file_slots.clear()
    for name, output in wanted.items():
        files.file_slots.new(name)
        tree.links.new(layers.outputs[output], files.inputs[-1])


def _load(path, color_space='Linear'):
    image = bpy.data.images.load(path)
    image.colorspace_settings.name = color_space
    width, height = image.size
    pixels = np.empty(width * height * 4, np.float32)
    image.pixels.foreach_get(pixels)
    bpy.data.images.remove(image)
    return pixels.reshape(height, width, 4)[..., :3]


def develop(shot, exposure=0.0, glow=0.12, haze=0.0, vignette=0.35):
    """From light to a picture, still linear. Distances are metres: haze starts at 4 and is full at 30."""
    light = smooth(shot)
    height, width = light.shape[:2]
    unit = width / 1080
    bright = np.minimum(light, 12)
    if haze:
        distance = shot['distance'][..., :1]
        depth = np.where(distance > 300, 0.35, np.clip((distance - 4) / 26, 0, 1)) * haze
        light = light * (1 - depth) + depth * (blur(bright, 60 * unit) * 1.2 + np.array([0.01, 0.018, 0.03]))
    bloom = 0.45 * blur(bright, 4 * unit) + 0.3 * blur(bright, 14 * unit) + 0.25 * blur(bright, 50 * unit)
    light = light * (1 - glow) + glow * bloom
    y, x = np.mgrid[0:height, 0:width]
    from_middle = ((x / width - 0.5) * 1.1) ** 2 + ((y / height - 0.5) * 0.9) ** 2
    return light * (1 - vignette * np.clip(from_middle * 3, 0, 1))[..., None] * 2**exposure


def blur(picture, radius):
    height, width = picture.shape[:2]
    margin = int(min(3 * radius, min(height, width) - 1))
    padded = np.pad(picture, ((margin, margin), (margin, margin), (0, 0)), mode='edge')
    rows, columns = padded.shape[:2]
    frequencies = np.fft.fftfreq(rows)[:, None] ** 2 + np.fft.rfftfreq(columns)[None] ** 2
    softness = np.exp(-2 * (np.pi * radius) ** 2 * frequencies)
    blurred = [np.fft.irfft2(np.fft.rfft2(padded[..., i]) * softness, (rows, columns)) for i in range(3)]
    return np.stack(blurred, -1)[margin : margin + height, margin : margin + width]


def smooth(shot, radius=5, kept_grain=0.2):
    """
    Smooths the light and not the surfaces: the picture is divided by its surface colours, nearby pixels alike in brightness,
    direction and distance are averaged, and the colours are multiplied back. A first, blunt pass finds the brightness.
    """
    light = _without_sparks(shot['light'])
    surface = shot['surface'] + 0.04
    falling = (light / surface).astype(np.float32)
    distance = np.log(np.minimum(shot['distance'][..., :1], 200) + 0.5)
    alike = np.concatenate([shot['surface'] * 5, shot['direction'] * 2, distance * 8], -1).astype(np.float32)
    rough_brightness = np.log(np.maximum(_mean_of_alike(falling, alike, 1), 0) + 0.02)
    guide = np.concatenate([alike, rough_brightness / 0.12], -1).astype(np.float32)
    return (_mean_of_alike(falling, guide, radius) * (1 - kept_grain) + falling * kept_grain) * surface


def _without_sparks(light):
    """No pixel may be much brighter than the brightest of its neighbours."""
    height, width = light.shape[:2]
    padded = np.pad(light.mean(-1), 1, mode='edge')
    neighbours = [
        padded[y : y + height, x : x + width] for y in range(3) for x in range(3) if (y, x) != (1, 1)
    ]
    third_brightest = np.sort(np.stack(neighbours), 0)[-3]
    allowed = (third_brightest * 1.3 + 0.002) / np.maximum(light.mean(-1), 1e-6)
    return light * np.minimum(1, allowed)[..., None]


def _mean_of_alike(values, guide, radius):
    height, width = values.shape[:2]
    margin = ((radius, radius), (radius, radius), (0, 0))
    padded_values, padded_guide = np.pad(values, margin, mode='reflect'), np.pad(guide, margin, mode='reflect')
    total, weights = np.zeros_like(values), np.zeros((height, width, 1), np.float32)
    for y in range(2 * radius + 1):
        for x in range(2 * radius + 1):
            window = np.s_[y : y + height, x : x + width]
            weight = np.exp(-((guide - padded_guide[window]) ** 2).sum(-1))[..., None]
            total += weight * padded_values[window]
            weights += weight
    return total / weights


def save(light, path, widths, most_bytes):
    """
    Saves `path`.jpg and its @2x and @3x versions. The quality falls until the largest is no bigger than `most_bytes`; the
    smaller ones may take a little more for each pixel.
    """
    path.parent.mkdir(parents=True, exist_ok=True)
    shown = _as_shown(light)
    for density, width in zip(('', '@2x', '@3x'), widths):
        height = round(light.shape[0] * width / light.shape[1])
        scaled = _scaled(_scaled(shown, width, axis=1), height, axis=0)
        limit = most_bytes * (width / widths[-1]) ** 1.4
        for quality in range(88, 40, -4):
            _write(scaled, f'{path}{density}.jpg', 'Raw', 'JPEG', quality)
            if os.path.getsize(f'{path}{density}.jpg') <= limit:
                break


def _as_shown(light):
    """The film's curve: bright light turns pale instead of flat."""
    with tempfile.TemporaryDirectory() as folder:
        _write(light, f'{folder}/shown.png', 'Filmic', 'PNG')
        return _load(f'{folder}/shown.png', 'Raw')


def _write(pixels, path, film, file_format, quality=100):
    height, width = pixels.shape[:2]
    image = bpy.data.images.new('picture', width, height, float_buffer=True)
    image.colorspace_settings.name = 'Linear' if film == 'Filmic' else 'Raw'
    image.pixels.foreach_set(np.concatenate([pixels, np.ones((height, width, 1))], -1).astype(np.float32).ravel())
    scene = bpy.context.scene
    scene.view_settings.view_transform = film
    scene.view_settings.look = 'Medium High Contrast' if film == 'Filmic' else 'None'
    settings = scene.render.image_settings
    settings.file_format, settings.color_mode, settings.quality = file_format, 'RGB', quality
    image.save_render(path, scene=scene)
    bpy.data.images.remove(image)


def _scaled(pixels, count, axis):
    """Each new pixel is the mean of all that it covers."""
    pixels = np.moveaxis(pixels, axis, 0)
    edges = np.linspace(0, len(pixels), count + 1)
    sums = np.concatenate([np.zeros_like(pixels[:1], np.float64), np.cumsum(pixels, 0, np.float64)])
    whole = np.minimum(edges.astype(int), len(pixels) - 1)
    at_edges = sums[whole] + (edges - whole)[:, None, None] * pixels[whole]
    return np.moveaxis(np.diff(at_edges, axis=0) * count / len(pixels), 0, axis)
