// Checks whether an infobase is consistent.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

enum class Check { kPages, kEverything };

// Reads all pages. If `checksToRun` is kEverything, also checks all items and the data to which they refer,
// and then sends a report to `progress`, one line at a time, with the percentage 0xFFFFFFFF. Throws
// msg::kConfirmFoundErrors as soon as an error is found. If the option "ConfirmReport" is set, this error is
// thrown only after the entire file has been checked and the report has been sent. Throws
// msg::kMustBeSavedFirst if there are unsaved changes.
void Confirm(CInfobase& infobase, Check checksToRun, TavProgressProc progress, void* user);

}  // namespace engine
