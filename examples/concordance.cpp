// Usage: concordance INFOBASE [QUERY]
//
// Shows how to use the controls library. Four panes contain the contents, headings, text and hit list of an
// infobase. `scripture` creates an infobase to try it with.
//
//   F2  enter a query             F5  show words around hits                       F8  search with plain words
//   F3  show numbers of hits      F6  maximize or restore the current pane         F9  search with a form
//   F4  only headings with hits   F7  print contents and hit list to concordance.pdf
#include <iostream>
#include <stdexcept>

#include "controls/contents.h"
#include "controls/document.h"
#include "controls/hit_list.h"
#include "controls/queries.h"
#include "controls/reference.h"
#include "controls/templates/control_kinds.h"
#include "platform/desk/desktop.h"
#include "platform/desk/loop.h"
#include "platform/desk/printing.h"
#include "platform/desk/window.h"
#include "platform/mixed_text.h"
#include "uikit/panes/panes.h"

namespace {

using namespace desk;
using namespace uikit;

// The F5 key switches the hit list between 0 and kContextWords. kQuerySize is the size of both
// query buffers in Ask, and kBestHits limits the hits in each of its dialogs.
constexpr uint32_t kContextWords = 5, kQuerySize = 4096, kBestHits = 50;

// Turns every code except 0 into an exception, even ZRCTRL_CANCELLED, so Ask tests for that one
// first. Calls of the Tav_ functions must pass Tav_GetErrorA, because the default reads the error
// of the controls library.
void Must(int32_t code, const char* (*error)() = ZrCtrl_GetErrorA) {
  if (code != 0) throw std::runtime_error(platform::MixedToUtf8(error()));
}

// Adds a query template (a search form) to the infobase, like one that an author has created. The template is
// never saved.
void AddForm(tagTAV* infobase) {
  using enum templates::Kind;
  templates::QueryTemplateFile form{
      .header = {.width = 330, .height = 190, .caption = "Find a Verse"},
      .query =
          "#E1#R2 ^(#E2)#R2#R202 [Contents The Old Testament]#R202#R203 [Contents The New Testament]#R203"};
  // Size, style and class come from the kind, and `nth` is added to its first ID. So the two kEdit
  // items get firstId and firstId + 1. Without `text`, the item gets the usual text of its kind.
  const auto add = [&](templates::Kind kind, uint16_t nth, int16_t x, int16_t y, const char* text = nullptr) {
    const templates::KindInfo& info = GetKindInfo(kind);
    form.items.push_back({x, y, info.cx, info.cy, static_cast<uint16_t>(info.firstId + nth), info.style,
                          std::string(info.className), std::string(text ? text : info.text)});
  };
  add(kStaticText, 0, 6, 8, "&With:"), add(kEdit, 0, 50, 6);
  add(kStaticText, 0, 6, 24, "With&out:"), add(kEdit, 1, 50, 22);
  add(kRadioButton, 0, 6, 42, "&Everywhere"), add(kRadioButton, 1, 86, 42, "O&ld Testament");
  add(kRadioButton, 2, 166, 42, "&New Testament");
  add(kListTitle, 0, 6, 60), add(kList, 0, 6, 72), add(kResultsMap, 0, 112, 72), add(kResultsText, 0, 6, 176);
  // Widens the results text, which must still be the last item here.
  form.items.back().cx = 200;
  add(kOk, 0, 262, 6), add(kCancel, 0, 262, 22);

  const std::string bytes = *WriteTemplate(form);
  tagTAVOBJECT* object;
  // A failure here isn't reported. Ask calls this function at each F9 and then opens the template
  // by its name in any case.
  if (Tav_CreateObjectA(infobase, templates::kTemplateClass, "Verse", TAVOBJECT_WRITE, nullptr, nullptr,
                        &object))
    return;
  Must(Tav_WriteObject(object, bytes.data(), static_cast<uint32_t>(bytes.size())), Tav_GetErrorA);
  Must(Tav_CloseObject(object), Tav_GetErrorA);
}

// The main window with its four panes. The frame and the event handlers of the controls keep a
// plain pointer to this object, so it must neither move nor be copied while the window exists.
class Concordance {
 public:
  // The frame comes first because it is the parent of all other windows. Place needs the scroll
  // bar and the window of each pane, so it follows their creation.
  Concordance(tagTAV* infobase, std::string query) : query_(std::move(query)) {
    Wnd_RegisterClass({"Concordance", Procedure, SystemColor::kFace});
    frame_ = Wnd_Create({.className = "Concordance",
                         .text = "Concordance",
                         .style = 0,
                         .rect = {40, 40, 1040, 700},
                         .kind = WindowKind::kTopLevel});
    Wnd_SetData(frame_, this);
    // Three splits make the panes 0 to 3. The calls of AddPane below use the same numbers, and so
    // does the attachment for the scroll bar.
    const tagSPLITINFO splits[] = {
        {0, kSplitVertical, 380}, {1, kSplitHorizontal, 100}, {2, kSplitHorizontal, 550}};
    PaneMgr_SetSplitInfo(panes_, splits);
    contents_ = AddPane(0, kContentsClass, WS_VSCROLL);
    strip_ = AddPane(1, kReferenceClass, 0);
    text_ = AddPane(2, kDocumentClass, WS_VSCROLL);
    hits_ = AddPane(3, kHitListClass, 0);
    // The program itself must create the scroll bar of the hit list, in a strip at the edge of its pane.
    bar_ = Wnd_Create({kScrollBarClass, "", WS_VISIBLE | SBS_VERT, {}, frame_});
    PaneMgr_AddAttachment(panes_, 3, kPaneRight, Style_Metric(Metric::kScrollBarWidth));
    Place();
    Bind(infobase);
    Wnd_Show(frame_);
    Wnd_SetFocus(contents_);
  }
  // The frame goes first, because Procedure uses the pane manager as long as the frame gets
  // messages.
  ~Concordance() {
    Wnd_Destroy(frame_);
    PaneMgr_Destroy(panes_);
    QueryHistory_Destroy(history_);
  }

