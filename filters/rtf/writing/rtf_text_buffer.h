// A buffer for a part of an RTF file. It escapes text, separates control words from the text that follows,
// and limits the length of lines.
#pragma once

#include "filters/rtf/writing/buffered_temp_stream.h"

namespace rtf {

class RtfTextBuffer {
 public:
  explicit RtfTextBuffer(TemporaryFiles& scratch) : stream_(scratch) {}

  // `name` doesn't include the backslash.
  RtfTextBuffer& Word(std::string_view name);
  RtfTextBuffer& Word(std::string_view name, int64_t number);
  RtfTextBuffer& Symbol(char symbol);
  RtfTextBuffer& Open() { return AddToLine("{"); }
  RtfTextBuffer& Close() { return AddToLine("}"); }
  // Begins a group that programs ignore if they don't know the word.
  RtfTextBuffer& OpenOptionalGroup(std::string_view name) { return AddToLine("{\\*").Word(name); }

  RtfTextBuffer& Text(std::string_view text);
  // Programs without support for Unicode display the question mark instead.
  RtfTextBuffer& Unicode(char32_t character);
  // Writes the name of a font or style. Semicolons are escaped, because they would end the entry in the
  // table.
  RtfTextBuffer& Name(std::string_view name);
  RtfTextBuffer& EndEntry();
  RtfTextBuffer& Hex(std::string_view bytes);
  // Writes an existing fragment of RTF on lines of its own.
  RtfTextBuffer& AddFragment(std::string_view fragment);
  // Does nothing if the line is empty.
  RtfTextBuffer& EndLine();

  // Returns the size in bytes, not including the last line if it hasn't been ended.
  uint64_t Size() const { return stream_.Size(); }
  // Copies complete lines from another buffer.
  void Append(RtfTextBuffer& other, Range lines);
  // Moves the content from another buffer, which is empty afterwards. The omitted lines must be in ascending
  // order.
  RtfTextBuffer& MoveFrom(RtfTextBuffer& other, const std::vector<Range>& omittedLines = {});
  void CopyToFile(flt::OutputFile& output) { EndLine().stream_.CopyToFile(output); }

 private:
  RtfTextBuffer& AddToLine(std::string_view piece);
  void BreakLineBefore(size_t length);
  void EndWord();
  void AddPlainText(std::string_view text);
  void AddEscaped(char byte);

  CBufferedTempStream stream_;
  std::string line_;
  bool endsInWord_ = false;
};

}  // namespace rtf
