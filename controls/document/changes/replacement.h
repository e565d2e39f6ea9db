// All insertions and deletions are replacements: a range of text is replaced with a fragment.
//
// The end mark of a paragraph or record carries its attributes. Therefore, the text before the range is
// joined with the first paragraph and record of the fragment, and gets their attributes. The end of the
// fragment is joined with the paragraph and record after the range, and gets theirs.
#pragma once

#include <optional>
#include <span>

#include "controls/document/text/record.h"

namespace document {

struct Replacement {
  // The range to replace. Either both positions are in the same cell, or each of them is outside tables or at
  // the start of a table.
  Position from;
  Position to;
  bool isInCell = false;
  // The new text. In a cell, it can only contain paragraphs. The IDs of its records are given to the records
  // of the result. Marks before the fragment's last end mark, which isn't inserted itself, are inserted
  // before those of the character after the range.
  Fragment fragment{Record::Empty()};

  // Changes to the paragraph that contains `to`: its new note (null to remove the note), and how many marks
  // at `to` are removed, starting with the first one.
  std::optional<LinkPtr> note;
  size_t removedMarkCount = 0;
};

struct ReplaceResult {
  std::vector<Record> records;
  Position end;         // the position after the inserted fragment
  Replacement inverse;  // restores the text as it was before
};

// Replaces a range of text. `records` are all records from the first to the last one in the range. If the
// fragment starts with a table and follows text in the same paragraph, that paragraph is ended first. If text
// without a paragraph end would precede any other table, the text is moved into the first cell of that table.
ReplaceResult Replace(std::span<const Record> records, const Replacement& replacement);

// Returns the marks that must be kept when the characters before `to` are deleted. `from` is where the
// deletion starts in this record. Destinations and bookmarks are deleted together with the character after
// them. Other marks apply to a whole run, and are deleted only with its last character.
std::vector<Mark> GetRemainingMarks(const Record& record, uint32_t from, uint32_t to);

// Returns a record that inserts exactly these blocks when it is used as a fragment. It ends with an
// additional empty paragraph, whose end mark isn't inserted.
Record MakeFragment(std::initializer_list<Block> blocks);
// Returns a record that inserts exactly these characters when it is used as a fragment.
Record MakeFragment(std::string_view characters, const Run& prototype);
// Returns an empty paragraph with the attributes of `paragraph`, but without its note. The end mark has the
// attributes and the link of `run`.
ParagraphPtr MakeEmptyParagraphLike(const Paragraph& paragraph, const Run& run);

// Returns a copy of the record in which the table at `blockIndex` is replaced.
Record ReplaceTableBlock(const Record& record, size_t blockIndex, TablePtr table);

}  // namespace document
