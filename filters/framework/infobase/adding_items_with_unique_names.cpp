/*
 * Retries an addition under numbered names until one is free, another error occurs or the numbers
 * run out.
 */
#include "filters/framework/infobase/adding_items_with_unique_names.h"

namespace framework::infobase {

int32_t AddWithFreeName(std::string* name, const std::function<int32_t(const char*)>& add) {
  constexpr size_t kSuffixLength = 16;
  constexpr uint32_t kMaxNumber = 100;
  // Cutting the name leaves room for the longest suffix, " (100)", which needs 6 of the 16
  // characters.
  const std::string start = name->substr(0, TAV_NAME_SIZE - kSuffixLength);
  int32_t result = add(name->c_str());
  // "Report" is followed by "Report (2)", then "Report (3)".
  for (uint32_t number = 2; IsNameTaken(result) && number <= kMaxNumber; ++number) {
    *name = start + " (" + std::to_string(number) + ")";
    result = add(name->c_str());
  }
  return result;
}

}  // namespace framework::infobase