  // The result goes to the key filter in main: true for F2 to F9, whose codes are consecutive, and
  // false for other keys or while the loop is busy. Commands may throw; the filter catches it.
  bool OnKey(uint32_t key) {
    if (Loop_IsBusy()) return false;
    if (key == VK_F2 || key == VK_F8 || key == VK_F9) Ask(key);
    if (key == VK_F3) Must(Contents_SetShowQueryResults(contents_, !Contents_GetShowQueryResults(contents_)));
    if (key == VK_F4)
      Must(Contents_SetShowHeadingsWithHits(contents_, !Contents_GetShowHeadingsWithHits(contents_)));
    if (key == VK_F5) {
      // The contents get the value that the hit list has after the change, so both switch
      // together: 0 becomes 5 in both, and 5 becomes 0.
      HitList_SetKwic(hits_, HitList_GetKwic(hits_) ? 0 : kContextWords);
      Must(Contents_SetKwic(contents_, HitList_GetKwic(hits_)));
    }
    if (key == VK_F6) {
      // Finds the current pane by the handle of the focused window, which AddPane has stored as
      // the data of its pane. Place must follow, because the windows don't move by themselves when
      // the panes change.
      const int32_t pane = PaneMgr_GetPane(panes_, reinterpret_cast<uintptr_t>(Wnd_GetFocus()));
      PaneMgr_Show(panes_, pane, (showsOne_ = !showsOne_) ? kShowOnePane : kShowAllPanes);
      Place();
    }
    if (key == VK_F7) Print();
    return key >= VK_F2 && key <= VK_F9;
  }

  // Updates the strip with the headings after the text was scrolled.
  void Idle() {
    tagDOCUMENTVIEWPOS place = {};
    Document_GetViewPos(text_, &place);
    // Uses the record at the top, not the one with the caret, because scrolling can leave the
    // caret behind.
    Reference_SetRecordID(strip_, &place.topRecord);
    Reference_Idle(strip_, 0);
  }

 private:
  // Creates the window with an empty rectangle; Place gives it the real one. The handle is stored
  // in the pane, where Place and the F6 key find it again.
  ZWND AddPane(int32_t pane, const char* windowClass, uint32_t style) {
    const ZWND window = Wnd_Create({windowClass, "", WS_VISIBLE | WS_TABSTOP | style, {}, frame_});
    PaneMgr_SetData(panes_, pane, reinterpret_cast<uintptr_t>(window));
    return window;
  }

