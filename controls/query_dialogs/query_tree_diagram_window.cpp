/*
 * Draws a query as a tree of nodes in a scrollable control, and exports the functions that give it
 * a binder or a procedure that creates the nodes. Nodes are read from the binder while painting,
 * or passed in directly with ShowMapNodes. Show lays them out, and painting then draws the
 * finished layout, shifted by the scroll position. The text of the last query that was read is
 * remembered, so the nodes are read again only after the query has changed. SetBinder and
 * SetCreateProc therefore have to forget that text.
 */
#include "controls/query_dialogs/query_tree_diagram_window.h"

#include <algorithm>
#include <cmath>

#include "controls/base/control.h"
#include "controls/base/library_startup.h"
#include "platform/desk/accessibility.h"
#include "platform/desk/desktop.h"
#include "platform/desk/drawing.h"

namespace controls {
namespace {

using namespace desk;

constexpr int32_t kLineStep = kPixelsPerInch / 2;
constexpr int32_t kMessageMargins = 20;
constexpr ZCOLOR kRed = Rgb(255, 0, 0), kRedOnDark = Rgb(255, 130, 130);
constexpr ZSIZE kPreferredSize{320, 160}, kMinSize{120, 60};

class QueryMap : public Control {
 public:
  static constexpr const char* kClass = kQueryMapClass;
  using Control::Control;

  intptr_t HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) override;

  tagTAVBINDER* Binder() const { return binder_; }
  QUERYMAPCREATEPROC CreateProc() const { return create_; }

  // The old nodes vanish at once, and the next painting reads the new ones. The control doesn't
  // take ownership, so the binder must exist for as long as it is set here.
  void SetBinder(tagTAVBINDER* binder) {
    binder_ = binder;
    mappedQuery_.reset();
    Show({});
  }

  // The procedure is called only if there is a binder. Until the repaint, the old nodes remain.
  void SetCreateProc(QUERYMAPCREATEPROC create, void* user) {
    create_ = create;
    user_ = user;
    mappedQuery_.reset();
    Wnd_Invalidate(Window());
  }

  void Show(MapNodes nodes) {
    nodes_ = std::move(nodes);
    LayOut();
    Access_NotifyInfoChanged(Window());
  }

 private:
  int32_t LineHeight() const { return static_cast<int32_t>(std::ceil(font_.Height())); }
  ZPOINT GetScrollOffset() const {
    return {Wnd_GetScrollPosition(Window(), Bar::kHorizontal),
            Wnd_GetScrollPosition(Window(), Bar::kVertical)};
  }

  void UpdateFromBinder() {
    // An empty optional differs from every string, even from "". After a reset, the nodes are
    // therefore read even if the binder has no query.
    if (!binder_ || mappedQuery_ == Tav_GetBinderQueryA(binder_)) return;
    // The text is stored before the nodes are read. Show requests another painting, which then
    // finds the same text and stops here. Otherwise, painting would never end, and a failing
    // procedure would be called again and again.
    mappedQuery_ = Tav_GetBinderQueryA(binder_);
    MapNodes nodes;
    // The result is ignored, so that nodes added before an error are still shown.
    Guarded([&] {
      if (create_) {
        create_(user_, mappedQuery_->c_str(), QueryMapGetCallback, &nodes);
      } else {
        const uint32_t version = Tav_GetInfobaseVersion(Tav_GetBinderTav(binder_));
        nodes = LabelMap(ReadQueryMap(binder_), version < query::kCurrentInfobaseVersion);
      }
    });
    Show(std::move(nodes));
  }

  // Must run whenever the nodes, the font or the window size change, because all three affect the
  // positions and the scroll ranges.
  void LayOut() {
    const ZSIZE client = Wnd_GetClientRect(Window()).Size();
    // Each line of a wrapped message becomes a node of its own. `nodes_` keeps the unwrapped
    // messages, so they can be wrapped again for another width.
    MapNodes wrapped;
    for (const MapNode& node : nodes_) {
      if (node.kind != QUERYMAP_MESSAGE) wrapped.push_back(node);
      if (node.kind != QUERYMAP_MESSAGE) continue;
      for (const auto line :
           Draw_WrapText(font_, node.text, std::max(client.width, kMinSize.width) - kMessageMargins))
        wrapped.push_back({QUERYMAP_MESSAGE, 0, std::string(line)});
    }
    layout_ = LayOutMap(wrapped, LineHeight(), [&](std::string_view text) {
      return static_cast<int32_t>(std::ceil(font_.Width(text)));
    });
    // The last position is the part that doesn't fit: a layout of 500 pixels in a window of 320
    // can be scrolled by 180. If everything fits, it is 0.
    Wnd_SetScrollRange(Window(), Bar::kHorizontal,
                       {0, std::max(0, layout_.size.width - client.width), client.width});
    Wnd_SetScrollRange(Window(), Bar::kVertical,
                       {0, std::max(0, layout_.size.height - client.height), client.height});
    Wnd_Invalidate(Window());
  }

  // Callers may pass positions outside the range, such as a negative one from the wheel; they are
  // limited here.
  void ScrollTo(Bar bar, int32_t position) {
    Wnd_SetScrollPosition(Window(), bar, std::clamp(position, 0, Wnd_GetScrollRange(Window(), bar).last));
    Wnd_Invalidate(Window());
  }

