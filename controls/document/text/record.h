// A record as a value, and places in it. Blocks never change and are shared, so a copy copies pointers.
#pragma once

#include <compare>
#include <functional>
#include <string_view>
#include <vector>

#include "controls/document/text/paragraph.h"
#include "controls/document/text/sequence.h"
#include "controls/document/text/table.h"

namespace document {

// A paragraph outside tables, or a whole table: exactly one of the two.
struct Block {
  ParagraphPtr paragraph;
  TablePtr table;

  bool operator==(const Block&) const = default;
};

inline uint32_t LengthOf(const Block& block) {
  return block.table ? block.table->Length() : block.paragraph->Length();
}

// Everything that holds one character. All starts are offsets in the record. It points into the record.
struct TextLocation {
  uint32_t offset = 0;
  size_t block = 0;
  uint32_t blockStart = 0;
  const Table* table = nullptr;  // this and the next three only in a table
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
  uint32_t CellEnd() const { return cellStart + LengthOf(*cell); }
  uint32_t TableEnd() const { return blockStart + table->Length(); }
};

struct Record {
  tagTAVID id{};  // none for text outside an infobase
  uint32_t version = 0;
  tagTAVID level{};
  std::vector<tagTAVID> groups;
  bool hasPageBreak = false;
  bool isTagged = false;
  bool isReconciled = false;
  bool isError = false;      // its text tells why the real one could not be read
  bool isTemporary = false;  // an error that goes by itself
  Sequence<Block> blocks;    // the last one is a paragraph, whose end mark is the record's

  static Record Empty();
  static Record Error(std::string_view text);

  // With every end mark: an empty record has 1.
  uint32_t Length() const { return blocks.Length(); }
  // An offset beyond the end stands for the last character.
  TextLocation Locate(uint32_t offset) const;

  // Visits the paragraphs that hold a character from `from` up to `to`, each with the place of its first one
  // there, until the visitor returns false. Returns whether it came to the end.
  bool ForEachParagraph(uint32_t from, uint32_t to,
                        const std::function<bool(const TextLocation&)>& visit) const;
  // The same for runs.
  bool ForEachRun(uint32_t from, uint32_t to, const std::function<bool(const TextLocation&)>& visit) const;

  // The same record with every paragraph passed through `change`, which may give back the one it got.
  Record TransformParagraphs(const std::function<ParagraphPtr(const ParagraphPtr&)>& change) const;
};

// Before a character of the text that a window shows.
struct Position {
  uint32_t record = 0;  // its index in the page
  uint32_t offset = 0;

  auto operator<=>(const Position&) const = default;
};

// The characters from `from` up to `to` of a record.
struct CharacterRange {
  uint32_t from = 0;
  uint32_t to = 0;

  bool operator==(const CharacterRange&) const = default;
};

// A range cut out of text: one record more than it has record ends. The last record's end mark is no part of
// it, so that an empty record is the empty fragment.
using Fragment = std::vector<Record>;

}  // namespace document