  // Connects the controls to one binder with three pages. Ask passes this binder to the query
  // dialogs, so a single query serves all panes.
  void Bind(tagTAV* infobase) {
    tagHITLISTCOLUMN columns[] = {
        {28, 90, HITLIST_COLUMN_RELEVANCE}, {28, 140, HITLIST_COLUMN_FIELD}, {28, 0, HITLIST_COLUMN_HEADING}};
    // Fills in the field of the second column, which must therefore stay the HITLIST_COLUMN_FIELD
    // one. The result isn't checked, so an infobase without a "Reference" field doesn't end the
    // program at this call.
    Tav_GetFieldIDA(infobase, "Reference", &columns[1].field);
    Must(HitList_SetColumns(hits_, std::size(columns), columns));
    Must(Contents_SetShowCheckedBranches(contents_, true));
    Contents_SetSingleClickExpand(contents_, true);
    Reference_SetMargin(strip_, 8);

    char forContents[256], forHits[256];
    Contents_GetBinderPageDescriptionA(contents_, sizeof forContents, forContents);
    HitList_GetBinderPageDescriptionA(hits_, sizeof forHits, forHits);
    // The order of the descriptions decides the order in `pages`: contents, hit list, text. The
    // strip shares the page of the text, so that record IDs from one fit the other.
    const char* descriptions[] = {forContents, forHits, ""};
    tagTAVPAGE* pages[3];
    Must(Tav_CreateBinderA(infobase, "", 3, descriptions, pages, &binder_), Tav_GetErrorA);
    Must(Contents_SetBinderPage(contents_, pages[0]));
    Must(HitList_SetBinderPage(hits_, pages[1]));
    Must(Document_SetBinderPage(text_, pages[2]));
    Must(Reference_SetBinderPage(strip_, pages[2]));

    // The handlers capture nothing, as they must convert to plain function pointers; `this` comes
    // back to them as `user`.
    Contents_SetEventHandler(
        contents_,
        [](void* user, uint32_t code, uintptr_t record, uintptr_t) {
          auto& self = *static_cast<Concordance*>(user);
          if (code == CONTENTS_EVENT_ACTIVATE) self.ShowText(Contents_GetBinderPage(self.contents_), record);
          return 0;
        },
        this);
    HitList_SetEventHandler(
        hits_,
        [](void* user, uint32_t code, uintptr_t value, uintptr_t last) {
          auto& self = *static_cast<Concordance*>(user);
          // The hit list reports its range and position here, and the bar only displays them. The
          // other direction, from the bar to the list, runs through WM_VSCROLL in Procedure.
          if (code == HITLIST_EVENT_VRANGE)
            Wnd_SetScrollRange(self.bar_, Bar::kVertical, {0, static_cast<int32_t>(last)});
          if (code == HITLIST_EVENT_ACTIVATE) self.ShowText(HitList_GetBinderPage(self.hits_), value);
          if (code == HITLIST_EVENT_VPOSITION) Wnd_SetScrollPosition(self.bar_, Bar::kVertical, value);
          return 0;
        },
        this);
  }

  // F2 edits query_ in place, so the next F2 starts with the last query. F8 and F9 start with an
  // empty question and leave query_ and the history alone.
  void Ask(uint32_t key) {
    // Makes room for the dialog to write in. "water" becomes 5 characters followed by 4091 null
    // characters; a longer query than kQuerySize is cut.
    query_.resize(kQuerySize);
    char question[kQuerySize] = "";
    tagQUERYDLGA dialog{.binder = binder_,
                        .history = key == VK_F2 ? history_ : nullptr,
                        .maxHits = kBestHits,
                        .flags = QUERYDLG_CHECKED_BRANCHES,
                        .query = key == VK_F2 ? query_.data() : question,
                        .querySize = kQuerySize};
    // The form must exist before Query_TemplateExA looks for "Verse".
    if (key == VK_F9) AddForm(Tav_GetBinderTav(binder_));
    const int32_t result = key == VK_F2   ? Query_DialogExA(frame_, &dialog)
                           : key == VK_F8 ? NaturalQuery_DialogExA(frame_, &dialog)
                                          : Query_TemplateExA(frame_, "Verse", &dialog);
    // Cancelling isn't an error, but Must would throw because the code isn't 0.
    if (result != ZRCTRL_CANCELLED) Must(result);
  }

  // A record number counts only within its own page, so `page` must be the one of the control that
  // sent the event. The ID identifies the same record in the page of the text. If there is no such
  // record, the text stays where it is.
  void ShowText(tagTAVPAGE* page, uint32_t record) {
    tagTAVID id;
    if (Tav_GetRecordID(page, record, &id) != TAV_OK) return;
    // Caret and anchor are the same record, which also goes to the top of the view.
    const tagDOCUMENTVIEWPOS place = {.topRecord = id, .caretRecord = id, .anchorRecord = id};
    Document_SetViewPos(text_, &place);
  }

