#pragma once

#include <string>
#include <string_view>

// What a file is by its extension, for the whole program.
enum class LFileKind {
    Unknown, // only its content tells
    Song,
    RareSong,  // of few programs; others mean something else by the extension
    Recording, // usually a song, but now and then a film
    RawSound,  // samples that don't tell how they are to be read; also a film now and then
    Film,
    DvdTables, // beside the films of a DVD
    Picture,
    DiscImage,
    Project,
    WebFilm, // is played, but goes on no disc
    NoFilm,  // but perhaps a song: "Our Song - www.example.com"
    NoMedia, // whatever is in it
};

LFileKind LGetFileKind(std::string_view path);

// "*.iso,*.img", as file panels want them.
std::string LGetFilePatterns(LFileKind kind);

// Photos and films. Cameras call their next ones the same, and so do scanners, which write ".pdf", too.
bool LMayComeFromCamera(std::string_view path);
bool LMayBeScan(std::string_view path); // or from a camera
bool LNameRecurs(std::string_view path); // or is a song, which has a number in its album

// Photos, songs, films, and what office programs, calendars and password safes write. A computer that loses its power
// soon after they were copied has their names without their content.
bool LHasAlwaysContent(std::string_view path);
