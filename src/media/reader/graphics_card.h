#pragma once

struct AVCodecContext;
struct AVFrame;

// Lets a decoder that isn't open yet work on the graphics card. False when there is none that could.
bool UseGraphicsCard(AVCodecContext& decoder);

// Brings a picture from the card's memory into ours; one that is there already stays as it is. False when the card
// fails.
bool FetchFromGraphicsCard(AVFrame& picture);
