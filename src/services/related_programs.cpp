#include "services/related_programs.h"

#include "foundation/programs/run_program.h"

#include <algorithm>

namespace {

constexpr RelatedTask kSoundEditorTasks[] = {{"Popular", "Cut and clean a recording"},
    {"Audio", "Record from a microphone, a tape or a vinyl record"}, {"Audio", "Cut and join songs"},
    {"Audio", "Remove noise from a recording"}};
constexpr RelatedTask kVideoEditorTasks[] = {
    {"Popular", "Edit a film"}, {"Video", "Cut and join films"}, {"Video", "Add titles and music to a film"}};
constexpr RelatedTask kAudioConverterTasks[] = {
    {"Audio", "Convert songs to another format"}, {"Converters", "Convert audio files"}};
constexpr RelatedTask kLabelDesignerTasks[] = {
    {"Popular", "Print a label for a disc"}, {"Graphics", "Design labels and covers for discs"}};
constexpr RelatedTask kVideoConverterTasks[] = {
    {"Video", "Make a film fit for a phone or a tablet"}, {"Converters", "Convert video files"}};
constexpr RelatedTask kPhotoEditorTasks[] = {
    {"Popular", "Edit photos"}, {"Graphics", "Turn, crop and brighten photos"}, {"Graphics", "Draw a picture"}};
constexpr RelatedTask kSlideshowTasks[] = {{"Video", "Make a film of photos"}, {"Graphics", "Show photos with music"}};
constexpr RelatedTask kMixerTasks[] = {{"Audio", "Mix music from several tracks"}, {"Audio", "Record a band"}};
constexpr RelatedTask kDocumentConverterTasks[] = {
    {"Documents", "Write letters and tables"}, {"Converters", "Convert documents to PDF and other formats"}};

constexpr RelatedProgram related_programs[] = {
    {kSoundEditor, "Sound Editor", "Audacity", "audacity", "org.audacityteam.Audacity", "audacity",
        "Records, cuts and cleans music and speech.", kSoundEditorTasks},
    {kVideoEditor, "Video Editor", "Kdenlive", "org.kde.kdenlive", "org.kde.kdenlive", "kdenlive",
        "Cuts films, and adds titles, effects and music.", kVideoEditorTasks},
    {kAudioConverter, "Audio Converter", "Sound Converter", "soundconverter", "org.soundconverter.SoundConverter",
        "soundconverter", "Converts many audio files at once to another format.", kAudioConverterTasks},
    {kLabelDesigner, "Disc Label Designer", "gLabels", "glabels-3.0", "glabels-3.0", "glabels",
        "Designs and prints labels and covers for discs.", kLabelDesignerTasks},
    {kVideoConverter, "Video Converter", "HandBrake", "fr.handbrake.ghb", "fr.handbrake.ghb", "handbrake",
        "Converts films for phones, tablets and televisions.", kVideoConverterTasks},
    {kPhotoEditor, "Photo Editor", "GIMP", "gimp", "org.gimp.GIMP", "gimp", "Edits photos and draws pictures.",
        kPhotoEditorTasks},
    {kSlideshowProducer, "Slideshow Producer", "Imagination", "imagination", "imagination", "imagination",
        "Makes films of photos, with music and transitions.", kSlideshowTasks},
    {kMultitrackMixer, "Multitrack Mixer", "Ardour", "ardour", "org.ardour.Ardour", "ardour",
        "Records and mixes music with many tracks.", kMixerTasks},
    {kDocumentConverter, "Document Converter", "LibreOffice", "libreoffice-startcenter", "org.libreoffice.LibreOffice",
        "libreoffice", "Opens, writes and converts documents of many kinds.", kDocumentConverterTasks},
};

} // namespace

std::span<const RelatedProgram> RelatedPrograms()
{
    return related_programs;
}

const RelatedProgram* FindRelatedProgram(int32_t command)
{
    const auto program = std::ranges::find(related_programs, command, &RelatedProgram::command);
    return program == std::end(related_programs) ? nullptr : program;
}

std::string GetRelatedProgramPath(const RelatedProgram& program)
{
    const std::string snap = std::string(program.package) + "_" + program.package;
    for (const std::string& entry : {std::string(program.entry), std::string(program.flatpak), snap})
        if (const std::string path = LFindApplication(entry); !path.empty())
            return path;
    return {};
}

bool IsRelatedProgramInstalled(const RelatedProgram& program)
{
    return !GetRelatedProgramPath(program).empty();
}
