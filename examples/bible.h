// Creates an infobase with the King James Bible from the output of the command "bible"
#pragma once

#include <stdexcept>
#include <string>

#include "manager/tav.h"

inline void Check(int32_t result) {
  if (result != TAV_OK) throw std::runtime_error(Tav_GetErrorA());
}

// Opens the infobase, or creates it if there is no such file. Never replaces an existing file, because it may
// contain the reader's notes.
tagTAV* OpenOrCreateBible(tagTAVSESSION* session, const char* path);

// Opens the book together with everything that its reader has highlighted, noted or changed. All this is
// stored in a separate file next to the book, which is called a shadow. As soon as the shadow exists, the
// book itself is read-only.
tagTAV* OpenOrCreateNotes(tagTAVSESSION* session, const std::string& biblePath);
