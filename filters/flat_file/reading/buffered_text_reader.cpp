#include "filters/flat_file/reading/buffered_text_reader.h"

#include <algorithm>
#include <utility>

#include "common/ascii_case.h"
#include "filters/flat_file/syntax/keywords.h"
#include "filters/kit/special_character_search.h"
#include "filters/kit/utf16_detection.h"
#include "platform/code_page.h"
#include "platform/damaged_utf8_reader.h"

namespace flat {

BufferedTextReader::BufferedTextReader(BufferedTextReader& file, uint64_t from)
    : keepsAll(true),
      path_(file.path_),
      isEncodingKnown_(true),
      hasEnded_(true),
      foreignLetters_(std::ranges::lower_bound(file.foreignLetters_, from, {}, &ForeignLetter::offset),
                      file.foreignLetters_.end()),
      text_(file.text_, from - file.start_, file.GetOffset() - from),
      start_(from) {
  file.Locate(from);
  line_ = firstLine_ = {from, file.line_.start, file.line_.number};
}

int BufferedTextReader::Open(const std::string& path) {
  if (const int error = file_.TryOpen(platform::kOpenShared | platform::kOpenSequential, path)) return error;
  path_ = file_.GetPath();
  size_ = file_.GetSize();
  char buffer[kByteOrderMark.size()];
  const std::string_view start(buffer, file_.ReadAt(0, buffer, sizeof buffer));
  isUtf16_ = flt::HasUtf16Mark(start);
  isUtf8_ = start == kByteOrderMark;
  isEncodingKnown_ = isUtf8_;
  if (isUtf8_) read_ = start.size();
  return 0;
}

bool BufferedTextReader::IsUtf8After(uint64_t offset) {
  std::string block(kBlock, '\0');
  const auto read = [&](uint64_t from) {
    block.resize(kBlock);
    block.resize(file_.ReadAt(from, block.data(), kBlock));
    return !block.empty();
  };
  read(size_ - std::min<uint64_t>(size_, kBlock));
  if (block.find(kCodePageMark) != block.npos) return false;
  platform::Utf8Detector guess;
  for (; read(offset); offset += block.size()) guess.Add(block);
  return guess.IsUtf8();
}

bool BufferedTextReader::ReadAhead(size_t characterCount) {
  while (at_ + characterCount >= text_.size() && !hasEnded_) ReadBlock();
  return at_ + characterCount < text_.size();
}

void BufferedTextReader::ReadBlock() {
  std::string block(kBlock, '\0');
  block.resize(file_.ReadAt(read_, block.data(), block.size()));
  const auto isForeign = [](uint8_t byte) { return byte >= 0x80; };
  if (!isEncodingKnown_ && flt::CountUntil(block, isForeign) < block.size()) {
    isEncodingKnown_ = true;
    isUtf8_ = IsUtf8After(read_);
  }
  read_ += block.size();
  if (block.empty() && read_ < size_) readError_ = file_.SystemError();
  if (const size_t zero = block.find('\0'); zero != std::string::npos) {
    block.resize(zero);
    hasZeroByte_ = true;
  }
  hasEnded_ = block.empty() || hasZeroByte_;
  block.insert(0, std::exchange(lastLetter_, {}));
  if (!hasEnded_) {
    const size_t end = platform::FindLastLetter(block);
    lastLetter_ = block.substr(end);
    block.resize(end);
  }
  if (isUtf8_) return ConvertBlock(block);
  text_ += block;
}

void BufferedTextReader::ConvertBlock(std::string_view bytes) {
  while (!bytes.empty()) {
    const char32_t code = platform::ReadDamagedUtf8Character(bytes);
    const size_t before = text_.size();
    // In codes, accents aren't combined with the letter before them, so that `GetOriginalText` can restore
    // both.
    std::string form;
    const bool isLost = !platform::AppendTransliterated(code, isInCode_ ? &form : &text_,
                                                        text_.empty() ? '\0' : text_.back());
    if (isLost) form = '?', ++replacedCount_;
    text_ += form;
    // Arrows are replaced with characters that include "<". Double this character, because a single "<" would
    // begin a code.
    for (size_t i = before; code != '<' && i < text_.size(); ++i)
      if (text_[i] == '<') text_.insert(i++, 1, '<');
    const bool isLiteral = code == '<' && isInCode_ && previousCode_ == '<';  // "<<" stands for "<"
    if (code == '<' || code == '>') isInCode_ = code == '<' && !isLiteral;
    previousCode_ = code;
    const size_t length = text_.size() - before;
    const bool isReplaced = length != 1 || platform::ToUnicode(static_cast<uint8_t>(text_[before])) != code;
    if (isReplaced) foreignLetters_.push_back({start_ + before, length, code, isLost});
  }
}

void BufferedTextReader::DiscardBlocks() {
  // To discard text, the rest of the text must be moved to the beginning of `text_`. If a search has read far
  // ahead, this takes long. So wait until at least half of `text_` can be discarded.
  if (at_ < text_.size() / 2) return;
  Locate(GetOffset());
  firstLine_ = line_;
  text_.erase(0, at_);
  start_ += std::exchange(at_, 0);
  while (!foreignLetters_.empty() && foreignLetters_.front().offset < start_) foreignLetters_.pop_front();
}

const BufferedTextReader::ForeignLetter* BufferedTextReader::FindForeignLetter() const {
  auto letter = std::ranges::lower_bound(foreignLetters_, GetOffset(), {}, &ForeignLetter::offset);
  while (letter != foreignLetters_.end() && letter->length == 0) ++letter;
  return letter == foreignLetters_.end() ? nullptr : &*letter;
}

std::string BufferedTextReader::GetOriginalText(uint64_t startOffset) const {
  std::string originalText;
  for (auto letter = std::ranges::lower_bound(foreignLetters_, startOffset, {}, &ForeignLetter::offset);
       letter != foreignLetters_.end() && letter->offset < GetOffset(); ++letter) {
    originalText +=
        platform::ToUtf8(std::string_view(text_).substr(startOffset - start_, letter->offset - startOffset));
    platform::AppendUtf8(letter->code, &originalText);
    startOffset = letter->offset + letter->length;
  }
  if (!originalText.empty())
    originalText +=
        platform::ToUtf8(std::string_view(text_).substr(startOffset - start_, GetOffset() - startOffset));
  return originalText;
}

std::optional<std::string_view> BufferedTextReader::SkipThrough(
    std::initializer_list<std::string_view> terminators, size_t* foundIndex) {
  if (notFound_.contains(*terminators.begin())) return std::nullopt;
  for (size_t ahead = 0; Peek(ahead) != kEnd; ++ahead) {
    if (Peek(ahead) != '<') continue;
    for (const std::string_view& end : terminators) {
      Peek(ahead + end.size());
      if (!common::EqualIgnoringAsciiCase(std::string_view(text_).substr(at_ + ahead, end.size()), end))
        continue;
      if (foundIndex) *foundIndex = static_cast<size_t>(&end - terminators.begin());
      return std::string_view(text_).substr(std::exchange(at_, at_ + ahead + end.size()), ahead);
    }
  }
  notFound_.emplace(*terminators.begin());
  return std::nullopt;
}

tagFLTPOSINFO BufferedTextReader::Locate(uint64_t offset) {
  if (offset < line_.start) line_ = firstLine_;
  if (offset > line_.countedTo) {
    const std::string_view text = std::string_view(text_).substr(0, offset - start_);
    for (size_t at = line_.countedTo - start_; (at = text.find('\n', at)) != text.npos; ++line_.number)
      line_.start = start_ + ++at;
    line_.countedTo = offset;
  }
  return {.kind = FLTPOS_LINE,
          .file = GetPath().c_str(),
          .line = line_.number,
          .column = static_cast<uint32_t>(offset - line_.start),
          .offset = offset,
          .percent = GetPercent()};
}

uint32_t BufferedTextReader::GetPercent() const {
  const uint64_t unread = text_.size() - at_;
  return size_
             ? static_cast<uint32_t>(std::min<uint64_t>((read_ - std::min(read_, unread)) * 100 / size_, 100))
             : 0;
}

}  // namespace flat
