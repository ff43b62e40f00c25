#include "discrec/filesystems/item_names.h"

#include "foundation/texts/encodings.h"
#include "foundation/texts/format.h"
#include "platform/base/accents.h"

#include <algorithm>
#include <clocale>
#include <cwctype>
#include <span>
#include <unordered_map>
#include <unordered_set>

namespace {

// Of ".mp3" with its point; 0 when there is none, or when it is so long that it belongs to the title.
size_t ExtensionLength(std::u16string_view name, bool is_folder)
{
    constexpr size_t kLongest = 16;
    const size_t point = name.rfind(u'.');
    if (is_folder || point == name.npos || point == 0 || name.size() - point > kLongest)
        return 0;
    return name.size() - point;
}

// Cuts the title of a name, between whole characters, so that title, number and extension fit.
std::u16string FitName(std::u16string_view name, bool is_folder, unsigned number, size_t limit)
{
    std::u16string_view title = name.substr(0, name.size() - ExtensionLength(name, is_folder));
    std::u16string ending = LUTF8ToUTF16(number ? LFormat("_%u", number) : "");
    ending += name.substr(title.size());
    if (title.size() + ending.size() > limit) {
        title = title.substr(0, limit - ending.size());
        const bool ends_in_half_a_character = title.back() >= 0xD800 && title.back() < 0xDC00;
        title.remove_suffix(ends_in_half_a_character);
    }
    return std::u16string(title) + ending;
}

std::u16string ReplaceCharacters(std::u16string_view name, std::u16string_view forbidden)
{
    std::u16string result(name);
    for (char16_t& c : result) {
        if (c < 0x20 || forbidden.find(c) != forbidden.npos)
            c = u'_';
    }
    if (result.empty() || result == u"." || result == u"..")
        result.assign(std::max<size_t>(result.size(), 1), u'_');
    return result;
}

} // namespace

std::u16string IsoName(std::u16string_view name, bool is_folder, unsigned number)
{
    const size_t extension_length = ExtensionLength(name, is_folder);
    const size_t point = name.size() - extension_length;
    std::u16string result(name.empty() ? u"_" : name);
    for (size_t i = 0; i < result.size(); ++i) {
        char16_t& c = result[i];
        if (c >= u'a' && c <= u'z')
            c -= u'a' - u'A';
        else if (!(c >= u'A' && c <= u'Z') && !(c >= u'0' && c <= u'9') && i != point)
            c = u'_';
    }
    // A file without an extension still gets a point when it is recorded.
    result = FitName(result, is_folder, number, is_folder || extension_length ? 31 : 30);
    if (result.back() == u'.')
        result.pop_back();
    return result;
}

constexpr char16_t kForbiddenInJoliet[] = u"*/:;?\\";

std::u16string JolietLabel(std::u16string_view label)
{
    return label.empty() ? std::u16string() : FitName(ReplaceCharacters(label, kForbiddenInJoliet), true, 0, 16);
}

std::u16string JolietName(std::u16string_view name, bool is_folder, unsigned number)
{
    std::u16string result = FitName(ReplaceCharacters(name, kForbiddenInJoliet), is_folder, number, kLongestJolietName);
    // Systems leave points and blanks at the end out when they read, and then miss the file, or all in the folder.
    for (size_t i = result.size(); i-- > 0 && (result[i] == u'.' || result[i] == u' ');)
        result[i] = u'_';
    return result;
}

std::u16string UdfName(std::u16string_view name, bool is_folder, unsigned number)
{
    const bool is_latin1 = std::all_of(name.begin(), name.end(), [](char16_t c) { return c <= 0xFF; });
    return FitName(ReplaceCharacters(name, u"/"), is_folder, number, is_latin1 ? 254 : 127);
}

std::u16string DvdVideoName(std::u16string_view name, bool is_folder, unsigned number)
{
    const std::u16string capital = IsoName(name, is_folder, 0);
    const bool is_known = capital.starts_with(u"VIDEO_TS") || capital.starts_with(u"VTS_") || capital == u"AUDIO_TS";
    return UdfName(is_known ? capital : name, is_folder, number);
}

