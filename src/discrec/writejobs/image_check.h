#pragma once

#include "discrec/drives/burn_error_code.h"
#include "foundation/person.h"

#include <cstdint>
#include <optional>
#include <string>

// What speaks against writing an image file to a disc, because of what it says about itself.
struct ImageFault {
    std::string reason;       // with the file's name; empty: nothing
    bool is_hopeless = false; // no computer could read the disc; else some of it
};

// None when the person gives up, because the image's folder doesn't answer.
std::optional<ImageFault> FindImageFault(LPerson& person, const std::string& path);

inline constexpr int64_t kPaddingBlocks = 150; // behind the files; they may be counted and not be there

// "is incomplete: 12 of 40 MB are there"; empty for what is whole, but for the blocks behind the files, which not every
// disc has, nor every program saves.
std::string DescribeHalf(int64_t bytes, int64_t whole);

// Nothing is seen of an image before it is whole. What others have put in its place meanwhile is kept, and this told.
// Of an image that is new. Clouds may bring back the empty file with which its name was tried.
bool IsNameTaken(const std::string& path);
inline constexpr const char* kNameTaken = "another file has got this name meanwhile";

// What speaks against making an image file of that size: nobody wants to hear it after hours of encoding.
BurnErrorCode FindReasonAgainstImage(const std::string& path, uint64_t size);
// The person can give up, because the image's folder doesn't answer.
BurnErrorCode FindReasonAgainstImage(LPerson& person, const std::string& path, uint64_t size);
