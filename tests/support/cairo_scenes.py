"""Draws with cairo what a test has drawn: cairo_scenes.py SCENE OUTPUT, 100 x 100 raw BGRA pixels."""

import math
import sys

import cairo


def box(c):
    c.set_source_rgba(1, 0, 0, 1)
    c.rectangle(10, 10, 50, 30)
    c.fill()
    c.set_source_rgba(0, 0, 1, 128 / 255)
    c.rectangle(30.5, 20.25, 50, 60)
    c.fill()


def lines(c):
    c.set_source_rgba(0, 0, 0, 1)
    c.move_to(10.5, 10.5)
    c.line_to(90.5, 10.5)
    c.stroke()
    c.set_line_width(4)
    c.set_dash([8, 4, 2], 3)
    c.move_to(10, 30)
    c.line_to(90, 30)
    c.stroke()
    c.set_dash([])
    c.set_line_cap(cairo.LINE_CAP_SQUARE)
    c.move_to(20, 50)
    c.line_to(80, 80)
    c.stroke()
    c.set_line_cap(cairo.LINE_CAP_BUTT)
    c.rectangle(5, 40, 20, 50)
    c.stroke()


def ellipses(c):
    c.set_source_rgba(0, 128 / 255, 0, 1)
    for box in ((10, 10, 80, 40), (30, 20, 40, 60)):
        c.save()
        c.translate(box[0] + box[2] / 2, box[1] + box[3] / 2)
        c.scale(box[2] / 2, box[3] / 2)
        c.new_sub_path()
        c.arc(0, 0, 1, 0, 2 * math.pi)
        c.close_path()
        c.restore()
    c.set_fill_rule(cairo.FILL_RULE_EVEN_ODD)
    c.fill()


def linear(c):
    c.arc(50, 50, 40, 0, 2 * math.pi)
    c.clip()
    gradient = cairo.LinearGradient(20, 20, 80, 60)
    gradient.add_color_stop_rgba(0, 1, 0, 0, 1)
    gradient.add_color_stop_rgba(0.5, 1, 1, 0, 1)
    gradient.add_color_stop_rgba(0.5, 0, 0, 1, 1)
    gradient.add_color_stop_rgba(1, 0, 1, 1, 0)
    c.set_source(gradient)
    c.paint()


def radial(c):
    c.rectangle(5, 5, 90, 90)
    c.clip()
    c.translate(50, 40)
    c.scale(40, 20)
    gradient = cairo.RadialGradient(0, 0, 1, 0, 0, 0)
    gradient.add_color_stop_rgba(0, 0, 0, 0.2, 1)
    gradient.add_color_stop_rgba(0.25, 1, 0, 0, 1)
    gradient.add_color_stop_rgba(1, 1, 1, 1, 1)
    c.set_source(gradient)
    c.paint()


def transforms(c):
    c.set_source_rgba(0, 0, 1, 1)
    c.save()
    c.translate(50, 50)
    c.rotate(math.pi / 6)
    c.scale(2, 1)
    c.rectangle(-15, -15, 30, 30)
    c.fill()
    c.restore()
    c.set_source_rgba(1, 0, 0, 0.4)
    c.rectangle(0, 0, 50, 50)
    c.fill()


def ellipse_part(c, box, start, sweep):
    """Angles as one sees them, in degrees; cairo counts them on the circle that becomes the ellipse."""
    x, y, width, height = box
    sides = [math.radians(angle) for angle in (start, start + sweep)]
    first, last = (math.atan2(math.sin(a) / height, math.cos(a) / width) for a in sides)
    c.save()
    c.translate(x + width / 2, y + height / 2)
    c.scale(width / 2, height / 2)
    (c.arc if sweep > 0 else c.arc_negative)(0, 0, 1, first, last)
    c.restore()


def arcs(c):
    c.set_source_rgba(0, 0, 1, 1)
    ellipse_part(c, (5, 5, 60, 30), 30, 200)
    c.fill()
    ellipse_part(c, (60, 10, 30, 60), 0, -100)
    c.set_line_width(3)
    c.stroke()
    c.set_source_rgba(1, 0, 0, 1)
    c.move_to(10, 50)
    ellipse_part(c, (30, 50, 20, 20), -90, 90)
    c.line_to(50, 90)
    ellipse_part(c, (10, 70, 20, 20), 90, 90)
    c.fill()


surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, 100, 100)
context = cairo.Context(surface)
context.set_source_rgba(1, 1, 1, 1)
context.paint()
context.set_line_width(1)
globals()[sys.argv[1]](context)
surface.flush()
with open(sys.argv[2], "wb") as output:
    output.write(surface.get_data())
