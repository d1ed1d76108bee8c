#!/usr/bin/python3
"""Draws the PNG images of this folder and of ../cursors. Needs python3-cairo, python3-pil and fonts-dejavu-core.

Every icon is described once, on a grid of 16 units, for all sizes that it comes in: _Sm_ is 16 pixels,
_Md_ 20, _Lg_ 24 and _Xl_ 32. Edges snap to whole pixels, so that straight lines stay sharp at every size.
"""

import io
import math
import re
from pathlib import Path

import cairo
from PIL import Image

FOLDER = Path(__file__).parent
SIZES = {"sm": 16, "md": 20, "lg": 24, "xl": 32}


def rgb(text):
    return tuple(int(text[i:i + 2], 16) / 255 for i in (0, 2, 4))


INK, GREY, PAPER = rgb("33475b"), rgb("9aa8b4"), rgb("ffffff")
ACCENT, TINT = rgb("0f6e84"), rgb("cfe5eb")
BLUE, GREEN, RED, YELLOW = rgb("2563a8"), rgb("2f8f5b"), rgb("cc3b2b"), rgb("f5b82e")


class Picture:
    def __init__(self, width, height, units=16):
        self.surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, width, height)
        self.context = cairo.Context(self.surface)
        self.context.set_line_cap(cairo.LINE_CAP_ROUND)
        self.context.set_line_join(cairo.LINE_JOIN_ROUND)
        self.scale = height / units
        self.thin = max(1, round(self.scale))

    def snap(self, *values):
        return [math.floor(value * self.scale + 0.5) for value in values]

    def bar(self, x, y, width, height, color=INK):
        """A filled rectangle. Bars of one height are equally high wherever they are."""
        left, top, width, height = self.snap(x, y, width, height)
        self.context.rectangle(left, top, max(1, width), max(1, height))
        self.context.set_source_rgb(*color)
        self.context.fill()

    def box(self, x, y, width, height, fill=PAPER, edge=INK):
        """A rectangle with an edge of one unit."""
        left, top, right, bottom = self.snap(x, y, x + width, y + height)
        self.context.rectangle(left, top, right - left, bottom - top)
        self.context.set_source_rgb(*edge)
        self.context.fill()
        thin = self.thin
        self.context.rectangle(left + thin, top + thin, right - left - 2 * thin, bottom - top - 2 * thin)
        self.context.set_source_rgb(*fill)
        self.context.fill()

    def shape(self, points, fill=None, edge=None, width=1.0, closed=True):
        for x, y in points:
            self.context.line_to(x * self.scale, y * self.scale)
        if closed:
            self.context.close_path()
        self.paint(fill, edge, width)

    def line(self, points, color=INK, width=1.5):
        self.shape(points, None, color, width, closed=False)

    def disc(self, x, y, radius, fill=None, edge=None, width=1.0, start=0, end=360):
        self.context.new_sub_path()
        self.context.arc(x * self.scale, y * self.scale, radius * self.scale, math.radians(start), math.radians(end))
        if end - start == 360:
            self.context.close_path()
        self.paint(fill, edge, width)

    def curve(self, start, bends, color=INK, width=1.2, fill=None):
        self.context.move_to(*(value * self.scale for value in start))
        for bend in bends:
            self.context.curve_to(*(value * self.scale for value in bend))
        self.paint(fill, color, width)

    def paint(self, fill, edge, width):
        if fill:
            self.context.set_source_rgb(*fill)
            self.context.fill_preserve()
        if edge:
            self.context.set_source_rgb(*edge)
            self.context.set_line_width(width * self.scale)
            self.context.stroke_preserve()
        self.context.new_path()

    def text(self, text, x, y, size, color=INK, bold=True, italic=False):
        """Text centred on x, standing on the line y."""
        self.context.select_font_face(
            "DejaVu Sans", cairo.FONT_SLANT_OBLIQUE if italic else cairo.FONT_SLANT_NORMAL,
            cairo.FONT_WEIGHT_BOLD if bold else cairo.FONT_WEIGHT_NORMAL)
        self.context.set_font_size(size * self.scale)
        extents = self.context.text_extents(text)
        self.context.move_to(x * self.scale - extents.width / 2 - extents.x_bearing, round(y * self.scale))
        self.context.set_source_rgb(*color)
        self.context.show_text(text)
        self.context.new_path()

    def save(self, path):
        stream = io.BytesIO()
        self.surface.write_to_png(stream)
        Image.open(stream).save(path, optimize=True)


# Things that icons are made of.

