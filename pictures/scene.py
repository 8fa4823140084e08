"""One entry of scenes.toml, and what its sky and its small extras put into the garden."""

import tomllib
from dataclasses import dataclass, field
from pathlib import Path

import numpy as np

import air
import materials
from lights import moonlight, sky

here = Path(__file__).parent
COLORS = {name: np.array(color, float) for name, color in tomllib.loads((here / 'colors.toml').read_text()).items()}
ENTRIES = tomllib.loads((here / 'scenes.toml').read_text())

# Skies that need room: trees stay low before them.
OPEN_SKIES = {'sunset', 'sunrise', 'fireworks', 'many-fireworks', 'comet', 'moon', 'twilight', 'beams'}


@dataclass
class Scene:
    setting: str
    strip: list
    second: list = field(default_factory=list)
    form: str = ''
    sky: list = field(default_factory=list)
    extras: list = field(default_factory=list)
    how: list = field(default_factory=list)

    @staticmethod
    def named(name):
        entry = dict(ENTRIES[name])
        entry['extras'] = entry.pop('with', [])
        scene = Scene(**entry)
        scene.strip = [COLORS[color] for color in scene.strip]
        scene.second = [COLORS[color] for color in scene.second]
        materials.weather['snow'] = 0.8 if 'snow' in scene.extras else 0
        materials.weather['frost'] = 0.5 if 'deep-snow' in scene.extras else 0
        return scene

    def has(self, word):
        return word in self.sky or word in self.extras or word in self.how

    @property
    def has_open_sky(self):
        return bool(OPEN_SKIES & set(self.sky))

    @property
    def woods_height(self):
        return 0.42 if self.has_open_sky else 1

    @property
    def power(self):
        return 0.4 if self.has('soft') else 1

    def hang_sky(self, horizon=(0.016, 0.026, 0.042), above=(0.003, 0.007, 0.014)):
        strength = 1.0
        if self.has('sunset'):
            horizon, above, strength = (0.75, 0.16, 0.05), (0.07, 0.02, 0.12), 0.55
        if self.has('sunrise'):
            horizon, above, strength = (1.5, 0.62, 0.16), (0.08, 0.24, 0.5), 0.55
        if self.has('twilight'):
            horizon, above = (0.24, 0.11, 0.17), (0.004, 0.02, 0.13)
        sky(horizon, above, strength)
        moonlight()

        if self.has('aurora'):
            air.aurora([(0, 1, 0.35), (0, 0.8, 0.5), (0.25, 0.2, 0.9), (0.5, 0.05, 0.8)])
        if self.has('sunset'):
            air.disc((-60, 80, 5.5), 6, (1, 0.32, 0.06), 4, 6, 0.3)
        if self.has('sunrise'):
            air.disc((-7, 100, 7.5), 6.5, (1, 0.7, 0.3), 7, 8, 0.4)
        if self.has('moon'):
            air.disc((24, 100, 19), 5.5, (0.8, 0.88, 1), 2.2, 5, 0.25)
        if self.has('twilight'):
            air.crescent((-62, 100, 24), 4.2, (1, 0.9, 0.75), 3)
            air.sprites([(-46, 100, 31), (-80, 100, 33), (-72, 100, 14)], [2.2, 1.6, 1.2], (0.9, 0.94, 1), air.STAR, 4)
        if self.has('stars'):
            air.stars()
        if self.has('comet'):
            air.comet((-58, 90, 15), (-4, 90, 30), 1.1, (0.55, 0.75, 1))
        if self.has('beams'):
            spread = [(side, 1) for side in np.linspace(-2.6, 1.2, 9)]
            air.beams((0.4, 6.2, 0.6), spread, 13, [COLORS['magenta'], COLORS['cyan']])
        if self.has('fireworks'):
            air.fireworks([(1, 0.5, 0.1), (1, 0.08, 0.03), (1, 0.75, 0.4)])
        if self.has('many-fireworks'):
            air.fireworks([(1, 0.05, 0.03), (1, 0.6, 0.12), (0.9, 0.8, 0.7), (1, 0.1, 0.3)], fills_sky=True)

    def fill_air(self):
        if self.has('snowfall'):
            air.snowflakes(1100, (-4, -0.6, 0), (4, 9, 4), 0.024)
        if self.has('fireflies'):
            air.specks(110, (-4, 0.5, 0.3), (4, 9, 2.2), 0.028, (0.75, 1, 0.12), 14)
