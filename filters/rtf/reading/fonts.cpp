/*
 * Reads the font table, and converts text tokens first to Unicode and then to runs of bytes with a
 * character set. The font of a token, or else the default font, determines the code page for
 * decoding and the character set that is preferred for the result. Store returns bytes unchanged
 * where it can, and otherwise passes each decoded character to ConvertCharacter. A pending
 * surrogate, the last font, the substitute character set and the last byte carry over from one
 * token to the next, so tokens must arrive in document order.
 */
#include "filters/rtf/reading/fonts.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/style_and_object_name_generator.h"
#include "platform/symbol_fonts.h"

namespace rtf::reading {
namespace {

constexpr uint32_t kMultilingualOem = 850;
constexpr char32_t kHighSurrogates = 0xD800, kLowSurrogates = 0xDC00, kSurrogatesEnd = 0xE000;
constexpr char32_t kFirstSymbol = 0xF020, kLastSymbol = 0xF0FF, kLineSeparator = 0x2028;

// Sets the character set, and also a code page if the font has none yet. For example, 204 gives
// code page 1251. A code page that was specified earlier is kept, and one that is specified later
// overwrites this one.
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
  if (flt::FltForeignCodePage(foreign)) font.characterSet = foreign;
  for (const auto& [set, codePage] : kCodePages)
    if (set == number && !font.codePage) font.codePage = codePage;
}

void ApplyToFont(const Token& word, Font& font) {
  // Relies on the order of the enum: kRoman gives family 1, and the words after it give 2 and so
  // on.
  if (word.word >= Word::kRoman && word.word <= Word::kDecorative)
    font.family = 1 + static_cast<uint8_t>(word.word) - static_cast<uint8_t>(Word::kRoman);
  if (word.word == Word::kCharacterSet) SetCharacterSet(word.number, font);
  if (word.word == Word::kFontCodePage && word.number > 0) font.codePage = word.number;
}

bool IsDropped(char32_t code) {
  return code < ' ' && code != kTabByte && code != kLineEndByte;
}

bool IsAscii(char32_t code) {
  return code < 0x80;
}

bool IsInSymbolArea(char32_t code) {
  return code >= kFirstSymbol && code <= kLastSymbol;
}

}  // namespace