def page(p, x=2, y=1, width=11, height=14):
    fold = 3
    p.shape([(x + .5, y + .5), (x + width - fold, y + .5), (x + width - .5, y + fold),
             (x + width - .5, y + height - .5), (x + .5, y + height - .5)], PAPER, INK)
    p.shape([(x + width - fold, y + .5), (x + width - fold, y + fold), (x + width - .5, y + fold)], TINT, INK, .8)


def form(p, x=2, y=1):
    page(p, x, y)
    for row in (4.5, 7.5, 10.5):
        p.bar(x + 2, y + row, 2, 1, GREY)
        p.bar(x + 5, y + row - .5, 4, 2, ACCENT)


def mark(p, sign, x, y, size=1.0):
    """A white sign on the colour behind it."""
    at = lambda *points: [(x + dx * size, y + dy * size) for dx, dy in points]
    width = 1.5 * size
    if sign == "plus":
        p.line(at((-2, 0), (2, 0)), PAPER, width)
        p.line(at((0, -2), (0, 2)), PAPER, width)
    elif sign == "cross":
        p.line(at((-1.5, -1.5), (1.5, 1.5)), PAPER, width)
        p.line(at((1.5, -1.5), (-1.5, 1.5)), PAPER, width)
    elif sign == "check":
        p.line(at((-1.9, .1), (-.5, 1.6), (2, -1.4)), PAPER, width)
    elif sign == "arrow":
        p.line(at((-2, 0), (1.8, 0)), PAPER, width)
        p.line(at((.2, -1.8), (2, 0), (.2, 1.8)), PAPER, width)
    elif sign == "!":
        p.line(at((0, -2), (0, .4)), PAPER, width)
        p.disc(x, y + 2.2 * size, .8 * size, PAPER)
    elif sign == "?":
        p.text("?", x, y + 2.2 * size, 6 * size, PAPER)
    else:
        for dx in (-2, 0, 2):
            p.disc(x + dx * size, y, .7 * size, PAPER)


def badge(p, color, sign, x=11.6, y=11.6):
    """A round mark in the lower right corner."""
    p.disc(x, y, 4.4, PAPER)
    p.disc(x, y, 3.9, color)
    mark(p, sign, x, y)


def pencil(p, x=15, y=6.5):
    """Its point is five units to the left of and eight below the given place."""
    p.shape([(x - 5.6, y + 8.1), (x - 5, y + 5.4), (x - 2.2, y - .6), (x + .4, y + .6), (x - 2.4, y + 6.6)],
            YELLOW, INK, .9)
    p.shape([(x - 5.6, y + 8.1), (x - 5.2, y + 6.4), (x - 4.2, y + 6.9)], INK)


def signature(p, x=1, y=12, color=BLUE):
    p.curve((x, y), [(x + 2, y - 6, x + 4, y - 6, x + 3, y - 2), (x + 2.5, y + 1, x + 4.5, y - 3, x + 5.5, y - 2.5),
                     (x + 6.5, y - 2, x + 5.5, y, x + 8, y - 1)], color, 1.2)


def pen(p, x=15, y=1):
    p.shape([(x - 7, y + 9), (x - 6, y + 5.4), (x - 2, y), (x, y + 1.8), (x - 3.8, y + 7)], TINT, INK, .9)
    p.line([(x - 7, y + 9), (x - 4.8, y + 5.8)], INK, .8)


def envelope(p, x=1, y=3, width=14, height=10):
    p.box(x, y, width, height)
    p.line([(x + .8, y + .8), (x + width / 2, y + height * .6), (x + width - .8, y + .8)], INK, 1)


def magnifier(p, x=9.5, y=9, radius=3.4, glass=TINT):
    p.line([(x + radius * .7, y + radius * .7), (x + radius * 1.7, y + radius * 1.7)], INK, 2)
    p.disc(x, y, radius, glass, INK, 1.2)


def eye(p, x=8, y=8, width=13, open=True):
    half = width / 2
    if open:
        p.curve((x - half, y), [(x - half / 2, y - half * .85, x + half / 2, y - half * .85, x + half, y),
                                (x + half / 2, y + half * .85, x - half / 2, y + half * .85, x - half, y)],
                INK, 1.1, PAPER)
        p.disc(x, y, half * .38, ACCENT)
        p.disc(x, y, half * .16, INK)
    else:
        p.curve((x - half, y - 1), [(x - half / 2, y + half * .5, x + half / 2, y + half * .5, x + half, y - 1)],
                INK, 1.2)
        for dx in (-.62, 0, .62):
            p.line([(x + half * dx, y + 1 - abs(dx)), (x + half * dx * 1.35, y + 3.4 - abs(dx) * 1.5)], INK, 1)


