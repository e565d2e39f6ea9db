/*
 * Sends the codes, text and messages of one file to the filter. Written characters wait in
 * `text_`, and `Send` flushes them first, so that text and codes keep their order. After a
 * negative answer from the writer, `Pass` refuses everything else. `position_` describes the
 * current stage or paragraph for status updates and messages.
 */
#include "filters/word/model/output.h"

#include "filters/kit/run_files.h"
#include "filters/word/word.enu.h"
#include "platform/code_page.h"

namespace word {

Output::Output(const flt::CFromFilter& filter, const Texts& texts, const std::string& path)
    : filter_(filter), texts_(texts), path_(path), position_{.file = path_.c_str(), .percent = UINT32_MAX} {}

int32_t Output::Pass(TFCODE code, const void* data, flt::Word number) {
  if (isStopped_) return TFERR_REFUSED;
  const int32_t answer = filter_.SendCode(code, data, number);
  // Must be set before `Check`, which throws on a negative answer. Later calls then return
  // `TFERR_REFUSED` without reaching the writer.
  isStopped_ = answer < 0;
  return flt::Check(answer);
}

int32_t Output::Send(TFCODE code, const void* data, flt::Word number) {
  Flush();
  return Pass(code, data, number);
}

void Output::Write(std::string_view text) {
  for (const char character : text)
    if (static_cast<uint8_t>(character) >= ' ') Write(character);
}

std::string Output::FormOf(char32_t code) {
  constexpr char32_t kFirstSymbol = 0xF020, kLastSymbol = 0xF0FF;
  std::string form;
  if (code <= 0xFF || (code >= kFirstSymbol && code <= kLastSymbol)) {
    // Codes up to 0xFF pass unchanged. For symbols, the cast drops the high byte: 0xF041 becomes
    // 0x41.
    form = static_cast<char>(code);
  } else if (!platform::AppendNearest(code, &form)) {
    form = '?';
    ++missing_;
  }
  return form;
}

void Output::Flush() {
  if (text_.empty()) return;
  // Uses `Pass` because `Send` would call this method again.
  Pass(TF_TEXT, text_.data(), text_.size());
  text_.clear();
}

void Output::BeginStage(uint32_t text) {
  position_.kind = FLTPOS_TEXT;
  position_.text = filter_.String(text);
}

void Output::BeginText() {
  position_.kind = FLTPOS_TEMPLATE;
  position_.text = filter_.String(msg::kParagraphNumber);
  position_.item = 1;
}

void Output::SendStatus(uint32_t percent) {
  // Kept so that the overload without an argument can repeat the last percentage.
  percent_ = percent;
  Send(TF_STATUS_UPDATE, &position_, percent);
}

void Output::Finish() {
  // Cleared first, so that neither the message nor the last status refers to a paragraph. This
  // status also flushes the remaining text.
  position_.kind = FLTPOS_NONE;
  if (missing_) Log(texts_.missingCharacters, {missing_, path_});
  SendStatus(100);
}

bool Output::MayTake(const std::string& file) const {
  return flt::FilesOfRun(filter_.Tool()).named.MayTake(path_, file);
}

void Output::NoteTaken(const std::string& file) const {
  flt::FilesOfRun(filter_.Tool()).named.NoteTaken(path_, file);
}

void Output::Log(uint32_t message, flt::Inserts inserts) const {
  if (!isQuiet_) filter_.FltLogMessage(message, &position_, inserts);
}

void Output::LogOnce(uint32_t message, uint32_t number) {
  // The key is the pair, so the same number is still logged under a different message.
  if (logged_.emplace(message, number).second) Log(message, {number});
}

void Output::Fail(int32_t result, uint32_t message, flt::Inserts inserts) const {
  // A separate position makes the message refer to the file, whatever stage `position_` describes.
  const tagFLTPOSINFO file{.kind = FLTPOS_TEMPLATE, .file = path_.c_str(), .text = "(%F)"};
  filter_.FltLogMessage(message, &file, inserts);
  flt::Fail(result);
}

}  // namespace word
