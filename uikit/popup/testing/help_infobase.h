// Creates a small help infobase in the current folder, for tests and for the trial program.
#pragma once

#include <cstring>
#include <string>

#include "manager/tav.h"

namespace uikit {

// Two records contain the word "tide". Another one contains only the word "long", repeated for 5,000
// characters. Returns false if the infobase can't be created.
inline bool MakeHelpInfobase(tagTAVSESSION* session, const char* path) {
  tagTAV* infobase = nullptr;
  if (Tav_CreateInfobaseA(session, path, nullptr, &infobase) != TAV_OK) return false;
  std::string longText;
  for (int i = 0; i < 1000; ++i) longText += "long ";
  bool written = true;
  for (const char* text :
       {"The left indent moves with the tide: it is the distance between the margin and the text.",
        "<b>No</b> tide & no indent is 0.", longText.c_str()}) {
    tagTAVRECORD* record = nullptr;
    written = written && Tav_CreateRecord(infobase, nullptr, nullptr, &record) == TAV_OK &&
              Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(text), strlen(text)) == TAV_OK &&
              Tav_CloseRecord(record, nullptr) == TAV_OK;
  }
  written = written && Tav_CommitA(infobase, nullptr, nullptr) == TAV_OK;
  Tav_CloseInfobase(infobase);
  return written;
}

}  // namespace uikit