def padlock(p, open, x=1.5):
    shackle = x + (5 if open else 4)
    p.disc(shackle, 5.2, 2.6, None, INK, 1.4, 180, 360)
    p.line([(shackle - 2.6, 5.2), (shackle - 2.6, 7)], INK, 1.4)
    p.line([(shackle + 2.6, 5.2), (shackle + 2.6, 5.4 if open else 7)], INK, 1.4)
    p.box(x, 7, 8, 7, YELLOW)
    p.bar(x + 3.5, 9.5, 1, 2)


def shield(p, color):
    p.curve((8, 1), [(10, 2.5, 12, 3, 14, 3), (14, 9, 12, 13, 8, 15), (4, 13, 2, 9, 2, 3), (4, 3, 6, 2.5, 8, 1)],
            INK, .9, color)


def person(p, x=6, y=2, color=ACCENT):
    p.disc(x, y + 3, 2.8, color)
    p.curve((x - 5, y + 12.5), [(x - 5, y + 5.5, x + 5, y + 5.5, x + 5, y + 12.5)], None, 0, color)


def triangle(p):
    p.shape([(8, 1.6), (15, 14), (1, 14)], YELLOW, INK, 1.1)
    p.line([(8, 6), (8, 9.6)], INK, 1.6)
    p.disc(8, 11.9, .95, INK)


def floppy(p, x=1, y=1, size=12):
    p.box(x, y, size, size, ACCENT)
    p.bar(x + 3, y + 1, size - 6, 3.5, PAPER)
    p.bar(x + 2.5, y + size - 5.5, size - 5, 4.5, TINT)


def arrow(p, x0, y0, x1, y1, color=ACCENT, width=1.6, head=2.4):
    p.line([(x0, y0), (x1, y1)], color, width)
    angle = math.atan2(y1 - y0, x1 - x0)
    p.line([(x1 + head * math.cos(angle + turn), y1 + head * math.sin(angle + turn))
            if turn else (x1, y1) for turn in (2.4, 0, -2.4)], color, width)


# Fields

def barcode(p):
    for x, width in ((1, 1), (3, 2), (6, 1), (8, 1), (10, 2), (13, 1), (15, .5)):
        p.bar(x, 3, width, 10)


def button(p):
    p.box(1, 4, 14, 8, ACCENT)
    p.bar(4, 7, 8, 2, PAPER)


def check_box(p):
    p.box(2, 2, 12, 12)
    p.line([(4.8, 8), (7.2, 10.8), (11.4, 5)], ACCENT, 2)


def empty_check_box(p):
    p.box(2, 2, 12, 12)


def combo_box(p):
    p.box(1, 4, 14, 8)
    p.bar(3, 7.5, 4, 1, GREY)
    p.bar(9, 4, 6, 8, ACCENT)
    p.shape([(10.2, 7), (13.8, 7), (12, 9.4)], PAPER)


def list_box(p):
    p.box(1, 2, 14, 12)
    p.bar(3, 4, 8, 1, GREY)
    p.bar(2, 6, 12, 4, ACCENT)
    p.bar(3, 7.5, 7, 1, PAPER)
    p.bar(3, 11, 8, 1, GREY)


def radio_button(p, x=8, y=8, radius=6, on=True):
    p.disc(x, y, radius - .5, PAPER, INK, 1.1)
    if on:
        p.disc(x, y, radius * .45, ACCENT)


def text_field(p):
    p.box(1, 4, 14, 8)
    p.text("a", 5, 10.2, 6.5)
    p.bar(9, 5.5, 1, 5, ACCENT)


def signature_field(p):
    p.bar(1, 13, 14, 1)
    signature(p, 1, 11.5)
    pen(p)


def radio_button_group(p):
    radio_button(p, 4.5, 3.5, 3.5)
    radio_button(p, 4.5, 12.5, 3.5, on=False)
    p.bar(9, 3, 6, 1, GREY)
    p.bar(9, 12, 6, 1, GREY)


# Text

def letter(text, under=(), struck=False, **look):
    def draw(p):
        p.text(text, 8, 12.5 if not under else 10, 12.5 if len(text) == 1 else 8.5, INK, **look)
        if struck:
            p.bar(2, 7.5, 12, 1, RED)
        for x, y, width in under:
            p.bar(x, y, width, 1, ACCENT)
    return draw


def pressed(draw):
    """The look of a button that is switched on."""
    def draw_pressed(p):
        p.box(0, 0, 16, 16, TINT, ACCENT)
        draw(p)
    return draw_pressed


def aligned(*lines):
    def draw(p):
        for row, (x, width) in enumerate(lines):
            p.bar(x, 3 + 3 * row, width, 1)
    return draw


