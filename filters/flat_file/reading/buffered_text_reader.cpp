/*
 * Decodes a file block by block into `text_`, a window of Unicode characters that slides over the
 * file. `Peek` pulls in blocks through `ReadAhead` and `ReadBlock`, and `DiscardBlocks` drops what
 * has been read. `size_` and `read_` count bytes, but offsets count characters after any byte
 * order mark: the current one is `start_ + at_`, and discarding must not change it.
 */
#include "filters/flat_file/reading/buffered_text_reader.h"

#include <algorithm>
#include <utility>

#include "filters/flat_file/syntax/keywords.h"
#include "filters/kit/special_character_search.h"
#include "filters/kit/utf16_detection.h"
#include "platform/damaged_utf8_reader.h"

namespace flat {

// `from` must not have been discarded yet. `hasEnded_` keeps the copy from touching its unopened
// file, and offsets and line numbers continue those of the source, so messages point to the
// original place.
BufferedTextReader::BufferedTextReader(BufferedTextReader& file, uint64_t from)
    : keepsAll(true),
      path_(file.path_),
      isEncodingKnown_(true),
      hasEnded_(true),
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
  // Without a mark, the decision waits for the first byte that isn't ASCII.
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
  // A mark in the last block settles the question before the rest of the file is read. `std::min`
  // makes short files start at 0.
  read(size_ - std::min<uint64_t>(size_, kBlock));
  if (block.find(kCodePageMark) != block.npos) return false;
  platform::Utf8Detector guess;
  for (; read(offset); offset += block.size()) guess.Add(block);
  return guess.IsUtf8();
}

// Loops because a block may yield far fewer characters than bytes.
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
    // `read_` must still point to the start of this block, as its foreign bytes have to be part of
    // the guess. Earlier blocks were plain ASCII.
    isUtf8_ = IsUtf8After(read_);
  }
  read_ += block.size();
  if (block.empty() && read_ < size_) readError_ = file_.SystemError();
  if (const size_t zero = block.find('\0'); zero != std::string::npos) {
    block.resize(zero);
    hasZeroByte_ = true;
  }
  // Decided before the held-back letter is added, so the final, empty read ends the text and still
  // delivers that letter.
  hasEnded_ = block.empty() || hasZeroByte_;
  block.insert(0, std::exchange(lastLetter_, {}));
  if (!hasEnded_) {
    // The last letter may continue in the next block, either with more bytes or with a combining
    // accent.
    const size_t end = platform::FindLastLetter(block);
    lastLetter_ = block.substr(end);
    block.resize(end);
  }
  for (std::string_view rest = block; !rest.empty();) {
    const size_t plain = flt::CountUntil(rest, isForeign);
    text_.append(rest.begin(), rest.begin() + plain);
    rest.remove_prefix(plain);
    if (rest.empty()) break;
    if (isUtf8_) {
      text_ += platform::ReadDamagedUtf8Character(rest);
    } else {
      text_ += platform::ToUnicode(static_cast<uint8_t>(rest[0]));
      rest.remove_prefix(1);
    }
  }
}

void BufferedTextReader::DiscardBlocks() {
  // To discard text, the rest of the text must be moved to the beginning of `text_`. If a search has read far
  // ahead, this takes long. So wait until at least half of `text_` can be discarded.
  if (at_ < text_.size() / 2) return;
  // Lines must be counted before their text is erased. Afterward `firstLine_` is the earliest
  // point from which `Locate` can count again.
  Locate(GetOffset());
  firstLine_ = line_;
  // Keep the last character for `GetPrevious`.
  text_.erase(0, at_ - 1);
  // With `at_` at 70,000 and `start_` at 0, 69,999 characters go, and 69,999 + 1 is still 70,000.
  start_ += std::exchange(at_, 1) - 1;
}

// Terminators have to start with `<`. A failed search is remembered under the first one only, so
// lists that share it must be the same. The result points into `text_` and is valid only until
// that changes.
std::optional<std::u32string_view> BufferedTextReader::SkipThrough(
    std::initializer_list<std::string_view> terminators, size_t* foundIndex) {
  if (notFound_.contains(*terminators.begin())) return std::nullopt;
  for (size_t ahead = 0; Peek(ahead) != kEnd; ++ahead) {
    if (Peek(ahead) != '<') continue;
    for (const std::string_view& end : terminators) {
      // Loads the whole candidate first, since this may move `text_`.
      Peek(ahead + end.size());
      const auto isSame = [](char32_t a, char b) {
        // Flipping 0x20 changes the case of a letter; `IsLetter` keeps other characters from
        // matching that way.
        return a == static_cast<char32_t>(b) || (IsLetter(b) && (a ^ 0x20) == static_cast<char32_t>(b));
      };
      if (!std::ranges::equal(std::u32string_view(text_).substr(at_ + ahead, end.size()), end, isSame))
        continue;
      if (foundIndex) *foundIndex = static_cast<size_t>(&end - terminators.begin());
      return std::u32string_view(text_).substr(std::exchange(at_, at_ + ahead + end.size()), ahead);
    }
  }
  notFound_.emplace(*terminators.begin());
  return std::nullopt;
}

tagFLTPOSINFO BufferedTextReader::Locate(uint64_t offset) {
  // Going back within the current line needs no recount; going back further starts over at
  // `firstLine_`.
  if (offset < line_.start) line_ = firstLine_;
  if (offset > line_.countedTo) {
    const std::u32string_view text = std::u32string_view(text_).substr(0, offset - start_);
    for (size_t at = line_.countedTo - start_; (at = text.find(U'\n', at)) != text.npos; ++line_.number)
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
  // Characters that are loaded but unread are subtracted as if each were one byte, so the result
  // is approximate and is capped at 100. Copies have no size and report 0.
  const uint64_t unread = text_.size() - at_;
  return size_
             ? static_cast<uint32_t>(std::min<uint64_t>((read_ - std::min(read_, unread)) * 100 / size_, 100))
             : 0;
}

}  // namespace flat
