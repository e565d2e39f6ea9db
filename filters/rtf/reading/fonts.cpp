#include "filters/rtf/reading/fonts.h"

#include <algorithm>
#include <optional>

#include "filters/kit/formats.h"
#include "filters/kit/messages.h"

namespace rtf::reading {
namespace {

constexpr uint32_t kMultilingualOem = 850;
constexpr char32_t kHighSurrogates = 0xD800, kLowSurrogates = 0xDC00, kSurrogatesEnd = 0xE000;
constexpr char32_t kFirstSymbol = 0xF020, kLastSymbol = 0xF0FF, kLineSeparator = 0x2028;
constexpr size_t kLongestName = 127;

void SetCharacterSet(int32_t number, Font& font) {
  constexpr int32_t kAnsi = 0, kSymbol = 2, kOem = 255;
  const auto foreign = static_cast<uint8_t>(number);
  constexpr std::pair<int32_t, uint32_t> kCodePages[] = {
      {0, 1252},   {77, 10000}, {78, 932},   {79, 949},   {80, 936},  {81, 950},   {88, 10029}, {89, 10007},
      {128, 932},  {129, 949},  {130, 1361}, {134, 936},  {136, 950}, {161, 1253}, {162, 1254}, {163, 1258},
      {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874}, {238, 1250}, {254, 437},  {255, 850}};
  font.characterSet = number == kAnsi     ? kAnsiCharacters
                      : number == kSymbol ? kSymbolCharacters
                      : number == kOem    ? kOemCharacters
                                          : kOtherCharacters;
  if (flt::FltForeignCodePage(foreign) && !font.codePage) font.characterSet = foreign;
  for (const auto& [set, codePage] : kCodePages)
    if (set == number && !font.codePage) font.codePage = codePage;
}

void ApplyToFont(const Token& word, Font& font) {
  if (word.word >= Word::kRoman && word.word <= Word::kDecorative)
    font.family = 1 + static_cast<uint8_t>(word.word) - static_cast<uint8_t>(Word::kRoman);
  if (word.word == Word::kCharacterSet) SetCharacterSet(word.number, font);
  if (word.word == Word::kFontCodePage && word.number > 0) font.codePage = word.number;
}

bool IsDropped(char32_t code) {
  return code < ' ' && code != kTabByte && code != kLineEndByte;
}

}  // namespace

void Fonts::ReadTable(Tokenizer& tokens) {
  const size_t depth = tokens.Depth(), missing = missing_;
  std::optional<int32_t> number;
  Font font;
  const auto finish = [&] {
    font.face = ToName(font.face);
    if (number && !font.face.empty()) {
      const Font& entry = fonts_[*number] = font;
      if (!first_) first_ = &entry;
    }
    number.reset();
    font = {};
  };
  while (const Token* token = tokens.NextInside(depth)) {
    const bool isWord = token->kind == Token::Kind::kWord;
    if (tokens.Depth() > depth + 1 ||
        (isWord && token->opensGroup && (token->isOptional || token->word == Word::kSkipped))) {
      tokens.SkipRest();
      tokens.Next();
    } else if (token->Is(Word::kFont)) {
      number = token->number;
    } else if (isWord) {
      ApplyToFont(*token, font);
    } else if (token->IsText()) {
      font.face += Decode(*token, &font);
      if (const size_t end = font.face.find(';'); end != std::string::npos) font.face.resize(end), finish();
    } else if (token->kind == Token::Kind::kClose) {
      finish();
    }
  }
  finish();
  missing_ = missing;  // the names of fonts are not the document's text
}

bool Fonts::Apply(const Token& word) {
  switch (word.word) {
    case Word::kMac:
      codePage_ = platform::kMacintosh;
      return true;
    case Word::kPc:
      codePage_ = platform::kOem;
      return true;
    case Word::kPca:
      codePage_ = kMultilingualOem;
      return true;
    case Word::kCodePage:
      if (word.number > 0) codePage_ = word.number;
      return true;
    case Word::kDefaultFont:
      defaultFont_ = word.number;
      return true;
    default:
      return false;
  }
}

const Font* Fonts::Find(int32_t number) const {
  const auto found = fonts_.find(number);
  return found == fonts_.end() ? first_ : &found->second;
}

const Font* Fonts::FindFace(std::string_view face) const {
  for (const auto& [number, font] : fonts_)
    if (platform::EqualNoCase(font.face, face)) return &font;
  return nullptr;
}

std::string Fonts::Decode(const Token& text, const Font* font) {
  if (!font && fonts_.contains(defaultFont_)) font = Find(defaultFont_);
  if (font && font->IsForeign()) return ToForeign(text, font->codePage);
  if (text.kind == Token::Kind::kUnicode) return DecodeUnit(static_cast<char32_t>(text.number));
  uint32_t codePage = font && font->codePage ? font->codePage : codePage_;
  if (font && font->characterSet == kSymbolCharacters) codePage = platform::kWindowsLatin;
  return highSurrogate_ ? TakeLoneSurrogate() + DecodeBytes(text.text, codePage)
                        : DecodeBytes(text.text, codePage);
}

std::string Fonts::ToForeign(const Token& text, uint32_t codePage) {
  if (text.kind != Token::Kind::kUnicode) return DecodeBytes(text.text, platform::kWindowsLatin);
  const std::string byte = platform::Encode(static_cast<char32_t>(text.number), codePage);
  if (byte.size() == 1 && !IsDropped(byte[0])) return byte;
  std::string latin = DecodeUnit(static_cast<char32_t>(text.number));
  for (char& character : latin)
    if (character & 0x80) character = '?', ++missing_;
  return latin;
}

std::string Fonts::DecodeCharacter(char32_t code) {
  if (code == kLineSeparator) code = kLineEndByte;
  if (IsDropped(code)) return "";
  if (code < ' ' || (code >= kFirstSymbol && code <= kLastSymbol)) return {static_cast<char>(code)};
  return platform::ToNearest({&code, 1}, &missing_);
}

std::string Fonts::DecodeBytes(std::string_view bytes, uint32_t codePage) {
  std::string text;
  if (codePage == platform::kWindowsLatin ||
      std::ranges::all_of(bytes, [](uint8_t byte) { return byte < 0x80; })) {
    text = bytes;
    std::erase_if(text, [](uint8_t byte) { return IsDropped(byte); });
    return text;
  }
  const std::u32string codes = platform::Decode(bytes, codePage);
  // LibreOffice has called the font of its bullets Japanese, and written them as Western bytes.
  if (bytes.size() == 1 && codes == std::u32string{platform::kReplacement}) return std::string(bytes);
  for (const char32_t code : codes) text += DecodeCharacter(code);
  return text;
}

std::string Fonts::DecodeUnit(char32_t unit) {
  if (highSurrogate_ && unit >= kLowSurrogates && unit < kSurrogatesEnd)
    unit = 0x10000 + ((std::exchange(highSurrogate_, 0) - kHighSurrogates) << 10) + (unit - kLowSurrogates);
  const std::string lone = TakeLoneSurrogate();
  if (unit < kHighSurrogates || unit >= kLowSurrogates) return lone + DecodeCharacter(unit);
  highSurrogate_ = unit;
  return lone;
}

std::string Fonts::TakeLoneSurrogate() {
  return std::exchange(highSurrogate_, 0) ? DecodeCharacter(platform::kReplacement) : "";
}

std::string ToName(std::string_view text) {
  std::string name = flt::OnOneLine(text);
  name.erase(0, name.find_first_not_of(' '));
  name.resize(std::min(name.size(), kLongestName));
  name.erase(name.find_last_not_of(' ') + 1);
  return name;
}

}  // namespace rtf::reading
