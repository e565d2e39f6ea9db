/*
 * Shows the preferences in a property sheet that is driven by the table `kOptions`, where a row
 * ties a control to its page, its accessors and the way its value is displayed. Options_Get takes
 * a snapshot, Options_Dialog lets the pages edit a tagOPTIONS without touching the view, and
 * Options_Set applies the differences between the two. The caller therefore has to keep an
 * unedited copy of the snapshot. Pages from extensions join the same sheet but run their own
 * procedures and don't use tagOPTIONS.
 */
#include "reader/shell/dialogs/options_dialog.h"

#include <filesystem>

#include "dialogs/file_types.enu.h"
#include "reader/shell/dialogs/fixed_size_string_conversion.h"
#include "reader/shell/dialogs/reader_option_accessors.h"
#include "reader/shell/dialogs/strings.enu.h"
#include "uikit/base/file_filters_and_extensions.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/dialog/common_dialogs.h"

namespace reader::shell {
namespace {

using namespace desk;
using Print = tagDOCUMENTPRINTOPTIONS;

// The pages, with the IDs of their dialogs. The order of the pages in `kPages` determines their bits in
// `tagOPTIONS::pages`.
enum Page : uint32_t {
  kGeneral = 172,
  kPrint = 111,
  kQuery = 179,
  kInternet = 184,
  kDocument = 108,
  kContents = 109,
  kHitList = 112,
  kObject = 110
};
// For example, a mask of 5 has bits 0 and 2 set and displays kGeneral and kQuery. A new page
// belongs at the end, because inserting one would shift the bits of those after it.
constexpr Page kPages[] = {kGeneral, kPrint, kQuery, kInternet, kDocument, kContents, kHitList, kObject};

// The controls that the code accesses by name. All other controls are only identified by their IDs in the
// table below.
enum {
  // The first four IDs recur on several pages: kPath is the infobase directory on the general page
  // and the browser on the Internet page. This works because they aren't keys in
  // `tagOPTIONS::values`, unlike the controls in `kOptions`.
  kFontFace = 100,
  kFontSize,
  kPath,
  kBrowse,
  kTabsBox = 210,
  kTabPlace,
  kUnitList = 216,
  kImageList = 269
};

// Show and Read translate between the value and the controls for each form, so a new form needs a
// branch in both. OnCommand also has to know a form whose check box controls other fields.
enum Form {
  kCheck,
  kInvertedCheck,
  kNumber,
  kChoice,         // a list; the value is the data of the selected item
  kRadios,         // two radio buttons for 0 and 1
  kTabRadios,      // two radio buttons for 1 and 2
  kCheckedRadios,  // a check box, which is cleared for 0, and two radio buttons for 1 and 2
  kCheckedNumber,  // a check box, which is cleared for 0, and a field for numbers above 0
};

// `control` is the first ID of the option and its key in `tagOPTIONS::values`, so it must be
// unique across all pages. Forms with several controls also occupy the next one or two IDs: the
// row for 242 uses 243 and 244.
struct Option {
  Page page;
  int control;
  Setting setting;
  Form form = kCheck;
};

// Options_Get, the pages and Options_Set all loop over this table, so a row is enough to add an
// option. The last getter reports a zoom of 0 as 100; both snapshots then hold 100, and an
// untouched 0 isn't overwritten.
constexpr Option kOptions[] = {
    {kGeneral, 200, kStatusBar},
    {kGeneral, 201, kShadowCaption},
    {kGeneral, 202, kFrameSetting<&tagFRAMEPREF::showWelcomeDialog>},
    {kGeneral, 203, kFrameSetting<&tagFRAMEPREF::recycleView>, kInvertedCheck},
    {kGeneral, 204, kRecentFiles, kNumber},
    {kGeneral, kTabsBox, kTabs},
    {kGeneral, kTabPlace, kTabStyle, kTabRadios},
    {kGeneral, 215, kZoom, kNumber},
    {kGeneral, kUnitList, kUnits, kChoice},
    {kPrint, 220, kPrintSetting<&Print::options>},
    {kPrint, 221, kPrintSetting<&Print::path>},
    {kPrint, 222, kPrintSetting<&Print::highlighters>},
    {kPrint, 223, kPrintSetting<&Print::links>},
    {kPrint, 224, kPrintSetting<&Print::fields>},
    {kPrint, 225, kPrintSetting<&Print::hidden>},
    {kPrint, 226, kPrintSetting<&Print::pageBreaks>},
    {kPrint, 227, kPrintSetting<&Print::notes>},
    {kPrint, 228, kPrintSetting<&Print::popups>},
    {kPrint, 229, kPrintSetting<&Print::columns>, kNumber},
    {kPrint, 230, kPrintSetting<&Print::reserved>},
    {kQuery, 240, kShowCurrentQuery},
    {kQuery, 241, kAutoOpenPopups},
    {kQuery, 242, kViewAfterQuery, kCheckedRadios},
    {kDocument, 250, kScrollBarSetting<KX_CONTROL_DOCUMENT, false>},
    {kDocument, 251, kScrollBarSetting<KX_CONTROL_DOCUMENT, true>},
    {kDocument, 252, kRuler},
    {kDocument, 253, kHiddenText},
    {kDocument, 254, kCodes},
    {kDocument, 255, kUndoLevels, kNumber},
    {kDocument, 256, kSingleClickLinks},
    {kDocument, 257, kSyncDocument},
    {kContents, 260, kScrollBarSetting<KX_CONTROL_CONTENTS, false>},
    {kContents, 261, kScrollBarSetting<KX_CONTROL_CONTENTS, true>},
    {kContents, 262, kExpandableBranches},
    {kContents, 263, kCheckedBranches},
    {kContents, 264, kHeadingsWithHits},
    {kContents, 265, kQueryResults},
    {kContents, 266, kSingleClickExpand},
    {kContents, 267, kSyncContents},
    {kContents, kImageList, kContentsImages, kChoice},
    {kContents, 270, kContentsKwic, kCheckedNumber},
    {kHitList, 280, kScrollBarSetting<KX_CONTROL_HITLIST, true>},
    {kHitList, 281, kHitListHeader},
    {kHitList, 282, kApplyPictureString},
    {kHitList, 283, kHitListKwic, kCheckedNumber},
    {kHitList, 285, kRankDisplay, kRadios},
    {kObject, 290, kScrollBarSetting<KX_CONTROL_OBJECT, false>},
    {kObject, 291, kScrollBarSetting<KX_CONTROL_OBJECT, true>},
    {kObject, 292, kObjectFit},
    {kObject,
     293,
     {[](ZWND view) { return kObjectZoom.get(view) ? kObjectZoom.get(view) : 100; }, kObjectZoom.set},
     kNumber},
};

void Show(ZWND page, const Option& option, int32_t value) {
  const int id = option.control;
  if (option.form == kCheck || option.form == kCheckedRadios || option.form == kCheckedNumber)
    Dlg_SetChecked(page, id, value);
  if (option.form == kInvertedCheck) Dlg_SetChecked(page, id, !value);
  if (option.form == kNumber) Dlg_SetInt(page, id, value);
  if (option.form == kChoice) List_SelectData(page, id, value);
  if (option.form == kRadios) Dlg_SetCheckedRadio(page, id, id + 1, value ? id + 1 : id);
  if (option.form == kTabRadios) Dlg_SetCheckedRadio(page, id, id + 1, value & kTabsAtTop ? id : id + 1);
  // For control 242, the value 2 selects button 244. The value 0 passes 0, which is neither
  // button, so that none is selected.
  if (option.form == kCheckedRadios) Dlg_SetCheckedRadio(page, id + 1, id + 2, value ? id + value : 0);
  if (option.form == kCheckedNumber) Dlg_SetInt(page, id + 1, value);
}

// The inverse of Show. `before` is the result when a field holds no usable number or a list has no
// selection, so bad input keeps the old value.
int32_t Read(ZWND page, const Option& option, int32_t before) {
  const int id = option.control;
  switch (option.form) {
    case kCheck:
      return Dlg_IsChecked(page, id);
    case kInvertedCheck:
      return !Dlg_IsChecked(page, id);
    case kNumber:
      return Dlg_GetInt(page, id).value_or(before);
    case kChoice:
      return static_cast<int32_t>(List_SelectedData(page, id).value_or(before));
    case kRadios:
      return Dlg_IsChecked(page, id + 1);
    case kTabRadios:
      return Dlg_IsChecked(page, id) ? kTabsAtTop : kTabsAtBottom;
    case kCheckedRadios:
      // Button 244 of control 242 gives 2. A result below the control's ID becomes negative and is
      // raised to 0, the value for a cleared box.
      return std::max(0, Dlg_CheckedRadio(page, id + 1, id + 2) - id);
    case kCheckedNumber:
      // The check box isn't read, because OnCommand keeps it in step with the number, where 0
      // means off.
      return Dlg_GetInt(page, id + 1).value_or(before);
  }
  return before;
}

// One class serves all the built-in pages and tells them apart by dialog ID. They share the
// caller's tagOPTIONS, which must outlive them.
class OptionsPage : public uikit::CZRPage {
 public:
  OptionsPage(shell::Page page, tagOPTIONS* options) : CZRPage(page), options_(*options) {}

