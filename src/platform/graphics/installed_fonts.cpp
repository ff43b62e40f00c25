/*
 * Answers from Fontconfig which installed font a name stands for, and what font a file holds. A
 * name goes through search, which tries the family, the full name, the PostScript name and last a
 * family of the same measures. Answers, including failures, are kept in one table behind a mutex.
 * After a font is added, forgetMissingFonts drops the failures so that those names are searched
 * again.
 */
#include "platform/graphics/installed_fonts.h"

#include <filesystem>
#include <fontconfig/fontconfig.h>
#include <map>
#include <memory>
#include <mutex>

namespace platform {

namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

// The pointer is good only while the string lives unchanged.
const FcChar8* toFc(const std::string& text)
{
    return reinterpret_cast<const FcChar8*>(text.c_str());
}

// Copies the family out, since the string belongs to the pattern, which callers destroy right
// afterwards.
std::optional<InstalledFont> describe(FcPattern* pattern)
{
    FcChar8* family = nullptr;
    if (FcPatternGetString(pattern, FC_FAMILY, 0, &family) != FcResultMatch)
        return std::nullopt;
    InstalledFont font{reinterpret_cast<const char*>(family)};
    // These stay in place when the pattern lacks the property. Fontconfig counts weights on its
    // own scale, where regular is 80 and becomes 400 below; any slant, oblique too, counts as
    // italic.
    int weight = FC_WEIGHT_REGULAR, slant = FC_SLANT_ROMAN;
    FcPatternGetInteger(pattern, FC_WEIGHT, 0, &weight);
    FcPatternGetInteger(pattern, FC_SLANT, 0, &slant);
    font.weight = FcWeightToOpenType(weight);
    font.italic = slant != FC_SLANT_ROMAN;
    return font;
}

// Lists fonts instead of matching them: FcFontMatch would offer the nearest font for any name,
// while a list stays empty when nothing has this value. The object set names the properties that
// describe reads; others would be absent from the results.
std::optional<InstalledFont> findByProperty(const char* property, const std::string& value)
{
    const Pattern wanted(FcPatternCreate(), FcPatternDestroy);
    FcPatternAddString(wanted.get(), property, toFc(value));
    const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> asked(
        FcObjectSetBuild(FC_FAMILY, FC_WEIGHT, FC_SLANT, nullptr), FcObjectSetDestroy);
    const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> found(
        FcFontList(nullptr, wanted.get(), asked.get()), FcFontSetDestroy);
    return found && found->nfont > 0 ? describe(found->fonts[0]) : std::nullopt;
}

bool isFamily(const std::string& name)
{
    return findByProperty(FC_FAMILY, name).has_value();
}

// Fontconfig puts names into the pattern beside the asked one: those of fonts with the same measures are bound as
// firmly as the name itself, everything else that might do is bound weakly.
std::optional<std::string> familyOfSameMeasures(const std::string& name)
{
    const Pattern pattern(FcPatternCreate(), FcPatternDestroy);
    FcPatternAddString(pattern.get(), FC_FAMILY, toFc(name));
    // Runs the configuration's substitution rules, which add the other names that the loop walks
    // through.
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcValue value;
    FcValueBinding binding;
    for (int i = 0; FcPatternGetWithBinding(pattern.get(), FC_FAMILY, i, &value, &binding) == FcResultMatch; ++i) {
        const std::string family = reinterpret_cast<const char*>(value.u.s);
        // The asked name is in this list as well, but search has already found that it is no
        // installed family. The first firmly bound family that is installed wins.
        if (binding != FcValueBindingWeak && isFamily(family))
            return family;
    }
    return std::nullopt;
}

std::optional<InstalledFont> search(const std::string& name)
{
    // Only the name is filled in here: a family has many faces, and the weight of whichever is
    // listed first should not decide the style.
    if (isFamily(name))
        return InstalledFont{name};
    for (const char* property : {FC_FULLNAME, FC_POSTSCRIPT_NAME})
        if (const auto font = findByProperty(property, name))
            return font;
    if (const auto family = familyOfSameMeasures(name))
        return InstalledFont{*family};
    return std::nullopt;
}

struct KnownFonts {
    std::mutex mutex;
    std::map<std::string, std::optional<InstalledFont>> by_name;
};

KnownFonts& knownFonts()
{
    static KnownFonts fonts;
    return fonts;
}

} // namespace

std::optional<InstalledFont> findInstalledFont(const std::string& name)
{
    KnownFonts& known = knownFonts();
    const std::lock_guard lock(known.mutex);
    // One lookup serves both cases: a new name gets an empty entry that search fills, a known one
    // keeps its answer, even if that is nothing. The mutex is held during the search and is not
    // recursive, so search must not come back here.
    const auto [entry, is_new] = known.by_name.try_emplace(name);
    if (is_new)
        entry->second = search(name);
    // Returned as a copy, because the entry may be erased once the lock is gone.
    return entry->second;
}

std::optional<InstalledFont> readFontFile(const std::string& path)
{
    // Taking an error code makes a missing or unreachable path count as no regular file instead of
    // throwing.
    std::error_code none;
    if (!std::filesystem::is_regular_file(path, none)) // a named pipe would keep us waiting for somebody who writes
        return std::nullopt;
    int count = 0;
    const Pattern font(FcFreeTypeQuery(toFc(path), 0, nullptr, &count), FcPatternDestroy);
    return font ? describe(font.get()) : std::nullopt;
}

void forgetMissingFonts()
{
    KnownFonts& known = knownFonts();
    const std::lock_guard lock(known.mutex);
    std::erase_if(known.by_name, [](const auto& entry) { return !entry.second; });
}

} // namespace platform
