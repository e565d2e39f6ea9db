// The heading text of a record is the part that the table of contents shows. While a record is being edited,
// any of its runs (pieces of text with uniform attributes) can be marked as heading text. Stored text can
// contain only one continuous heading text.
#pragma once

#include "controls/document/text/formatted_record_text.h"

namespace document {

// The characters [from, to) of a record. If both members are 0, the record has no heading text.
struct HeadingText {
  uint32_t from = 0;
  uint32_t to = 0;

  bool operator==(const HeadingText&) const = default;
};

// Returns the heading text as it would be stored: the first continuous range that is marked as heading text,
// without the end mark of the record. If nothing is marked, but the record has a level, the heading text is
// the first paragraph without its end mark.
HeadingText GetHeadingText(const Record& record);
// Returns the record after marking exactly these characters as heading text.
Record WithHeading(Record record, HeadingText heading);

inline Record WithNormalizedHeading(const Record& record) {
  return WithHeading(record, GetHeadingText(record));
}

// Call this after inserting the characters [from, to). If they were inserted in the middle of the heading
// text, marks them as heading text, too. Without this mark, the heading text would end before them.
Record ExtendHeadingOver(Record record, uint32_t from, uint32_t to);

}  // namespace document
