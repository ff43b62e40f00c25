#include "platform/graphics/installed_fonts.h"

#include <QString>
#include <fontconfig/fontconfig.h>
#include <functional>
#include <map>
#include <memory>
#include <mutex>

namespace platform {

namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

const FcChar8* toFc(const std::string& text)
{
    return reinterpret_cast<const FcChar8*>(text.c_str());
}

std::optional<InstalledFont> describe(FcPattern* pattern)
{
    FcChar8* family = nullptr;
    if (FcPatternGetString(pattern, FC_FAMILY, 0, &family) != FcResultMatch)
        return std::nullopt;
    InstalledFont font{reinterpret_cast<const char*>(family)};
    int weight = FC_WEIGHT_REGULAR, slant = FC_SLANT_ROMAN;
    FcPatternGetInteger(pattern, FC_WEIGHT, 0, &weight);
    FcPatternGetInteger(pattern, FC_SLANT, 0, &slant);
    font.weight = FcWeightToOpenType(weight);
    font.italic = slant != FC_SLANT_ROMAN;
    return font;
}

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
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcValue value;
    FcValueBinding binding;
    for (int i = 0; FcPatternGetWithBinding(pattern.get(), FC_FAMILY, i, &value, &binding) == FcResultMatch; ++i) {
        const std::string family = reinterpret_cast<const char*>(value.u.s);
        if (binding != FcValueBindingWeak && isFamily(family))
            return family;
    }
    return std::nullopt;
}

std::optional<InstalledFont> search(const std::string& name)
{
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
    const auto [entry, is_new] = known.by_name.try_emplace(name);
    if (is_new)
        entry->second = search(name);
    return entry->second;
}

std::optional<InstalledFont> readFontFile(const std::string& path)
{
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

// Each character with its bytes in the text.
static void visitCharacters(std::string_view text, const std::function<void(FcChar32, std::string_view)>& visit)
{
    FcChar32 character = 0;
    while (!text.empty()) {
        const int size = FcUtf8ToUcs4(reinterpret_cast<const FcChar8*>(text.data()), &character, int(text.size()));
        if (size <= 0)
            return;
        visit(character, text.substr(0, size_t(size)));
        text.remove_prefix(size_t(size));
    }
}

std::string findFontFile(const std::string& name, bool bold, bool italic, std::string_view text)
{
    const std::unique_ptr<FcCharSet, decltype(&FcCharSetDestroy)> characters(FcCharSetCreate(), FcCharSetDestroy);
    visitCharacters(text, [&](FcChar32 character, std::string_view) { FcCharSetAddChar(characters.get(), character); });

    const auto font = findInstalledFont(name);
    const Pattern pattern(FcPatternCreate(), FcPatternDestroy);
    FcPatternAddString(pattern.get(), FC_FAMILY, toFc(font ? font->family : name));
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(pattern.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddCharSet(pattern.get(), FC_CHARSET, characters.get());
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
    FcResult result;
    const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> found(
        FcFontSort(nullptr, pattern.get(), FcFalse, nullptr, &result), FcFontSetDestroy);
    const auto count_missing = [&](const FcPattern* font) {
        FcCharSet* has = nullptr;
        FcPatternGetCharSet(font, FC_CHARSET, 0, &has);
        return has ? FcCharSetSubtractCount(characters.get(), has) : FcCharSetCount(characters.get());
    };
    const auto read = [](const FcPattern* font, const char* property) {
        FcChar8* value = nullptr;
        FcPatternGetString(font, property, 0, &value);
        return std::string(value ? reinterpret_cast<const char*>(value) : "");
    };
    // Everybody can read TrueType.
    for (int i = 0; found && i < found->nfont; i++)
        if (read(found->fonts[i], FC_FONTFORMAT) == "TrueType" &&
            count_missing(found->fonts[i]) <= count_missing(found->fonts[0]))
            return read(found->fonts[i], FC_FILE);
    return found && found->nfont > 0 ? read(found->fonts[0], FC_FILE) : "";
}

std::string joinAccents(std::string_view text)
{
    return QString::fromUtf8(text).normalized(QString::NormalizationForm_C).toStdString();
}

std::string keepCharactersOfFont(const std::string& path, std::string_view text)
{
    int count = 0;
    const Pattern font(FcFreeTypeQuery(toFc(path), 0, nullptr, &count), FcPatternDestroy);
    FcCharSet* has = nullptr;
    if (!font || FcPatternGetCharSet(font.get(), FC_CHARSET, 0, &has) != FcResultMatch)
        return std::string(text);
    std::string kept;
    visitCharacters(text, [&](FcChar32 character, std::string_view bytes) {
        if (FcCharSetHasChar(has, character))
            kept += bytes;
    });
    return kept;
}

} // namespace platform
