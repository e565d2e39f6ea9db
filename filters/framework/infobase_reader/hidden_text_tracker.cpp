#include "filters/framework/infobase_reader/hidden_text_tracker.h"

#include <ranges>

namespace framework::infobase {
namespace {

int32_t ReadField(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format) {
  return Tav_ReadFieldA(infobase, id, format, nullptr);
}

std::optional<bool> GetHiddenState(const tagTAVCHARA& format) {
  return format.mask & TAVCHAR_HIDDEN ? std::optional(format.hidden != 0) : std::nullopt;
}

}  // namespace

void HiddenTextTracker::ProcessToken(uint32_t token, uintptr_t firstArgument, uintptr_t secondArgument) {
  const tagTAVID* const id = ToPointer<tagTAVID>(firstArgument);
  switch (token) {
    case TXR_PARA_STYLE:
      paragraph_ = id && !IsNone(*id) ? ReadParagraphHiddenState(Tav_ReadParaStyleA, *id)
                                      : ReadParagraphHiddenState(Tav_ReadLevelA, level_);
      return;
    case TXR_CHAR_STYLE:
      style_ = ReadHiddenState(Tav_ReadCharStyleA, id);
      return;
    case TXR_FIELD:
      return ProcessSpan(fields_, firstArgument, *ToPointer<tagTAVID>(secondArgument),
                         ReadHiddenState(ReadField, ToPointer<tagTAVID>(secondArgument)));
    case TXR_HIGHLIGHTER:
      return ProcessSpan(highlighters_, firstArgument, *ToPointer<tagTAVID>(secondArgument),
                         ReadHiddenState(Tav_ReadHighlighterA, ToPointer<tagTAVID>(secondArgument)));
    case TXR_LINK:
      link_ = firstArgument ? ReadHiddenState(Tav_ReadLinkStyleA, ToPointer<tagTAVID>(secondArgument))
                            : std::nullopt;
      return;
    case TXR_CHARFORMAT:
      direct_ = GetHiddenState(*ToPointer<tagTAVCHARA>(firstArgument));
      return;
    default:
      return;
  }
}

// If several formats specify whether text is hidden, the one that is checked last applies. The order is the
// same as when the text is displayed.
bool HiddenTextTracker::IsTextHidden() const {
  HiddenState state = paragraph_;
  const auto applyState = [&state](HiddenState newState) { state = newState ? newState : state; };
  applyState(style_);
  for (const Open& field : fields_ | std::views::reverse) applyState(field.isHidden);
  if (!highlighters_.empty()) applyState(highlighters_.back().isHidden);
  applyState(link_);
  applyState(direct_);
  return state.value_or(false);
}

HiddenTextTracker::HiddenState HiddenTextTracker::ReadHiddenState(decltype(&Tav_ReadCharStyleA) read,
                                                                  const tagTAVID* id) const {
  auto format = flt::NewRecord<tagTAVCHARA>();
  if (!id || IsNone(*id) || read(infobase_, id, &format) != TAV_OK) return {};
  return GetHiddenState(format);
}

HiddenTextTracker::HiddenState HiddenTextTracker::ReadParagraphHiddenState(decltype(&Tav_ReadLevelA) read,
                                                                           const tagTAVID& id) const {
  auto next = flt::NewRecord<tagTAVSTYLE>();
  auto paragraph = flt::NewRecord<tagTAVPARA>();
  auto characters = flt::NewRecord<tagTAVCHARA>();
  if (read(infobase_, &id, &next, &paragraph, &characters) != TAV_OK) return {};
  return GetHiddenState(characters);
}

void HiddenTextTracker::ProcessSpan(std::vector<Open>& openSpans, bool isBegin, const tagTAVID& id,
                                    HiddenState hiddenState) {
  std::erase_if(openSpans, [&id](const Open& other) { return other.id == id; });
  if (isBegin) openSpans.push_back({id, hiddenState});
}

}  // namespace framework::infobase
