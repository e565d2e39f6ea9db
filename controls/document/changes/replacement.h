// The one change of text: a range gives way to a fragment.
//
// What a paragraph or a record says of itself goes with its end mark. So the text before the range becomes
// part of the fragment's first paragraph and record, and the fragment's last ones become part of what
// follows.
#pragma once

#include <optional>
#include <span>

#include "controls/document/text/record.h"

namespace document {

struct Replacement {
  // Both lie in one cell, or else each lies outside tables or before one's first character.
  Position from;
  Position to;
  bool isInCell = false;
  // In a cell it is paragraphs alone. Its records give their IDs to those that they end up in. Marks at its
  // very end come before those of the character that follows.
  Fragment fragment{Record::Empty()};

  // For the paragraph in which it ends: another note, and how many of the marks at `to` go.
  std::optional<LinkPtr> note;
  size_t removedMarkCount = 0;
};

struct ReplaceResult {
  std::vector<Record> records;
  Position end;         // behind the fragment
  Replacement inverse;  // brings back what stood there
};

// `records` are those from the range's first to its last. A table that would follow text without a paragraph
// end gets one when it is the fragment's; else the text goes into its first cell.
ReplaceResult Replace(std::span<const Record> records, const Replacement& replacement);

// Deleting takes destinations and bookmarks with their character, and other marks with the last of their run.
// These are the ones that stay, for a range that ends at `to` of this record and begins at `from` or before.
std::vector<Mark> GetRemainingMarks(const Record& record, uint32_t from, uint32_t to);

// A record of these blocks and an empty paragraph: as a fragment, just the blocks.
Record MakeFragment(std::initializer_list<Block> blocks);
// Characters without an end mark.
Record MakeFragment(std::string_view characters, const Run& prototype);
// Only an end mark, in the formats of the character and the paragraph at a place. It has no note.
ParagraphPtr MakeEmptyParagraphLike(const Paragraph& paragraph, const Run& run);

// The record with another table in the place of one.
Record ReplaceTableBlock(const Record& record, size_t blockIndex, TablePtr table);

}  // namespace document
