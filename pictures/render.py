"""
Renders pictures of the app, inside Blender:

    blender -b --python-exit-code 1 -P pictures/render.py -- --draft aurora

A draft goes to dist/pictures. Without `--draft` the picture takes its place in src/assets/images; without a name all are made.
"""

import importlib
import sys
from pathlib import Path

here = Path(__file__).resolve().parent
sys.path.insert(0, str(here))

import photo
from scene import ENTRIES, Scene
from shapes import start_over

DEVICES = [path.stem for path in sorted((here / 'devices').glob('*.py')) if path.stem not in ('__init__', 'studio')]

# Scenes also fill the card at the top of a light's screen, which is 360 wide; device pictures are at most 160.
SCENE_WIDTHS, DEVICE_WIDTHS = (360, 720, 1080), (160, 320, 480)


def main():
    names = sys.argv[sys.argv.index('--') + 1 :] if '--' in sys.argv else []
    is_draft = '--draft' in names
    for name in [name for name in names if name != '--draft'] or [*ENTRIES, *DEVICES]:
        start_over()
        (scene if name in ENTRIES else device)(name, is_draft)


def scene(name, is_draft):
    garden = Scene.named(name)
    look = importlib.import_module(f'settings.{garden.setting}').build(garden)
    garden.fill_air()
    width, samples = (540, 48) if is_draft else (1080, 56)
    shot = photo.take(width, round(width * 0.463), samples)
    if garden.has('mirrored'):
        shot = {part: pixels[:, ::-1] for part, pixels in shot.items()}
    # Moods are named with hyphens, the light's own scenes as the light knows them.
    folder = '' if '-' in name else 'light-effects/'
    photo.save(photo.develop(shot, **look), target(f'{folder}{name}', is_draft), SCENE_WIDTHS, most_bytes=62_000)


def device(name, is_draft):
    look = importlib.import_module(f'devices.{name}').build() or {}
    width, samples = (320, 48) if is_draft else (640, 110)
    shot = photo.take(width, width, samples, brightest_reflection=6, bounces=6)
    light = photo.develop(shot, glow=0.06, vignette=0.2, **({'exposure': 0.25} | look))
    photo.save(light, target(f'devices/{name.replace("_", "-")}', is_draft), DEVICE_WIDTHS, most_bytes=30_000)


def target(name, is_draft):
    return here.parent / ('dist/pictures' if is_draft else 'src/assets/images') / name


main()
