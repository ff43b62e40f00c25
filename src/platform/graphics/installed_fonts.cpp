#include "platform/graphics/installed_fonts.h"

#include <fontconfig/fontconfig.h>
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

std::optional<InstalledFont> findByProperty(const char* property, const std::string& value)
{
    const Pattern wanted(FcPatternCreate(), FcPatternDestroy);
    FcPatternAddString(wanted.get(), property, toFc(value));
    const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> asked(
        FcObjectSetBuild(FC_FAMILY, FC_WEIGHT, FC_SLANT, nullptr), FcObjectSetDestroy);
    const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> found(
        FcFontList(nullptr, wanted.get(), asked.get()), FcFontSetDestroy);
    FcChar8* family = nullptr;
    if (!found || found->nfont == 0 || FcPatternGetString(found->fonts[0], FC_FAMILY, 0, &family) != FcResultMatch)
        return std::nullopt;

    InstalledFont font{reinterpret_cast<const char*>(family)};
    int weight = FC_WEIGHT_REGULAR, slant = FC_SLANT_ROMAN;
    FcPatternGetInteger(found->fonts[0], FC_WEIGHT, 0, &weight);
    FcPatternGetInteger(found->fonts[0], FC_SLANT, 0, &slant);
    font.weight = FcWeightToOpenType(weight);
    font.italic = slant != FC_SLANT_ROMAN;
    return font;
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

} // namespace

std::optional<InstalledFont> findInstalledFont(const std::string& name)
{
    static std::mutex mutex;
    static std::map<std::string, std::optional<InstalledFont>> known;
    const std::lock_guard lock(mutex);
    const auto [entry, is_new] = known.try_emplace(name);
    if (is_new)
        entry->second = search(name);
    return entry->second;
}

} // namespace platform
