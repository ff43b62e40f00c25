#pragma once

#include <string>
#include <vector>

// How the files of a DVD's VIDEO_TS folder belong together: VIDEO_TS.VOB and VTS_01_0.VOB hold menus, and a film that
// is longer than a file goes on from VTS_01_1.VOB to VTS_01_9.VOB.

bool IsDvdMenuFile(const std::string& path);

// The first file of the film that this one goes on with; empty for all others.
std::string FindFirstDvdFile(const std::string& path);

// What has to be read behind a first file.
std::vector<std::string> FindFurtherDvdFiles(const std::string& path);

// "VTS_01_2.VOB" when the film of "VTS_01_1.VOB" goes on in "VTS_01_3.VOB", but that one isn't there. Else empty.
std::string FindMissingDvdFile(const std::string& path);

// Whether less of the film of "VTS_01_1.VOB" is there than its tables, "VTS_01_0.IFO" beside it, tell of: somebody
// copied the folder in part.
bool IsDvdFilmCut(const std::string& path);

// The path of the film or menu, given that of any file in a VIDEO_TS folder, when the file or what lies beside it tells
// that some or all of it is missing. Else empty.
std::string FindCutDvdFilm(const std::string& path);
