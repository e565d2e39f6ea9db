// An iterator for the list boxes in controls/list_box_and_combo_box.h. It sorts names from an infobase
// alphabetically. Numbers in the names are sorted by value, so that "Chapter 2" comes before "Chapter 10".
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "controls/list_box_and_combo_box.h"

namespace dialogs {

class NaturalSortIterator final : public TavListIterator {
 public:
  // Takes ownership of `names`, an iterator from the manager library, which may be null. Leaves out names for
  // which `isListed` returns false. If there are at least `minUnsorted` names, keeps their order, because
  // sorting them would take too long.
  explicit NaturalSortIterator(tagTAVITERATOR* names, bool (*isListed)(std::string_view name) = nullptr,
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
