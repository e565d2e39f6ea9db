// The text of a record, and positions in it. Blocks are immutable and shared, so that copying a record only
// copies pointers.
#pragma once

#include <compare>
#include <functional>
#include <string_view>
#include <vector>

#include "controls/document/text/paragraph.h"
#include "controls/document/text/table.h"
#include "controls/document/text/text_piece_list.h"

namespace document {

// A paragraph outside tables, or a whole table. Exactly one of the two pointers is set.
struct Block {
  ParagraphPtr paragraph;
  TablePtr table;

  bool operator==(const Block&) const = default;
};

inline uint32_t GetLength(const Block& block) {
  return block.table ? block.table->Length() : block.paragraph->Length();
}

// The location of a character, with the block, table, cell, paragraph and run that contain it. Members whose
// names end in "Start" are offsets in the record. The pointers are valid as long as the record exists.
struct TextLocation {
  uint32_t offset = 0;
  size_t block = 0;
  uint32_t blockStart = 0;
  const Table* table = nullptr;  // this and the next three members are set only in tables
  const Cell* cell = nullptr;
  size_t cellIndex = 0;
  uint32_t cellStart = 0;
  const Paragraph* paragraph = nullptr;
  uint32_t paragraphStart = 0;
  const Run* run = nullptr;
  uint32_t runStart = 0;

  char Character() const { return paragraph->text[offset - paragraphStart]; }
  uint32_t RunEnd() const { return paragraphStart + run->end; }
  uint32_t ParagraphEnd() const { return paragraphStart + paragraph->Length(); }
  uint32_t CellEnd() const { return cellStart + GetLength(*cell); }
  uint32_t TableEnd() const { return blockStart + table->Length(); }
};

struct Record {
  tagTAVID id{};  // empty if the text isn't from an infobase
  uint32_t version = 0;
  tagTAVID level{};
  std::vector<tagTAVID> groups;
  bool hasPageBreak = false;
  bool isTagged = false;
  bool isReconciled = false;
  bool isError = false;         // the record could not be read, and its text is the error message
  bool isTemporary = false;     // the error is temporary, because the infobase is currently being saved
  bool isDeleted = false;       // the error is that another user has deleted the record
  TextPieceList<Block> blocks;  // the last block is a paragraph, whose end mark also ends the record

  static Record MakeEmpty();
  static Record MakeError(std::string_view text);

  // The number of characters, including the end marks of all paragraphs. An empty record has a length of 1.
  uint32_t Length() const { return blocks.Length(); }
  // Returns the location of the character at `offset`, or of the last character if the offset is too large.
  TextLocation Locate(uint32_t offset) const;

  // Calls `visit` for each paragraph that contains characters in the range [from, to), and passes the
  // location of the first of these characters. If `visit` returns false, stops and returns false.
  bool ForEachParagraph(uint32_t from, uint32_t to,
                        const std::function<bool(const TextLocation&)>& visit) const;
  // Like `ForEachParagraph`, but calls `visit` for each run.
  bool ForEachRun(uint32_t from, uint32_t to, const std::function<bool(const TextLocation&)>& visit) const;

  // Returns a copy of the record in which each paragraph is replaced with the result of `change`, which may
  // return the paragraph unchanged.
  Record TransformParagraphs(const std::function<ParagraphPtr(const ParagraphPtr&)>& change) const;
};

// A position in the text of a window, before the character at `offset`.
struct Position {
  uint32_t record = 0;  // index in the page, which is the list of records that the window shows
  uint32_t offset = 0;

  auto operator<=>(const Position&) const = default;
};

// The characters [from, to) of a record.
struct CharacterRange {
  uint32_t from = 0;
  uint32_t to = 0;

  bool operator==(const CharacterRange&) const = default;
};

// A piece of text that was cut out or will be inserted. The end mark of its last record isn't part of the
// piece. A fragment with two records therefore contains one record end, and a fragment with a single empty
// record contains nothing.
using Fragment = std::vector<Record>;

}  // namespace document
