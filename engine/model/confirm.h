// Finds out whether everything stored in an infobase hangs together.
#pragma once

#include "engine/model/infobase.h"

namespace engine {

enum class Check { kPages, kEverything };

// Reads every page and, unless only the pages are asked for, follows every item to what it refers to. The
// first fault throws msg::kConfirmFoundErrors; with the option "ConfirmReport" the whole file is looked
// through first. Report lines reach `progress` with the percentage 0xFFFFFFFF. Throws msg::kMustBeSavedFirst
// when there are unsaved changes.
void Confirm(CInfobase& infobase, Check scope, TavProgressProc progress, void* user);

}  // namespace engine
