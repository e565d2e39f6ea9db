/*
 * Lets the user choose a field to apply, create or format fields, and pick fields to take off the
 * selected text. The main dialog fills its list from the infobase, marks the applied fields, and
 * reads the current field's type, indexing and format again whenever it shows them. Its New
 * command runs a second dialog that adds the field, and its format button opens a property sheet
 * whose changes go straight to the infobase, through a lock, a fresh read and a write. Neither the
 * main dialog nor the removal dialog changes the document: they hand IDs to the caller.
 */
#include <algorithm>

#include "platform/desk/picture.h"
#include "reader/editing/format_dialog_pages/font_page.h"
#include "reader/editing/format_preview/format_sample_window.h"
#include "reader/editing/named_items/selected_fields_and_groups.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.enu.h"
#include "reader/editing/named_items/style_and_bookmark_dialogs.h"
#include "reader/view/small_dialogs/date_and_number_format_page.h"
#include "uikit/base/for_each_name_in_infobase.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// The infobase manager takes and returns these numbers as field types. They must stay consecutive,
// because loops run from kText to kTime and GetTypeName computes string IDs from them.
enum FieldType : uint32_t { kText = 1, kInteger, kDecimalNumber, kDate, kTime };

constexpr uint32_t kFirstVersionWithPictures = 1024;
// Tav_GetFieldPictureA isn't told the size of the buffers that it fills, so this must cover the
// longest text it can write.
constexpr size_t kPictureSize = 2048;
// Also what a new field gets when its type has no entry in kIndexings.
constexpr uint32_t kWholeValue = TAVFIELD_VALUE | TAVFIELD_OUTSIDE;

// `options` must not contain TAVFIELD_POSITIONS: the new-field dialog adds that flag from its
// check box, and GetIndexingName strips it before it searches the table.
struct Indexing {
  FieldType type;
  uint32_t options;
  uint32_t text;
};
// The ways to index a field of each type. The first entry for each type is the default.
constexpr Indexing kIndexings[] = {{kText, TAVFIELD_WORDS | TAVFIELD_OUTSIDE, msg::kStandardIndexing},
                                   {kText, kWholeValue, msg::kWholeTextEverywhere},
                                   {kText, 0, msg::kNotIndexed},
                                   {kText, TAVFIELD_WORDS, msg::kWordsInField},
                                   {kText, TAVFIELD_VALUE, msg::kWholeTextInField},
                                   {kDate, kWholeValue | TAVFIELD_YEARS_2000, msg::kStandardIndexing},
                                   {kDate, kWholeValue, msg::kTwoDigitYears}};

// The strings of the types must follow msg::kTextType in the order of FieldType. For example,
// kDate is 4, so its name is the string kTextType + 3. Numbers outside the enumeration get the
// text for an unknown type.
const char* GetTypeName(uint32_t type) {
  return uikit::FastString(type >= kText && type <= kTime ? msg::kTextType + (type - kText)
                                                          : msg::kUnknownType);
}

std::string GetIndexingName(uint32_t type, uint32_t options) {
  // The other types have no entries in kIndexings, so their options aren't looked at.
  if (type != kText && type != kDate) return uikit::FastString(msg::kStandardIndexing);
  // The options must match an entry exactly, apart from the phrase flag. A text field with WORDS,
  // OUTSIDE and POSITIONS is found as standard indexing, and the return statement then wraps that
  // name in the text about phrases. A combination that isn't in the table is shown as other
  // indexing.
  const auto known = std::ranges::find_if(kIndexings, [&](const Indexing& indexing) {
    return indexing.type == type && indexing.options == (options & ~TAVFIELD_POSITIONS);
  });
  const char* name = uikit::FastString(known == std::end(kIndexings) ? msg::kOtherIndexing : known->text);
  return type == kText && options & TAVFIELD_POSITIONS
             ? uikit::FormatResourceString(msg::kWithIndexedPhrases, {name})
             : name;
}

class CNewFieldDlg : public CNewItemDlg {
 public:
  explicit CNewFieldDlg(const ItemContext& context) : CNewItemDlg(133, context, kFields) {}

 private:
  enum { kType = 175, kIndexing, kPhrases = 197 };

  void OnInitDialog() override {
    // The type number is stored as the entry's data, and GetChosenValue reads it back. A type must
    // be selected before ShowIndexings runs, since that fills the second list from it.
    for (uint32_t type = kText; type <= kTime; ++type) List_Add(Window(), kType, GetTypeName(type), type);
    List_Select(Window(), kType, 0);
    ShowIndexings();
    CNewItemDlg::OnInitDialog();
  }