std::u16string BluRayVideoName(std::u16string_view name, bool is_folder, unsigned number)
{
    constexpr const char16_t* kFolders[] = {
        u"BDMV", u"CERTIFICATE", u"PLAYLIST", u"CLIPINF", u"STREAM", u"AUXDATA", u"BDJO", u"JAR"};
    constexpr const char16_t* kFiles[] = {u"index.bdmv", u"MovieObject.bdmv"};
    constexpr std::u16string_view kExtensions[] = {u".bdmv", u".mpls", u".clpi", u".m2ts", u".bdjo", u".jar"};
    const std::u16string small = InSmallLetters(std::u16string(name));
    std::u16string known(name);
    for (const char16_t* const other : is_folder ? std::span<const char16_t* const>(kFolders) : kFiles)
        if (InSmallLetters(other) == small)
            known = other;
    for (const std::u16string_view extension : kExtensions)
        if (!is_folder && small.ends_with(extension))
            known.replace(known.size() - extension.size(), extension.size(), extension);
    return UdfName(known, is_folder, number);
}

// ISO 9660 compares titles first, then extensions: a point counts less than any other character.
static bool IsBefore(const NamedItem& a, const NamedItem& b)
{
    const auto weight = [](char16_t c) { return c == u'.' ? 0 : c; };
    return std::lexicographical_compare(a.name.begin(), a.name.end(), b.name.begin(), b.name.end(),
        [&](char16_t x, char16_t y) { return weight(x) < weight(y); });
}

std::u16string InSmallLetters(std::u16string name)
{
    static const locale_t letters = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    for (char16_t& c : name)
        c = letters ? char16_t(towlower_l(c, letters)) : c >= u'A' && c <= u'Z' ? c + 0x20 : c;
    return name;
}

// Files of old systems have names in other encodings, which nobody could guess any more from a row of U+FFFD.
static std::u16string ReadableName(const LFileSystemNode& node)
{
    if (LIsValidUTF8(node.Name()))
        return LUTF8ToUTF16(node.Name());
    std::string name; // part by part, because it may also be a long one that was cut within a character
    for (std::string_view rest = node.Name(); !rest.empty();) {
        const std::string_view next = rest.substr(0, LUTF8ByteCount(rest, 1));
        name += LAnyToUTF8(next);
        rest.remove_prefix(next.size());
    }
    return LUTF8ToUTF16(name);
}

// Gives the children of one folder names that differ.
static void NameChildren(std::span<NamedItem> children, const std::vector<ImageItem>& items, ItemNameRule rule)
{
    std::unordered_set<std::u16string> taken;
    const auto take = [&](const std::u16string& name) {
        if (rule != JolietName)
            return taken.insert(name).second;
        // Systems that read Joliet take "Disc" and "disc" for one file, and would show the same content for both. Some
        // join letters with the accents that a Mac writes behind them, and unpack one file over the other.
        const std::u16string small = InSmallLetters(name), joined = InSmallLetters(platform::joinAccents(name));
        if (taken.contains(small) || taken.contains(joined))
            return false;
        taken.insert({small, joined});
        return true;
    };

    std::vector<NamedItem*> changed;
    // A name that may stay as it is goes before one that comes to be the same only by a change.
    for (NamedItem& child : children) {
        const LFileSystemNode& node = *items[child.item].node;
        const std::u16string name = ReadableName(node);
        child.name = rule(name, node.IsFolder(), 0);
        if (child.name != name || !take(child.name))
            changed.push_back(&child);
    }

    std::unordered_map<std::u16string, unsigned> last_numbers;
    for (NamedItem* child : changed) {
        if (take(child->name))
            continue;
        const LFileSystemNode& node = *items[child->item].node;
        const std::u16string name = ReadableName(node);
        unsigned& number = last_numbers.try_emplace(child->name, 1).first->second;
        do
            child->name = rule(name, node.IsFolder(), ++number);
        while (!take(child->name));
    }
}

std::vector<NamedItem> NameItems(const std::vector<ImageItem>& items, ItemNameRule rule)
{
    std::vector<NamedItem> named(items.size());
    named[0].item = 0;
    uint32_t next = 1;
    for (uint32_t folder = 0; folder < named.size(); ++folder) {
        const ImageItem& item = items[named[folder].item];
        named[folder].first_child = next;
        for (uint32_t i = 0; i < item.child_count; ++i) {
            named[next + i].item = item.first_child + i;
            named[next + i].parent = folder;
        }
        const std::span<NamedItem> children(named.data() + next, item.child_count);
        NameChildren(children, items, rule);
        std::sort(children.begin(), children.end(), IsBefore);
        next += item.child_count;
    }
    return named;
}
