/*
 * Displays character, link and paragraph styles and levels in one list, lets the user manage them
 * and applies the chosen one to the document. Each item carries its own kind, and GetDescription
 * maps it to the texts, the zoom and the flag that the controls and ReadFormats need. CStyleDlg
 * overrides how the base class reads and fills the list, so that selection works by ID and kind.
 * Its List function sets the filter, marks the styles at the caret and then selects an item. New
 * styles come from CNewStyleDlg, which copies the formats at the caret.
 */
#include <algorithm>

#include "controls/document_editing_api.h"
#include "platform/desk/window.h"
#include "reader/editing/format_dialog_pages/pages.enu.h"
#include "reader/editing/format_dialogs/selected_text_formatter.h"
#include "reader/editing/format_dialogs/stored_style.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"
#include "reader/editing/format_preview/format_sample_window.h"
#include "reader/editing/formats/format_structs.h"
#include "reader/editing/named_items/link_style_setter.h"
#include "reader/editing/named_items/style_and_bookmark_dialog_base.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/editing/style_list/style_entries.h"
#include "reader/editing/style_list/style_list.enu.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// The string IDs of the texts that describe a kind of style in the dialogs, and the zoom for its sample.
struct KindDescription {
  StyleKind kind;
  uint32_t singular, plural;
  uint32_t before, sample, after;
  uint32_t zoom;
};
// The order of the rows is also the order of the kinds in the lists of both dialogs.
constexpr KindDescription kKindDescriptions[] = {
    {kCharStyleKind, msg::kCharacterStyle, msg::kCharacterStyles, msg::kTextAround,
     msg::kCharacterStyleSample, msg::kTextAround, 100},
    {kLinkStyleKind, msg::kLinkStyle, msg::kLinkStyles, msg::kTextAround, msg::kLinkStyleSample,
     msg::kTextAround, 100},
    {kParaStyleKind, msg::kParagraphStyle, msg::kParagraphStyles, msg::kParagraphBefore,
     msg::kParagraphStyleSample, msg::kParagraphAfter, 70},
    {kLevelKind, msg::kLevel, msg::kLevels, msg::kRecordBefore, msg::kLevelSample, msg::kRecordAfter, 60}};

const KindDescription& GetDescription(const NamedItem& style) {
  // The result is dereferenced without a check, so each kind that the dialogs handle needs a row
  // in the table. Kinds are matched by the address of their shared object.
  return *std::ranges::find(kKindDescriptions, style.kind, [](const KindDescription& description) {
    return &GetItemKind(description.kind);
  });
}

// Returns empty formats for the entry "no style", and for a style that can't be read.
StoredStyle ReadFormats(tagTAV* infobase, StyleKind kind, const tagTAVID& id) {
  StoredStyle read;
  // For levels, an empty ID stands for the normal level, which has formats of its own, so it is
  // read as well. PreviewCurrentStyle depends on this when it passes an empty ID.
  return (kind == kLevelKind || !IsNone(id)) && ReadStyle(infobase, id, kind, &read) == TAV_OK
             ? read
             : StoredStyle{};
}

// Adds a choice of the kind to the dialog for new items, and a list of levels that is only used if
// the new item is a level.
class CNewStyleDlg : public CNewItemDlg {
 public:
  // All four kinds are passed for the proposal, so that the proposed name stays free when the user
  // switches to another kind.
  CNewStyleDlg(const ItemContext& context, ZWND document, uint32_t kinds, StyleKind first)
      : CNewItemDlg(10011, context, std::array{&kCharStyles, &kParaStyles, &kLevels, &kLinkStyles}),
        document_(document),
        kinds_(kinds),
        kind_(first) {}

 private:
  enum { kLevelList = 186, kKinds };

  void OnInitDialog() override {
    for (const KindDescription& description : kKindDescriptions) {
      // The kinds are bit flags, and `kinds_` is the combination of those that the caller offers.
      if (kinds_ & description.kind)
        List_SetPicture(Window(), kKinds,
                        List_Add(Window(), kKinds, GetString(description.singular), description.kind),
                        GetStylePicture(description.kind));
    }
    // The suggested kind may not be among those offered. Then the first one is selected.
    if (!List_SelectData(Window(), kKinds, kind_)) List_Select(Window(), kKinds, 0);
    if (context_.font) Wnd_SetFont(GetControl(kLevelList), *context_.font);
    const tagTAVID normalLevel{};
    StyleList_SetFilter(GetControl(kLevelList), kLevelKind, false);
    StyleList_SetInfobase(GetControl(kLevelList), context_.infobase);
    StyleList_SetCurSel(GetControl(kLevelList), &normalLevel, kLevelKind);
    Dlg_Show(Window(), kLevelList, kinds_ & kLevelKind);
    // The base class constructor has set the kind to character styles. This replaces it with the
    // selected kind before the user can confirm a name.
    UpdateKind();
    CNewItemDlg::OnInitDialog();
  }

