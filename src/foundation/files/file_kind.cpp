/*
 * Tells what a file is from its extension alone, without opening it. One table of kinds, with
 * their extensions written as text, is turned by the compiler into a sorted array, in which a
 * lookup is a binary search; the patterns for file panels are read from the same table in its
 * written order. The questions further down build on the lookup and add short lists of their own.
 */
#include "foundation/files/file_kind.h"

#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <array>

using enum LFileKind;

// Those come first that people know: file panels may show them. What isn't here is opened to see what it is: a film of
// a video CD is called ".dat" as many other files are, and web radio may be saved as ".m3u".
static constexpr struct {
    LFileKind kind;
    // Lower case, each with its dot, and one space between two: the dots are counted, the spaces
    // split the text, and lookups come in lower case.
    std::string_view extensions;
} kKinds[] = {
    {Song, ".mp3 .wav .flac .ogg .m4a .aac .wma .aiff .opus .ac3 .act .aif .aifc .amr .ape .au .caf .dct .dss .dts "
           ".dvf .dvs .gsm .m4b .m4r .mid .midi .mka .moh .mp2 .mpc .mpga .msv .oga .ra .ram .shn .spx .tta .voc .w64 "
           ".wv"},
    {RareSong, ".8svx .al .amb .amr-nb .amr-wb .avr .cdda .cdr .cvs .cvsd .cvu .dvms .f32 .f4 .f64 .f8 .fap .fssd "
               ".gsrt .hcom .htk .ima .ircam .la .lpc .lpc10 .lu .mat .mat4 .mat5 .maud .nist .paf .prc .pvf .s1 .s16 "
               ".s2 .s24 .s3 .s32 .s4 .s8 .sb .sd2 .sds .sf .sl .smp .sndr .sndt .sou .sox .sph .sw .txw .u1 .u16 .u2 "
               ".u24 .u3 .u32 .u4 .u8 .ub .ul .uw .vms .vorbis .wavpcm .wve .xa .xi"},
    {Recording, ".aud .aup .cda .dart .ds2 .mp1 .qcp .rcd .rec .rmj .smf"},
    {RawSound, ".raw .snd .vox"},
    {Film, ".mp4 .mkv .avi .mov .mpg .mpeg .wmv .webm .vob .264 .3g2 .3gp .3gpp .amv .asf .bik .dav .div .divx .dv "
           ".dvr-ms .evo .f4v .flc .flv .h264 .hdmov .hevc .k3g .kmv .m1v .m2p .m2t .m2ts .m2v .m4v .mjpeg .mod .moov "
           ".mp4v .mpe .mqv .mts .mtv .mxf .nsv .nut .ogm .ogv .rm .rmvb .rv .thp .tod .ts .ts4 .vro .wtv .xmv .xvid "
           ".y4m"},
    {DvdTables, ".ifo .bup"},
    {Picture, ".jpg .png .gif .bmp .pcx .pnm .ras"},
    {DiscImage, ".iso .img"},
    {Project, ".ovp"},
    {WebFilm, ".swf"},
    {NoFilm, ".com .spj .vpj .wpp"},
    {NoMedia, ".db .dll .exe .htm .html .ini .pcm .pdf .txt .zip"},
};

struct Extension {
    std::string_view text;
    LFileKind kind;
};

// One dot stands for one extension: ".iso .img" counts as 2. One with two dots would leave an
// empty entry in the array.
static constexpr size_t CountExtensions()
{
    size_t count = 0;
    for (const auto& row : kKinds)
        count += std::ranges::count(row.extensions, '.');
    return count;
}

static constexpr auto kByExtension = [] {
    std::array<Extension, CountExtensions()> all;
    auto next = all.begin();
    for (auto [kind, extensions] : kKinds)
        while (!extensions.empty()) {
            *next = {extensions.substr(0, extensions.find(' ')), kind};
            // The space goes with its extension, but there is none behind the last one. Of ".iso
            // .img", 5 characters go first, and then the 4 that are left, not 5.
            extensions.remove_prefix(std::min(next->text.size() + 1, extensions.size()));
            next++;
        }
    std::ranges::sort(all, {}, &Extension::text);
    return all;
}();
// Equal texts are neighbours once they are sorted. Of two, a lookup would find only the first.
static_assert(std::ranges::adjacent_find(kByExtension, {}, &Extension::text) == kByExtension.end(),
    "An extension stands in one row only.");

LFileKind LGetFileKind(std::string_view path)
{
    const std::string extension = LStrToLower(LGetFileExtension(path));
    // This is the first entry that isn't below the extension, and may be another one: ".jpeg"
    // lands on ".jpg". Hence the comparison, which makes it Unknown.
    const auto found = std::ranges::lower_bound(kByExtension, extension, {}, &Extension::text);
    return found == kByExtension.end() || found->text != extension ? Unknown : found->kind;
}

// Rewrites the row of the kind letter by letter, so that the order stays that of the table.
// Unknown has no row and gives an empty string.
std::string LGetFilePatterns(LFileKind kind)
{
    std::string patterns;
    for (const auto& row : kKinds)
        if (row.kind == kind)
            for (const char c : row.extensions)
                patterns += c == '.' ? "*." : c == ' ' ? "," : std::string(1, c);
    return patterns;
}

bool LMayComeFromCamera(std::string_view path)
{
    // The table has none of these, so their kind is Unknown and they must be compared by name.
    constexpr std::string_view kPhotos[] = {".jpeg", ".heic", ".heif", ".avif", ".tif", ".tiff", ".dng", ".3fr", ".arw",
        ".cr2", ".cr3", ".crw", ".erf", ".gpr", ".iiq", ".kdc", ".mrw", ".nef", ".nrw", ".orf", ".pef", ".raf", ".rw2",
        ".rwl", ".sr2", ".srf", ".srw", ".x3f"};
    const LFileKind kind = LGetFileKind(path);
    return kind == Picture || kind == Film ||
           std::ranges::find(kPhotos, LStrToLower(LGetFileExtension(path))) != std::end(kPhotos);
}

bool LNameRecurs(std::string_view path)
{
    return LMayComeFromCamera(path) || LGetFileKind(path) == Song;
}

bool LMayBeScan(std::string_view path)
{
    return LMayComeFromCamera(path) || LStrToLower(LGetFileExtension(path)) == ".pdf";
}

bool LHasAlwaysContent(std::string_view path)
{
    // Of these the table knows only ".pdf", as NoMedia. That kind can't answer here, since ".txt"
    // and ".exe" have it, too.
    constexpr std::string_view kOthers[] = {".pdf", ".odt", ".ods", ".odp", ".doc", ".docx", ".xls", ".xlsx", ".ppt",
        ".pptx", ".gnucash", ".ics", ".kdb", ".kdbx", ".psd", ".sqlite", ".sqlite3", ".vcf", ".xcf"};
    return LMayComeFromCamera(path) || LGetFileKind(path) == Song ||
           std::ranges::find(kOthers, LStrToLower(LGetFileExtension(path))) != std::end(kOthers);
}
