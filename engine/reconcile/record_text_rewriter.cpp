/*
 * Rebuilds a record's text from tokens and holds back formats, spans and links until a character
 * needs them. SetFormatFromToken() only changes current_. WriteWithFormats() first calls
 * WriteFormats(), which writes the differences between current_ and written_ and then makes both
 * equal. The writer's output reaches text_ through Append(). FinishText() must be the last call,
 * because it finishes the writer and moves the buffer out.
 */
#include "engine/reconcile/record_text_rewriter.h"

#include <algorithm>
#include <cstring>

namespace engine {
namespace {

std::vector<uint8_t> CopyBytes(const void* data, uint32_t length) {
  const auto* bytes = static_cast<const uint8_t*>(data);
  // Null data gives an empty vector, whatever the length is.
  return bytes ? std::vector<uint8_t>(bytes, bytes + length) : std::vector<uint8_t>();
}

bool Contains(const std::vector<STAVID>& ids, const STAVID& id) {
  return std::ranges::find(ids, id) != ids.end();
}

uintptr_t ToArgument(const void* data) {
  return reinterpret_cast<uintptr_t>(data);
}

}  // namespace

// Copies everything that the link points to, so that the object doesn't depend on the caller's
// buffers. A type name that fills its whole array has no terminating zero, hence strnlen().
StoredLink::StoredLink(const tagTAVLINKA& link, const STAVID* style)
    : type(link.typeName, strnlen(link.typeName, sizeof link.typeName)),
      data(CopyBytes(link.data, link.dataLength)),
      content(CopyBytes(link.content, link.contentLength)),
      style(style ? *style : STAVID{}) {}

// The result points into this object's vectors, so it is only valid while the object exists and
// isn't changed.
tagTAVLINKA StoredLink::Get() const {
  tagTAVLINKA link{sizeof link};
  type.copy(link.typeName, sizeof link.typeName - 1);
  link.data = data.data();
  link.dataLength = static_cast<uint32_t>(data.size());
  link.content = content.data();
  link.contentLength = static_cast<uint32_t>(content.size());
  return link;
}

bool RecordTextRewriter::SetFormatFromToken(uint32_t token, uintptr_t firstArgument,
                                            uintptr_t secondArgument) {
  const auto* id = reinterpret_cast<const STAVID*>(secondArgument);
  switch (token) {
    case TXR_CHARFORMAT:
      current_.format = *reinterpret_cast<const tagTAVCHARA*>(firstArgument);
      return true;
    case TXR_CHAR_STYLE:
      current_.style = firstArgument ? *reinterpret_cast<const STAVID*>(firstArgument) : STAVID{};
      return true;
    case TXR_FIELD:
    case TXR_HIGHLIGHTER: {
      std::vector<STAVID>& open = token == TXR_FIELD ? current_.fields : current_.highlighters;
      // An ID is in the list at most once, so opening the same span twice needs only one end.
      if (firstArgument && !Contains(open, *id)) open.push_back(*id);
      if (!firstArgument) std::erase(open, *id);
      return true;
    }
    case TXR_LINK:
      current_.link.reset();
      if (firstArgument) current_.link.emplace(*reinterpret_cast<const tagTAVLINKA*>(firstArgument), id);
      return true;
    default:
      return false;
  }
}

bool RecordTextRewriter::IsInField(const STAVID& field) const {
  return Contains(current_.fields, field);
}

std::vector<uint8_t> RecordTextRewriter::FinishText() {
  writer_.Finish();
  return std::move(text_);
}

int RecordTextRewriter::Append(tagTAVWRITE* self, const void* bytes, uint32_t count) {
  auto& text = static_cast<RecordTextRewriter*>(self)->text_;
  const auto* begin = static_cast<const uint8_t*>(bytes);
  text.insert(text.end(), begin, begin + count);
  return 1;
}

void RecordTextRewriter::WriteFormats() {
  Write(TXR_CHARFORMAT, ToArgument(&current_.format));  // the writer ignores a format that hasn't changed
  if (current_.style != written_.style)
    Write(TXR_CHAR_STYLE, IsNone(current_.style) ? 0 : ToArgument(&current_.style));
  WriteSpanChanges(TXR_FIELD, &Formats::fields);
  WriteSpanChanges(TXR_HIGHLIGHTER, &Formats::highlighters);
  // The comparison includes data, content and style. Two adjacent links that are equal in all of
  // this become one link.
  if (current_.link != written_.link) {
    if (current_.link) {
      const tagTAVLINKA link = current_.link->Get();
      Write(TXR_LINK, ToArgument(&link),
            IsNone(current_.link->style) ? 0 : ToArgument(&current_.link->style));
    } else {
      Write(TXR_LINK);
    }
  }
  written_ = current_;
}

void RecordTextRewriter::WriteSpanChanges(uint32_t token, std::vector<STAVID> Formats::*spans) {
  // Ends are written before starts. If {A, B} was written and {B, C} is current, A is ended, C is
  // started and B simply continues.
  for (const STAVID& id : written_.*spans)
    if (!Contains(current_.*spans, id)) Write(token, 0, ToArgument(&id));
  for (const STAVID& id : current_.*spans)
    if (!Contains(written_.*spans, id) && !Contains(omittedFields, id)) Write(token, 1, ToArgument(&id));
}

}  // namespace engine
