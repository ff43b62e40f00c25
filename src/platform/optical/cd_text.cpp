#include "platform/optical/cd_text.h"

#include "platform/base/letters.h"
#include "platform/optical/libburn.h"

#include <algorithm>
#include <iterator>
#include <string_view>

namespace platform {

using namespace burn;

namespace {

enum PackType { kTitle = 0x80, kPerformer = 0x81, kGenre = 0x87 };
constexpr int kLanguage = 0;

template<class Object, class Function>
void setText(Object* object, Function set, PackType type, std::string text)
{
    set(object, kLanguage, type, nullptr, reinterpret_cast<unsigned char*>(text.data()), int(text.size() + 1), 0);
}

// Players that know genres go by the number.
std::string genreWithNumber(const std::string& genre)
{
    static const char* const kGenres[BURN_CDTEXT_NUM_GENRES] = {BURN_CDTEXT_GENRE_LIST};
    constexpr int kNotDefined = 1;
    const auto known = std::find_if(std::begin(kGenres), std::end(kGenres),
        [&genre](std::string_view name) {
            return std::ranges::equal(name, genre, {}, smallLetter<char>, smallLetter<char>);
        });
    const int number = known != std::end(kGenres) ? int(known - std::begin(kGenres)) : kNotDefined;
    return std::string{'\0', char(number)} + genre;
}

// Empty when there are too many.
std::vector<uint8_t> makePacks(const CdTexts& texts, bool has_titles, bool has_artists)
{
    constexpr size_t kPackSize = 18;
    OwnedSession session(burn_session_create());
    std::vector<OwnedTrack> tracks;
    for (const CdTexts::Entry& entry : texts.entries) {
        const bool is_album = &entry == &texts.entries.front();
        if (!is_album) {
            tracks.emplace_back(burn_track_create());
            burn_session_add_track(session.get(), tracks.back().get(), BURN_POS_END);
        }
        const auto set = [&](PackType type, const std::string& text) {
            is_album ? setText(session.get(), burn_session_set_cdtext, type, text)
                     : setText(tracks.back().get(), burn_track_set_cdtext, type, text);
        };
        if (has_titles)
            set(kTitle, entry.title);
        if (has_artists)
            set(kPerformer, entry.artist);
    }
    if (!texts.genre.empty())
        setText(session.get(), burn_session_set_cdtext, kGenre, genreWithNumber(texts.genre));

    unsigned char* packs = nullptr;
    int count = 0;
    if (burn_cdtext_from_session(session.get(), &packs, &count, 0) <= 0)
        return {};
    const std::vector<uint8_t> made(packs, packs + count * kPackSize);
    free(packs);
    return made;
}

} // namespace

std::vector<uint8_t> makeCdTextPacks(CdTexts& texts)
{
    const auto has = [&texts](std::string CdTexts::Entry::*text) {
        return std::ranges::any_of(texts.entries, [text](const CdTexts::Entry& entry) { return !(entry.*text).empty(); });
    };
    const bool has_titles = has(&CdTexts::Entry::title), has_artists = has(&CdTexts::Entry::artist);
    if ((!has_titles && !has_artists && texts.genre.empty()) || !startLibrary())
        return {};
    constexpr size_t kMostLetters = 255 * 12; // of all texts: whole books would be shortened for hours
    size_t longest = 0;
    const auto for_each = [&texts](auto&& visit) {
        visit(texts.genre);
        for (CdTexts::Entry& entry : texts.entries)
            visit(entry.title), visit(entry.artist);
    };
    for_each([&](std::string& text) {
        text.resize(std::min(text.size(), kMostLetters));
        longest = std::max(longest, text.size());
    });
    for (;; longest--) {
        std::vector<uint8_t> packs = makePacks(texts, has_titles, has_artists);
        if (!packs.empty() || longest == 0)
            return packs;
        for_each([longest](std::string& text) { text.resize(std::min(text.size(), longest - 1)); });
    }
}

} // namespace platform
