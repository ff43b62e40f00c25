#pragma once

#include "discrec/filesystems/image_items.h"

// The name that a file system allows for a file or folder. A number other than 0 is put behind its title.
using ItemNameRule = std::u16string (*)(std::u16string_view name, bool is_folder, unsigned number);

// Capital letters, digits and underscores: 31 characters.
std::u16string IsoName(std::u16string_view name, bool is_folder, unsigned number);
// 64 characters without * / : ; ? \.
std::u16string JolietName(std::u16string_view name, bool is_folder, unsigned number);
std::u16string JolietLabel(std::u16string_view label); // of the disc: 16 characters
// 254 characters, or 127 when one of them lies outside Latin-1.
std::u16string UdfName(std::u16string_view name, bool is_folder, unsigned number);
// The same, with the capital letters by which players know the files of DVD-Video.
std::u16string DvdVideoName(std::u16string_view name, bool is_folder, unsigned number);
// The same for Blu-ray discs with films.
std::u16string BluRayVideoName(std::u16string_view name, bool is_folder, unsigned number);

// Names that are the same then are one to Windows.
std::u16string InSmallLetters(std::u16string name);

// An item under the name that one file system gives it.
struct NamedItem {
    std::u16string name;
    uint32_t item; // its index in the list of items
    uint32_t parent = 0;
    uint32_t first_child = 0;
    uint32_t sector = 0; // where the records of a folder begin
};

// The items as one file system lists them: level by level, and each folder in the order of the names, which are all
// different.
std::vector<NamedItem> NameItems(const std::vector<ImageItem>& items, ItemNameRule rule);
