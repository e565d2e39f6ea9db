// The King James Bible as an infobase, made from what the command "bible" prints.
#pragma once

#include <stdexcept>
#include <string>

#include "manager/tav.h"

inline void Check(int32_t result) {
  if (result != TAV_OK) throw std::runtime_error(Tav_GetErrorA());
}

// A file that is there is never made again: it may hold its reader's notes.
tagTAV* OpenOrCreateBible(tagTAVSESSION* session, const char* path);

// The book with all that its reader marks, notes and changes. That lies in a shadow beside it, and the book
// itself can only be read from then on.
tagTAV* OpenOrCreateNotes(tagTAVSESSION* session, const std::string& biblePath);
