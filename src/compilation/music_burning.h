#pragma once

#include "compilation/compilation.h"
#include "discrec/writejobs/burn_order.h"
#include "foundation/person.h"

// Music goes to a burner only: there is no image file of it. A person is asked for one until there is one.
BurnErrorCode FindReasonNotToBurnMusic(LPerson& person, const DiscContent& content, BurnOrder& order);

AudioCdBurnJob MakeMusicJob(const DiscContent& content);

// Whether the person wants the disc also without the titles that can't be written on it.
bool AcceptsMissingTitles(LPerson& person, const BurnOrder& order, const AudioCdBurnJob& job);
