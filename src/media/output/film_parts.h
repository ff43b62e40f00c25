#pragma once

#include "media/output/container_writer.h"
#include "media/output/encoders.h"
#include "media/output/open_film_output.h"
#include "media/output/output_file_sink.h"
#include "media/output/sub_picture_source.h"

#include <memory>
#include <optional>

// What a film's file is made with. Each kind of file has a function that opens it; from then on EncoderOutput treats
// them alike.
struct FilmParts {
    // The first of two passes has neither.
    std::unique_ptr<OutputFileSink> sink = nullptr;
    std::unique_ptr<ContainerWriter> writer = nullptr; // joins what the encoders make

    std::unique_ptr<LVideoEncoder> video = nullptr;
    std::unique_ptr<LAudioEncoder> sound = nullptr;
    std::shared_ptr<SubPictureSource> sub_pictures = nullptr;

    LVideoDescription pictures = {};                // that the encoder takes; until it is opened, those of the film
    std::optional<SoundEncoding> sound_format = {}; // none without sound

    double sound_ahead = 0;            // seconds by which sound stands before its pictures
    bool begins_with_picture = false;  // even where its film has none yet
    bool has_sound_throughout = false; // silence where its film has none

    std::string failure_reason = {}; // for the person; empty while all is well

    bool Fail(const std::string& reason) // false; the first reason is the one that counts
    {
        if (failure_reason.empty())
            failure_reason = reason;
        return false;
    }
    bool FailToWrite() { return Fail(sink->HasFailed() ? sink->GetFailureReason() : writer->GetFailureReason()); }

    // Opens an encoder in its place. Null when it fails.
    template<class Encoder, class Place, class... Wishes>
    Encoder* Open(Place& place, const Wishes&... wishes)
    {
        auto encoder = std::make_unique<Encoder>();
        if (!encoder->Open(wishes...)) {
            Fail(encoder->GetFailureReason());
            return nullptr;
        }
        Encoder* const opened = encoder.get();
        place = std::move(encoder);
        return opened;
    }
};

bool OpenFilmFile(const FilmToWrite& film, FilmParts& parts);
bool OpenDvdFilm(const FilmToWrite& film, FilmParts& parts);
bool OpenTransportStream(const FilmToWrite& film, FilmParts& parts); // of a Blu-ray disc, or another
