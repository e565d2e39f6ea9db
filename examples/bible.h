// Creates an infobase with the King James Bible from the output of the command "bible"
#pragma once

#include <stdexcept>
#include <string>

#include "manager/tav.h"

inline void Check(int32_t result) {
  if (result != TAV_OK) throw std::runtime_error(Tav_GetErrorA());
}

// Opens the infobase, or creates it if there is no such file. Never replaces an existing file.
tagTAV* OpenOrCreateBible(tagTAVSESSION* session, const char* path);

// If the suite is newer than the infobase, replaces it with a new edition, and transfers the reader's notes
// to this edition. Does nothing if there is no such file, if this program hasn't created it, if somebody has
// changed anything in it, or if it is open.
void UpdateBible(tagTAVSESSION* session, const std::string& path);

// Opens the book together with everything that its reader has highlighted, noted or changed. All this is
// stored in a separate file next to the book, which is called a shadow. As soon as the shadow exists, the
// book itself is read-only.
tagTAV* OpenOrCreateNotes(tagTAVSESSION* session, const std::string& biblePath);
