/*
 * Reads a text file in blocks and converts UTF-8 to the nearest characters that records have.
 * Unless options define the bytes, the constructor reads the file once to test it and then
 * rewinds, so that Next() starts from the beginning. Both passes use ReadBlock(), which carries
 * the bytes of a divided character to the next block.
 */
#include "filters/text/plain/text_input.h"

#include "platform/code_page.h"

namespace plain {

TextInput::TextInput(const flt::CFilter& reader, uikit::IZRStream& stream)
    : reader_(reader), stream_(stream), size_(stream.GetSize()) {
  const bool isKnown = flt::FltOptGetInt(reader.Options(), "ASCII", 0) ||
                       !flt::FltOptGetEntries(reader.Options(), "Remap Char").empty();
  isUtf8_ = !isKnown && IsUtf8();
}

// A block never ends inside what may be a character of UTF-8.
bool TextInput::ReadBlock() {
  constexpr uint32_t kBlock = 64 << 10;
  bytes_ = std::exchange(carried_, {});
  const size_t before = bytes_.size();
  bytes_.resize(before + kBlock);
  const uint32_t count = stream_.Read(&bytes_[before], kBlock);
  bytes_.resize(before + count);
  read_ += count;
  if (count == 0 && read_ < size_) {
    reader_.LogText(nullptr, stream_.GetError());
    flt::Fail(TFERR_FILE);
  }
  // Searches the last three bytes for one that begins a UTF-8 sequence. If a block ends with E2
  // 82, E2 is found at `back` = 2, and both bytes move to the next block.
  for (size_t back = 1; count == kBlock && back <= 3; ++back) {
    if (static_cast<uint8_t>(bytes_[bytes_.size() - back]) < 0xC0) continue;
    carried_ = bytes_.substr(bytes_.size() - back);
    bytes_.resize(bytes_.size() - back);
    break;
  }
  return !bytes_.empty();
}

bool TextInput::IsUtf8() {
  bool isUtf8 = true;
  while (isUtf8 && ReadBlock()) isUtf8 = platform::IsUtf8(bytes_);
  carried_.clear();
  read_ = 0;
  if (stream_.Seek(0, uikit::kSeekStart) != 0) flt::Fail(TFERR_FILE);
  return isUtf8;
}

std::string_view TextInput::Next() {
  // The byte order mark has an empty nearest form.
  for (converted_.clear(); converted_.empty() && ReadBlock();) {
    if (!isUtf8_) return bytes_;
    converted_ = platform::ToNearest(platform::Decode(bytes_, platform::kUtf8));
  }
  return converted_;
}

}  // namespace plain
