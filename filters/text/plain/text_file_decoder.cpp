/*
 * Turns a text file into runs of bytes that each need one character set, and sends such runs with
 * the font changes between them. The constructor measures the text, rejects UTF-16 and, unless
 * options name the encoding, tests for UTF-8; each of these steps leaves the stream at its start
 * for the next one. Next() then returns raw blocks, or has ConvertBlock() take one run at a time
 * from a UTF-8 block. Since `unconverted_` is a view of `bytes_`, ReadBlock() may only be called
 * when nothing is left to convert.
 */
#include "filters/text/plain/text_file_decoder.h"

#include <algorithm>
#include <utility>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/special_character_search.h"
#include "filters/kit/utf16_detection.h"
#include "filters/text/text.enu.h"
#include "platform/code_page.h"
#include "platform/damaged_utf8_reader.h"

namespace plain {

// Searches backward in blocks of 4096 bytes for the last byte that isn't zero. With "a" and 70,000
// zeros, the last block read has 369 bytes and begins at 0, so the result is 0 + 0 + 1 = 1. A file
// that contains only zeros keeps its whole size.
uint32_t MeasureTextAndRewind(uikit::IZRStream& stream) {
  constexpr uint32_t kBlock = 4096;
  const uint32_t whole = stream.GetSize();
  std::string block;
  size_t last = block.npos;
  uint32_t size = whole == UINT32_MAX ? 0 : whole;  // UINT32_MAX means that the file is at least this large;
                                                    // the end of such a file isn't searched for zeros
  while (size > 0 && last == block.npos) {
    block.resize(std::min(size, kBlock));
    size -= static_cast<uint32_t>(block.size());
    // The difference wraps around as an unsigned number, and the cast makes it a negative offset
    // from the end. For 10,000 bytes, the first offset is 5904 - 10,000 = -4096.
    stream.Seek(static_cast<int32_t>(size - whole), uikit::kSeekEnd);
    if (stream.Read(block.data(), static_cast<uint32_t>(block.size())) != block.size()) break;
    last = block.find_last_not_of('\0');
  }
  if (stream.Seek(0, uikit::kSeekStart) != 0) flt::Fail(TFERR_FILE);
  return last == block.npos ? whole : size + static_cast<uint32_t>(last) + 1;
}

TextFileDecoder::TextFileDecoder(const flt::CFilter& reader, uikit::IZRStream& stream)
    : reader_(reader),
      stream_(stream),
      size_(MeasureTextAndRewind(stream)),
      hasPadding_(size_ < stream.GetSize()) {
  RejectUtf16();
  // Either option defines the meaning of single bytes, so the caller must get them unconverted.
  const bool isKnown = flt::FltOptGetInt(reader.Options(), "ASCII", 0) ||
                       !flt::FltOptGetEntries(reader.Options(), "Remap Char").empty();
  isUtf8_ = !isKnown && IsUtf8();
}

// Reads the next block. It never ends in the middle of a UTF-8 character or before an accent.
bool TextFileDecoder::ReadBlock() {
  constexpr uint32_t kBlock = 64 << 10;
  bytes_ = std::exchange(incompleteBytes_, {});
  const size_t before = bytes_.size();
  bytes_.resize(before + kBlock);
  // With padding, reading stops at `size_`, so that the zeros never reach the caller. Otherwise a
  // full block is requested, because `size_` can be less than the real size of a very large file.
  const uint64_t wanted = hasPadding_ ? std::min<uint64_t>(size_ - read_, kBlock) : kBlock;
  const uint32_t count = stream_.Read(&bytes_[before], static_cast<uint32_t>(wanted));
  bytes_.resize(before + count);
  read_ += count;
  if (count == 0 && read_ < size_) {
    reader_.LogText(nullptr, stream_.GetError());
    flt::Fail(TFERR_FILE);
  }
  // The tail of a full block is kept back and put in front of the next one. If the file ends with
  // that block, the next call reads nothing and returns just the tail.
  if (count == kBlock) {
    const size_t end = platform::FindLastLetter(bytes_);
    incompleteBytes_ = bytes_.substr(end);
    bytes_.resize(end);
  }
  return !bytes_.empty();
}

// Ends the import if the file is in UTF-16, because this filter doesn't support UTF-16. Without this check,
// the byte order mark and the text before the first zero byte would be imported.
void TextFileDecoder::RejectUtf16() {
  std::string start(2, '\0');
  stream_.Read(start.data(), static_cast<uint32_t>(start.size()));
  if (flt::HasUtf16Mark(start)) {
    reader_.FltLogMessage(msg::kNotText);
    flt::Fail(TFERR_FILE);
  }
  if (stream_.Seek(0, uikit::kSeekStart) != 0) flt::Fail(TFERR_FILE);
}

bool TextFileDecoder::IsUtf8() {
  platform::Utf8Detector guess;
  while (ReadBlock()) guess.Add(bytes_);
  incompleteBytes_.clear();
  // ReadBlock() calculates from this how much of a padded text is left. Without the reset, Next()
  // would find nothing to read.
  read_ = 0;
  if (stream_.Seek(0, uikit::kSeekStart) != 0) flt::Fail(TFERR_FILE);
  return guess.IsUtf8();
}

CharacterRun TextFileDecoder::Next() {
  if (!isUtf8_) return {0, ReadBlock() ? bytes_ : std::string_view()};
  // The last character of the previous run is kept, because the form of a fraction depends on it:
  // "1⅓" becomes "1 1/3", even if the font changes between the two.
  if (!converted_.empty()) previousCharacter_ = converted_.back();
  converted_.clear();
  // A block can yield no text at all, for example if it contains only a byte order mark. An empty
  // result would tell the caller that the file has ended.
  while (converted_.empty()) {
    if (unconverted_.empty() && !ReadBlock()) break;
    if (unconverted_.empty()) unconverted_ = bytes_;
    ConvertBlock();
  }
  return {characterSet_, converted_};
}

void TextFileDecoder::LogReplacedCharacters() const {
  if (replacedCount_) reader_.FltLogMessage(msg::kMissingCharacters, {replacedCount_});
}

// Converts the text up to the first character that requires a different font.
void TextFileDecoder::ConvertBlock() {
  while (!unconverted_.empty()) {
    if (characterSet_ == 0) {
      // ASCII needs no decoding in the default character set. In another one, each character has
      // to be checked, because it can end the run.
      const size_t plain = flt::CountUntil(unconverted_, [](uint8_t byte) { return byte >= 0x80; });
      converted_ += unconverted_.substr(0, plain);
      unconverted_.remove_prefix(plain);
      if (unconverted_.empty()) return;
    }
    std::string_view rest = unconverted_;
    const char32_t code = platform::ReadDamagedUtf8Character(rest);
    const std::optional<flt::ForeignCharacter> foreign = flt::FltFindForeignCharacter(code, characterSet_);
    const bool endsLine = code == '\n' || code == '\r';
    const uint8_t needed = endsLine ? 0 : flt::FltNextCharacterSet(code, foreign, characterSet_);
    // A run has a single character set, so the run ends before this character. `unconverted_`
    // hasn't moved yet, and the next call decodes the character again.
    if (needed != characterSet_ && !converted_.empty()) return;
    characterSet_ = needed;
    if (foreign)
      converted_ += foreign->byte;
    else if (!platform::AppendTransliterated(code, &converted_, previousCharacter_))
      converted_ += '?', ++replacedCount_;
    unconverted_ = rest;
  }
}

void TextSender::SendText(const CharacterRun& text) {
  if (text.bytes.empty()) return;
  SelectFontForCharacterSet(text.characterSet);
  flt::Check(next_.Text(text.bytes));
}

void TextSender::SelectFontForCharacterSet(uint8_t characterSet) {
  constexpr int32_t kScriptOffset = 60;  // twips
  // No code is sent if the font stays the same.
  if (std::exchange(characterSet_, characterSet) == characterSet) return;
  flt::CFltChar format;
  format.setDefault();
  const bool isSymbol = characterSet == flt::kSymbolCharacterSet;
  if (characterSet == flt::kRaisedCharacters || characterSet == flt::kLoweredCharacters) {
    format.setOffset(characterSet == flt::kRaisedCharacters ? -kScriptOffset : kScriptOffset);
    // The default size 240 becomes 180.
    format.setPoints(format.fontSize * 3 / 4);
  } else if (characterSet) {
    format.setFont(isSymbol ? "Symbol" : "Times New Roman", 1, characterSet);
  }
  flt::Check(next_(TF_CHARFORMAT, &format));
}

}  // namespace plain
