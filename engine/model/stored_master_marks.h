// The fields, highlighters and groups of its master that a shadow knows. Readers mark text with them, and the
// next edition may lack some.
#pragma once

#include <vector>

#include "engine/model/infobase.h"

namespace engine {

struct MasterMark {
  storage::CBField field;
  std::vector<uint8_t> format;  // a group has none
};

// As the master has them now. Nothing is left of the edition before once there is a new one.
void StoreMasterMarks(CInfobase& shadow);
bool HasStoredMasterMarks(CInfobase& shadow);  // not if it is older than they are
std::vector<MasterMark> GetStoredMasterMarks(CInfobase& shadow);

}  // namespace engine
