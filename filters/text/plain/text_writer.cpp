#include "filters/text/plain/text_writer.h"

#include <utility>

#include "filters/kit/count_until.h"
#include "filters/kit/formats.h"
#include "filters/text/text.enu.h"
#include "platform/code_page.h"

namespace plain {

using flt::FltOptGetInt;

namespace {

constexpr size_t kMostHeld = 16 << 20;

bool IsAscii(std::string_view text) {
  return flt::CountUntil(text, [](uint8_t byte) { return byte >= 0x80; }) == text.size();
}

bool BeginsLetter(char byte) {
  return (byte & 0xC0) != 0x80;
}

// Letters that Windows-1252 lacks.
size_t CountForeign(std::string_view text) {
  size_t count = 0;
  while (!text.empty()) {
    const char32_t code = platform::TakeUtf8(text).value_or(platform::kReplacement);
    count += code && !platform::FromUnicode(code, 0);
  }
  return count;
}

}  // namespace

ToASCII::ToASCII(const flt::FilterStart& start)
    : FileWriter(start),
      width_(std::max(FltOptGetInt(start.options, "HardWrap", 0), 0)),
      tabSize_(std::max(FltOptGetInt(start.options, "TabSize", 5), 0)),
      lineEnd_(std::string(FltOptGetInt(start.options, "CR", 1) ? "\r" : "") +
               (FltOptGetInt(start.options, "LF", 1) ? "\n" : "")) {}

int32_t ToASCII::Begin(const std::string&) {
  at_ = {};
  texts_ = {{}};
  isUtf8_.reset();
  held_.clear();
  missing_ = 0;
  return 0;
}

int32_t ToASCII::End() {
  EndAside();
  FlushWord();
  if (!isUtf8_) Decide(false);
  if (missing_) FltLogMessage(msg::kMissingLetters, {missing_});
  return 0;
}

void ToASCII::UseFormat(const flt::Code& code) {
  Level& text = texts_.back();
  const bool isFormat = code.code == TF_CHARFORMAT || code.code == TF_CHAR_ATTR_FLAGS;
  if (isFormat && code.Data<tagTAVCHARA>()->mask & TAVCHAR_HIDDEN)
    text.isHidden = code.Data<tagTAVCHARA>()->hidden;
  else if (code.code == TF_CHARFORMAT || code.code == TF_RECORD_NEW)
    text.isHidden = false;
  if (isFormat && code.Data<tagTAVCHARA>()->mask & TAVCHAR_FONT) {
    const auto& format = *code.Data<tagTAVCHARA>();
    // What the bytes of other symbol fonts mean, no text can say.
    text.characterSet = format.charSet == flt::kSymbolCharacterSet ? 0 : format.charSet;
    text.signs = platform::FindSigns(format.fontName);
  } else if (code.code == TF_CHARFORMAT || code.code == TF_RECORD_NEW) {
    text.characterSet = 0;
    text.signs = nullptr;
  }
}

int32_t ToASCII::WriteText(std::string_view text) {
  std::string letters;
  auto& [aside, popup, showsLink, isHidden, set, signs] = texts_.back();
  showsLink = showsLink.value_or(false) || !isHidden;
  if (isHidden) return 0;
  if (signs) {
    for (const uint8_t byte : text) {
      const char32_t sign = signs(byte);
      platform::AppendUtf8(sign ? sign : byte, &letters);
    }
    text = letters;
  } else if (!IsAscii(text)) {
    const uint32_t foreign = flt::FltForeignCodePage(set);
    for (const char32_t code : platform::Decode(text, foreign ? foreign : platform::kWindowsLatin))
      platform::AppendUtf8(code, &letters);
    text = letters;
  }
  const flt::Code code{TF_TEXT, text.data(), text.size()};
  return texts_.size() == 1 ? WriteLine(code) : WriteAside(code);
}

int32_t ToASCII::Write(const flt::Code& code) {
  UseFormat(code);
  switch (code.code) {
    case TF_TEXT:
      return WriteText(code.Text());
    case TF_POPUP_LINK:
    case TF_NOTE:
      texts_.emplace_back();
      return 0;
    case TF_START_LINK_TEXT:
    case TF_END_NOTE: {
      if (texts_.size() == 1) return TFERR_REFUSED;
      const std::string aside = std::move(texts_.back().aside);
      texts_.pop_back();
      if (code.code == TF_END_NOTE) {
        PutAside(aside);
      } else {
        texts_.back().popup = aside;
        texts_.back().showsLink.reset();
      }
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
  const std::string popup = std::exchange(texts_.back().popup, {});
  if (texts_.back().showsLink != false) PutAside(popup);
}

void ToASCII::PutAside(std::string text) {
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
  if (!width_) {
    Put(text);
    at_.column += text.size();
    return;
  }
  while (!text.empty()) {
    size_t length = 1;
    while (length < text.size() && !BeginsLetter(text[length])) ++length;
    Wrap(text.substr(0, length));
    text.remove_prefix(length);
  }
}

void ToASCII::Wrap(std::string_view letter) {
  if (letter != " ") {
    at_.word += letter;
    ++at_.letters;
  } else {
    if (!at_.word.empty()) FlushWord();
    ++at_.blanks;
  }
  if (++at_.column <= width_) return;
  at_.blanks = 0;
  if (at_.letters == at_.column) {  // a word wider than the line
    Put(std::string_view(at_.word).substr(0, at_.word.size() - letter.size()));
    at_.word = letter;
    at_.letters = 1;
  }
  at_.column = at_.letters;
  Put(lineEnd_);
}

void ToASCII::FlushWord() {
  Put(std::string(std::exchange(at_.blanks, 0), ' ') + at_.word);
  at_.word.clear();
  at_.letters = 0;
}

void ToASCII::Tab() {
  FlushWord();
  Put("\t");
  at_.column += tabSize_;
}

void ToASCII::EndLine(std::string_view bytes) {
  FlushWord();
  Put(bytes);
  at_.column = 0;
}

// Whatever comes before the first letter that is no ASCII is the same in both.
void ToASCII::Put(std::string_view text) {
  if (isUtf8_ == true || (held_.empty() && IsAscii(text))) {
    out_ << text;
  } else if (!isUtf8_) {
    held_ += text;
    if (!IsAscii(text) && CountForeign(text))
      Decide(true);
    else if (held_.size() > kMostHeld)
      Decide(false);
  } else {
    missing_ += CountForeign(text);
    out_ << platform::FromUtf8(text);
  }
}

void ToASCII::Decide(bool isUtf8) {
  isUtf8_ = isUtf8;
  Put(std::exchange(held_, {}));
}

}  // namespace plain