void Fonts::ReadFontTable(Tokenizer& tokens) {
  const size_t depth = tokens.GetGroupDepth();
  std::optional<int32_t> number;
  Font font;
  // Called at a semicolon, at a closing brace and at the end of the table. An entry without a
  // number or name is discarded, so a second call for the same entry has no effect: in "{\f0
  // Arial;}", the semicolon stores the font, and the brace finds no number.
  const auto finish = [&] {
    font.face = ToName(font.face);
    if (number && !font.face.empty()) {
      // A repeated number replaces the earlier font. Elements of a map stay at their addresses
      // when others are added, so the pointers to fonts remain valid.
      const Font& entry = fonts_[*number] = font;
      if (!first_) first_ = &entry;
    }
    number.reset();
    font = {};
  };
  while (const Token* token = tokens.NextTokenInGroup(depth)) {
    const bool isWord = token->kind == Token::Kind::kWord;
    // An entry may have a group of its own, at depth + 1. Anything nested deeper, or in an
    // optional group, is skipped so that its text doesn't become part of the name.
    if (tokens.GetGroupDepth() > depth + 1 ||
        (isWord && token->opensGroup && (token->isOptional || token->word == Word::kSkipped))) {
      tokens.SkipRestOfGroup();
      tokens.Next();
    } else if (token->IsWord(Word::kFont)) {
      number = token->number;
    } else if (isWord) {
      ApplyToFont(*token, font);
    } else if (token->IsText()) {
      // The name is decoded with the character set and code page that the entry has specified so
      // far.
      font.face += platform::Transliterate(DecodeText(*token, &font));
      if (const size_t end = font.face.find(';'); end != std::string::npos) font.face.resize(end), finish();
    } else if (token->kind == Token::Kind::kClose) {
      finish();
    }
  }
  finish();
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

const Font* Fonts::Find(int32_t fontNumber) const {
  const auto found = fonts_.find(fontNumber);
  return found == fonts_.end() ? first_ : &found->second;
}

// If several fonts have this face, the one with the lowest number is returned.
const Font* Fonts::FindFace(std::string_view face) const {
  for (const auto& [number, font] : fonts_)
    if (platform::EqualNoCase(font.face, face)) return &font;
  return nullptr;
}

const Font& Fonts::DefaultFont() const {
  static const Font usual{"Times New Roman", 1};
  const Font* const font = Find(defaultFont_);
  return font ? *font : usual;
}

// Unlike Find, this doesn't fall back to the first font. The result is null if no font is given
// and the default number isn't in the table.
const Font* Fonts::GetFontOrDefault(const Font* font) const {
  const auto found = font ? fonts_.end() : fonts_.find(defaultFont_);
  return found == fonts_.end() ? font : &found->second;
}

uint32_t Fonts::GetCodePage(const Font* font) const {
  // The bytes of symbol fonts are read as Windows-1252, whatever code page the font or document
  // specifies.
  if (font && font->characterSet == kSymbolCharacters) return platform::kWindowsLatin;
  return font && font->codePage ? font->codePage : codePage_;
}

std::u32string Fonts::DecodeText(const Token& text, const Font* font) {
  std::u32string codes;
  auto unit = static_cast<char32_t>(text.number);
  const bool isUnicode = text.kind == Token::Kind::kUnicode;
  const bool isLow = isUnicode && unit >= kLowSurrogates && unit < kSurrogatesEnd;
  // The two halves of a surrogate pair come in separate tokens, so the high half waits for the
  // next call. For example, 0xD83D and 0xDE00 give 0x10000 + 0xF400 + 0x200 = 0x1F600. If no low
  // half follows, a replacement character takes the place of the high one.
  if (const char32_t high = std::exchange(highSurrogate_, 0); high && isLow) {
    unit = 0x10000 + ((high - kHighSurrogates) << 10) + (unit - kLowSurrogates);
  } else if (high) {
    codes += platform::kReplacementCharacter;
  }
  if (!isUnicode) {
    codes += DecodeBytes(text.text, GetCodePage(GetFontOrDefault(font)));
  } else if (unit >= kHighSurrogates && unit < kLowSurrogates) {
    highSurrogate_ = unit;
  } else {
    codes += unit;
  }
  std::erase_if(codes, IsDropped);
  for (char32_t& code : codes) {
    if (code == kLineSeparator) code = kLineEndByte;
    // Only the low byte counts here: 0xF0B7 is looked up as 0xB7.
    if (IsInSymbolArea(code)) code = platform::ToUnicode(static_cast<uint8_t>(code));
  }
  return codes;
}

// Only a single byte that can't be decoded is tried again. Longer text keeps its replacement
// characters.
std::u32string Fonts::DecodeBytes(std::string_view bytes, uint32_t codePage) const {
  const std::u32string codes = platform::Decode(bytes, codePage);
  // Some versions of LibreOffice specify a Japanese character set for bullets, but write them as Windows-1252
  // bytes.
  const bool isWestern = bytes.size() == 1 && codes == std::u32string{platform::kReplacementCharacter};
  return isWestern ? platform::Decode(bytes, platform::kWindowsLatin) : codes;
}

std::vector<CharacterRun> Fonts::Store(const Token& text, const Font* font) {
  font = GetFontOrDefault(font);
  // A substitute set belongs to the font whose gaps it fills, so it ends when the font changes.
  if (std::exchange(lastFont_, font) != font) substituteSet_ = 0;
  // Only foreign character sets have numbers above kSymbolCharacters. For all other fonts this is
  // 0, and the text is stored as Windows-1252.
  const uint8_t ownSet = font && font->characterSet > kSymbolCharacters ? font->characterSet : 0;
  const uint32_t ownPage = ownSet ? flt::FltForeignCodePage(ownSet) : platform::kWindowsLatin;
  const uint32_t codePage = GetCodePage(font);
  const bool keepsBytes = codePage == ownPage || std::ranges::all_of(text.text, IsAscii);
  // Bytes can stay as they are if they mean the same in the character set of the font. A
  // substitute set prevents this, because blanks may have to be written in it, and so does a
  // pending surrogate, which must be resolved first. The returned run is empty if all its bytes
  // are dropped.
  if (text.kind == Token::Kind::kBytes && keepsBytes && !substituteSet_ && !highSurrogate_) {
    std::string bytes = text.text;
    std::erase_if(bytes, [](uint8_t byte) { return IsDropped(byte); });
    if (!bytes.empty()) lastByte_ = bytes.back();
    return {{ownSet, std::move(bytes)}};
  }
  const bool isSymbolFont = font && font->characterSet == kSymbolCharacters;
  // LibreOffice writes the bullets of lists as Unicode characters in a symbol font. Their Windows-1252 bytes
  // would be different symbols in this font, so an ordinary font is necessary.
  const bool needsOrdinaryFont = isSymbolFont && text.kind == Token::Kind::kUnicode &&
                                 text.number > UINT8_MAX && !IsInSymbolArea(text.number);
  std::vector<CharacterRun> letters;
  for (const char32_t code : DecodeText(text, font)) {
    CharacterRun next = ConvertCharacter(code, ownSet, flt::FltForeignCharacterSet(codePage));
    if (next.bytes.empty()) continue;
    lastByte_ = next.bytes.back();
    // Character set 0 would mean the current font, which is the symbol font here.
    if (needsOrdinaryFont && !next.characterSet) next.characterSet = kAnsiCharacters;
    if (letters.empty() || letters.back().characterSet != next.characterSet ||
        letters.back().symbolFace != next.symbolFace) {
      letters.push_back(std::move(next));
    } else {
      letters.back().bytes += next.bytes;
    }
  }
  if (substituteSet_ == flt::kSymbolCharacterSet || isSymbolFont) substituteSet_ = 0;
  return letters;
}

// Tries the font's own set first, then a foreign set, a Wingdings sign, a transliteration, and the
// set of the code page. What remains goes to ConvertToLatin, which counts replaced characters.
CharacterRun Fonts::ConvertCharacter(char32_t character, uint8_t fontSet, uint8_t codePageSet) {
  if (fontSet)
    if (std::string bytes = platform::Encode(character, flt::FltForeignCodePage(fontSet)); !bytes.empty())
      return {fontSet, std::move(bytes)};
  std::optional<flt::ForeignCharacter> foreign = flt::FltFindForeignCharacter(character, substituteSet_);
  // Ticks, arrows and square bullets, as in lists. Windows-1252 contains only round bullets.
  const bool isOrdinary = foreign || platform::FromUnicode(character, 0);
  if (const auto sign = isOrdinary ? std::nullopt : platform::FindWingding(character)) {
    substituteSet_ = 0;
    return {kSymbolCharacters, std::string{static_cast<char>(sign->character)}, sign->face};
  }
  std::string form;
  if (!foreign && !platform::AppendTransliterated(character, &form, lastByte_))
    foreign = flt::FltFindForeignCharacter(character, codePageSet);
  substituteSet_ = flt::FltNextCharacterSet(character, foreign, substituteSet_);
  // The font's own set lacks the character at this point. In a foreign font, Latin text must
  // therefore name its set, because 0 would select the font's own.
  const uint8_t latinSet = fontSet ? +kAnsiCharacters : 0;
  if (foreign)
    form = foreign->byte;
  else if (form.empty())
    form = ConvertToLatin({&character, 1});
  return {substituteSet_ ? substituteSet_ : latinSet, std::move(form)};
}

std::string ToName(std::string_view text) {
  return flt::MakeValidName(platform::Decode(text, platform::kUtf8));
}

}  // namespace rtf::reading
