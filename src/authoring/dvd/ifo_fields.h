#pragma once

#include "authoring/dvd/dvd_vobs.h"

// A playing time in ticks of 90 kHz as players read it (see dvd::EncodePlaybackTime), rounded to whole pictures.
uint32_t EncodePlaybackTime(int64_t ticks, bool is_pal);

uint16_t EncodeVideoAttributes(const DvdStreams& streams);

// What a player needs to know of all streams. The block takes 86 bytes, and 6 for each stream of sub-pictures.
void WriteStreamAttributes(uint8_t* block, const DvdStreams& streams);

// A colour 0xRRGGBB as DVD players take it: 0, Y, Cr, Cb.
uint32_t EncodeColor(uint32_t color);
