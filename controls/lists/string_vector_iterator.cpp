/*
 * Serves the entries of a sorted vector through the function pointers of a list box iterator. The
 * constructor sorts the texts and sets the pointers to lambdas without captures, which get the
 * object back from their first argument. They only work out an index; GoTo checks it, moves the
 * position and copies the text.
 */
#include "controls/lists/string_vector_iterator.h"

#include <algorithm>

#include "platform/code_page.h"

namespace controls {
namespace {

bool IsBefore(std::string_view a, std::string_view b) {
  return platform::CompareNoCase(a, b) < 0;
}

}  // namespace

StringVectorIterator::StringVectorIterator(std::vector<std::string> texts) : texts_(std::move(texts)) {
  // Find's binary search relies on this same order. Texts that differ only in case keep the order
  // in which they were given.
  std::ranges::stable_sort(texts_, IsBefore);
  using Self = tagVLISTBOXITERATOR*;
  Find = [](Self self, const char* text, char* entry) {
    const std::vector<std::string>& all = FromIterator(self).texts_;
    return FromIterator(self).GoTo(std::lower_bound(all.begin(), all.end(), text, IsBefore) - all.begin(),
                                   entry);
  };
  First = [](Self self, uint32_t count, char* entry) { return FromIterator(self).GoTo(count, entry); };
  Last = [](Self self, uint32_t count, char* entry) {
    return FromIterator(self).GoTo(std::ssize(FromIterator(self).texts_) - 1 - count, entry);
  };
  Next = [](Self self, uint32_t count, char* entry) {
    return FromIterator(self).GoTo(FromIterator(self).position_ + count + 1, entry);
  };
  Prev = [](Self self, uint32_t count, char* entry) {
    return FromIterator(self).GoTo(FromIterator(self).position_ - count - 1, entry);
  };
}

// A failed move changes neither the position nor the buffer, so Prev after a failed Next at the
// end returns the last entry but one. Longer texts are cut to leave room for the zero, which copy
// doesn't write.
int32_t StringVectorIterator::GoTo(int64_t index, char* entry) {
  if (index < 0 || index >= std::ssize(texts_)) return TAV_END_OF_DATA;
  position_ = index;
  entry[texts_[static_cast<size_t>(index)].copy(entry, TAV_NAME_SIZE - 1)] = '\0';
  return TAV_OK;
}

}  // namespace controls
