/*
 * Passes a fixed table of notices, one row for each library or group of libraries, to
 * LRegisterComponentNotice. A row has two texts, one about the licence and one about the people,
 * which are registered together. The table stands in the order in which the notices are to be
 * shown, and RegisterLibraryNotices goes through it from the end to get that order.
 */
#include "services/library_notices.h"

#include "foundation/component_notices.h"

#include <ranges>

namespace {

// Both pointers lead to string literals, which last until the process ends, so nothing has to be
// freed or copied here.
struct LibraryNotice {
    // What the library does, its licence and its web address, each on a line of its own, with no
    // line break at the end. Literals that follow each other are joined with nothing between them,
    // so a space or "\n" at the seam has to stand inside the quotes.
    const char* licence;
    // The name and purpose on the first line, the people or the project on the second. A row for
    // several libraries repeats this after an empty line, as the last one does for Fontconfig and
    // the keyboard libraries.
    const char* people;
};

// After the copyright files of the Debian packages.
constexpr LibraryNotice kLibraries[] = {
    {"Qt 6 draws the windows.\n"
     "GNU Lesser General Public License, version 3, or GNU General Public License, version 2 or later.\n"
     "https://www.qt.io",
        "Qt 6, for the windows\nThe Qt Company and the contributors of the Qt Project"},
    {"libburn writes the discs.\nGNU General Public License, version 2 or later.\nhttps://www.libburnia-project.org",
        "libburn, for writing discs\nDerek Foreman, Ben Jansens, Mario Danic, Thomas Schmitt"},
    {"FFmpeg reads and encodes films and music.\n"
     "GNU Lesser General Public License, version 2.1 or later; some of its parts GNU General Public License, version 2 "
     "or later.\nhttps://ffmpeg.org",
        "FFmpeg, for films and music\nFabrice Bellard, Michael Niedermayer and the FFmpeg project"},
    {"LAME encodes MP3 files.\nGNU Lesser General Public License, version 2 or later.\nhttps://lame.sourceforge.io",
        "LAME, for MP3 files\nMike Cheng, Mark Taylor, Takehiro Tominaga, Robert Hegemann, Gabriel Bouvigne, Alexander "
        "Leidinger and the LAME project"},
    {"FluidSynth plays MIDI songs.\nGNU Lesser General Public License, version 2.1 or later.\n"
     "https://www.fluidsynth.org",
        "FluidSynth, for MIDI songs\nPeter Hanappe, Josh Green, Markus Nentwig and others"},
    {"The PulseAudio library brings the sound to the loudspeakers.\n"
     "GNU Lesser General Public License, version 2.1 or later.\nhttps://www.freedesktop.org/wiki/Software/PulseAudio",
        "PulseAudio, for sound\nLennart Poettering, Pierre Ossman"},
    {"OpenSSL keeps connections private.\nApache License, version 2.0.\nhttps://www.openssl.org",
        "OpenSSL, for private connections\nThe OpenSSL project"},
    {"zlib unpacks archives.\nzlib License.\nhttps://zlib.net", "zlib, for archives\nJean-loup Gailly, Mark Adler"},
    {"libjpeg-turbo reads and writes JPEG pictures. This software is based in part on the work of the Independent JPEG "
     "Group.\nIJG License and Modified BSD License.\nhttps://libjpeg-turbo.org",
        "libjpeg-turbo, for JPEG pictures\nThomas G. Lane, Guido Vollbeding, D. R. Commander and others"},
    {"libpng reads and writes PNG pictures.\nPNG Reference Library License, version 2.\nhttp://www.libpng.org",
        "libpng, for PNG pictures\nGlenn Randers-Pehrson, Cosmin Truta and the PNG Reference Library authors"},
    {"LibTIFF reads and writes TIFF pictures.\nLibTIFF License.\nhttps://libtiff.gitlab.io/libtiff",
        "LibTIFF, for TIFF pictures\nSam Leffler, Silicon Graphics, Inc."},
    {"libheif reads the pictures of phones.\nGNU Lesser General Public License, version 3 or later.\n"
     "https://github.com/strukturag/libheif",
        "libheif, for the pictures of phones\nDirk Farin, Joachim Bauch, struktur AG"},
    {"LibRaw reads the pictures of cameras.\n"
     "GNU Lesser General Public License, version 2.1, or Common Development and Distribution License, version 1.0.\n"
     "https://www.libraw.org",
        "LibRaw, for the pictures of cameras\nLibRaw LLC"},
    {"Fontconfig finds fonts, libX11, libxcb and libxkbcommon read the keyboard.\nMIT License and similar ones.\n"
     "https://www.freedesktop.org",
        "Fontconfig, for fonts\nKeith Packard\n\nlibX11, libxcb and libxkbcommon, for the keyboard\n"
        "The Open Group, Bart Massey, Jamey Sharp, Josh Triplett, Dan Nicholson and others"},
};

} // namespace

void RegisterLibraryNotices()
{
    // Qt 6, the first row, is registered last and so comes out on top. A new row needs no change
    // here; its place in the table is its place among these notices.
    for (const LibraryNotice& library : kLibraries | std::views::reverse) // the last registered is shown first
        LRegisterComponentNotice(library.licence, library.people);
}