  void OnCommand(int id, int code) override {
    if (id == kKinds && code == kSelectionChanged) UpdateKind();
    CNewItemDlg::OnCommand(id, code);
  }

  void UpdateKind() {
    kind_ = static_cast<StyleKind>(List_SelectedData(Window(), kKinds).value_or(kind_));
    item_.kind = &GetItemKind(kind_);
    Dlg_Enable(Window(), kLevelList, kind_ == kLevelKind);
  }

  uint32_t GetNameErrorTextId(const std::string& name) const override {
    // The list of styles has entries with these texts that stand for "no style". A real style with
    // such a name would look the same, so the name is treated as already taken.
    const bool meansNoStyle = (kind_ == kCharStyleKind && name == GetString(msg::kNoCharacterStyle)) ||
                              (kind_ == kParaStyleKind && name == GetString(msg::kNoParagraphStyle));
    return meansNoStyle ? context_.ChooseMessageVariant(item_.kind->texts.exists)
                        : CNewItemDlg::GetNameErrorTextId(name);
  }

  // The new style gets all formats that the text at the caret has.
  int32_t Add(const char* name, tagTAVID* id) override {
    tagTAV* infobase = context_.infobase;
    StoredStyle shown;
    Document_GetParaFormat(document_, &shown.paragraph);
    Document_GetCharFormat(document_, &shown.character);
    if (kind_ == kCharStyleKind) return Tav_AddCharStyleA(infobase, name, &shown.character, nullptr, id);
    if (kind_ == kLinkStyleKind) return Tav_AddLinkStyleA(infobase, name, &shown.character, nullptr, id);
    // Character and link styles keep the mask that Document_GetCharFormat has returned. Paragraph
    // styles and levels define all members, whatever the masks contained before.
    shown.paragraph.mask = shown.character.mask = kAllFormatMembers;
    if (kind_ == kParaStyleKind)
      return Tav_AddParaStyleA(infobase, name, &shown.next, &shown.paragraph, &shown.character, nullptr, id);
    tagTAVID below{};
    StyleList_GetCurSel(GetControl(kLevelList), &below);
    // The function expects the other level by name, so the selected ID is translated first.
    return Tav_AddLevelA(infobase, name, kLevels.FindName(infobase, below).c_str(), &shown.next,
                         &shown.paragraph, &shown.character, nullptr, id);
  }

  const ZWND document_;
  const uint32_t kinds_;
  StyleKind kind_;
};

// The kind of styles that the dialog displays, which is remembered for the next time. kAnyStyleKind stands
// for all kinds that the dialog offers.
uint32_t filter = kAnyStyleKind;

// The base class receives kCharStyles, but here this only determines the caption of messages. The
// operations use the kind in each NamedItem instead, since the list can contain several kinds.
class CStyleDlg : public CItemDlg {
 public:
  CStyleDlg(const ItemContext& context, ZWND document, int32_t unit, uint32_t kinds)
      : CItemDlg(10010, context, kCharStyles), document_(document), unit_(unit), kinds_(kinds) {
    modifyButtonId_ = kModify;
  }

 private:
  enum { kZoom = 132, kModify = 162, kFilter = 175 };

  void OnInitDialog() override {
    List_Add(Window(), kFilter, GetString(msg::kAllStyles), kAnyStyleKind);
    for (const KindDescription& description : kKindDescriptions) {
      if (kinds_ & description.kind)
        List_Add(Window(), kFilter, GetString(description.plural), description.kind);
    }
    // The remembered filter can be a kind that isn't offered this time. Then the first entry,
    // which stands for all styles, is selected.
    if (!List_SelectData(Window(), kFilter, filter)) List_Select(Window(), kFilter, 0);
    SetFilter();
    StyleList_SetInfobase(GetControl(kList), context_.infobase);
    List(nullptr);
    CItemDlg::OnInitDialog();
  }

  // The filter is read while its control still exists, and it is remembered after Cancel too.
  void OnDestroy() override { filter = Filter(); }

