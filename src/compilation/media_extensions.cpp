/*
 * Sorts files by their extension alone, without opening them. Each question lowers the extension
 * and looks for it in fixed lists, which share no entry, so at most one of the three answers is
 * yes. An extension that stands in none, such as ".docx", gets three times no: not being known as
 * non-media doesn't make a file music or film.
 */
#include "compilation/media_extensions.h"

#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <iterator>

// Entries need small letters and the point in front, here and in the lists below, or they never
// match.
static constexpr std::string_view kNonMedia[] = {".ini", ".db", ".zip", ".pdf", ".dll", ".exe", ".iso", ".img", ".txt",
    ".bmp", ".jpg", ".htm", ".html", ".png", ".gif", ".pcm", ".pcx", ".pnm", ".ras", ".swf"};

static constexpr std::string_view kAudio[] = {".mp3", ".wav", ".wma", ".flac", ".ogg", ".au", ".aac", ".aiff", ".amr",
    ".m4a", ".ape", ".msv", ".mid", ".dvf", ".dvs", ".dss", ".voc", ".shn", ".mpc", ".spx", ".moh", ".act", ".ram",
    ".dct", ".m4r", ".opus", ".aif", ".aifc", ".m4b", ".ac3", ".dts", ".mka", ".oga", ".mpga", ".tta", ".midi", ".ra"};

// Kinds of sound files that few programs write.
static constexpr std::string_view kRareAudio[] = {".f32", ".f64", ".s8", ".s16", ".s24", ".s32", ".u8", ".u16", ".u24",
    ".u32", ".ul", ".al", ".lu", ".la", ".f4", ".f8", ".s1", ".s2", ".s3", ".s4", ".u1", ".u2", ".u3", ".u4", ".sb",
    ".sw", ".sl", ".ub", ".uw", ".8svx", ".amb", ".amr-nb", ".amr-wb", ".snd", ".avr", ".caf", ".cdda", ".cdr", ".cvsd",
    ".cvs", ".cvu", ".dat", ".dvms", ".vms", ".fap", ".paf", ".fssd", ".gsrt", ".gsm", ".hcom", ".htk", ".ircam",
    ".ima", ".lpc", ".lpc10", ".mat", ".mat4", ".mat5", ".m3u", ".maud", ".mp2", ".nist", ".vorbis", ".pls", ".prc",
    ".pvf", ".sd2", ".sds", ".sf", ".sph", ".smp", ".sndr", ".sndt", ".sou", ".sox", ".txw", ".vox", ".w64", ".wavpcm",
    ".wv", ".wve", ".xa", ".xi"};

static constexpr std::string_view kFilms[] = {".264", ".3g2", ".3gp", ".3gpp", ".amv", ".asf", ".avi", ".dav", ".div",
    ".divx", ".dv", ".dvr-ms", ".evo", ".f4v", ".flv", ".h264", ".hevc", ".m1v", ".m2p", ".m2t", ".m2ts", ".m2v",
    ".m4v", ".mjpeg", ".mkv", ".mod", ".mov", ".mp4", ".mpe", ".mpeg", ".mpg", ".mqv", ".mts", ".mxf", ".ogm", ".ogv",
    ".rm", ".rmvb", ".tod", ".ts", ".vob", ".vro", ".webm", ".wmv", ".wtv", ".xvid", ".y4m"};

// Taking the array by reference lets the compiler find its length, so lists can grow without a
// count to keep.
template<size_t count>
static bool Contains(const std::string_view (&list)[count], std::string_view extension)
{
    // Only the extension is lowered, not the entries: ".JPG" finds ".jpg", while "jpg" or an empty
    // extension finds nothing.
    return std::find(std::begin(list), std::end(list), LStrToLower(extension)) != std::end(list);
}

bool IsNonMediaExtension(std::string_view extension)
{
    return Contains(kNonMedia, extension);
}

bool IsAddableAudioExtension(std::string_view extension)
{
    // ".mp2" misses the first list and is found in the second.
    return Contains(kAudio, extension) || Contains(kRareAudio, extension);
}

bool IsFilmExtension(std::string_view extension)
{
    return Contains(kFilms, extension);
}
