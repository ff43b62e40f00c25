#pragma once

#include "compilation/compilation.h"
#include "discrec/writejobs/burn_order.h"
#include "foundation/person.h"

#include <string_view>

// The caller tells the person how it ended, and has to see to it that nobody else uses the drive.
BurnErrorCode Burn(LPerson& person, Compilation& compilation, BurnOrder& order);

// Why a burn did not happen, for the usage statistics.
void RecordBurnFailure(DiskType disk_type, std::string_view reason);