  void OnCommand(int id, int code) override {
    if (id == kType && code == kSelectionChanged) ShowIndexings();
    CNewItemDlg::OnCommand(id, code);
  }

  // Without a selection this is 0, which is no valid type. In the indexing list, however, 0 is
  // also the regular value of "not indexed".
  uint32_t GetChosenValue(int list) const {
    return static_cast<uint32_t>(List_SelectedData(Window(), list).value_or(0));
  }

  // Rebuilds the indexing list for the chosen type. It must run after each change of type, or Add
  // would combine the new type with options meant for the old one.
  void ShowIndexings() {
    const uint32_t type = GetChosenValue(kType);
    List_Clear(Window(), kIndexing);
    for (const Indexing& indexing : kIndexings) {
      if (indexing.type == type) List_Add(Window(), kIndexing, GetString(indexing.text), indexing.options);
    }
    // This must be determined before the substitute entry is added, because afterwards the list is
    // never empty. For an integer field, the user sees standard indexing in a disabled list, and
    // Add still finds kWholeValue as its data.
    const bool hasChoice = List_Count(Window(), kIndexing) > 0;
    if (!hasChoice) List_Add(Window(), kIndexing, GetString(msg::kStandardIndexing), kWholeValue);
    List_Select(Window(), kIndexing, 0);
    Dlg_Enable(Window(), kIndexing, hasChoice);
    Dlg_Enable(Window(), kPhrases, type == kText);
    // Disabling the box doesn't clear it, and Add reads its state for every type. A check mark
    // left over from a text field would otherwise put TAVFIELD_POSITIONS on a date or number.
    if (type != kText) Dlg_SetChecked(Window(), kPhrases, false);
  }

  int32_t Add(const char* name, tagTAVID* id) override {
    const tagTAVCHARA format{.size = sizeof format};
    // For example, standard indexing of a text field with the phrase box checked gives WORDS,
    // OUTSIDE and POSITIONS.
    const uint32_t options =
        GetChosenValue(kIndexing) | (Dlg_IsChecked(Window(), kPhrases) ? TAVFIELD_POSITIONS : 0);
    return Tav_AddFieldA(context_.infobase, name, GetChosenValue(kType), options, &format, 0, nullptr, id);
  }
};

class CFieldDlg : public CItemDlg {
 public:
  CFieldDlg(const ItemContext& context, tagTAVID* chosen, std::span<const tagTAVID> applied, int32_t unit)
      : CItemDlg(132, context, kFields), chosen_(chosen), applied_(applied), unit_(unit) {
    modifyButtonId_ = kFormat;
  }

 private:
  enum { kType = 132, kIndexing, kFormat = 163 };

  // Type and indexing are only read here; Write stores just the format and the picture, which the
  // manager takes together in one call.
  struct Definition {
    uint32_t type = 0, indexing = 0, picture = 0;
    tagTAVCHARA format{.size = sizeof format};
  };

  void OnInitDialog() override {
    List(nullptr);
    // The applied fields can come in any order, so the topmost one is selected: with applied
    // fields in rows 7 and 3, it is row 3. If none is listed, the first row that List selected
    // stays current.
    if (const std::vector<int> rows = GetAppliedRows(); !rows.empty())
      List_Select(Window(), kList, std::ranges::min(rows));
    CItemDlg::OnInitDialog();
  }

  // Finds the rows by name, because the list entries carry no IDs. The list must therefore be
  // filled before this is called. Applied fields that aren't listed are skipped, so there can be
  // fewer rows than applied fields.
  std::vector<int> GetAppliedRows() const {
    std::vector<int> rows;
    for (const tagTAVID& field : applied_) {
      const int row = List_Find(Window(), kList, kFields.FindName(context_.infobase, field));
      if (row != kNoItem) rows.push_back(row);
    }
    return rows;
  }

  void List(const NamedItem* selected) override {
    // Names without a check mark get a blank picture, so that all names are aligned.
    const Picture blank = Picture::FromInitials(" ");
    const auto add = [&](const char* name) {
      // Annotation fields are hidden here, and so can't be chosen, renamed or deleted in this
      // dialog.
      if (!IsAnnotationField(name)) List_SetPicture(Window(), kList, List_Add(Window(), kList, name), blank);
    };
    List_Clear(Window(), kList);
    tagTAVITERATOR* names = nullptr;
    // If the enumeration fails midway, the names added up to then stay in the list.
    if (kFields.createIterator(context_.infobase, "*", &names) != TAV_OK ||
        uikit::ForEachName(names, add) != TAV_OK)
      ShowManagerError(msg::kCannotListItems);
    // The marks are set anew each time, since clearing the list has removed them and the rows may
    // have shifted.
    for (const int row : GetAppliedRows())
      List_SetPicture(Window(), kList, row, Picture::FromTheme("checkmark"));
    List_Select(Window(), kList, selected ? List_Find(Window(), kList, selected->name) : 0);
  }

