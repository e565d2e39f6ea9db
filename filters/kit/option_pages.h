// Describes the option pages of tools as data, so that tools don't need any GUI code. A page names a dialog
// and connects its controls with options:
//
//   std::vector<OptionPage> RtfPages(const tagFLTOPTDATA&) {
//     return {{.dialog = 129, .help = 8196, .rows = {CheckRow(kPictures, "Picture"),
//                                                    CheckRow(kObjects,
//                                                    "OLE").EnableWhenChecked(kPictures)}}};
//   }
//
// If the user doesn't change a control, its option keeps the stored value, even if the control can't display
// this value.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "filters/kit/options.h"
#include "filters/kit/session.h"

enum : uint32_t {
  // The page belongs to the selected tool itself, not to one of its chain filters or transforms.
  FLTOPT_MAIN_TOOL = 1,
  FLTOPT_RETURNS_STRING = 2,  // The options are returned as an option string, not written to the settings.
};

// The data that a tool receives when it describes its option pages. It remains valid as long as the pages
// exist.
struct tagFLTOPTDATA {
  uint32_t size = sizeof(tagFLTOPTDATA);
  tagTOOLSESSION* tool = nullptr;
  tagFLTOPTREAD* reader = nullptr;
  tagFLTOPTWRITE* writer = nullptr;
  uint32_t flags = 0;
  uintptr_t callerValue = 0;
  std::string name, displayName;
};

namespace flt {

// An item in a list, a radio button, or a check box in a tree.
struct RowItem {
  std::string value;  // the value that is stored; for a check box in a tree, the name of its option
  std::string text;   // caption; unused for radio buttons, whose captions come from the dialog
  int control = 0;    // only for radio buttons
  bool isCheckedByDefault = false;  // only for check boxes
  // A check box with children has no option of its own. It shows the state of all its children, and clicking
  // it changes them all.
  std::vector<RowItem> children;
};

struct OptionRow {
  enum Kind { kCheck, kText, kNumber, kRadio, kChoice, kPath, kTree, kPlain };
  struct Condition {
    int control = 0;     // a check box or radio button; 0 if the condition refers to `option`
    std::string option;  // the option to check if `control` is 0; used for options that aren't displayed on
                         // any page
    bool isOn = true;
  };

  // These functions return a changed copy of the row. The controls of a row are enabled only while all its
  // conditions are met.
  OptionRow EnableWhenChecked(int checkBox) const { return WithCondition({checkBox, "", true}); }
  OptionRow EnableUnlessChecked(int checkBox) const { return WithCondition({checkBox, "", false}); }
  OptionRow EnableWhenOption(std::string name) const { return WithCondition({0, std::move(name), true}); }
  OptionRow WithCondition(Condition condition) const;
  OptionRow InSection(std::string name) const;

  Kind kind = kCheck;
  int control = 0;
  std::string option;
  std::string defaultValue;  // in the form in which it is stored
  std::string section;
  std::vector<RowItem> items;  // for a check box, the values for "not checked" and "checked"
  int min = 0, max = 0, step = 1;
  int storedUnit = 1;     // factor by which the displayed number is multiplied when it is stored
  int browseButton = 0;   // the button that opens a dialog to choose the path
  std::string fileTypes;  // for example "Infobases (*.tav)|*.tav|"; empty to choose a folder
  std::vector<Condition> conditions;
};

OptionRow CheckRow(int control, std::string option, bool defaultValue = false);
// Stores 0 if the box is checked, and 1 if it isn't.
OptionRow InvertedCheckRow(int control, std::string option, bool defaultValue = false);
OptionRow YesNoRow(int control, std::string option, bool defaultValue = false);
// A text field. The dialog resource specifies its maximum length, and whether the text is displayed as dots.
OptionRow TextRow(int control, std::string option, std::string defaultValue = {});
// A field for a pass phrase. It is hidden if the options are written to the settings, because pass phrases
// aren't stored there.
OptionRow PassPhraseRow(int control);
// A number field or a slider. `min`, `max` and `step` refer to the displayed number, `defaultValue` to the
// stored one.
OptionRow NumberRow(int control, std::string option, int defaultValue, int min, int max, int step = 1,
                    int storedUnit = 1);
OptionRow RadioRow(std::string option, std::string defaultValue,
                   std::vector<std::pair<int, std::string>> buttons);
OptionRow ChoiceRow(int control, std::string option, std::string defaultValue, std::vector<RowItem> items);
OptionRow FileRow(int control, int browseButton, std::string option, std::string fileTypes);
OptionRow FolderRow(int control, int browseButton, std::string option);
OptionRow TreeRow(int control, std::string section, std::vector<RowItem> boxes);
// A control that is enabled only under certain conditions, but doesn't set an option itself.
OptionRow PlainRow(int control);

struct PageFont {
  std::string face;
  int32_t size = 240;  // twentieths of a point
  bool bold = false, italic = false;
  uint8_t family = 0, charSet = 0;  // same values as in tagTAVCHARA
  bool isFixedPitch = false;        // whether the user can choose only fixed-pitch fonts
};

// The controls of an open page, identified by their IDs. Changes made with these functions don't trigger
// PageProcedure::OnCommand.
class PageControls {
 public:
  enum class MessageKind { kInformation, kWarning, kOkCancel, kYesNo };

