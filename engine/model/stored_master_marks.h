// A shadow contains a copy of its master's fields, highlighters and groups, because readers mark text with
// them. The next edition of the master may no longer contain all of them.
#pragma once

#include <vector>

#include "engine/model/infobase.h"

namespace engine {

struct MasterMark {
  storage::CBField field;
  std::vector<uint8_t> format;  // empty for a group
};

// Copies the current definitions of the master. This must be done in time, because the old definitions are
// lost as soon as a new edition replaces the master.
void StoreMasterMarks(CInfobase& shadow);
bool HasStoredMasterMarks(CInfobase& shadow);  // returns false if only older programs have saved the shadow
std::vector<MasterMark> GetStoredMasterMarks(CInfobase& shadow);

}  // namespace engine
