#include "foundation/files/file_kind.h"

#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <map>

using enum LFileKind;

// Those come first that people know: file panels may show them. What isn't here is opened to see what it is: a film of
// a video CD is called ".dat" as many other files are, and web radio may be saved as ".m3u".
static constexpr struct {
    LFileKind kind;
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

static std::map<std::string_view, LFileKind> IndexByExtension()
{
    std::map<std::string_view, LFileKind> index;
    for (auto [kind, extensions] : kKinds)
        while (!extensions.empty()) {
            const std::string_view extension = extensions.substr(0, extensions.find(' '));
            index[extension] = kind;
            extensions.remove_prefix(std::min(extension.size() + 1, extensions.size()));
        }
    return index;
}

LFileKind LGetFileKind(std::string_view path)
{
    static const std::map<std::string_view, LFileKind> index = IndexByExtension();
    const auto found = index.find(LStrToLower(LGetFileExtension(path)));
    return found == index.end() ? Unknown : found->second;
}

std::string LGetFilePatterns(LFileKind kind)
{
    std::string patterns;
    for (const auto& row : kKinds)
        if (row.kind == kind)
            for (const char c : row.extensions)
                patterns += c == '.' ? "*." : c == ' ' ? "," : std::string(1, c);
    return patterns;
}
