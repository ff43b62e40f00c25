#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/writejobs/audio_cd_job.h"

#include <cstdint>
#include <vector>

// The texts of a music CD as they are written on it: packs of 18 bytes. The remarks tell which of them are others than
// the person wrote, because discs have few letters and little room.
std::vector<uint8_t> MakeDiscTexts(const AudioCdBurnJob& job, std::vector<BurnErrorEntry>& remarks);

// Titles and artists that will be missing on the disc, or have question marks for their letters.
std::vector<std::string> FindTextsWithoutLatin(const AudioCdBurnJob& job);