  virtual std::string GetText(int control) = 0;
  virtual void SetText(int control, std::string_view text) = 0;
  virtual bool IsChecked(int control) = 0;
  virtual void SetChecked(int control, bool checked) = 0;
  virtual int GetNumber(int control) = 0;
  virtual void SetNumber(int control, int number) = 0;
  virtual void SetRange(int control, int min, int max, int step) = 0;
  // These functions work with all kinds of lists. Each row contains one string per column. The selection is
  // -1 if no row is selected.
  virtual void SetRows(int control, const std::vector<std::vector<std::string>>& rows) = 0;
  virtual int GetSelection(int control) = 0;
  virtual void SetSelection(int control, int row) = 0;
  // These functions are for trees of check boxes. `boxIndex` is the zero-based index of a check box in the
  // order of the tree, not counting check boxes with children.
  virtual void SetTree(int control, const std::vector<RowItem>& boxes) = 0;
  virtual bool IsBoxChecked(int control, size_t boxIndex) = 0;

  virtual void Enable(int control, bool enabled) = 0;
  virtual void Show(int control, bool shown) = 0;
  virtual void Focus(int control) = 0;

  // Returns true if the user clicks OK or Yes. If the caption is empty, the caption of the options dialog is
  // used.
  virtual bool ShowMessage(std::string_view text, std::string_view caption, MessageKind kind) = 0;
  // These functions return nullopt if the user cancels.
  virtual std::optional<std::string> ChooseFile(std::string_view title, std::string_view fileTypes,
                                                const std::string& initialPath) = 0;
  virtual std::optional<std::string> ChooseFolder(std::string_view title, const std::string& initialPath) = 0;
  virtual std::optional<PageFont> ChooseFont(const PageFont& initialFont) = 0;
  // Returns the dialog window, a desk::ZWND. Use this window as the owner of any other dialog that you open
  // from the page.
  virtual void* Window() = 0;

 protected:
  ~PageControls() = default;
};

// Additional behavior of a page that can't be expressed with rows. Each function is called after the page has
// updated its rows or written their options.
class PageProcedure {
 public:
  virtual ~PageProcedure() = default;
  virtual void OnOpen(PageControls& /*page*/) {}
  // Called when the user has clicked or changed a control.
  virtual void OnCommand(PageControls& /*page*/, int /*control*/) {}
  // Returns false if the user must stay on the page, for example because of an invalid value.
  virtual bool OnLeave(PageControls& /*page*/) { return true; }
  // Called when the options are written, but only if the page has been opened.
  virtual void OnApply(PageControls& /*page*/) {}
};

struct OptionPage {
  void* module = nullptr;  // the module that contains the dialog; null for the framework's resources
  uint32_t dialog = 0;
  std::string title;  // if empty, the title of the dialog is used
  TextOrNumber help;  // query that finds the help topic for this page
  std::vector<OptionRow> rows;
  std::shared_ptr<PageProcedure> procedure;
  // For a tool's pages, the reader and writer come from tagFLTOPTDATA. An application that adds its own page
  // must set them itself.
  tagFLTOPTREAD* reader = nullptr;
  tagFLTOPTWRITE* writer = nullptr;
};

}  // namespace flt

// Stores the number of pages in `count`. If `pages` isn't null, also fills in up to `room` pages.
using FLTGETPAGESPROC = int32_t (*)(tagTOOLSESSION* tool, const tagFLTOPTDATA* data, flt::OptionPage* pages,
                                    uint32_t room, uint32_t* flags, int32_t* count);
