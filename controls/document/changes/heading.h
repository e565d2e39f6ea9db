// The heading text of a record. Any runs may have the mark while it is edited, but stored text holds one
// stretch of them.
#pragma once

#include "controls/document/text/record.h"

namespace document {

// From `from` up to `to`; none when both are 0.
struct HeadingText {
  uint32_t from = 0;
  uint32_t to = 0;

  bool operator==(const HeadingText&) const = default;
};

// What would be stored: the first stretch, without the record's end mark. A record that has a level and no
// such text takes its first paragraph for it, but for the end mark.
HeadingText GetHeadingText(const Record& record);
// With the mark on these characters and on no others.
Record WithHeading(Record record, HeadingText heading);

inline Record WithNormalizedHeading(const Record& record) {
  return WithHeading(record, GetHeadingText(record));
}

// What has come into the middle of a heading becomes heading, for it would cut off the rest.
Record ExtendHeadingOver(Record record, uint32_t from, uint32_t to);

}  // namespace document
