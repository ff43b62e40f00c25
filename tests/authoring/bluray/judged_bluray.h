#pragma once

#include "authoring/authored_disc.h"
#include "foundation/texts/format.h"
#include "support/command.h"

#include <regex>

// Fills the screen, so that the mean colour is that of the film.
inline TitleItem MakeWideFilm(Film film, int first_second = 0)
{
    film.size = {192, 108};
    return MakeFilm(film, first_second);
}

// What the judges say of a Blu-ray disc. Films have seconds of different brightness: the judges tell the colour, this
// class the second.
class BlurayDisc : public AuthoredDisc {
public:
    BlurayDisc() : AuthoredDisc(LMovieAuthor::Kind::BluRay) {}

    std::string Judge() const
    {
        const std::string titles = OutputOf(BLURAY_TITLES " " + GetImage() + " || true");
        return std::regex_replace(NameSeconds(titles), std::regex("[0-9]+ packets, "), "");
    }

    // Plays the disc from the start and presses keys: "down enter".
    std::string Play(const std::string& keys) const
    {
        const std::string pictures = GetImage() + ".pictures";
        const std::string seen = OutputOf(BLURAY_MENU " " + GetImage() + " " + pictures + " " + keys + " || true");
        return std::regex_replace(
            NameSeconds(seen), std::regex(", " + pictures + "/[0-9]+.png|title [0-9]+ playlist |chapter [0-9]+, "), "");
    }

private:
    static std::string NameSeconds(std::string text)
    {
        std::smatch color;
        while (std::regex_search(text, color, std::regex("picture #..(..).."))) {
            const int luma = 16 + std::stoi(color[1], nullptr, 16) * 219 / 255;
            text.replace(color.position(), color.length(), LFormat("second %d", (luma - 20) / 10));
        }
        return text;
    }
};
