// All insertions and deletions are replacements: a range of text is replaced with a fragment, which is a
// piece of text that may consist of several records.
//
// The attributes of a paragraph or record belong to its end mark. The text before the range is therefore
// joined with the first paragraph and record of the fragment, and takes on their attributes. The end of the
// fragment is joined with the text after the range, and takes on the attributes there.
#pragma once

#include <optional>
#include <span>

#include "controls/document/text/formatted_record_text.h"

namespace document {

// The attributes of a record and its last paragraph that belong to the end mark of the record.
struct RecordEnd {
  tagTAVID level{};
  std::vector<tagTAVID> groups;
  InternedValue<ParaAttributes> paragraph;
  Run run;
};
// Returns the attributes that the end mark gets if the record ends with this paragraph of the record.
RecordEnd GetRecordEnd(const Record& record, const Paragraph& paragraph);

struct Replacement {
  // The range to replace. Either both positions are in the same cell, or each of them is outside tables or at
  // the start of a table.
  Position from;
  Position to;
  bool isInCell = false;
  // The new text. In a cell, it can only contain paragraphs. The resulting records get the IDs of the
  // fragment's records. The last end mark of the fragment isn't inserted. Bookmarks and other marks directly
  // before this end mark are inserted before the marks that belong to the character after the range.
  Fragment fragment{Record::MakeEmpty()};

  // Changes to the paragraph that contains `to`. `note` is its new note. If `note` is null, the note is
  // removed, and if `note` has no value, the note stays. `removedMarkCount` is the number of marks at `to`
  // that are removed, starting with the first one. `movedMarkCount` is the number of marks at `to` that are
  // moved before the new text instead. Marks aren't moved before or out of a table.
  std::optional<LinkPtr> note;
  size_t removedMarkCount = 0;
  size_t movedMarkCount = 0;
  // The new attributes of the end mark of the record that contains `to`. If this has no value, they stay.
  std::optional<RecordEnd> recordEnd;
};

struct ReplaceResult {
  std::vector<Record> records;
  Position end;         // the position after the inserted fragment
  Replacement inverse;  // restores the text as it was before
};

// Replaces a range of text. `records` are all records from the first to the last one in the range.
//
// There must be a paragraph end before each table. If the fragment starts with a table, a missing paragraph
// end is therefore inserted before this table. If a table follows the range, the caller must make sure that
// the text before this table ends with a paragraph end.
ReplaceResult Replace(std::span<const Record> records, const Replacement& replacement);

// Returns a record that can be used as a fragment to insert exactly these blocks (paragraphs and tables). The
// record also contains an empty paragraph at its end, which isn't inserted.
Record MakeFragment(std::initializer_list<Block> blocks);
// Returns a record that can be used as a fragment to insert exactly these characters.
Record MakeFragment(std::string_view characters, const Run& formatSource);
// Returns an empty paragraph with the attributes of `paragraph`, but without its note. The end mark has the
// attributes and the link of `run`, and is heading text if `run` is.
ParagraphPtr MakeEmptyParagraphLike(const Paragraph& paragraph, const Run& run);

// Returns a copy of the record in which the table at `blockIndex` is replaced.
Record ReplaceTableBlock(const Record& record, size_t blockIndex, TablePtr table);

}  // namespace document