def placed(y):
    """Text at the top, in the middle or at the bottom of its field."""
    def draw(p):
        p.box(2, 2, 12, 12, PAPER, GREY)
        p.bar(4, y, 8, 1)
        p.bar(4, y + 2, 5, 1)
    return draw


def separator(p):
    p.bar(7.5, 2, 1, 12, GREY)


def paragraph_direction(right):
    def draw(p):
        p.text("\u00b6", 8, 9.5, 10)
        arrow(p, 3, 13, 13, 13) if right else arrow(p, 13, 13, 3, 13)
    return draw


def text_direction(right):
    def draw(p):
        p.text("ab", 8, 9, 8.5)
        arrow(p, 3, 13, 13, 13) if right else arrow(p, 13, 13, 3, 13)
    return draw


def arabic_digits(p):
    p.text("\u0661\u0662\u0663", 8, 12, 10)


def bulleted_list(p):
    for y in (3, 7, 11):
        p.bar(2, y, 2, 2, ACCENT)
        p.bar(6, y + .5, 8, 1)


def numbered_list(p):
    for number, y in enumerate((3, 7.5, 12)):
        p.text(str(number + 1), 3, y + 2.2, 5, ACCENT)
        p.bar(6.5, y, 8, 1)


def indent(inwards):
    def draw(p):
        p.bar(1, 2, 14, 1)
        p.bar(8, 5.5, 7, 1)
        p.bar(8, 9, 7, 1)
        p.bar(1, 12.5, 14, 1)
        arrow(p, 1.4, 7.7, 5.6, 7.7) if inwards else arrow(p, 5.8, 7.7, 1.6, 7.7)
    return draw


def link(p):
    for x, y in ((5.4, 10.6), (10.6, 5.4)):
        p.context.save()
        p.context.translate(x * p.scale, y * p.scale)
        p.context.rotate(-math.pi / 4)
        p.disc(-1.6, 0, 2.3, None, ACCENT, 1.6, 90, 270)
        p.disc(1.6, 0, 2.3, None, ACCENT, 1.6, -90, 90)
        for side in (-2.3, 2.3):
            p.line([(-1.6, side), (1.6, side)], ACCENT, 1.6)
        p.context.restore()
    p.line([(6.4, 9.6), (9.6, 6.4)], INK, 1.4)


# Forms and what happens to them

def with_badge(draw, color, sign):
    def draw_both(p):
        draw(p)
        badge(p, color, sign)
    return draw_both


def form_and_pencil(p):
    form(p, 1)
    pencil(p)


def form_and_ruler(p):
    form(p, 1)
    p.shape([(9, 15), (15, 15), (15, 5)], TINT, INK, 1)
    for y in (8.5, 10.5, 12.5):
        p.line([(14.9, y), (13.6, y)], INK, .7)


def typed_form(p):
    page(p)
    p.text("Ab", 6.5, 10, 5.5)
    p.bar(10.5, 5.5, .8, 5, ACCENT)
    p.bar(4, 11.5, 7, .8, GREY)


def highlighted_fields(p):
    p.box(1, 1, 14, 6, YELLOW)
    p.box(1, 9, 14, 6, YELLOW)
    p.bar(3, 3.5, 6, 1)
    p.bar(3, 11.5, 4, 1)


def submitted_form(p):
    form(p, 0)
    arrow(p, 8, 8, 15, 8, PAPER, 3.6, 3)
    arrow(p, 8, 8, 14.8, 8, GREEN, 2, 3)


def returned_form(p):
    envelope(p, 1, 5, 14, 9)
    arrow(p, 8, 9, 8, 1.5, PAPER, 3.6, 3)
    arrow(p, 8, 9, 8, 1.5, GREEN, 2, 3)


def distributed_form(p):
    form(p, 0)
    p.bar(5, 7, 11, 9, PAPER)
    envelope(p, 6, 8, 10, 7)


def previewed_form(p):
    form(p, 1)
    magnifier(p)


def tracked_forms(p):
    form(p, 1)
    p.bar(9, 6, 7, 10, PAPER)
    for x, y, color in ((9.5, 11, GREEN), (11.7, 9, YELLOW), (13.9, 7, BLUE)):
        p.bar(x, y, 1.7, 15 - y, color)


def compiled_forms(p):
    p.box(5, 1, 10, 9, TINT)
    p.box(3, 3, 10, 9, TINT)
    p.box(1, 5, 10, 10)
    p.bar(3, 7.5, 6, 1, GREY)
    p.bar(3, 9.5, 6, 1, ACCENT)
    p.bar(3, 11.5, 6, 1, ACCENT)


