// Converts codes to text for tests, and text to codes:
//
//   RECORD_NEW('Chapter') 'Some ' CHARFORMAT({bold=1}) 'text' JUMP_LINK({destination='Index'}) TABS(-, 3)
//
// A code is written without "TF_", followed by its arguments data and number. "-" stands for a missing
// argument. Members of a struct are left out if they are zero. Members of a format are left out if they are
// not in its mask. TF_TEXT is written as a quoted string, and consecutive texts are combined. Bytes outside
// the range from 32 to 126 are written as \xNN. An ID is written as #serial or #serial.second.low.high.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "filters/kit/blocks.h"

namespace flt {

// Receives codes like a writer, and converts them to text.
class CodePrinter {
 public:
  CodeSink GetSink();
  int32_t Write(const Code& code);
  // Returns the text since the last call.
  std::string TakeText();

  // These codes are not printed. Texts before and after them are still combined.
  std::set<TFCODE> hiddenCodes = {TF_NONE, TF_STATUS_UPDATE, TF_TAV_PATHNAME, TF_WAYPOST_DATA};
  // Determines the result for each code. If this isn't set, the result is 0.
  std::function<int32_t(const Code&)> getResult;

 private:
  std::string text_;
  bool inText_ = false;
};

// Converts a text to codes and sends them. Stops at the first negative result and returns it; otherwise,
// returns 0. Throws std::invalid_argument if the text has an invalid format.
int32_t SendPrintedCodes(std::string_view text, const CodeSink& sink);

// Returns only the text in printed codes, including the text of notes and note marks.
std::string ExtractText(std::string_view codes);

}  // namespace flt
