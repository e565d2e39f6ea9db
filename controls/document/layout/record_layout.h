// A record with its lines. They are broken from the top down, as far as somebody has asked.
//
// Places are units of the device, from the left of the text area and from the top of the record.
#pragma once

#include <memory>
#include <span>

#include "controls/document/layout/table_layout.h"
#include "controls/document/text/record.h"

namespace document {

// A table as far as it is laid out, or the blocks of one passage.
struct LayoutBlock {
  uint32_t start = 0;
  uint32_t end = 0;
  int64_t top = 0;
  int64_t bottom = 0;
  int64_t left = 0;  // less than 0 where it is so wide that it begins before the rest of the text
  std::shared_ptr<const Passage> passage;
  std::shared_ptr<TableLayout> table;

  bool IsComplete() const { return !table || table->IsComplete(); }
  int64_t Height() const { return table ? table->height : passage->Height(); }
  int64_t Right(const Typesetter& typesetter) const;
  // With the rows that are still to come.
  uint32_t CompleteEnd() const { return table ? start + table->table->Length() : end; }
};

// A line and where it stands, with headers at their own places. It lasts until the layout is dropped.
struct LineBox {
  const Passage* passage = nullptr;
  const Line* line = nullptr;
  uint32_t passageStart = 0;
  int64_t left = 0;                    // of the passage's room
  int64_t top = 0;                     // of the line
  const TableLayout* table = nullptr;  // this and the next two only in a table
  const Cell* cell = nullptr;
  int64_t tableTop = 0;

  uint32_t Start() const { return passageStart + line->start; }
  uint32_t End() const { return passageStart + line->end; }
  int64_t Bottom() const { return top + line->height; }
  Box CellBox() const { return table->GetCellBox(*cell).MovedBy(0, tableTop); }
  // With offsets of the record and places from the left of the text area.
  std::vector<PlacedCharacter> GetPlacedCharacters(Typesetter& typesetter) const;
};

class RecordLayout {
 public:
  RecordLayout(Typesetter& typesetter, Record record, TextAreaWidth area)
      : typesetter_(typesetter), record_(std::move(record)), area_(area) {}

  const Record& Text() const { return record_; }
  Typesetter& GetTypesetter() const { return typesetter_; }
  // The blocks at both ends that the two texts share keep their lines.
  void SetText(Record record);
  // Drops all lines: for another room, or after the typesetter has changed.
  void Reset(TextAreaWidth area);

  bool IsComplete() const { return LaidOutLength() == record_.Length(); }
  uint32_t LaidOutLength() const { return blocks_.empty() ? 0 : blocks_.back().end; }
  // One more paragraph or row of a record that is not complete.
  void LayOutNextPart();
  // The same for a whole slot. It lasts until more is laid out.
  const LayoutBlock& LayOutNextBlock();
  // Its height when that is less than `y`, else something that is not.
  int64_t MeasureHeightUpTo(int64_t y);
  int64_t Height();
  // Its height if the rest is like what is laid out.
  int64_t EstimatedHeight();

  // Those that reach into the heights from `top` up to `bottom`. They last until more is laid out.
  std::span<const LayoutBlock> GetBlocksBetween(int64_t top, int64_t bottom);
  LineBox FindLine(uint32_t offset);
  // The nearest one, in a table within the nearest cell.
  LineBox FindLineAt(int64_t x, int64_t y);

  const CharLook& GetLook(const TextLocation& location) const;
  // An end mark is hidden only where its paragraph can run on into the next.
  bool IsHidden(const TextLocation& location) const;

 private:
  LayoutBlock StartNextBlock();
  bool IsHidden(const Table& table) const;
  bool IsOnlyEndMark(const LayoutBlock& block) const;
  bool IsFollowedByParagraph(size_t block) const;

  Typesetter& typesetter_;
  Record record_;
  TextAreaWidth area_;
  mutable const Table* lastCheckedTable_ = nullptr;  // the last one that `IsHidden` was asked about
  mutable bool isTableHidden_ = false;
  std::vector<LayoutBlock> blocks_;
  LayoutBlock
      changedBlock_;  // in which a change of the text has begun, until its successor has taken what it can
  std::vector<LayoutBlock>
      reusableBlocks_;  // from before a change of the text, for blocks further down; the last is the nearest
};

}  // namespace document
