/*
 * Rebuilds the stored form of a text from tokens and keeps its formatting minimal. `TakeFormat`
 * only notes the formatting in `now_`. `WriteFormats` compares that with `written_`, the state
 * already in the output, and writes the differences. The writer passes its bytes to `Append`,
 * which collects them in `text_` until `Finish` hands them over.
 */
#include "engine/reconcile/text_copy.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

// A null pointer gives an empty vector, whatever the length says.
std::vector<uint8_t> CopyBytes(const void* data, uint32_t length) {
  const auto* bytes = static_cast<const uint8_t*>(data);
  return bytes ? std::vector<uint8_t>(bytes, bytes + length) : std::vector<uint8_t>();
}

bool Has(const std::vector<STAVID>& ids, const STAVID& id) {
  return std::ranges::find(ids, id) != ids.end();
}

uintptr_t At(const void* data) {
  return reinterpret_cast<uintptr_t>(data);
}

}  // namespace

// The type name may fill its whole array without a terminating zero, hence `strnlen`. A missing
// style is stored as an empty ID.
LinkCopy::LinkCopy(const tagTAVLINKA& link, const STAVID* style)
    : type(link.typeName, strnlen(link.typeName, sizeof link.typeName)),
      data(CopyBytes(link.data, link.dataLength)),
      content(CopyBytes(link.content, link.contentLength)),
      style(style ? *style : STAVID{}) {}

// The result points into this object's vectors, so it may only be used while this object exists
// and is unchanged.
tagTAVLINKA LinkCopy::Get() const {
  tagTAVLINKA link{sizeof link};
  // Copies at most one character less than the array holds. The last byte stays zero from the
  // initialization above and ends the name.
  type.copy(link.typeName, sizeof link.typeName - 1);
  link.data = data.data();
  link.dataLength = static_cast<uint32_t>(data.size());
  link.content = content.data();
  link.contentLength = static_cast<uint32_t>(content.size());
  return link;
}

bool TextCopy::TakeFormat(uint32_t token, uintptr_t a, uintptr_t b) {
  const auto* id = reinterpret_cast<const STAVID*>(b);
  switch (token) {
    case TXR_CHARFORMAT:
      now_.format = *reinterpret_cast<const tagTAVCHARA*>(a);
      return true;
    case TXR_CHAR_STYLE:
      now_.style = a ? *reinterpret_cast<const STAVID*>(a) : STAVID{};
      return true;
    case TXR_FIELD:
    case TXR_HIGHLIGHTER: {
      std::vector<STAVID>& open = token == TXR_FIELD ? now_.fields : now_.highlighters;
      // An ID is held once, however often it is opened, so a single end token closes it: open,
      // open, close leaves nothing open.
      if (a && !Has(open, *id)) open.push_back(*id);
      if (!a) std::erase(open, *id);
      return true;
    }
    case TXR_LINK:
      now_.link.reset();
      if (a) now_.link.emplace(*reinterpret_cast<const tagTAVLINKA*>(a), id);
      return true;
    default:
      return false;
  }
}

bool TextCopy::IsIn(const STAVID& field) const {
  return Has(now_.fields, field);
}

// Moves the text out, so this must be the last call.
std::vector<uint8_t> TextCopy::Finish() {
  writer_.Finish();
  return std::move(text_);
}

int TextCopy::Append(tagTAVWRITE* self, const void* bytes, uint32_t count) {
  auto& text = static_cast<TextCopy*>(self)->text_;
  const auto* begin = static_cast<const uint8_t*>(bytes);
  text.insert(text.end(), begin, begin + count);
  return 1;
}

void TextCopy::WriteFormats() {
  Write(TXR_CHARFORMAT, At(&now_.format));  // the writer leaves out what has not changed
  if (now_.style != written_.style) Write(TXR_CHAR_STYLE, IsNone(now_.style) ? 0 : At(&now_.style));
  WriteSpans(TXR_FIELD, &Formats::fields);
  WriteSpans(TXR_HIGHLIGHTER, &Formats::highlighters);
  if (now_.link != written_.link) {
    if (now_.link) {
      const tagTAVLINKA link = now_.link->Get();
      Write(TXR_LINK, At(&link), IsNone(now_.link->style) ? 0 : At(&now_.link->style));
    } else {
      Write(TXR_LINK);
    }
  }
  written_ = now_;
}

void TextCopy::WriteSpans(uint32_t token, std::vector<STAVID> Formats::*spans) {
  // Spans that have ended are closed before new ones are opened. If the fields go from A, B to B,
  // C, this writes the end of A and then the start of C, while B stays open.
  for (const STAVID& id : written_.*spans)
    if (!Has(now_.*spans, id)) Write(token, 0, At(&id));
  for (const STAVID& id : now_.*spans)
    if (!Has(written_.*spans, id) && !Has(unwritten, id)) Write(token, 1, At(&id));
}

}  // namespace engine
