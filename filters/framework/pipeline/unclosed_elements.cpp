#include "filters/framework/pipeline/unclosed_elements.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "platform/code_page.h"

namespace framework {
namespace {

TFCODE GetEndCode(TFCODE begin) {
  switch (begin) {
    case TF_DISABLE:
      return TF_ENABLE;
    case TF_BEGIN_TABLE:
      return TF_END_TABLE;
    case TF_NOTE:
      return TF_END_NOTE;
    case TF_DEFINE_NAMED_POPUP:
      return TF_END_NAMED_POPUP;
    case TF_HEADER:
      return TF_END_HEADER;
    case TF_FOOTER:
      return TF_END_FOOTER;
    case TF_ABSTRACT:
    case TF_AUTHOR:
    case TF_DEFAULT_QUERY:
    case TF_REMARK:
    case TF_SUBJECT:
      return TF_END_RESOURCE;
    case TF_RESERVED_D1:
      return TF_RESERVED_D2;
    case TF_CHAR_STYLE:
      return TF_END_CHAR_STYLE;
    case TF_FIELD:
      return TF_END_FIELD;
    case TF_PEN:
      return TF_END_PEN;
    default:
      return begin == TFX_CUSTOM_LINK || flt::FindDefaultLinkStyle(begin) ? TF_END_LINK : TF_NONE;
  }
}

// Reports whether this code ends a link, character style, field or highlighter. These elements also end
// automatically at the end of a record.
bool IsSpan(TFCODE end) {
  return end == TF_END_LINK || (end >= TF_END_CHAR_STYLE && end <= TF_END_PEN);
}

}  // namespace

int32_t UnclosedElements::Write(void* context, TFCODE code, const void* data, uintptr_t number) {
  UnclosedElements& elements = *static_cast<UnclosedElements*>(context);
  const int32_t result = elements.next_.GetFirstSink()(code, data, number);
  elements.hasContent_ |= code == TF_TEXT || (code >= TF_BRIXA_OBJECT && code <= TF_CLASS_OBJECT);
  elements.hasRecords_ |= code == TF_RECORD_NEW;
  elements.hasDefinitions_ |=
      code == TF_ADD_LEVEL || (code >= TF_DEFINE_LEVEL_STYLE && code <= TF_DEFINE_CLASS_OBJECT);
  if (code != TF_TEXT || result < 0) elements.Note({code, data, number}, result);
  return result;
}

void UnclosedElements::Note(const flt::Code& code, int32_t result) {
  if (result < 0 && code.code != TF_DISABLE && code.code != TF_ENABLE) {
    const auto isDisabled = [](const Element& element) { return element.end == TF_ENABLE; };
    if (std::ranges::none_of(elements_, isDisabled)) BeginElement(TF_ENABLE);
    return;
  }
  isRemapped_ |= code.code == TF_REMAP_RECORD_NEW && code.number != 0;
  if (!elements_.empty()) EndElement(code);
  const TFCODE end = GetEndCode(code.code);
  // If the writer rejects a note or popup, the reader still sends its text and the code that ends it. So
  // treat it as an open element.
  if (end != TF_NONE && (result <= 0 || end == TF_END_NOTE)) BeginElement(end, code);
  if (code.code == TF_POPUP_LINK) BeginElement(TF_START_LINK_TEXT);
}

void UnclosedElements::BeginElement(TFCODE endCode, const flt::Code& beginCode) {
  const bool hasName = IsSpan(endCode) && endCode != TF_END_LINK;
  elements_.push_back({++begunCount_, endCode, std::string(hasName ? beginCode.Name() : ""), beginCode.code});
}

void UnclosedElements::EndElement(const flt::Code& code) {
  if (code.code == TF_RECORD_NEW) {
    if (std::ranges::all_of(elements_, [](const Element& element) { return IsSpan(element.end); }))
      elements_.clear();
    return;
  }
  const auto isEnded = [&](const Element& element) {
    return element.end == code.code &&
           (code.code != TF_END_FIELD || platform::EqualNoCase(element.name, code.Name()));
  };
  const auto found = std::ranges::find_if(elements_ | std::views::reverse, isEnded);
  if (found == elements_.rend()) return;
  const auto element = std::prev(found.base());
  // The end of a note or another nested text also ends everything that is still open inside it. The end of a
  // link, style, field, highlighter or table ends only this element.
  elements_.erase(element,
                  IsSpan(code.code) || code.code == TF_END_TABLE ? std::next(element) : elements_.end());
}

void UnclosedElements::EndElementsAfter(uint64_t keptCount) {
  while (!elements_.empty() && elements_.back().number > keptCount) {
    const Element element = std::move(elements_.back());
    elements_.pop_back();
    const int32_t result =
        next_.GetFirstSink()(element.end, element.name.empty() ? nullptr : element.name.c_str(),
                             element.end == TF_END_RESOURCE ? element.begin : TF_NONE);
    if (result < 0 && element.end != TF_ENABLE) next_.GetFirstSink()(TF_ENABLE);
  }
}

void UnclosedElements::BeginSource(uintptr_t recordCode) {
  // The previous source may have used TF_REMAP_RECORD_NEW to replace TF_RECORD_NEW with another code. If so,
  // undo this. Chain filters may have done the same. Their codes go directly to the writer and can't be
  // checked here, so always undo the replacement if there are any chain filters.
  const bool mayBeRemapped = isRemapped_ || !next_.IsEmpty();
  if (std::exchange(hasSource_, true) && mayBeRemapped)
    next_.GetFirstSink()(TF_REMAP_RECORD_NEW, nullptr, recordCode);
  isRemapped_ = hasContent_ = hasRecords_ = hasDefinitions_ = false;
}

}  // namespace framework
