// An infobase's names for a virtual list (controls/lists.h), sorted as people do: "Chapter 2" comes before
// "Chapter 10".
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "controls/lists.h"

namespace dialogs {

class NameList final : public TavListIterator {
 public:
  // Takes the manager's iterator, which may be null. A list that is too long to read keeps that one's order.
  explicit NameList(tagTAVITERATOR* names, bool (*isListed)(std::string_view name) = nullptr);

 private:
  static int32_t GoTo(tagVLISTBOXITERATOR* self, ptrdiff_t index, char* name);

  std::vector<std::string> names_;
  ptrdiff_t index_ = 0;
};

}  // namespace dialogs