  // The pane manager only calculates rectangles; this function moves the windows into them. Call
  // it after each change of the frame's size or of the panes. The frame is redrawn because
  // Procedure draws the pane manager's part on it.
  void Place() {
    PaneMgr_SetPos(panes_, Wnd_GetClientRect(frame_));
    for (int32_t pane = 0; pane < PaneMgr_GetCount(panes_); ++pane) {
      Wnd_Move(reinterpret_cast<ZWND>(PaneMgr_GetData(panes_, pane)), PaneMgr_GetRect(panes_, pane));
    }
    Wnd_Move(bar_, PaneMgr_GetAttachmentRect(panes_, 3, kPaneRight));
    Wnd_Invalidate(frame_);
  }

  void Print() {
    const ZDC printer = Print_BeginDocument({.file = "concordance.pdf"}, "Concordance");
    if (!printer) throw std::runtime_error(Print_GetErrorText());
    HitList_SetPrintOptions(hits_, 1);
    int32_t code = Contents_Print(contents_, printer, 1, 0, UINT32_MAX, nullptr, nullptr);
    if (code == 0) code = HitList_Print(hits_, printer, 1, 0, UINT32_MAX, nullptr, nullptr);
    // Must throws, so the document has to be aborted before that. The hit list is printed only if
    // the contents succeeded, and `code` keeps the first error.
    if (code != 0) Print_AbortDocument(printer);
    Must(code);
    if (!Print_FinishDocument(printer)) throw std::runtime_error(Print_GetErrorText());
  }

  // The window data is null until the constructor has called Wnd_SetData, so earlier messages get
  // only the default treatment. Later ones get it too, after the steps here.
  static intptr_t Procedure(ZWND window, uint32_t message, uintptr_t wparam, intptr_t lparam) {
    if (Concordance* self = Wnd_GetDataAs<Concordance>(window)) {
      if (message == WM_SIZE) self->Place();
      if (message == WM_PAINT) PaneMgr_Draw(self->panes_, GetPaintSurface(wparam));
      if (message == WM_MOUSEMOVE) PaneMgr_SetCursor(self->panes_, window, GetPointParam(lparam));
      if (message == WM_LBUTTONDOWN && PaneMgr_Track(self->panes_, window, GetPointParam(lparam)))
        self->Place();
      // The frame is the parent of the hit list's scroll bar and so gets its messages.
      if (message == WM_VSCROLL) HitList_VScroll(self->hits_, LowWord(wparam), GetScrollPosition(wparam));
      if (message == WM_CLOSE) Loop_Quit();
    }
    return Wnd_CallDefault(window, message, wparam, lparam);
  }

  std::string query_;
  // These initializers run before the body of the constructor, which already needs panes_.
  tagQUERYHISTORY* history_ = QueryHistory_Create();
  CPaneMgr* panes_ = PaneMgr_Create();
  ZWND frame_, contents_, strip_, text_, hits_, bar_;
  tagTAVBINDER* binder_ = nullptr;
  bool showsOne_ = false;
};

}  // namespace

int main(int argc, char** argv) try {
  if (argc < 2) throw std::runtime_error("usage: concordance INFOBASE [QUERY]");
  Desk_InitializeProgram("concordance", "Concordance");
  Must(ZrCtrl_Initialize(0));
  tagTAVSESSION* session;
  tagTAV* infobase;
  Must(Tav_CreateSession(&session), Tav_GetErrorA);
  Must(Tav_OpenInfobaseA(session, argv[1], nullptr, &infobase), Tav_GetErrorA);
  {
    // The block destroys the window before ZrCtrl_Terminate. `keys` is declared after
    // `concordance` and so is destroyed before it, which matters because the filter refers to it.
    Concordance concordance(infobase, argc > 2 ? argv[2] : "");
    const Subscription keys = Loop_FilterKeys([&](ZWND, Keystroke stroke) {
      // A failed command, such as a print error, is only reported here, and the program goes on.
      // Without this, the exception would leave the filter.
      try {
        return concordance.OnKey(stroke.key);
      } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return true;
      }
    });
    Loop_SetIdleHandler([&] { return concordance.Idle(), false; });
    Loop_Run();
  }
  ZrCtrl_Terminate();
} catch (const std::exception& error) {
  std::cerr << error.what() << '\n';
  return 1;
}