 private:
  void OnInitDialog() override {
    // The stored unit is the position in this list, from 0 for inches to 6 for didots, so
    // reordering the texts would change the meaning of existing values.
    int unit = 0;
    for (const uint32_t text : {msg::kInches, msg::kCentimeters, msg::kPoints, msg::kTwips, msg::kPicas,
                                msg::kCiceros, msg::kDidots}) {
      List_Add(Window(), kUnitList, GetString(text), unit++);
    }
    for (const auto& [text, images] : {std::pair{msg::kArrowImages, 149},
                                       {msg::kPlusAndMinusImages, 150},
                                       {msg::kBookImages, 152},
                                       {msg::kFolderImages, 151}}) {
      List_Add(Window(), kImageList, GetString(text), images);
    }
    if (GetControl(kFontFace)) {
      for (const FaceInfo& face : Font_Faces()) List_Add(Window(), kFontFace, face.name);
      for (const int size : {6, 8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72}) {
        List_Add(Window(), kFontSize, std::to_string(size));
      }
      // Only the general page locks its font; the print font stays editable even if the infobase
      // has its own.
      for (const int id : {kFontFace, kFontSize})
        Dlg_Enable(Window(), id, GetDialogId() != kGeneral || !options_.infobaseHasFont);
    }
    // The lists are filled before this call because Show can only select items that exist.
    CZRPage::OnInitDialog();
  }

