/*
 * Returns a function that keeps its own copies of path and extras, so the file is opened only when
 * somebody calls it with a film's format.
 */
#include "films/conversion/film_file.h"

#include "media/output/open_film_output.h"

LOpenFilmWriters MakeFilmFileOpener(const std::string& path, const FilmExtras& extras)
{
    return [=](LTaskProgress& progress, const LVideoDescription& film, int32_t sample_rate, uint8_t channels,
               const VideoOutputSettings& settings) {
        LFilmWriters writers;
        OpenAudioVideoOutput(
            progress, path, film, sample_rate, channels, settings, extras, writers.video, writers.sound);
        return writers;
    };
}
