#include "sound/format_choices.h"

static constexpr uint8_t kChannels[] = {2, 1, 2, 6, 8}; // in the order of kChannelChoices

uint8_t LChannelsFromChoice(int choice)
{
    return choice > 0 && choice < int(std::size(kChannels)) ? kChannels[choice] : 2;
}

int LChoiceFromChannels(int channels)
{
    for (int choice = 1; choice < int(std::size(kChannels)); choice++)
        if (kChannels[choice] == channels)
            return choice;
    return 2;
}
