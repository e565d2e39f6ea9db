// Codes as text, and back:
//
//   RECORD_NEW('Chapter') 'Some ' CHARFORMAT({bold=1}) 'text' JUMP_LINK({destination='Index'}) TABS(-, 3)
//
// A code stands without "TF_", with its data and its number; "-" is none. Members of a block are left out
// when they are zero, those of a format when the mask does not name them. Text stands by itself, and runs
// that follow each other are one. Bytes outside 32 to 126 are \xNN. An ID is #serial, or
// #serial.second.low.high.
#pragma once

#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "filters/kit/blocks.h"

namespace flt {

// A writer that prints.
class CodePrinter {
 public:
  CodeSink GetSink();
  int32_t Write(const Code& code);
  // What has been printed since the last call.
  std::string TakeText();

  // Neither printed nor do they part a text.
  std::set<TFCODE> hiddenCodes = {TF_NONE, TF_STATUS_UPDATE, TF_TAV_PATHNAME, TF_WAYPOST_DATA};
  // The answer to each code; without it 0.
  std::function<int32_t(const Code&)> getResult;

 private:
  std::string text_;
  bool inText_ = false;
};

// Sends printed codes until one is answered negatively, and gives that answer, else 0. Throws
// std::invalid_argument for what is no such text.
int32_t SendPrintedCodes(std::string_view text, const CodeSink& sink);

// All text of printed codes in its order, with that of notes and their marks.
std::string ExtractText(std::string_view codes);

}  // namespace flt
