#pragma once

#include "authoring/authored_disc.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/format.h"
#include "support/command.h"

struct Format {
    bool is_pal = true;
    bool is_widescreen = false;
    bool is_two_pass = false;
};

inline void SetFormat(const Format& format)
{
    VideoOutputSettings settings(VideoFormat::Vob);
    settings.vob.pal = format.is_pal;
    settings.vob.widescreen = format.is_widescreen;
    settings.vob.two_pass = format.is_two_pass;
    settings.Save();
}

// What the judges say of a DVD.
class Disc : public AuthoredDisc {
public:
    explicit Disc(const Format& format) : AuthoredDisc(LMovieAuthor::Kind::Dvd) { SetFormat(format); }
    ~Disc() { SetFormat({}); } // for the next test

    std::string Walk() const { return OutputOf(DVD_WALK " " + GetImage() + " || true"); }
    std::string CheckTables() const
    {
        return OutputOf(DVD_TABLES " " + GetImage() + " || true") + OutputOf(DVD_TABLES " " + GetFolder() + " || true");
    }

    // The second of its film that is seen where playback lands, as "title 1 chapter 2: 45" for the third.
    std::string LookAtPictures() const { return OutputOf(DVD_PICTURES " " DVD_WALK " " + GetFolder()); }
};
