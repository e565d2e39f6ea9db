// The lines of a record. Because records can be very long, text is laid out from the top, and only as far as
// needed.
//
// Positions are in device units, from the left edge of the text area and the top of the record.
#pragma once

#include <memory>
#include <span>

#include "controls/document/layout/table_layout.h"
#include "controls/document/text/formatted_record_text.h"

namespace document {

// Either a passage, which consists of one or more paragraphs, or a table. A table may be only partly laid
// out.
struct LayoutBlock {
  uint32_t start = 0;
  uint32_t end = 0;
  int64_t top = 0;
  int64_t bottom = 0;
  int64_t left = 0;  // negative if the block is so wide that it extends into the left margin
  std::shared_ptr<const ParagraphLines> passage;
  std::shared_ptr<TableLayout> table;

  bool IsComplete() const { return !table || table->IsComplete(); }
  int64_t Height() const { return table ? table->height : passage->Height(); }
  int64_t Right(const Typesetter& typesetter) const;
  // The end of the block, including table rows that aren't laid out yet.
  uint32_t CompleteEnd() const { return table ? start + table->table->Length() : end; }
};

// A line and its position. For text in frozen table headers, this is the position without the shift that
// keeps the headers visible. Valid until the text changes or the lines of the record are dropped.
struct LineBox {
  const ParagraphLines* passage = nullptr;
  const Line* line = nullptr;
  uint32_t passageStart = 0;
  int64_t left = 0;                    // left edge of the space that is available for the passage
  int64_t top = 0;                     // top of the line
  const TableLayout* table = nullptr;  // this and the next two members are set only in tables
  const Cell* cell = nullptr;
  int64_t tableTop = 0;

  uint32_t Start() const { return passageStart + line->start; }
  uint32_t End() const { return passageStart + line->end; }
  int64_t Bottom() const { return top + line->height; }
  Box CellBox() const { return table->GetCellBox(*cell).MovedBy(0, tableTop); }
  // Returns the visible characters of the line, with offsets in the record and positions from the left edge
  // of the text area.
  std::vector<PlacedCharacter> GetPlacedCharacters(Typesetter& typesetter) const;
};

class RecordLayout {
 public:
  RecordLayout(Typesetter& typesetter, Record record, TextAreaWidth area)
      : typesetter_(typesetter), record_(std::move(record)), area_(area) {}

  const Record& Text() const { return record_; }
  Typesetter& GetTypesetter() const { return typesetter_; }
  // Replaces the text of the record. Unchanged blocks at the start and at the end keep their lines.
  void SetText(Record record);
  // Drops all lines. Call this after the available width or the typesetter has changed.
  void Reset(TextAreaWidth area);

  bool IsComplete() const { return LaidOutLength() == record_.Length(); }
  uint32_t LaidOutLength() const { return blocks_.empty() ? 0 : blocks_.back().end; }
  // Lays out the next passage or table row. There must be text that isn't laid out yet.
  void LayOutNextPart();
  // Lays out the next block completely. The result is valid until more text is laid out.
  const LayoutBlock& LayOutNextBlock();
  // Lays out text until its height is at least `y`, or until the end of the record. Returns the height so
  // far.
  int64_t MeasureHeightUpTo(int64_t y);
  int64_t Height();
  // Estimates the height of the whole record from the part that is laid out.
  int64_t EstimatedHeight();

  // Returns the blocks that overlap the vertical range from `top` to `bottom`. They are valid until more text
  // is laid out.
  std::span<const LayoutBlock> GetBlocksBetween(int64_t top, int64_t bottom);
  LineBox FindLine(uint32_t offset);
  // Returns the line that is nearest to this point. In a table, this is a line of the nearest cell.
  LineBox FindLineAt(int64_t x, int64_t y);

  const CharLook& GetCharLook(const TextLocation& location) const;
  // Reports whether a character is hidden. An end mark in hidden text is still visible if it isn't followed
  // by a paragraph that could continue on the same line.
  bool IsHidden(const TextLocation& location) const;

 private:
  LayoutBlock StartNextBlock();
  bool IsHidden(const Table& table) const;
  bool IsOnlyEndMark(const LayoutBlock& block) const;
  bool IsFollowedByParagraph(size_t block) const;

  Typesetter& typesetter_;
  Record record_;
  TextAreaWidth area_;
  mutable const Table* lastCheckedTable_ = nullptr;  // the table to which `isTableHidden_` applies
  mutable bool isTableHidden_ = false;
  std::vector<LayoutBlock> blocks_;
  // The old layout of the block in which the text was changed. The new layout of this block copies lines from
  // it.
  LayoutBlock changedBlock_;
  // The layouts of the unchanged blocks below a change to the text. They are used again as soon as the text
  // above them is laid out. They are in reverse order, so that the next one to use is at the end.
  std::vector<LayoutBlock> reusableBlocks_;
};

}  // namespace document
