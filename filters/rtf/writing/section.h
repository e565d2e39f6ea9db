// A stretch of RTF. It spells words and text, ends a word where text follows, and keeps its lines short.
#pragma once

#include "filters/rtf/writing/temp_stream.h"

namespace rtf {

class Section {
 public:
  explicit Section(Scratch& scratch) : stream_(scratch) {}

  // Names have no backslash.
  Section& Word(std::string_view name);
  Section& Word(std::string_view name, int64_t number);
  Section& Symbol(char symbol);
  Section& Open() { return AddPiece("{"); }
  Section& Close() { return AddPiece("}"); }
  // A group that a reader may skip when it does not know the word.
  Section& OpenOptionalGroup(std::string_view name) { return AddPiece("{\\*").Word(name); }

  Section& Text(std::string_view text);
  // For readers that do not know Unicode there is a question mark.
  Section& Unicode(char32_t character) { return Word("u", character).AddPiece("?"); }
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
  Section& MoveFrom(Section& other);
  void CopyToFile(flt::OutputFile& output) { EndLine().stream_.CopyToFile(output); }

 private:
  Section& AddPiece(std::string_view piece);
  void BreakLineBefore(size_t length);
  void EndWord();
  void AddPlainText(std::string_view run);
  void AddEscaped(char byte);

  CBufferedTempStream stream_;
  std::string line_;
  bool endsInWord_ = false;
};

}  // namespace rtf
