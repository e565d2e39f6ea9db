// An iterator for list boxes that reads its entries from a vector of strings.
#pragma once

#include <string>
#include <vector>

#include "controls/list_box_and_combo_box.h"

namespace controls {

class StringVectorIterator : public tagVLISTBOXITERATOR {
 public:
  // Sorts the strings, ignoring case.
  explicit StringVectorIterator(std::vector<std::string> texts);

 private:
  static StringVectorIterator& FromIterator(tagVLISTBOXITERATOR* iterator) {
    return *static_cast<StringVectorIterator*>(iterator);
  }
  int32_t GoTo(int64_t index, char* entry);

  std::vector<std::string> texts_;
  int64_t position_ = 0;
};

}  // namespace controls
