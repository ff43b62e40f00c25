"""Draws one of the scenes of canvas_test.cpp with cairo: scenes.py SCENE OUTPUT, 100 x 100 raw BGRA pixels."""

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


surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, 100, 100)
context = cairo.Context(surface)
context.set_source_rgba(1, 1, 1, 1)
context.paint()
context.set_line_width(1)
globals()[sys.argv[1]](context)
surface.flush()
with open(sys.argv[2], "wb") as output:
    output.write(surface.get_data())