  std::string GetSelectedName() const override {
    return List_Text(Window(), kList, List_SelectedIndex(Window(), kList));
  }

  // Returns the whole definition or, after one message, nothing. `parent` is the window for that
  // message: a page of the property sheet when a change is being written, otherwise null.
  std::optional<Definition> Read(const tagTAVID& id, ZWND parent = nullptr) {
    Definition field;
    if (Tav_GetFieldType(context_.infobase, &id, &field.type) == TAV_OK &&
        Tav_GetFieldIndexOptions(context_.infobase, &id, &field.indexing) == TAV_OK &&
        Tav_ReadFieldA(context_.infobase, &id, &field.format, &field.picture) == TAV_OK)
      return field;
    ShowManagerError(msg::kCannotReadField, parent);
    return std::nullopt;
  }

  void ShowCurrentItem() override {
    CItemDlg::ShowCurrentItem();
    const std::optional<NamedItem> item = Current();
    const std::optional<Definition> field = item ? Read(item->id) : std::nullopt;
    Dlg_SetText(Window(), kType, field ? GetTypeName(field->type) : "");
    Dlg_SetText(Window(), kIndexing, field ? GetIndexingName(field->type, field->indexing) : "");
    // A number or date field shows an example value in its picture; a text field, or one whose
    // picture can't be read, shows its own name. With no readable field, the line is empty and has
    // the default format.
    Preview_ShowLine(GetControl(kSample), field ? GetExample(*field).value_or(item->name) : "",
                     field.value_or(Definition{}).format, context_.infobase);
  }

  std::optional<std::string> GetExample(const Definition& field) const {
    char picture[kPictureSize], example[kPictureSize];
    // The call fills both buffers, but only the example is used.
    if (field.type == kText ||
        Tav_GetFieldPictureA(context_.infobase, field.type, field.picture, picture, example) != TAV_OK)
      return std::nullopt;
    return example;
  }

  std::optional<NamedItem> AskForNewItem() override { return CNewFieldDlg(MakeChildDialogContext()).Run(); }

  // Reads the stored field again and applies `change` to it. This preserves changes that were made on the
  // dialog's other page or by other users.
  bool Write(const tagTAVID& id, ZWND page, const std::function<void(Definition*)>& change) {
    // The lock must come before the read. Otherwise another user could still change the field
    // between the read and the write, and that change would be overwritten.
    if (kFields.LockForEditing(context_.infobase, id) != TAV_OK)
      return ShowManagerError(msg::kCannotChangeFieldFormat, page);
    std::optional<Definition> field = Read(id, page);
    // Read has already shown its message on the page, so no second one follows.
    if (!field) return false;
    change(&*field);
    if (Tav_WriteFieldA(context_.infobase, &id, &field->format, field->picture) != TAV_OK)
      return ShowManagerError(msg::kCannotChangeFieldFormat, page);
    ShowCurrentItem();
    return true;
  }

  // This first read only supplies the initial values of the pages. The callbacks refer to locals
  // of this method, so the pages and the sheet must not be used after it returns.
  void ModifyItem(const NamedItem& item) override {
    const std::optional<Definition> field = Read(item.id);
    if (!field) return;
    // Changes only the character format and leaves the picture as it is stored; the callback for
    // pictures does the reverse.
    const auto applyFormat = [&](const FormatChange<tagTAVCHARA>& change, ZWND page) {
      return Write(item.id, page, [&](Definition* stored) { change.ApplyTo(&stored->format); });
    };
    FontPage character({field->format, unit_, applyFormat, true});
    DateAndNumberFormatPage pictures(context_.infobase, field->type, field->picture, [&](uint32_t picture) {
      return Write(item.id, character.Window(), [&](Definition* stored) { stored->picture = picture; });
    });
    PropertySheet sheet{uikit::FormatResourceString(msg::kFieldTitle, {item.name}), {character.Page()}};
    // Text fields have no picture, and infobases older than this version don't get the page
    // either. The page is titled with the field's type, such as date or time.
    if (field->type != kText && Tav_GetInfobaseVersion(context_.infobase) >= kFirstVersionWithPictures)
      sheet.pages.emplace_back(pictures.Page()).title = GetTypeName(field->type);
    Sheet_Run(&sheet, Window());
  }

