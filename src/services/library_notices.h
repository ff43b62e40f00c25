#pragma once

// Tells the about box whose work Orvelle links and loads. Before the first thread starts.
void RegisterLibraryNotices();
