/*
 * Turns the number of a burn error into a sentence for the person. The texts stand in one constant
 * table with the code as index, so a lookup is a range check and one array access. What it hands
 * out are string literals, which live as long as the program: callers may keep the pointer and
 * must not free it.
 */
#include "discrec/drives/burn_error_code.h"

#include <iterator>

// The position decides, not the number in the comment, which the compiler doesn't check: entry 3
// belongs to kDriveNotOpened and entry 48 to kBluRayAuthoringFailed. A line put in or taken out in
// the middle, or a forgotten comma, which joins two literals into one, gives each later code the
// wrong text. Codes without a name in BurnError, such as 7 or 13, need their entry too.
static const char* const kMessages[] = {
    /* 0 */ "No errors",
    /* 1 */ "User canceled the burn",
    /* 2 */ "The inserted disc is not empty",
    /* 3 */
    "Another program uses the drive. If it writes a disc, wait until that is finished; else close it. Then try again",
    /* 4 */ "The disc has no boot sectors",
    /* 5 */ "The disc could not be erased. Try another disc",
    /* 6 */ "The disc could not be formatted. Try another disc",
    /* 7 */ "The disc was written but could not be finalized. Other drives may not read it",
    /* 8 */ "The drive does not accept the burn settings. Try another speed",
    /* 9 */ "The laser could not be adjusted to the disc. Try another disc",
    /* 10 */ "The drive ran out of data. Close other programs or choose a lower speed",
    /* 11 */ "The drive cannot write to discs of this kind",
    /* 12 */ "The disc in the drive is of another kind than is needed",
    /* 13 */ "The tray could not be closed. Push it in by hand",
    /* 14 */ "There is no disc in the drive",
    /* 15 */ "The drive is missing or does not respond",
    /* 16 */ "The files do not fit on the disc",
    /* 17 */ "A file could not be read",
    /* 18 */ "A file changed while it was burned and is damaged on the disc",
    /* 19 */ "The image file could not be created",
    /* 20 */ "The image file could not be written",
    /* 21 */ "The image file could not be read",
    /* 22 */ "The image file is one of the files to burn. Choose another name for it",
    /* 23 */ "The disc was removed from the drive",
    /* 24 */ "The disc is not rewritable and cannot be erased",
    /* 25 */ "The disc is used by another program. Close its files and try again",
    /* 26 */ "Error converting audio files",
    /* 27 */ "An audio file could not be read",
    /* 28 */ "An audio CD cannot have more than 99 tracks",
    /* 29 */ "The disc has already been burned",
    /* 30 */ "Verification of the burn failed",
    /* 31 */ "The boot sector file could not be read",
    /* 32 */ "Error Writing to Disc",
    /* 33 */ "The boot sector file could not be written",
    /* 34 */ "A name has been changed to suit the disc",
    /* 35 */ "The disc is copy-protected",
    /* 36 */ "The disc holds music, or films of a Video CD, which cannot be copied as an image",
    /* 37 */ "There is not enough free hard-drive space",
    /* 38 */ "There is not enough memory. Close other programs and try again",
    /* 39 */ "The drive cannot write CD-Text",
    /* 40 */ "DVD Authoring failed, please check the video files and available free space",
    /* 41 */ "There is nothing to burn",
    /* 42 */ "The disc could not be read",
    /* 43 */ "The drive cannot write this disc in one session",
    /* 44 */ "A part of the source disc could not be read. Clean the disc and try again",
    /* 45 */ "The drive reports a fault of its own",
    /* 46 */ "HD DVD discs can only be written to an image file",
    /* 47 */
    "You have no right to use the drive. An administrator can add you to the group \"cdrom\". Then log in again",
    /* 48 */ "Blu-ray authoring failed, please check the video files and free space",
};

const char* BurnErrorCode::GetCodeMessage(int code)
{
    // The table has 49 entries, so 48 still gets its own text, while 49 and -1 get "Unknown
    // error"; the result is never null. The lower bound is tested first, since a negative index
    // would read in front of the table.
    return code >= 0 && code < int(std::size(kMessages)) ? kMessages[code] : "Unknown error";
}
