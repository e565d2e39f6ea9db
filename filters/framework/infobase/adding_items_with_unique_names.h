// Functions that add items whose names may already be taken, for example by another user.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "manager/tav.h"

namespace framework::infobase {

// Calls `find`, which returns the ID of an item. If the item doesn't exist, calls `add`. Both return the
// manager's result.
template <class Find, class Add>
int32_t FindOrAdd(Find find, Add add) {
  int32_t result = find();
  if (result == TAV_NOT_FOUND) result = add();
  // TAV_EXISTS means that another user has saved an item with this name in the meantime. `add` has loaded
  // this item, so `find` can find it now.
  return result == TAV_EXISTS ? find() : result;
}

// Reports whether an item could not be added because another user has added one with the same name. That user
// may not have saved yet.
constexpr bool IsNameTaken(int32_t result) {
  return result == TAV_EXISTS || result == TAV_IN_USE;
}
// Calls `add`, which returns the manager's result. If the name is taken, appends a number to `name` and tries
// again. There is no other way to find a free name.
int32_t AddWithFreeName(std::string* name, const std::function<int32_t(const char*)>& add);

}  // namespace framework::infobase