  void OnCommand(int id, int code) override {
    if (id == kFilter && code == kSelectionChanged) RefreshList(nullptr);
    CItemDlg::OnCommand(id, code);
  }

  uint32_t Filter() const {
    return static_cast<uint32_t>(List_SelectedData(Window(), kFilter).value_or(kAnyStyleKind));
  }

  // A list that contains only levels isn't sorted by name, but keeps the order of the levels.
  void SetFilter() {
    // A filter of 0 is replaced by `kinds_`, so the list never contains kinds that the caller
    // doesn't offer.
    StyleList_SetFilter(GetControl(kList), Filter() ? Filter() : kinds_, Filter() != kLevelKind);
  }

  void List(const NamedItem* selected) override {
    // The list must be able to contain the wanted style. For example, if it displays only
    // paragraph styles and the user adds a character style, the filter changes to all styles.
    if (selected && Filter() != GetDescription(*selected).kind)
      List_SelectData(Window(), kFilter, kAnyStyleKind);
    // Read before SetFilter changes the contents of the list, so that the selection can be
    // restored afterwards.
    const std::optional<NamedItem> previous = Current();
    SetFilter();
    // Three selections follow each other, and the last one that succeeds counts: the previous
    // style, then a style at the caret from MarkApplied, and finally `selected`.
    if (!previous || !Select(*previous)) StyleList_SetCurSel(GetControl(kList), nullptr, kAnyStyleKind);
    MarkApplied();
    if (selected) Select(*selected);
  }

  bool Select(const NamedItem& style) {
    return StyleList_SetCurSel(GetControl(kList), &style.id, GetDescription(style).kind);
  }

  // Marks the styles that the text at the caret has. Selects the most specific one that the list contains:
  // the link style, the character style, the paragraph style or the level.
  void MarkApplied() {
    constexpr std::pair<StyleKind, int32_t (*)(ZWND, tagTAVID*)> kGetters[] = {
        {kLevelKind, Document_GetLevel},
        {kParaStyleKind, Document_GetParaStyle},
        {kCharStyleKind, Document_GetCharStyle},
        {kLinkStyleKind, Document_GetLinkStyle}};
    // Each selection replaces the one before, so going from the level to the link style lets the
    // most specific kind win.
    for (const auto& [kind, get] : kGetters) {
      tagTAVID id{};
      const bool hasOne = get(document_, &id) == 1;
      // Without a paragraph or character style, the ID is that of the "no style" entry, which is
      // marked but not selected. For example, in text with a paragraph style but no character
      // style, the paragraph style stays selected. Link styles are marked only if there is one.
      if (hasOne || kind != kLinkStyleKind) StyleList_SetApplied(GetControl(kList), id, kind);
      if (hasOne || kind == kLevelKind) StyleList_SetCurSel(GetControl(kList), &id, kind);
    }
  }

  // The name comes from Current, so it is empty exactly when there is no item. CItemDlg::OnOK
  // therefore closes nothing and displays no message in that case.
  std::string GetSelectedName() const override { return Current().value_or(NamedItem{}).name; }

  std::optional<NamedItem> Current() const override {
    NamedItem style;
    StyleKind kind = kAnyStyleKind;
    if (!StyleList_GetCurSel(GetControl(kList), &style.id, &kind, &style.name)) return std::nullopt;
    style.kind = &GetItemKind(kind);
    return style;
  }

  void ShowCurrentItem() override {
    const std::optional<NamedItem> style = Current();
    // The "no style" entries and the normal level can be applied, but not renamed or deleted. The
    // normal level does have formats, so Modify is also enabled for it.
    const bool isDefined = style && !IsNone(style->id);
    Enable({kIdOk}, style.has_value());
    Enable({kRename, kDelete}, isDefined);
    Enable({kModify}, isDefined || (style && style->kind == &kLevels));
    Preview_BeginUpdate(GetControl(kSample), context_.infobase);
    if (style) PreviewCurrentStyle(*style);
    Preview_EndUpdate(GetControl(kSample));
    Preview_ShowZoom(GetControl(kSample), GetControl(kZoom));
  }

