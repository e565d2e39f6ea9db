// Writes a record's text anew from its tokens, while the caller leaves out or changes some of them. Formats,
// fields, highlighters and links are written only where they change for a character that is written too, so
// that none is left over around characters that were left out.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "common/sif.h"

namespace engine {

template <class Take>
void ForEachToken(common::Bytes text, Take visit) {
  const TXRPROC proc = [](void* context, uint32_t token, uintptr_t a, uintptr_t b) {
    (*static_cast<Take*>(context))(token, a, b);
    return 1;
  };
  common::CReadSIF(proc, &visit, text);
}

// A link with its target.
struct StoredLink {
  StoredLink(const tagTAVLINKA& link, const STAVID* style);
  tagTAVLINKA Get() const;

  std::string type;
  std::vector<uint8_t> data, content;
  STAVID style{};

  friend bool operator==(const StoredLink&, const StoredLink&) = default;
};

class TextCopy : private tagTAVWRITE {
 public:
  TextCopy() : tagTAVWRITE{Append} {}

  // Notes a format, field, highlighter or link for the next characters. False when the token is none of
  // these.
  bool SetFormat(uint32_t token, uintptr_t a, uintptr_t b);
  void SetLink(std::optional<StoredLink> link) { current_.link = std::move(link); }
  bool IsInField(const STAVID& field) const;

  void Write(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) { writer_.WriteTxr(token, a, b); }
  void WriteFormatted(uint32_t token, uintptr_t a = 0, uintptr_t b = 0) {
    WriteFormats();
    Write(token, a, b);
  }
  std::vector<uint8_t> Finish();

  std::vector<STAVID> omittedFields;  // fields that are left out

 private:
  struct Formats {
    tagTAVCHARA format{sizeof format};
    STAVID style{};
    std::vector<STAVID> fields, highlighters;
    std::optional<StoredLink> link;
  };

  static int Append(tagTAVWRITE* self, const void* bytes, uint32_t count);
  void WriteFormats();
  void WriteSpans(uint32_t token, std::vector<STAVID> Formats::*spans);

  Formats current_, written_;
  std::vector<uint8_t> text_;
  common::CWriteSIF writer_{this, nullptr, common::SifMode::kStored};
};

}  // namespace engine