def exported_data(p):
    p.box(1, 2, 10, 12)
    for y in (5, 8, 11):
        p.bar(1, y, 10, .8, GREY)
    p.bar(5, 2, .8, 12, GREY)
    arrow(p, 8, 8, 15, 8, PAPER, 3.4, 2.6)
    arrow(p, 8, 8, 14.8, 8, GREEN, 1.7, 2.6)


def unsaved(p):
    floppy(p)
    p.disc(11, 11, 4.6, PAPER)
    p.disc(11, 11, 3.6, None, RED, 1.4)
    p.line([(8.6, 8.6), (13.4, 13.4)], RED, 1.4)


def history(p):
    p.disc(8, 8, 6.5, PAPER, INK, 1.2)
    p.line([(8, 4), (8, 8), (11, 9.6)], ACCENT, 1.4)


def library(p):
    for x, height, color in ((1, 11, ACCENT), (4.5, 9, YELLOW), (8, 12, BLUE)):
        p.box(x, 14 - height, 3.5, height, color)
    p.shape([(11.8, 4.2), (13.6, 3.6), (15.6, 13.4), (13.8, 14)], GREEN, INK, .9)


def search(p):
    magnifier(p, 6.6, 6.6, 4.6)


def light_bulb(p):
    p.disc(8, 6, 4.8, YELLOW, INK, 1)
    p.bar(6, 10.4, 4, 1.2, YELLOW)
    p.box(6, 11.5, 4, 3.5, GREY)
    p.line([(6.6, 6.4), (8, 8), (9.4, 6.4)], INK, .8)


def blank_and_filled_form(p):
    page(p, 4, 0, 11, 13)
    form(p, 0, 2)
    badge(p, GREEN, "plus")


def page_to_form(p):
    page(p, 0, 0, 9, 11)
    form(p, 5, 2)
    arrow(p, 2, 13.4, 5.6, 13.4, GREEN, 1.5, 2)


def template(p):
    page(p)
    p.bar(4, 5, 7, 2, ACCENT)
    p.box(4, 8, 3, 5, TINT, GREY)
    p.box(8, 8, 3, 5, TINT, GREY)


# Signatures and security

def signed_document(p):
    page(p, 1)
    p.bar(3, 5, 6, 1, GREY)
    p.bar(3, 7, 4, 1, GREY)
    seal(p, 10.5, 9.5, .62)


def seal(p, x=8, y=6.6, scale=1.0):
    for side in (-1, 1):
        p.shape([(x + side * .6 * scale, y + 3 * scale), (x + side * 4 * scale, y + 8.4 * scale),
                 (x + side * 1.4 * scale, y + 7.4 * scale)], BLUE)
    points = []
    for i in range(24):
        radius = (5.8 if i % 2 else 4.9) * scale
        points.append((x + radius * math.cos(i * math.pi / 12), y + radius * math.sin(i * math.pi / 12)))
    p.shape(points, BLUE)
    p.disc(x, y, 3.3 * scale, PAPER)
    p.line([(x - 1.7 * scale, y), (x - .4 * scale, y + 1.4 * scale), (x + 1.8 * scale, y - 1.4 * scale)],
           BLUE, 1.3 * scale)


def signing(p):
    p.bar(1, 13.5, 14, 1, GREY)
    signature(p, 1, 12)
    pen(p, 15.4, .8)


def signature_panel(p):
    p.box(1, 2, 14, 12)
    p.bar(1, 2, 4, 12, ACCENT)
    signature(p, 5.5, 10.5)


def verdict(color, sign, ring=False):
    def draw(p):
        p.disc(8, 8, 7, color)
        if ring:
            p.disc(8, 8, 5.8, None, PAPER, .6)
        mark(p, sign, 8, 8, 1.3 if ring else 1.8)
    return draw


def unknown_person(p):
    person(p)
    badge(p, YELLOW, "?")


def unknown_person_changed(p):
    person(p)
    pencil(p, 15, .6)
    badge(p, YELLOW, "?")


def guarded(color, sign):
    def draw(p):
        shield(p, color)
        mark(p, sign, 8, 7.8, 1.5)
    return draw


def locked(open, worked):
    def draw(p):
        padlock(p, open)
        badge(p, GREEN if worked else RED, "check" if worked else "cross")
    return draw


# Messages, servers and the rest

def information(p):
    p.disc(8, 8, 7, BLUE)
    p.disc(8, 4.6, 1.1, PAPER)
    p.line([(8, 7.4), (8, 11.8)], PAPER, 1.9)


def unknown(p):
    p.box(2, 2, 12, 12, PAPER, GREY)
    p.text("?", 8, 12, 10.5, GREY)


def delete(p):
    p.bar(3, 4, 10, 1)
    p.bar(6, 2, 4, 2)
    p.box(4, 5, 8, 10, TINT)
    p.bar(6, 7, .8, 6)
    p.bar(9, 7, .8, 6)


