// The part of `TextConverterBase` that converts characters, and the marks that are processed in the same way
// for all versions of Word.
#include <algorithm>
#include <utility>

#include "filters/word/conversion/special_characters.h"
#include "filters/word/conversion/text_converter_base.h"
#include "platform/code_page.h"
#include "platform/symbol_fonts.h"

namespace word {
namespace {

bool IsHighSurrogate(char16_t unit) {
  return unit >> 10 == 0xD800 >> 10;
}
bool IsLowSurrogate(char16_t unit) {
  return unit >> 10 == 0xDC00 >> 10;
}

// Converts a byte from this code page to Unicode. If the code page is 0 or the character doesn't fit in a
// byte, returns the character unchanged.
char32_t DecodeCharacter(char16_t character, uint32_t codePage) {
  if (!codePage || character > 0xFF) return character;
  const char byte = static_cast<char>(character);
  return platform::Decode({&byte, 1}, codePage).front();
}

}  // namespace

// Writes characters up to the next mark, bookmark or note, or to the end of the run or link. Leaves
// `position_` at the last character that was written.
void TextConverterBase::WritePlainText() {
  uint32_t end = std::min({runEnd_, range_.end, linkEnd_.value_or(UINT32_MAX)});
  if (nextBookmark_ < document_.bookmarks.size())
    end = std::min(end, document_.bookmarks[nextBookmark_].position);
  if (nextNote_ < document_.notes.size()) end = std::min(end, document_.notes[nextNote_].reference);
  const char16_t firstPlain = run_.run.isSpecial ? '0' : ' ';
  const bool isChanged = run_.run.isMacintosh || run_.Is(Chp::kCaps) || document_.GetCodePage(run_);
  hasText_ = true;
  for (char16_t character = text_[position_];; ++position_) {
    if (character <= 0xFF && !isChanged && !foreignSet_) {
      out_.Write(static_cast<char>(character));
    } else {
      WriteCharacter(character);
    }
    if (position_ + 1 >= end || (character = text_[position_ + 1]) < firstPlain) break;
  }
}

void TextConverterBase::WriteCharacter(char16_t character) {
  char32_t code = character;
  if (IsHighSurrogate(character) && IsLowSurrogate(PeekCharacter(1))) {
    code = 0x10000 + ((character & 0x3FF) << 10 | (text_[++position_] & 0x3FF));
  } else if (character <= 0xFF && run_.run.isMacintosh) {
    code = static_cast<uint8_t>(MacToWin(static_cast<uint8_t>(character)));
  } else {
    code = DecodeCharacter(character, document_.GetCodePage(run_));
  }
  WriteLetter(code);
}

// Writes a character. If Windows-1252 doesn't contain it, switches to a font with another character set, or
// to a superscript or subscript. Spaces between words in another font are written in the same font.
void TextConverterBase::WriteLetter(char32_t code) {
  const std::optional<flt::ForeignCharacter> foreign = flt::FltFindForeignCharacter(code, foreignSet_);
  // Check marks, check boxes and arrows, as in lists and forms
  const bool isOrdinary = foreign || platform::FromUnicode(code, 0);
  if (const auto sign = isOrdinary ? std::nullopt : platform::FindWingding(code)) {
    const Font font{std::string(sign->face), 0, Font::kSymbols};
    SendCharacterFormat(run_, &font);
    out_.Write(static_cast<char>(sign->character));
    return SendCharacterFormat(run_);
  }
  if (const uint8_t set = flt::FltNextCharacterSet(code, foreign, foreignSet_); set != foreignSet_) {
    Font font{"Symbol", 1, Font::kSymbols};
    if (set != flt::kSymbolCharacterSet) {
      if (run_.ftc < document_.fonts.size()) font = document_.fonts[run_.ftc];
      font.charSet = set;
    }
    Chp format = run_;
    const bool isRaised = set == flt::kRaisedCharacters, isLowered = set == flt::kLoweredCharacters;
    if (isRaised || isLowered)
      format.Set(Chp::kScript, &Chp::iss, isRaised ? Chp::kSuperscript : Chp::kSubscript);
    SendCharacterFormat(format, set && !isRaised && !isLowered ? &font : nullptr);
    foreignSet_ = set;
  }
  std::string form = foreign ? std::string{foreign->byte} : out_.ToInfobaseText(code);
  if (run_.Is(Chp::kCaps))
    form = flt::FltToUpper(form, foreign ? foreign->characterSet : document_.GetForeignCharacterSet(run_));
  out_.Write(form);
}

void TextConverterBase::Write(std::u16string_view text) {
  for (const char16_t character : text) {
    if (character == kTab) out_.Send(TF_TAB);
    WriteLetter(DecodeCharacter(character, document_.GetCodePage(run_)));
  }
  hasText_ |= !text.empty();
}

void TextConverterBase::WriteNumberText(std::u16string_view text, const Chp& format) {
  const Chp run = std::exchange(run_, format);
  // Only the style determines whether the number is in capitals. Capitals at the beginning of the paragraph
  // itself don't affect it.
  run_.Switch(Chp::kCaps, paragraph_.style->chp.Is(Chp::kCaps));
  // LibreOffice can store bullets as ordinary characters, although their font has the character set for
  // symbols.
  const auto isOrdinary = [](char16_t character) { return character > 0xFF && character >> 8 != 0xF0; };
  std::optional<Font> font;
  if (run_.ftc < document_.fonts.size() && document_.fonts[run_.ftc].charSet == Font::kSymbols &&
      std::ranges::any_of(text, isOrdinary)) {
    font = document_.fonts[run_.ftc];
    font->charSet = 0;
  }
  SendCharacterFormat(run_, font ? &*font : nullptr);
  Write(text);
  run_ = run;
}

void TextConverterBase::ProcessVersionIndependentMark(char16_t mark) {
  const bool isSpecial = run_.run.isSpecial;
  switch (mark) {
    case kCellMark:
      return ProcessCellMark();
    case kFieldBegin:
      return BeginField();
    case kPageNumber:
      if (context_.isInHeader) {
        out_.Send(TF_GENERATE, nullptr, flt::kGeneratedPageNumber);
      } else {
        out_.Write('1');
      }
      break;
    case kPicture:
      PlacePicture(run_, run_);
      break;
    case kDrawing:
      return ProcessObjectAnchor();
    case kNoteMark:
      out_.Write(noteMark_);
      break;
    case kCommentMark:
      out_.Write('[' + noteMark_ + ']');
      break;
    case kTab:
      out_.Send(TF_TAB);
      break;
    case ' ':
      out_.Write(' ');
      break;
    case kSymbol: {
      Chp symbol = run_;
      symbol.Set(Chp::kFont, &Chp::ftc, run_.run.symbolFont);
      SendCharacterFormat(symbol);
      out_.WriteUnicode(run_.run.symbol);
      isRunShown_ = false;
      break;
    }
    default:
      if (mark == kLineBreak && !isSpecial) {
        out_.Send(TF_END_LINE);
      } else if (mark == kHardHyphen && !isSpecial) {
        out_.Write('-');
      } else if (isSpecial || mark > kColumnBreak) {
        const std::string date = DateFormat(mark, GetImportTime());
        if (date.empty()) return;
        out_.Write(date);
      } else {
        return;
      }
  }
  hasText_ = true;
}

// Places a picture or an embedded object. The number of the object is stored with the separator of its field
// (`object`) or with the character that represents the object (`character`).
void TextConverterBase::PlacePicture(const Chp& object, const Chp& character) {
  if (!import_.options.pictures) return;
  const Chp::Run& own = character.run;
  const bool hasPicture = own.isSpecial && own.location && !own.isObject && !own.isFieldData;
  const Chp::Run& embedded = object.run.isObject ? object.run : own;
  if (embedded.isObject && embedded.location) {
    import_.objects.PlaceEmbeddedObject(*embedded.location, hasPicture ? own.location : std::nullopt,
                                        import_.options.embeddedObjects);
  } else if (hasPicture) {
    Write(import_.objects.PlacePicture(*own.location));
  }
}

}  // namespace word
