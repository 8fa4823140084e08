"""Blocks, walls and paving."""

from math import atan2, pi

import numpy as np

import materials
from shapes import at_distance, length_along, mesh, noise, put, random


def block(material, squareness=7, roughness=0.06, detail=12, seed=0, unevenness=1.3):
    """A worn block, one metre each way, to be scaled. With a squareness of 2 it is a ball, from 20 on a sharp box."""
    steps = np.linspace(-1, 1, detail + 1)
    a, b = (each.ravel() for each in np.meshgrid(steps, steps))
    corner = (np.arange(detail)[:, None] * (detail + 1) + np.arange(detail)[None]).ravel()
    side_faces = np.c_[corner, corner + 1, corner + detail + 2, corner + detail + 1]
    points, faces = [], []
    for axis in range(3):
        for side in (-1, 1):
            face = np.empty((len(a), 3))
            face[:, axis] = side
            face[:, (axis + 1) % 3], face[:, (axis + 2) % 3] = (a, b) if side > 0 else (b, a)
            faces.append(side_faces + len(points) * len(a))
            points.append(face)
    points = np.vstack(points)
    rounded = points / (np.abs(points) ** squareness).sum(1)[:, None] ** (1 / squareness)
    worn = rounded * (1 + roughness * noise(rounded + seed * 9.1, unevenness, 4))[:, None]
    return mesh('block', worn / 2, np.vstack(faces), material)


def blocks(material, count, **options):
    """Several, so that no two neighbours look alike; they show only where `put` sets them."""
    models = [block(material, seed=seed, **options) for seed in range(count)]
    for model in models:
        model.hide_render = True
    return models


def any_of(models):
    return models[random.integers(len(models))]


def wall(line, bottom, height, material, courses=4, thickness=0.3, lengths=(0.22, 0.5), gap=0.012):
    """Courses of stones along a line on the ground."""
    stones = blocks(material, 7, squareness=random.uniform(6, 11), roughness=0.07, unevenness=1.6)
    total = length_along(line)[-1]
    course_height = height / courses
    for course in range(courses):
        done = -random.random() * 0.3
        while done < total:
            length = random.uniform(*lengths)
            x, y, _ = at_distance(line, done + length / 2)
            ahead_x, ahead_y, _ = at_distance(line, done + length / 2 + 0.05)
            turn = atan2(ahead_y - y, ahead_x - x) + random.normal(0, 0.02) + pi * random.integers(2)
            size = (length - gap, thickness * random.uniform(0.9, 1.06), course_height - gap * 0.7)
            put(any_of(stones), (x, y, bottom + course_height * (course + 0.5)), turn, size)
            done += length


def coping(line, height, models, steps, width, thickness):
    """Long flat stones on top of a wall; `steps` is how many points of the line one stone covers."""
    start = 0
    while start < len(line) - 10:
        end = min(start + random.integers(*steps), len(line) - 1)
        a, b = line[start], line[end]
        middle, ahead = (a + b) / 2, b - a
        size = (np.linalg.norm(ahead) - 0.008, width, thickness)
        put(any_of(models), (*middle[:2], height), atan2(ahead[1], ahead[0]), size)
        start = end if end < len(line) - 1 else len(line)


def paving(half_width, near, far, material=None):
    """Wet slabs in rows."""
    material = material or materials.stone(
        'wet', (0.025, 0.025, 0.027), (0.08, 0.08, 0.082), (0.03, 0.3), bump=0.22, grain=2.2, fine_grain=30, shine=0.8
    )
    slabs = blocks(material, 5, squareness=18, roughness=0.015)
    y = near
    while y < far:
        depth = random.uniform(0.55, 0.75)
        x = -half_width + random.uniform(-0.3, 0)
        while x < half_width:
            width = random.uniform(0.6, 1.1)
            at = (x + width / 2, y + depth / 2, -0.05 + random.normal(0, 0.002))
            put(any_of(slabs), at, size=(width - 0.012, depth - 0.012, 0.1))
            x += width
        y += depth
