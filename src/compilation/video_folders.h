#pragma once

#include "compilation/compilation.h"
#include "discrec/writejobs/burn_order.h"
#include "foundation/person.h"

// VIDEO_TS and BDMV folders that were made elsewhere, on a data disc. One that players can use is burned as what
// disk_type says then. False when the person doesn't want to burn it as it is.
bool AcceptsVideoFolders(LPerson& person, Compilation& compilation, const BurnOrder& order, DiskType& disk_type);