  void Scroll(Bar bar, uint32_t request, int32_t thumb = 0) {
    const ScrollRange range = Wnd_GetScrollRange(Window(), bar);
    // Paging leaves one line of the previous page visible. With a page of 160 and a line height of
    // 15, it moves by 145. The minimum of 1 keeps paging possible in a very low window.
    const int32_t at = Wnd_GetScrollPosition(Window(), bar), page = std::max(1, range.page - LineHeight());
    // The new positions for all SB_ codes, in the order of these codes
    const int32_t targets[] = {at - kLineStep, at + kLineStep, at - page, at + page,
                               thumb,          thumb,          0,         range.last};
    // Codes beyond the table, such as SB_ENDSCROLL with the value 8, don't move anything.
    if (request < std::size(targets)) ScrollTo(bar, targets[request]);
  }

  void Paint(ZDC surface) {
    // This comes first because new nodes change the layout and the scroll ranges that are used
    // below.
    UpdateFromBinder();
    const SavedState saved(surface);
    Draw_Translate(surface, -GetScrollOffset().x, -GetScrollOffset().y);
    const Pen pen{Style_Color(SystemColor::kDimText)};
    for (const auto& [from, to] : layout_.lines) Draw_Line(surface, from, to, pen);
    const ZCOLOR plain = Style_Color(SystemColor::kWindowText), red = Style_IsDark() ? kRedOnDark : kRed;
    // A layout position is the top of a line, while the text is drawn from its baseline, so the
    // ascent is added.
    for (const MapLayout::Text& text : layout_.texts)
      Draw_Text(surface, font_, {1.0 * text.position.x, text.position.y + font_.Ascent()}, text.text,
                text.isMessage ? red : plain);
  }

  // Gives assistive software the node texts, one per line, with messages unwrapped.
  AccessInfo Describe() const {
    AccessInfo info{.role = AccessRole::kDocument};
    for (const MapNode& node : nodes_) info.text += node.text + '\n';
    return info;
  }

  tagTAVBINDER* binder_ = nullptr;
  QUERYMAPCREATEPROC create_ = nullptr;
  void* user_ = nullptr;
  std::optional<std::string> mappedQuery_;  // the binder's query at the time when the nodes were read
  MapNodes nodes_;
  MapLayout layout_;
  Font font_;
  WheelCounter wheel_, horizontalWheel_;
};

intptr_t QueryMap::HandleMessage(uint32_t message, uintptr_t wparam, intptr_t lparam) {
  switch (message) {
    case WM_CREATE:
      Wnd_SetPreferredSize(Window(), kPreferredSize, kMinSize);
      Access_SetDescriber(Window(), [this] { return Describe(); });
      return 0;
    case WM_SETFONT:
      // The font is copied, and the layout is then renewed because all text widths and the line
      // height depend on it.
      font_ = *reinterpret_cast<const Font*>(wparam);
      [[fallthrough]];
    case WM_SIZE:
      LayOut();
      break;
    case WM_PAINT:
      Paint(GetPaintSurface(wparam));
      return 0;
    case WM_CTLCOLORSCROLLBAR:
      return Style_Color(SystemColor::kFace);
    case WM_HSCROLL:
    case WM_VSCROLL:
      Scroll(message == WM_HSCROLL ? Bar::kHorizontal : Bar::kVertical, LowWord(wparam),
             GetScrollPosition(wparam));
      return 0;
    case WM_MOUSEWHEEL:
      // Turning the wheel forward gives positive steps and moves up, hence the minus sign. For the
      // horizontal wheel, positive steps move right.
      ScrollTo(Bar::kVertical, GetScrollOffset().y - wheel_.CountSteps(wparam, kLineStep));
      return 0;
    case WM_MOUSEHWHEEL:
      ScrollTo(Bar::kHorizontal, GetScrollOffset().x + horizontalWheel_.CountSteps(wparam, kLineStep));
      return 0;
  }
  return Wnd_CallDefault(Window(), message, wparam, lparam);
}

}  // namespace

void StartQueryMap() {
  RegisterControl({QueryMap::kClass, ControlProc<QueryMap>, SystemColor::kFace});
}

// If `map` isn't a living query map, the nodes are dropped without an error.
void ShowMapNodes(ZWND map, MapNodes nodes) {
  if (const auto control = FindLiveControl(map, QueryMap::kClass))
    static_cast<QueryMap&>(*control).Show(std::move(nodes));
}

}  // namespace controls

using namespace controls;

// The ZRCTRL_ code is turned into 1 for success and 0 for failure.
int32_t QueryMap_SetBinder(ZWND map, tagTAVBINDER* binder) {
  return CallControl<QueryMap>(map, [&](QueryMap& window) { window.SetBinder(binder); }) == ZRCTRL_OK;
}

tagTAVBINDER* QueryMap_GetBinder(ZWND map) {
  return GetFromControl<QueryMap>(map, [](QueryMap& window) { return window.Binder(); });
}

int32_t QueryMap_SetCreateProcA(ZWND map, QUERYMAPCREATEPROC proc, void* user) {
  return CallControl<QueryMap>(map, [&](QueryMap& window) { window.SetCreateProc(proc, user); }) == ZRCTRL_OK;
}

QUERYMAPCREATEPROC QueryMap_GetCreateProcA(ZWND map) {
  return GetFromControl<QueryMap>(map, [](QueryMap& window) { return window.CreateProc(); });
}

int32_t QueryMap_Validate(ZWND map) {
  return FindLiveControl(map, QueryMap::kClass) != nullptr;
}

void QueryMap_Dump(ZWND) {}

// A creation procedure calls this for each node. `context` is the node list from UpdateFromBinder
// and must be passed on unchanged. Guarded keeps exceptions, for instance from a lack of memory,
// away from the foreign procedure, which gets 0 instead.
int32_t QueryMapGetCallback(void* context, uint32_t kind, uint32_t children, const char* text) {
  return Guarded([&] { static_cast<MapNodes*>(context)->push_back({kind, children, text}); }) == ZRCTRL_OK;
}