  bool ChooseItem(const NamedItem& item) override {
    *chosen_ = item.id;
    return true;
  }

  // Written only by ChooseItem, so the caller should use it only when FieldDialog returns true.
  tagTAVID* const chosen_;
  // Only a view: the caller's array must exist until the dialog has closed, because List reads it
  // at every refresh.
  const std::span<const tagTAVID> applied_;
  const int32_t unit_;
};

// Calls `proc` for the fields of the selected text. If nothing is selected, calls it for the fields to which
// typed text would belong. These include a field that ends at the caret.
int32_t EnumerateFieldsOfSelection(ZWND document, DOCUMENTIDPROC proc, void* user) {
  // Has the signature that GetUsedItems expects of its `walk`, so it can stand in for
  // Document_GetFields there.
  if (Document_IsSelection(document)) return Document_GetFields(document, proc, user);
  std::vector<tagTAVID> fields(Document_GetCaretFieldCount(document));
  Document_GetCaretFields(document, fields.data(), static_cast<uint32_t>(fields.size()));
  // As `proc` can stop the enumeration by returning false, that isn't an error, and the result is
  // still ZRCTRL_OK.
  for (const tagTAVID& field : fields)
    if (!proc(user, &field)) break;
  return ZRCTRL_OK;
}

class CRemoveFieldDlg : public uikit::CZRDialog {
 public:
  CRemoveFieldDlg(const ItemContext& context, ZWND document)
      : CZRDialog(134, context.owner), context_(context), document_(document) {}

  // Filled only when the user confirms or removes all, so it is empty after Cancel.
  std::vector<tagTAVID> chosen;

 private:
  enum { kRemoveAll = 159, kList = 186 };

  void OnInitDialog() override {
    SetIcon(Picture::FromTheme("text-field"));
    if (context_.font) Wnd_SetFont(GetControl(kList), *context_.font);
    // After a failure the dialog still opens. If no fields were collected, both removal buttons
    // are disabled.
    if (GetUsedItems(document_, EnumerateFieldsOfSelection, context_.infobase, kFields, &fields_) !=
        ZRCTRL_OK)
      ErrorMessageBox(msg::kCannotListFieldsHere, kIconStop, {ZrCtrl_GetErrorA()});
    // This must happen before the list is filled: row n of the list stands for fields_[n], and
    // OnOK relies on that to turn rows into IDs.
    std::erase_if(fields_, [](const NamedItem& field) { return IsAnnotationField(field.name); });
    for (const NamedItem& field : fields_) List_Add(Window(), kList, field.name);
    List_Select(Window(), kList, 0);
    Dlg_Enable(Window(), kIdOk, !fields_.empty());
    Dlg_Enable(Window(), kRemoveAll, !fields_.empty());
    CZRDialog::OnInitDialog();
  }

  void OnCommand(int id, int code) override {
    // Several rows can be selected, or none, in which case there is nothing to confirm.
    if (id == kList && code == kSelectionChanged)
      Dlg_Enable(Window(), kIdOk, !List_SelectedIndices(Window(), kList).empty());
    if (id == kList && code == kDoubleClicked) OnOK();
    if (id != kRemoveAll || code != kClicked) return;
    // Takes all listed fields, whatever is selected. Annotation fields were dropped from fields_
    // and so are never removed this way.
    for (const NamedItem& field : fields_) chosen.push_back(field.id);
    EndDialog(kIdOk);
  }

  void OnOK() override {
    for (const int row : List_SelectedIndices(Window(), kList)) chosen.push_back(fields_.at(row).id);
    EndDialog(kIdOk);
  }

  const ItemContext context_;
  const ZWND document_;
  std::vector<NamedItem> fields_;
};

}  // namespace

bool FieldDialog(ZWND owner, tagTAV* infobase, const Font* font, tagTAVID* chosenField,
                 std::span<const tagTAVID> appliedFields, int32_t lengthUnit) {
  return CFieldDlg({owner, infobase, font}, chosenField, appliedFields, lengthUnit).DoModal() == kIdOk;
}

std::vector<tagTAVID> RemoveFieldDialog(ZWND owner, tagTAV* infobase, const Font* font, ZWND document) {
  CRemoveFieldDlg dialog({owner, infobase, font}, document);
  // The result of DoModal isn't needed, since an empty list already means that nothing is to be
  // removed.
  dialog.DoModal();
  return dialog.chosen;
}

}  // namespace reader
