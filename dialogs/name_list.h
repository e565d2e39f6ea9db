// An iterator for the list boxes of controls/lists.h. It sorts the names of an infobase alphabetically, and
// numbers in them by their value, so that "Chapter 2" comes before "Chapter 10".
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "controls/lists.h"

namespace dialogs {

class NameList final : public TavListIterator {
 public:
  // Takes ownership of `names`, an iterator of the manager, which may be null. Names for which `isListed`
  // returns false are left out. If there are too many names to read them all, the order of `names` is kept,
  // and `isListed` has no effect.
  explicit NameList(tagTAVITERATOR* names, bool (*isListed)(std::string_view name) = nullptr);

 private:
  static int32_t GoTo(tagVLISTBOXITERATOR* self, ptrdiff_t index, char* name);

  std::vector<std::string> names_;
  ptrdiff_t index_ = 0;
};

}  // namespace dialogs
