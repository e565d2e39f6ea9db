// A shadow contains copies of its master's fields, highlighters and groups. If the next edition of the master
// no longer defines them, they are restored from these copies, because the reader may have marked text with
// them.
#pragma once

#include <vector>

#include "engine/model/infobase.h"

namespace engine {

struct MasterMark {
  storage::CBField field;
  std::vector<uint8_t> format;  // empty for a group
};

// Copies the current definitions of the master. This must be done before a new edition replaces the master,
// because the old definitions are then lost.
void StoreMasterMarks(CInfobase& shadow);
bool HasStoredMasterMarks(CInfobase& shadow);  // false for shadows from programs that don't copy definitions
std::vector<MasterMark> GetStoredMasterMarks(CInfobase& shadow);

}  // namespace engine