  bool UpdateData(bool save) override {
    for (const Option& option : kOptions) {
      int32_t& value = options_.values[option.control];
      if (option.page == GetDialogId() && save) value = Read(Window(), option, value);
      if (option.page == GetDialogId() && !save) Show(Window(), option, value);
    }
    if (GetDialogId() == kGeneral) ExchangeFont(save, &options_.font);
    if (GetDialogId() == kPrint) ExchangeFont(save, &options_.printFont);
    if (GetDialogId() == kInternet) ShowOrSaveValue(save, kPath, &options_.webBrowser);
    if (GetDialogId() == kGeneral && !save) Dlg_SetText(Window(), kPath, options_.infobaseDirectory);
    // Saving fails only if the user declines a missing folder on the general page. The page's
    // other values have already been stored by then.
    return GetDialogId() != kGeneral || !save || ReadDirectory();
  }

  // Works on a copy so that an empty face or a size of 0 leaves that part of the font unchanged
  // while the other part is still taken over.
  void ExchangeFont(bool save, ViewFont* font) {
    ViewFont typed = *font;
    ShowOrSaveValue(save, kFontFace, &typed.face);
    ShowOrSaveValue(save, kFontSize, &typed.points);
    if (!typed.face.empty()) font->face = typed.face;
    if (typed.points > 0) font->points = typed.points;
  }

  bool ReadDirectory() {
    const auto withSlash = [](const std::string& path) { return path.ends_with('/') ? path : path + '/'; };
    const std::string typed = withSlash(Dlg_Text(Window(), kPath));
    std::error_code ignored;
    // Both sides get a final slash, so `/data` and `/data/` count as equal, and an unchanged
    // folder causes no question even if it's missing. The error code keeps is_directory from
    // throwing; a failed check counts as a missing folder.
    if (typed != withSlash(options_.infobaseDirectory) && !std::filesystem::is_directory(typed, ignored) &&
        uikit::SMessageBox(Window(), GetString(msg::kUseMissingFolder), GetString(msg::kInfobaseFolder),
                           kBoxYesNo | kIconWarning, {typed}) == kIdNo) {
      return false;
    }
    if (typed != withSlash(options_.infobaseDirectory)) options_.infobaseDirectory = typed;
    return true;
  }

  void OnCommand(int id, int code) override {
    constexpr int32_t kDefaultWords = 5;
    if (code != kClicked && code != kChanged) return;
    if (id == kBrowse) OnBrowse();
    // Choosing a position for the tabs also turns them on.
    if (id == kTabPlace || id == kTabPlace + 1) Dlg_SetChecked(Window(), kTabsBox, true);
    for (const Option& option : kOptions) {
      // `offset` is 0 for the check box of an option and 1 or 2 for the fields that depend on it:
      // ID 244 has offset 2 from 242. With -1 for `parts`, no offset passes the next test, which
      // skips the simple forms.
      const int offset = id - option.control, parts = option.form == kCheckedRadios   ? 2
                                                      : option.form == kCheckedNumber ? 1
                                                                                      : -1;
      if (offset < 0 || offset > parts) continue;
      // Clearing the box resets its fields to 0. Checking it selects the first radio button or
      // enters 5 words, so that a checked box doesn't stand beside a value of 0.
      if (offset == 0)
        Show(Window(), option,
             !Dlg_IsChecked(Window(), id)    ? 0
             : option.form == kCheckedNumber ? kDefaultWords
                                             : 1);
      // The fallback of 0 clears the box while the number field is empty or unreadable.
      if (offset > 0) Dlg_SetChecked(Window(), option.control, Read(Window(), option, 0));
    }
  }

