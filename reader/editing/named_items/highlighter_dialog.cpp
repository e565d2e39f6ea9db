/*
 * Lets the user choose a highlighter, create one with a background color, or change the character
 * format of an existing one. The main dialog starts at the highlighter applied at the caret and
 * shows the current one's name in its own format. New runs a small dialog that proposes a color
 * and adds the highlighter itself. The format button opens a font page, which gives its changes to
 * a callback that writes them to the infobase. The caller only receives an ID and applies it to
 * the text.
 */
#include "reader/editing/format_dialog_pages/font_page.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "reader/editing/format_preview/color_drop_down_list.h"
#include "reader/editing/format_preview/format_sample_window.h"
#include "reader/editing/named_items/style_and_bookmark_dialog_base.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "uikit/base/for_each_name_in_infobase.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// Proposes yellow, green, cyan or magenta for a new highlighter, whichever of them the fewest highlighters in
// the infobase have.
uint32_t ProposeColor(tagTAV* infobase) {
  // The lowest byte is red, as yellow is 0x00FFFF and cyan 0xFFFF00. The order matters too: it
  // decides ties in favor of the earlier color.
  constexpr std::array<uint32_t, 4> kColors{0x00FFFF, 0x00FF00, 0xFFFF00, 0xFF00FF};
  std::array<size_t, kColors.size()> uses{};
  const auto countColor = [&](const char* name) {
    tagTAVID id;
    tagTAVCHARA format{.size = sizeof format};
    // Highlighters that can't be read or set no background color don't count for any of the four.
    if (Tav_GetHighlighterIDA(infobase, name, &id) != TAV_OK ||
        Tav_ReadHighlighterA(infobase, &id, &format) != TAV_OK || !(format.mask & TAVCHAR_BACKCOLOR))
      return;
    // Only exact matches count; a slightly different yellow is ignored.
    const auto color = std::ranges::find(kColors, format.backColor);
    if (color != kColors.end()) ++uses[color - kColors.begin()];
  };
  // If the names can't be listed, no message appears. The counts stay at zero, and yellow is
  // proposed.
  if (tagTAVITERATOR* names = nullptr; Tav_CreateHighlighterIteratorA(infobase, "*", &names) == TAV_OK)
    uikit::ForEachName(names, countColor);
  // min_element returns the first of several equal minimums. With uses of 2, 1, 1 and 3, that is
  // index 1, so green is proposed.
  return kColors[std::ranges::min_element(uses) - uses.begin()];
}

class CNewHighlighterDlg : public CNewItemDlg {
 public:
  explicit CNewHighlighterDlg(const ItemContext& context) : CNewItemDlg(136, context, kHighlighters) {}

 private:
  enum { kColor = 175 };

  void OnInitDialog() override {
    // The list must be set up before the extra entry is added and the proposed color is selected
    // in it.
    ColorList_Initialize(GetControl(kColor), ColorUse::kBackground);
    ColorList_AddSpecialColor(GetControl(kColor), SpecialColor::kAutomatic);
    ColorList_SelectColor(GetControl(kColor), ProposeColor(context_.infobase));
    CNewItemDlg::OnInitDialog();
  }

  int32_t Add(const char* name, tagTAVID* id) override {
    // The mask names only the background color, so a new highlighter defines no other character
    // attribute. If no color is selected, the color of an empty ColorEntry is used.
    const tagTAVCHARA format{
        .size = sizeof format,
        .mask = TAVCHAR_BACKCOLOR,
        .backColor = ColorList_GetCurrentColor(GetControl(kColor)).value_or(ColorEntry{}).color};
    return Tav_AddHighlighterA(context_.infobase, name, &format, nullptr, id);
  }
};

class CHighlighterDlg : public CItemDlg {
 public:
  CHighlighterDlg(const ItemContext& context, tagTAVID* chosen, const tagTAVID* applied, int32_t unit)
      : CItemDlg(135, context, kHighlighters), chosen_(chosen), unit_(unit) {
    modifyButtonId_ = kFormat;
    // Only the name is looked up, and OnInitDialog tests just that. It stays empty when the caller
    // passes null or an ID that is none, and then the list starts at its first entry.
    if (applied && !IsNone(*applied)) applied_.name = kHighlighters.FindName(context.infobase, *applied);
  }

 private:
  enum { kFormat = 162 };

  void OnInitDialog() override {
    List(applied_.name.empty() ? nullptr : &applied_);
    CItemDlg::OnInitDialog();
  }

  void ShowCurrentItem() override {
    CItemDlg::ShowCurrentItem();
    const std::optional<NamedItem> item = Current();
    tagTAVCHARA format{.size = sizeof format};
    // Without a current item, nothing is read. If reading fails, the sample is just left empty,
    // with no message, because this runs at every change of the selection.
    const bool shows = item && Tav_ReadHighlighterA(context_.infobase, &item->id, &format) == TAV_OK;
    Preview_ShowLine(GetControl(kSample), shows ? item->name : "", format, context_.infobase);
  }

  std::optional<NamedItem> AskForNewItem() override {
    return CNewHighlighterDlg(MakeChildDialogContext()).Run();
  }

  void ModifyItem(const NamedItem& item) override {
    tagTAVCHARA shown{.size = sizeof shown};
    // The cast to void drops the false that ShowManagerError returns, since this method has no
    // result.
    if (Tav_ReadHighlighterA(context_.infobase, &item.id, &shown) != TAV_OK)
      return void(ShowManagerError(msg::kCannotReadHighlighter));
    // Reads the stored format again and applies the change to it, so that changes by other users aren't lost.
    const auto apply = [&](const FormatChange<tagTAVCHARA>& change, ZWND page) {
      // `shown` only supplies the page's initial values. Writing it back would undo what others
      // have stored while the sheet was open.
      tagTAVCHARA stored{.size = sizeof stored};
      // Locks first and then reads, so that the format can't change again before it is written.
      if (kHighlighters.LockForEditing(context_.infobase, item.id) != TAV_OK ||
          Tav_ReadHighlighterA(context_.infobase, &item.id, &stored) != TAV_OK)
        return ShowManagerError(msg::kCannotChangeHighlighterFormat, page);
      change.ApplyTo(&stored);
      if (Tav_WriteHighlighterA(context_.infobase, &item.id, &stored) != TAV_OK)
        return ShowManagerError(msg::kCannotChangeHighlighterFormat, page);
      // Updates the sample in the dialog behind the sheet, which still shows the previous format.
      ShowCurrentItem();
      return true;
    };
    FontPage page({shown, unit_, apply, true});
    PropertySheet sheet{uikit::FormatResourceString(msg::kHighlighterNamed, {item.name}), {page.Page()}};
    Sheet_Run(&sheet, Window());
  }

  bool ChooseItem(const NamedItem& item) override {
    *chosen_ = item.id;
    return true;
  }

  // Written only by ChooseItem; the caller should read it only if HighlighterDialog returns true.
  tagTAVID* const chosen_;
  const int32_t unit_;
  // Only its name is ever set; kind and ID keep their defaults, so it can serve to select a row
  // but not to access the highlighter.
  NamedItem applied_;
};

}  // namespace

bool HighlighterDialog(ZWND owner, tagTAV* infobase, const Font* font, tagTAVID* chosenHighlighter,
                       const tagTAVID* appliedHighlighter, int32_t lengthUnit) {
  return CHighlighterDlg({owner, infobase, font}, chosenHighlighter, appliedHighlighter, lengthUnit)
             .DoModal() == kIdOk;
}

}  // namespace reader
