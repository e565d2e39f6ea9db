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
  // returns false are left out. If there are at least `minUnsorted` names, their order is kept, because
  // sorting them would take too long.
  explicit NameList(tagTAVITERATOR* names, bool (*isListed)(std::string_view name) = nullptr,
                    size_t minUnsorted = 50000);

 private:
  static int32_t FindSorted(tagVLISTBOXITERATOR* self, const char* text, char* name);
  static int32_t FindUnsorted(tagVLISTBOXITERATOR* self, const char* text, char* name);
  static int32_t GoTo(tagVLISTBOXITERATOR* self, ptrdiff_t index, char* name);

  bool (*isListed_)(std::string_view name);
  std::vector<std::string> names_;
  ptrdiff_t index_ = 0;
};

}  // namespace dialogs
