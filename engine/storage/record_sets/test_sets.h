// Functions that print sets when a test fails.
#pragma once

#include <ostream>

#include "engine/storage/record_sets/range_set.h"

namespace storage {

// GoogleTest finds these overloads through the namespace of the argument, so they must stay in
// `storage`.
inline void PrintTo(const CTumbler& position, std::ostream* out) {
  for (uint32_t part : position.Parts()) *out << part << '.';
}
inline void PrintTo(const Set& set, std::ostream* out) {
  for (uint32_t i = 0; i < set.GetCount(); ++i, *out << ' ') PrintTo(set.At(i), out);
}
// A range from 1, 2 to 1, 5 is printed as "1.2.-1.5." and a space.
inline void PrintTo(const CRangeSet& ranges, std::ostream* out) {
  for (uint32_t i = 0; i < ranges.GetCount(); ++i, *out << ' ') {
    PrintTo(ranges.Starts().At(i), out);
    PrintTo(ranges.Ends().At(i), &(*out << '-'));
  }
}

}  // namespace storage