  void OnBrowse() {
    FileDialog browser{.title = GetString(msg::kChooseWebBrowser),
                       .filters = uikit::ParseFileFilters(GetString(msg::kProgramFiles)),
                       .folder = "/usr/bin",
                       .path = Dlg_Text(Window(), kPath)};
    // Either dialog leaves its result in `browser.path`. Only the text field changes here;
    // `options_` follows in UpdateData.
    const bool chosen = GetDialogId() == kInternet
                            ? Dlg_ChooseFileToOpen(Window(), &browser)
                            : uikit::BrowseDialog(Window(), uikit::kBrowseDialog, &browser.path);
    if (chosen) Dlg_SetText(Window(), kPath, browser.path);
  }

  tagOPTIONS& options_;
};

SheetPage CreatePage(const ExtensionPage& page) {
  // The procedure owns a copy of the record, and on WM_INITDIALOG it passes the address of that
  // copy in place of the sheet's `lparam`. The address is valid only as long as this closure.
  const auto procedure = [record = page.record](ZWND window, uint32_t message, uintptr_t wparam,
                                                intptr_t lparam) {
    if (message == WM_INITDIALOG) lparam = reinterpret_cast<intptr_t>(&record);
    return record.procedure ? record.procedure(window, message, wparam, lparam) : 0;
  };
  return {page.record.module, page.record.dialog, procedure, page.title};
}

}  // namespace

tagOPTIONS Options_Get(ZWND view) {
  const std::optional<ViewFont> ownFont = TavView_GetInfobaseFont(view);
  const Print print = TavView_GetPrintOptions(view);
  tagOPTIONS options{.pages = GetFrameState().optionsPages,
                     .font = ownFont.value_or(TavView_GetFont(view)),
                     .printFont = {GetFixedText(print.pathFontName), print.pathFontSize},
                     .infobaseHasFont = ownFont.has_value(),
                     .infobaseDirectory = Frame_GetInfobaseDirectory(),
                     .webBrowser = Frame_GetWebBrowserPath()};
  // Includes the options of pages that won't be displayed, because Options_Set looks up every row
  // with `at`, which throws if a key is missing.
  for (const Option& option : kOptions) options.values[option.control] = option.setting.get(view);
  return options;
}

bool Options_Dialog(ZWND parent, tagOPTIONS* options) {
  static int startPage = 0;
  PropertySheet sheet{.caption = uikit::FastString(msg::kOptionsCaption), .hasApply = false};
  // A deque doesn't move its elements when it grows at the end, so the pages already handed to the
  // sheet keep their addresses. A vector could relocate them.
  std::deque<OptionsPage> pages;
  for (size_t bit = 0; bit < std::size(kPages); ++bit) {
    if (options->pages >> bit & 1) sheet.pages.push_back(pages.emplace_back(kPages[bit], options).Page());
  }
  for (const ExtensionPage& page : GetFrameState().extensionPages) sheet.pages.push_back(CreatePage(page));
  if (sheet.pages.empty()) return false;
  // The number of pages can differ between calls. A remembered page 7 falls back to 0 if the sheet
  // now has three pages.
  sheet.page = startPage < std::ssize(sheet.pages) ? startPage : 0;
  const int result = Sheet_Run(&sheet, parent);
  startPage = sheet.page;
  return result == kIdOk;
}

void Options_Set(ZWND view, const tagOPTIONS& options, const tagOPTIONS& before) {
  for (const Option& option : kOptions) {
    const int32_t value = options.values.at(option.control);
    if (value != before.values.at(option.control)) option.setting.set(view, value);
  }
  if (options.printFont != before.printFont) {
    // Must follow the loop above: the structure is read again so that writing it back keeps the
    // print options just set there.
    Print print = TavView_GetPrintOptions(view);
    SetFixedText(print.pathFontName, options.printFont.face);
    print.pathFontSize = options.printFont.points;
    TavView_SetPrintOptions(view, print);
  }
  if (!options.infobaseHasFont && options.font != before.font) TavView_SetFont(view, options.font);
  if (options.infobaseDirectory != before.infobaseDirectory)
    Frame_SetInfobaseDirectory(options.infobaseDirectory);
  if (options.webBrowser != before.webBrowser) Frame_SetWebBrowserPath(options.webBrowser);
}

}  // namespace reader::shell
