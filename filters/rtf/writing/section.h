// A stretch of RTF. It spells words and text, ends a word where text follows, and keeps its lines short.
#pragma once

#include "filters/rtf/writing/spill.h"

namespace rtf {

class Section {
 public:
  explicit Section(Scratch& scratch) : stream_(scratch) {}

  // Names have no backslash.
  Section& Word(std::string_view name);
  Section& Word(std::string_view name, int64_t number);
  Section& Symbol(char symbol);
  Section& Open() { return Piece("{"); }
  Section& Close() { return Piece("}"); }
  // A group that a reader may skip when it does not know the word.
  Section& OpenOptional(std::string_view name) { return Piece("{\\*").Word(name); }

  Section& Text(std::string_view text);
  // For readers that do not know Unicode there is a question mark.
  Section& Unicode(char32_t code) { return Word("u", code).Piece("?"); }
  // Text in which a semicolon would end a table's entry.
  Section& Name(std::string_view name);
  Section& EndEntry();
  Section& Hex(std::string_view bytes);
  // Finished RTF, on lines of its own.
  Section& Raw(std::string_view fragment);
  // Unless the line is empty.
  Section& EndLine();

  // Counts the lines that have been ended.
  uint64_t Size() const { return stream_.Size(); }
  // Whole lines of another section.
  void Append(Section& other, Range lines);
  // All of another section, which is empty afterwards.
  Section& Take(Section& other);
  void CopyToFile(flt::OutputFile& output) { EndLine().stream_.CopyToFile(output); }

 private:
  Section& Piece(std::string_view piece);
  void MakeRoom(size_t length);
  void EndWord();
  void Plain(std::string_view run);
  void Escape(char byte);

  CBufferedTempStream stream_;
  std::string line_;
  bool endsInWord_ = false;
};

}  // namespace rtf
