// Copies the text of a record token by token, so that the caller can leave out or change some tokens.
// Formats, fields, highlighters and links are only written when they are needed for the next character. This
// way, nothing remains of them if all their characters are left out.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "common/record_text_parsing_and_serialization.h"

namespace engine {

template <class Take>
void ForEachToken(common::Bytes text, Take visit) {
  const TXRPROC proc = [](void* context, uint32_t token, uintptr_t a, uintptr_t b) {
    (*static_cast<Take*>(context))(token, a, b);
    return 1;
  };
  common::CReadSIF(proc, &visit, text);
}

// A copy of a link, including its data and its content.
struct StoredLink {
  StoredLink(const tagTAVLINKA& link, const STAVID* style);
  tagTAVLINKA Get() const;

  std::string type;
  std::vector<uint8_t> data, content;
  STAVID style{};

  friend bool operator==(const StoredLink&, const StoredLink&) = default;
};

class RecordTextRewriter : private tagTAVWRITE {
 public:
  RecordTextRewriter() : tagTAVWRITE{Append} {}

  // Stores a format, field, highlighter or link for the following characters. Returns false if the token is
  // something else.
  bool SetFormatFromToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument);
  void SetLink(std::optional<StoredLink> link) { current_.link = std::move(link); }
  bool IsInField(const STAVID& field) const;

  void Write(uint32_t token, uintptr_t firstArgument = 0, uintptr_t secondArgument = 0) {
    writer_.WriteTxr(token, firstArgument, secondArgument);
  }
  void WriteWithFormats(uint32_t token, uintptr_t firstArgument = 0, uintptr_t secondArgument = 0) {
    WriteFormats();
    Write(token, firstArgument, secondArgument);
  }
  std::vector<uint8_t> FinishText();

  std::vector<STAVID> omittedFields;  // fields that aren't copied

 private:
  struct Formats {
    tagTAVCHARA format{sizeof format};
    STAVID style{};
    std::vector<STAVID> fields, highlighters;
    std::optional<StoredLink> link;
  };

  static int Append(tagTAVWRITE* self, const void* bytes, uint32_t count);
  void WriteFormats();
  void WriteSpanChanges(uint32_t token, std::vector<STAVID> Formats::*spans);

  Formats current_, written_;
  std::vector<uint8_t> text_;
  common::CWriteSIF writer_{this, nullptr, common::SifMode::kStored};
};

}  // namespace engine
