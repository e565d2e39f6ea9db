/*
 * Works out whether text at the current place in a token stream is hidden. Take keeps what the
 * styles, spans, link and direct format in force say: hidden, visible or nothing. IsHere lays
 * these answers over one another, so tokens must come in content order.
 */
#include "filters/framework/reader/hidden_text.h"

#include <ranges>

namespace framework::infobase {
namespace {

int32_t ReadField(tagTAV* infobase, const tagTAVID* id, tagTAVCHARA* format) {
  return Tav_ReadFieldA(infobase, id, format, nullptr);
}

std::optional<bool> Hides(const tagTAVCHARA& format) {
  // Without the mask bit the format leaves the choice to the layers below, which is not the same
  // as visible.
  return format.mask & TAVCHAR_HIDDEN ? std::optional(format.hidden != 0) : std::nullopt;
}

}  // namespace

void HiddenText::Take(uint32_t token, uintptr_t a, uintptr_t b) {
  const tagTAVID* const id = Pointer<tagTAVID>(a);
  switch (token) {
    case TXR_PARA_STYLE:
      paragraph_ =
          id && !IsNone(*id) ? AskParagraph(Tav_ReadParaStyleA, *id) : AskParagraph(Tav_ReadLevelA, level_);
      return;
    case TXR_CHAR_STYLE:
      style_ = Ask(Tav_ReadCharStyleA, id);
      return;
    case TXR_FIELD:
      return TakeSpan(fields_, a, *Pointer<tagTAVID>(b), Ask(ReadField, Pointer<tagTAVID>(b)));
    case TXR_HIGHLIGHTER:
      return TakeSpan(highlighters_, a, *Pointer<tagTAVID>(b),
                      Ask(Tav_ReadHighlighterA, Pointer<tagTAVID>(b)));
    case TXR_LINK:
      link_ = a ? Ask(Tav_ReadLinkStyleA, Pointer<tagTAVID>(b)) : std::nullopt;
      return;
    case TXR_CHARFORMAT:
      direct_ = Hides(*Pointer<tagTAVCHARA>(a));
      return;
    default:
      return;
  }
}

// Later formats override earlier ones, in the same order as on the screen.
bool HiddenText::IsHere() const {
  Says says = paragraph_;
  const auto layOver = [&says](Says more) { says = more ? more : says; };
  layOver(style_);
  // Fields go from last begun to first, so the first wins: if A says visible and B, begun later,
  // says hidden, the fields give visible.
  for (const Open& field : fields_ | std::views::reverse) layOver(field.says);
  // Only the highlighter begun last counts, even when it says nothing.
  if (!highlighters_.empty()) layOver(highlighters_.back().says);
  layOver(link_);
  layOver(direct_);
  return says.value_or(false);
}

HiddenText::Says HiddenText::Ask(decltype(&Tav_ReadCharStyleA) read, const tagTAVID* id) const {
  auto format = flt::NewRecord<tagTAVCHARA>();
  if (!id || IsNone(*id) || read(infobase_, id, &format) != TAV_OK) return {};
  return Hides(format);
}

HiddenText::Says HiddenText::AskParagraph(decltype(&Tav_ReadLevelA) read, const tagTAVID& id) const {
  auto next = flt::NewRecord<tagTAVSTYLE>();
  auto paragraph = flt::NewRecord<tagTAVPARA>();
  auto characters = flt::NewRecord<tagTAVCHARA>();
  if (read(infobase_, &id, &next, &paragraph, &characters) != TAV_OK) return {};
  return Hides(characters);
}

void HiddenText::TakeSpan(std::vector<Open>& open, bool begins, const tagTAVID& id, Says says) {
  // Keeps one entry per ID: a repeated begin moves it to the end, and an end without a begin
  // changes nothing.
  std::erase_if(open, [&id](const Open& other) { return other.id == id; });
  if (begins) open.push_back({id, says});
}

}  // namespace framework::infobase
