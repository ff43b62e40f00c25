#pragma once

#include "discrec/writejobs/burn_order.h"

#include <functional>
#include <string>

// What can be done with discs besides burning a compilation. Each answers how it ended; code 1 also when the person
// does not want to go on. The caller tells the person the result, unless order.is_told, and has to see to it that
// nobody else uses the drive.

// Lets the person choose a place for an image file of this size. False: there is none.
using ChooseImagePath = std::function<bool(std::string& path, uint64_t bytes)>;

BurnErrorCode CreateIsoFromDisc(
    LPerson& person, BurnOrder& order, std::string path, const ChooseImagePath& choose = {}); // an empty path asks
BurnErrorCode SaveBootSectors(LPerson& person, BurnOrder& order, const ChooseImagePath& choose);
BurnErrorCode WriteIsoToDisc(LPerson& person, BurnOrder& order, const std::string& path);
BurnErrorCode EraseDisc(LPerson& person, BurnOrder& order, bool leave_in_drive);

// By way of an image in a folder that must have room for it.
BurnErrorCode CopyDisc(LPerson& person, BurnOrder& order,
    const std::function<bool(const std::string& folder, uint64_t bytes)>& has_room = {});