  void PreviewCurrentStyle(const NamedItem& style) {
    const ZWND sample = GetControl(kSample);
    const KindDescription& description = GetDescription(style);
    // The gray text around the sample has the formats of the normal level, so that the style
    // stands out against ordinary text.
    const StoredStyle normal = ReadFormats(context_.infobase, kLevelKind, {});
    const StoredStyle own = ReadFormats(context_.infobase, description.kind, style.id);
    Document_SetZoom(sample, description.zoom);
    Preview_WriteGrayText(sample, GetString(description.before), &normal.character, &normal.paragraph);
    Preview_BeginParagraph(sample);
    Preview_WriteText(sample, uikit::FormatResourceString(description.sample, {style.name}), &own.character,
                      &own.paragraph);
    Preview_BeginParagraph(sample);
    Preview_WriteGrayText(sample, GetString(description.after), &normal.character, &normal.paragraph);
  }

  std::optional<NamedItem> AskForNewItem() override {
    const std::optional<NamedItem> current = Current();
    const std::optional<NamedItem> added =
        CNewStyleDlg(MakeChildDialogContext(), document_, kinds_,
                     current ? GetDescription(*current).kind : kCharStyleKind)
            .Run();
    // Remembered for ApplyParaStyle, which treats a style added in this dialog differently.
    if (added && added->kind == &kParaStyles) newParaStyle_ = added->id;
    return added;
  }

  void ModifyItem(const NamedItem& style) override {
    // The callback lets the format dialog refresh the sample and the buttons of this dialog.
    ModifyStyleFormat(Window(), {context_.infobase, style.id, GetDescription(style).kind, style.name, unit_,
                                 [this] { ShowCurrentItem(); }});
  }

  // Before a level is deleted, the current record must be stored. Otherwise, it could be stored later with a
  // level that no longer exists.
  bool Remove(const NamedItem& style) override {
    return (style.kind != &kLevels ||
            CheckResult(Document_Flush(document_), style.kind->texts.deleteFailed)) &&
           CItemDlg::Remove(style);
  }

  // Applies the style at once. If this fails, CheckResult displays the message and returns false,
  // and CItemDlg::OnOK keeps the dialog open.
  bool ChooseItem(const NamedItem& style) override {
    if (style.kind == &kCharStyles)
      return CheckResult(Document_SetCharStyle(document_, &style.id), msg::kCannotApplyCharacterStyle);
    if (style.kind == &kParaStyles)
      return CheckResult(ApplyParaStyle(style.id), msg::kCannotApplyParagraphStyle);
    // A level counts as applied only when the record has also been stored. If setting it fails,
    // Document_Flush isn't called.
    if (style.kind == &kLevels)
      return CheckResult(Document_SetLevel(document_, &style.id), msg::kCannotApplyLevel) &&
             CheckResult(Document_Flush(document_), msg::kCannotApplyLevel);
    // Only link styles are left here. ZRCTRL_NO_DATA means that the selection doesn't lie within
    // one link, which has its own message.
    const int32_t result = ApplyLinkStyle(document_, style.id);
    return CheckResult(result,
                       result == ZRCTRL_NO_DATA ? msg::kLinkStyleNeedsOneLink : msg::kCannotApplyLinkStyle);
  }

  int32_t ApplyParaStyle(const tagTAVID& style) {
    // Lives until the function returns, so that the style and the formats set after it are undone
    // together.
    const SingleUndoStep command(document_);
    tagTAVPARA format = ReadFormats(context_.infobase, kParaStyleKind, style).paragraph;
    // Must be done before the style is set, while the paragraph still has its old formats. Only
    // members in both masks remain. For example, if the style has the bits 011 and the paragraph
    // 110, only 010 is set.
    format.mask &= GetFormat(document_, Document_GetParaFormat).mask;
    const int32_t result = Document_SetParaStyle(document_, &style);
    // A new style starts with the formats of the selected paragraph. If the user has modified the style since
    // then, the paragraph's own formats would override the modified ones. So also set the paragraph to the
    // style's current formats.
    return result == ZRCTRL_OK && style == newParaStyle_ ? Document_SetParaFormat(document_, &format)
                                                         : result;
  }

  bool CheckResult(int32_t result, uint32_t failure) {
    // The error text is only fetched after a failure, and ShowError then supplies the false
    // result.
    return result == ZRCTRL_OK || ShowError(failure, ZrCtrl_GetErrorA());
  }

  const ZWND document_;
  const int32_t unit_;
  const uint32_t kinds_;
  std::optional<tagTAVID> newParaStyle_;  // the paragraph style that was last added in this dialog
};

}  // namespace

bool StyleDialog(ZWND owner, tagTAV* infobase, const Font* font, ZWND document, int32_t lengthUnit,
                 uint32_t styleKinds) {
  return CStyleDlg({owner, infobase, font}, document, lengthUnit, styleKinds).DoModal() == kIdOk;
}

}  // namespace reader