def new_field(p):
    p.box(0, 3, 13, 7)
    p.bar(2, 6, 5, 1, GREY)
    badge(p, GREEN, "plus")


def hub(p):
    for x, y in ((3, 3.4), (13, 3.4), (3, 12.6), (13, 12.6)):
        p.line([(8, 8), (x, y)], INK, 1)
        p.disc(x, y, 2, TINT, INK, .8)
    p.disc(8, 8, 3.2, ACCENT, INK, .8)


def email(p):
    envelope(p)


def server(p):
    for y in (1, 6, 11):
        p.box(2, y, 12, 4, TINT)
        p.bar(4, y + 1.5, 1, 1, GREEN)
        p.bar(7, y + 1.5, 5, 1, GREY)


def cloud(p):
    p.curve((4, 13), [(0, 13, 0, 7.6, 4, 7.6), (4, 2.4, 11, 2, 11.6, 6.6), (16.4, 6.4, 16.4, 13, 12, 13),
                      (9, 13, 7, 13, 4, 13)], INK, 1, TINT)
    arrow(p, 8, 12, 8, 7, GREEN, 1.6, 2.2)


def dimensions(p, x, y, height=None):
    """Marks the width, and the height if there is one, of the module whose upper left corner is at x, y."""
    for edge in (x, x + 1):
        p.line([(edge, y - 2), (edge, y - .5)], RED, .3)
    p.text("X", x + .5, y - 2.6, 2.4, RED)
    if height:
        for edge in (y, y + height):
            p.line([(x - 2, edge), (x - .5, edge)], RED, .3)
        p.text("Y", x - 3.2, y + height / 2 + .9, 2.4, RED)


def bars_with_dimensions(p):
    for row, widths in enumerate(((1, 1, 2, 3, 1, 2, 2, 1, 1, 2), (1, 2, 2, 1, 1, 1, 3, 1, 2, 2),
                                  (3, 1, 1, 1, 2, 1, 1, 3, 1, 2))):
        x = 6
        for i, width in enumerate(widths):
            if i % 2 == 0:
                p.bar(x, 5 + 4 * row, width, 4)
            x += width
    dimensions(p, 6, 5, 4)


def squares_with_dimension(finder):
    def draw(p):
        pattern = ["1111111010110", "1000001001010", "1011101011100", "1011101010011", "1011101001101",
                   "1000001010010", "1111111010101", "0000000011010", "1101011001101", "0110100110010",
                   "1010011011011"] if finder else \
                  ["1010101010101", "1011001101100", "1100110010011", "1010011101100", "1101100010111",
                   "1011010110010", "1100101001101", "1011100111010", "1001011010011", "1110010101100",
                   "1111111111111"]
        for y, row in enumerate(pattern):
            for x, dark in enumerate(row):
                if dark == "1":
                    p.bar(6 + x, 5 + y, 1, 1)
        dimensions(p, 6, 5)
    return draw


def large_form(title, rows, color):
    """A whole form, drawn small: 185 by 166 pixels on a grid of as many units."""
    def draw(p, chosen):
        p.box(0, 0, 185, 166, TINT if chosen else PAPER, ACCENT if chosen else GREY)
        p.box(34, 8, 117, 150, PAPER, GREY)
        p.bar(35, 9, 115, 22, color)
        p.text(title, 92.5, 24, 11, PAPER)
        y = 40
        for row in rows:
            if row == "field":
                p.bar(43, y, 26, 3, GREY)
                p.box(76, y - 4, 66, 11, TINT, GREY)
            elif row == "choice":
                for x in (46, 70, 94, 118):
                    p.disc(x + 2, y + 2, 4, PAPER, INK, 1)
                    p.bar(x + 9, y + 1, 10, 2, GREY)
                p.disc(96, y + 2, 2, color)
            elif row == "text":
                p.bar(43, y, 40, 3, GREY)
                p.box(43, y + 6, 99, 22, TINT, GREY)
                y += 18
            elif row == "button":
                p.bar(76, y, 33, 11, color)
                p.bar(84, y + 4, 17, 3, PAPER)
            y += 17
    return draw


REGISTRATION = large_form("Registration", ["field", "field", "field", "choice", "field", "button"], ACCENT)
FEEDBACK = large_form("Feedback", ["field", "choice", "choice", "text", "button"], BLUE)

