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
struct Slot {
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
  uint32_t WholeEnd() const { return table ? start + table->table->Length() : end; }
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
  Box CellBox() const { return table->BoxOf(*cell).Moved(0, tableTop); }
  // With offsets of the record and places from the left of the text area.
  std::vector<Placed> Characters(Typesetter& typesetter) const;
};

class RecordLayout {
 public:
  RecordLayout(Typesetter& typesetter, Record record, TextRoom room)
      : typesetter_(typesetter), record_(std::move(record)), room_(room) {}

  const Record& Text() const { return record_; }
  Typesetter& GetTypesetter() const { return typesetter_; }
  // The blocks at both ends that the two texts share keep their lines.
  void SetText(Record record);
  // Drops all lines: for another room, or after the typesetter has changed.
  void Reset(TextRoom room);

  bool IsComplete() const { return LaidOutLength() == record_.Length(); }
  uint32_t LaidOutLength() const { return slots_.empty() ? 0 : slots_.back().end; }
  // One more paragraph or row of a record that is not complete.
  void LayOutMore();
  // The same for a whole slot. It lasts until more is laid out.
  const Slot& LayOutNext();
  // Its height when that is less than `y`, else something that is not.
  int64_t HeightUpTo(int64_t y);
  int64_t Height();
  // Its height if the rest is like what is laid out.
  int64_t EstimatedHeight();

  // Those that reach into the heights from `top` up to `bottom`. They last until more is laid out.
  std::span<const Slot> SlotsIn(int64_t top, int64_t bottom);
  LineBox LineOf(uint32_t offset);
  // The nearest one, in a table within the nearest cell.
  LineBox LineAt(int64_t x, int64_t y);

  const CharLook& LookOf(const Place& place) const;
  // An end mark is hidden only where its paragraph can run on into the next.
  bool IsHidden(const Place& place) const;

 private:
  Slot NextSlot();
  bool IsHidden(const Table& table) const;
  bool IsBareEnd(const Slot& slot) const;
  bool IsFollowedByParagraph(size_t block) const;

  Typesetter& typesetter_;
  Record record_;
  TextRoom room_;
  mutable const Table* askedTable_ = nullptr;  // the last one that `IsHidden` was asked about
  mutable bool isTableHidden_ = false;
  std::vector<Slot> slots_;
  Slot former_;  // in which a change of the text has begun, until its successor has taken what it can
  std::vector<Slot>
      kept_;  // from before a change of the text, for blocks further down; the last is the nearest
};

}  // namespace document
