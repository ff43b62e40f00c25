"""The small files of a Blu-ray disc, as short as players take them. All numbers are big-endian.

A field that is 0 and has no comment is reserved.
"""
import struct

HDMV, BDJ = 1, 2  # what carries out a title: commands of MovieObject.bdmv, or a Java program


def number(value, size=4):
    return value.to_bytes(size, "big")


def block(content, size=4):
    """Most tables begin with the length of what follows."""
    return number(len(content), size) + content


def index(first_play, top_menu, titles):
    """index.bdmv: what comes after inserting the disc, what the menu key leads to, and the titles that a remote control
    can choose. Each is (HDMV, number of the movie object) or (BDJ, name of the .bdjo file)."""
    def entry(kind, target):
        interactive = 0x40 if kind == BDJ else 0  # of a title that shows a menu, not a film
        what = number(target, 2) + bytes(4) if kind == HDMV else target.encode() + bytes(1)
        return bytes([kind << 6, 0, 0, 0, kind - 1 << 7 | interactive, 0]) + what

    application = block(bytes(34))
    table = entry(*first_play) + entry(*top_menu) + number(len(titles), 2) + b"".join(entry(*title) for title in titles)
    return b"INDX0200" + number(40 + len(application)) + bytes(28) + application + block(table)


NOTHING = (HDMV, 0xffff)
PLAY_PLAYLIST, JUMP_TO_TITLE = 0x2280, 0x2180


def movie_objects(*objects):
    """MovieObject.bdmv: lists of commands, each (command, its number)."""
    table = bytes(4) + number(len(objects), 2)
    for commands in objects:
        table += b"\x80\0" + number(len(commands), 2)  # 80: resumes after the menu
        table += b"".join(struct.pack(">HHII", command, 0, value, 0) for command, value in commands)
    return b"MOBJ0200" + bytes(32) + block(table)


def java_object(jar, first_class, organisation, application):
    """00000.bdjo: which program of which .jar file starts, and that it may play every playlist."""
    def text(value):
        return block(value.encode(), 1) + bytes(1 - len(value) % 2)

    terminal = block(b"*****" + b"\x10" + bytes(4))  # any font; a picture of 1920 x 1080
    cache = block(b"\x01\0\x01" + jar.encode() + b"eng" + bytes(3))
    playlists = block(b"\0\x10\0\0")  # 10: all of them
    program = block(bytes(4) + b"\x10\0" + b"\0\x01\x01\0\0\0"  # for every player that has Java
                    + b"\x01\xf0" + bytes(2) + text("") + bytes(2)    # f0: ends with its title
                    + text(jar) + text("") + text(first_class) + text(""))
    programs = block(b"\x01\0" + b"\x01\x10" + number(organisation) + number(application, 2) + bytes(2) + program)
    keys = bytes(4)
    files = block(b".", 2) + bytes(1)  # everything on the disc may be read
    tables, places, at = b"", b"", 48
    for table in (terminal, cache, playlists, programs, keys, files):
        places += number(at)
        tables += table
        at += len(table)
    return b"BDJO0200" + places + bytes(16) + tables


def disc_id(organisation, disc):
    """CERTIFICATE/id.bdmv"""
    return b"BDID0200" + number(40) + bytes(28) + number(organisation) + number(disc, 16)