ICONS = {
    "A_Barcode_Lg_N A_Barcode_Sm_N": barcode,
    "A_Button_Lg_N A_Button_Sm_N": button,
    "A_CheckBox_Lg_N A_CheckBox_Sm_N A_CheckboxOn_Sm_N": check_box,
    "A_CheckboxOff_Sm_N": empty_check_box,
    "A_ComboBox_Lg_N A_ComboBox_Sm_N": combo_box,
    "A_DigitalSignature_Lg_N A_DigitalSignature_Sm_N": signature_field,
    "A_ListBox_Lg_N A_ListBox_Sm_N": list_box,
    "A_RadioButton_Lg_N A_RadioButton_Sm_N": radio_button,
    "A_RadioButtonGroup_16x16_N": radio_button_group,
    "A_TextInput_Lg_N A_TextInput_Sm_N": text_field,
    "QV_AddNewFields_Sm_N": new_field,
    "C_Unknown_Md_N": unknown,

    "C_TextBold_N": letter("B"),
    "C_TextItalic_N": letter("I", italic=True),
    "C_TextStrike_N": letter("S", struck=True),
    "C_TextLeft_N": aligned((2, 12), (2, 7), (2, 10), (2, 5)),
    "C_TextCenter_N": aligned((2, 12), (5, 6), (3, 10), (6, 4)),
    "C_TextRight_N": aligned((2, 12), (7, 7), (4, 10), (9, 5)),
    "C_TextJustify_N": aligned((2, 12), (2, 12), (2, 12), (2, 12)),
    "C_TextAbove_N": placed(4),
    "C_TextMiddle_N": placed(6.5),
    "C_TextBelow_N": placed(9),
    "C_TextBoldB_N": pressed(letter("B")),
    "C_TextItalicB_N": pressed(letter("I", italic=True)),
    "C_TextStrikeB_N": pressed(letter("S", struck=True)),
    "C_TextLeftB_N": pressed(aligned((2, 12), (2, 7), (2, 10), (2, 5))),
    "C_TextCenterB_N": pressed(aligned((2, 12), (5, 6), (3, 10), (6, 4))),
    "C_TextRightB_N": pressed(aligned((2, 12), (7, 7), (4, 10), (9, 5))),
    "C_TextJustifyB_N": pressed(aligned((2, 12), (2, 12), (2, 12), (2, 12))),
    "C_TextAboveB_N": pressed(placed(4)),
    "C_TextMiddleB_N": pressed(placed(6.5)),
    "C_TextBelowB_N": pressed(placed(9)),
    "C_TextSeparator_N": separator,
    "C_TextUnderDouble_Md_N": letter("ab", [(2, 11.5, 12), (2, 13.5, 12)]),
    "C_TextUnderWord_Md_N": letter("a b", [(1, 11.5, 5.5), (9.5, 11.5, 5.5)]),
    "C_TextUnderDWord_Md_N": letter("a b", [(1, 11.5, 5.5), (9.5, 11.5, 5.5), (1, 13.5, 5.5), (9.5, 13.5, 5.5)]),
    "QV_LRParagraph_Lg_N": paragraph_direction(True),
    "QV_RLParagraph_Lg_N": paragraph_direction(False),
    "QV_LRTextDirect_Lg_N": text_direction(True),
    "QV_RLTextDirect_Lg_N": text_direction(False),
    "C_ArabicIndic_Lg_N": arabic_digits,
    "QV_InsertBulletedList_Md_N": bulleted_list,
    "QV_InsertNumberedList_Md_N": numbered_list,
    "QV_IndentDecrease_Lg_N": indent(False),
    "QV_IndentIncrease_Lg_N": indent(True),
    "QV_Link_Lg_N": link,

    "C_FormsTask_Lg_N QV_Form_Lg_N C_MDCE_Form_Md_N": form,
    "C_FormTaskDesign_Xl_N": form_and_ruler,
    "C_FormTaskTypeWriter_Xl_N": typed_form,
    "A_EditInFormwright_Lg_N A_EditInFormwright_Sm_N": form_and_pencil,
    "A_CloseFormEditing_16x16_N": with_badge(form, RED, "cross"),
    "A_CreateNewForm_Lg_N A_CreateNewForm_Sm_N": with_badge(form, GREEN, "plus"),
    "QV_CreateFormTemplate_Xl_N": template,
    "QV_CreateFormExisting_Xl_N": page_to_form,
    "QV_CreateFormScratchAndTemplate_Xl_N": blank_and_filled_form,
    "A_SinglePage_Sm_N": page,
    "QV_HighlightFields_Lg_N A_Highlight_Sm_N": highlighted_fields,
    "A_Preview_Lg_N A_Preview_Sm_N": previewed_form,
    "QV_SubmitForm_Lg_N": submitted_form,
    "C_MDCE_Return_Lg_N": returned_form,
    "A_DistributeForm_Lg_N A_DistributeForm_Sm_N": distributed_form,
    "A_TrackForms_Sm_N A_FormsTracker_Sm_N A_FormsTracker_Lg_N": tracked_forms,
    "A_CompileReturnedForms_Sm_N": compiled_forms,
    "A_ExportData_Sm_N": exported_data,
    "C_FormsNeedsAttention_N": with_badge(form, RED, "!"),
    "C_FormsInitiated_N": with_badge(form, GREEN, "arrow"),
    "C_FormsHistory_N": history,
    "C_FormsLibrary_N": library,
    "C_FormsSearch_N": search,
    "C_NoSave_Lg_N C_NoSave_Xl_N": unsaved,
    "QV_SendFormVellhub_Xl_N": hub,
    "QV_SendFormEmail_Xl_N": email,
    "QV_SendFormOtherServers_Xl_N": server,
    "QV_SendFormPellumoOnline_Xl_N QV_SendFormPellumoDotCom_Xl_N": cloud,

    "A_Sign_Lg_N": signing,
    "A_NavBarSign_Lg_N": signature_panel,
    "A_BlueSeal_Lg_N": seal,
    "C_DocumentSigned_Xl_N": signed_document,
    "C_IdentityUnknown_Xl_N": unknown_person,
    "C_IDUnknownMod_Xl_N": unknown_person_changed,
    "C_ValidityCross_XL_N": verdict(RED, "cross"),
    "C_VaildityQuestion_XL_N": verdict(YELLOW, "?"),
    "C_ValidityCheck_XL_N": verdict(GREEN, "check"),
    "C_ValidityCheck2_XL_N": verdict(BLUE, "check", ring=True),
    "A_SecurityValid_32x32_N": guarded(GREEN, "check"),
    "A_SecurityBad_32x32_N": guarded(RED, "cross"),
    "A_SecurityProblem_32x32_N": guarded(YELLOW, "!"),
    "A_SecurityCheckProgress_32x32_N": guarded(BLUE, "..."),
    "QV_XMLEncryptionSuccess_Lg_N": locked(False, True),
    "QV_XMLEncryptionFailure_Lg_N": locked(False, False),
    "QV_XMLDecryptionSuccess_Lg_N": locked(True, True),
    "QV_XMLDecryptionFailure_Lg_N": locked(True, False),

    "C_Alert_Xl_N QV_Alert_Xl_N": triangle,
    "C_Info_Xl_N": information,
    "A_Lightbulb_Lg_N": light_bulb,
    "QV_Delete_Sm_N": delete,
    "Odlb_eye1": lambda p: eye(p, open=False),
    "Odlb_eye2": eye,
}


