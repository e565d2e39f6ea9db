#include "controls/document/window/spoken_text.h"

namespace document {
namespace {

char Spoken(char c) {
  if (c == kEndMark || c == kLineBreak) return '\n';
  return IsControl(c) && c != kTab ? ' ' : c;
}

}  // namespace

desk::AccessInfo SpokenText(View& view, bool is_read_only) {
  desk::AccessInfo info{.role = desk::AccessRole::kDocument, .read_only = is_read_only};
  Viewport& viewport = view.GetViewport();
  for (const Viewport::Visible& visible : viewport.VisibleRecords()) {
    RecordLayout& layout = view.Records().Layout(visible.index);
    const Box shown = viewport.ViewFrom(visible.top);
    const uint32_t end = layout.LineAt(shown.right, shown.bottom - 1).End();
    layout.Text().ForEachRun(layout.LineAt(0, shown.top).Start(), end, [&](Place place) {
      for (; place.offset < std::min(place.RunEnd(), end); ++place.offset) {
        if (layout.IsHidden(place)) continue;
        info.text += Spoken(place.Character());
        info.caret += Position{visible.index, place.offset} < view.GetSelection().caret;
        info.anchor += Position{visible.index, place.offset} < view.GetSelection().anchor;
      }
      return true;
    });
  }
  return info;
}

}  // namespace document
