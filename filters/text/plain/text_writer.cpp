#include "filters/text/plain/text_writer.h"

namespace plain {

using flt::FltOptGetInt;

ToASCII::ToASCII(const flt::FilterStart& start)
    : FileWriter(start),
      width_(std::max(FltOptGetInt(start.options, "HardWrap", 0), 0)),
      tabSize_(std::max(FltOptGetInt(start.options, "TabSize", 5), 0)),
      lineEnd_(std::string(FltOptGetInt(start.options, "CR", 1) ? "\r" : "") +
               (FltOptGetInt(start.options, "LF", 1) ? "\n" : "")) {}

int32_t ToASCII::Begin(const std::string&) {
  at_ = {};
  texts_ = {{}};
  return 0;
}

int32_t ToASCII::End() {
  EndAside();
  FlushWord();
  return 0;
}

int32_t ToASCII::Write(const flt::Code& code) {
  switch (code.code) {
    case TF_POPUP_LINK:
    case TF_NOTE:
      texts_.emplace_back();
      return 0;
    case TF_START_LINK_TEXT:
    case TF_END_NOTE: {
      if (texts_.size() == 1) return TFERR_REFUSED;
      const std::string aside = std::move(texts_.back().aside);
      texts_.pop_back();
      texts_.back().popup = aside;
      if (code.code == TF_END_NOTE) EndAside();
      return 0;
    }
    case TF_END_LINK:
      EndAside();
      return 0;
    default:
      if (texts_.size() == 1 && code.code == TF_RECORD_NEW) EndAside();
      return texts_.size() == 1 ? WriteLine(code) : WriteAside(code);
  }
}

// One line, whatever it has been.
int32_t ToASCII::WriteAside(const flt::Code& code) {
  std::string& aside = texts_.back().aside;
  const bool isBreak = code.code == TF_RECORD_NEW ||
                       (code.code >= TF_END_PARA && code.code <= TF_HARD_SPACE) ||
                       (code.code >= TF_BEGIN_TABLE && code.code <= TF_COLBRK);
  if (code.code != TF_TEXT && !isBreak) return TavFltWriteCode(code);
  if (code.code == TF_TEXT) {
    aside += code.Text();
  } else if (!aside.empty() && !aside.ends_with(' ')) {
    aside += ' ';
  }
  return 0;
}

void ToASCII::EndAside() {
  std::string text = std::exchange(texts_.back().popup, {});
  text.erase(text.find_last_not_of(' ') + 1);
  if (text.empty()) return;
  text = " [" + text + ']';
  const flt::Code code{TF_TEXT, text.data(), text.size()};
  texts_.size() == 1 ? WriteLine(code) : WriteAside(code);
}

int32_t ToASCII::WriteLine(const flt::Code& code) {
  const bool hadText = at_.hasText;
  at_.hasText |= code.code == TF_RECORD_NEW || flt::GetCodeInfo(code.code).classes & TFCLASS_IN_RECORD;
  if (code.code >= TF_BEGIN_TABLE && code.code <= TF_COLBRK) {
    TableCode(code.code);
    return 0;
  }
  switch (code.code) {
    case TF_TEXT:
      Text(code.Text());
      break;
    case TF_HARD_SPACE:
      Text(" ");
      break;
    case TF_TAB:
      Tab();
      break;
    case TF_RECORD_NEW:
    case TF_END_PARA:
      if (hadText || code.code == TF_END_PARA) EndLine(width_ ? lineEnd_ + lineEnd_ : lineEnd_);
      break;
    case TF_END_LINE:
      EndLine(lineEnd_);
      break;
    case TF_PAGE_BREAK:
      EndLine("\f");
      break;
    default:
      return TavFltWriteCode(code);
  }
  at_.isRowOpen = at_.isCellOpen = true;
  at_.last = code.code;
  return 0;
}

// Senders begin rows and cells, or break them, or both.
void ToASCII::TableCode(TFCODE code) {
  if (code == TF_CELLFORMAT) return;
  const TFCODE last = std::exchange(at_.last, code);
  if (code == TF_BEGIN_CELL || code == TF_COLBRK) {
    if (code == TF_COLBRK || (at_.isCellOpen && last != TF_COLBRK)) Tab();
    at_.isRowOpen = at_.isCellOpen = true;
    return;
  }
  const bool endsLine =
      code == TF_BEGIN_TABLE ? at_.column > 0 : code != TF_BEGIN_ROW || (at_.isRowOpen && last != TF_ROWBRK);
  if (endsLine) EndLine(lineEnd_);
  at_.isRowOpen = code != TF_BEGIN_TABLE;
  at_.isCellOpen = false;
}

void ToASCII::Text(std::string_view text) {
  if (width_) {
    for (const char character : text) Wrap(character);
    return;
  }
  out_ << text;
  at_.column += text.size();
}

void ToASCII::Wrap(char character) {
  if (character != ' ') {
    at_.word += character;
  } else {
    if (!at_.word.empty()) FlushWord();
    ++at_.blanks;
  }
  if (++at_.column <= width_) return;
  at_.blanks = 0;
  if (at_.word.size() == at_.column) {
    out_ << std::string_view(at_.word).substr(0, width_);
    at_.word.erase(0, width_);
  }
  at_.column = at_.word.size();
  out_ << lineEnd_;
}

void ToASCII::FlushWord() {
  out_ << std::string(std::exchange(at_.blanks, 0), ' ') << at_.word;
  at_.word.clear();
}

void ToASCII::Tab() {
  FlushWord();
  out_ << '\t';
  at_.column += tabSize_;
}

void ToASCII::EndLine(std::string_view bytes) {
  FlushWord();
  out_ << bytes;
  at_.column = 0;
}

}  // namespace plain