def size_of(name):
    """From the name; toolbar buttons that give none are 20 pixels, the eyes of a list 16."""
    if exact := re.search(r"_(\d+)x(\d+)_", name):
        return int(exact[1]), int(exact[2])
    named = re.search(r"_(sm|md|lg|xl)_", name.lower())
    size = SIZES[named[1]] if named else 16 if name.startswith("Odlb") else 20
    return size, size


# The tip of the finger, where the cursor points, is at (6, 0).
POINTING_HAND = """
     ##
    #oo#
    #oo#
    #oo#
    #oo#
    #oo###
    #oo#oo###
 ## #oo#oo#oo##
#oo##oo#oo#oo#o#
#ooo#oooooooooo#
 #oo#oooooooooo#
  #oooooooooooo#
  #oooooooooooo#
   #oooooooooo#
   #oooooooooo#
    #oooooooo#
    #oooooooo#
    ##########
""".strip("\n").split("\n")


def draw_cursor(path):
    image = Image.new("LA", (16, len(POINTING_HAND)))
    for y, row in enumerate(POINTING_HAND):
        for x, pixel in enumerate(row):
            if pixel != " ":
                image.putpixel((x, y), (0 if pixel == "#" else 255, 255))
    image.save(path, optimize=True)


def main():
    for names, draw in ICONS.items():
        for name in names.split():
            picture = Picture(*size_of(name))
            draw(picture)
            picture.save(FOLDER / f"{name}.png")
    for name, draw in (("Registration", REGISTRATION), ("Feedback", FEEDBACK)):
        for state, chosen in (("N", False), ("R", True)):
            picture = Picture(185, 166, 166)
            draw(picture, chosen)
            picture.save(FOLDER / f"QV_{name}Form_185x166_{state}.png")
    for name, draw in (("XYDimension", bars_with_dimensions), ("QRCodeXDim", squares_with_dimension(True)),
                       ("DataMatrixXDim", squares_with_dimension(False))):
        picture = Picture(120, 102, 17)
        draw(picture)
        picture.save(FOLDER / f"{name}.png")
    draw_cursor(FOLDER.parent / "cursors" / "1000.png")


main()
