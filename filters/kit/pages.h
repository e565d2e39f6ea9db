// Option pages as data, so that a tool needs no window code. A page names a dialog and ties its controls to
// options:
//
//   std::vector<OptionPage> RtfPages(const tagFLTOPTDATA&) {
//     return {{.dialog = 129, .help = 8196, .rows = {CheckRow(kPictures, "Picture"),
//                                                    CheckRow(kObjects, "OLE").When(kPictures)}}};
//   }
//
// What the user leaves alone keeps its value, even one that its control can't show.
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
  FLTOPT_MAIN_TOOL = 1,       // the page is not that of a chain filter or transform
  FLTOPT_RETURNS_STRING = 2,  // the options go into a string, not into the settings
};

// It lives as long as the pages.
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

// An entry of a choice list, a radio button, or a box of a tree.
struct RowItem {
  std::string value;                // of a box: the name of its option
  std::string text;                 // not for a radio button
  int control = 0;                  // a radio button's
  bool isCheckedByDefault = false;  // a box's default
  std::vector<RowItem> children;    // a box that has some stands for them, and has no option
};

struct OptionRow {
  enum Kind { kCheck, kText, kNumber, kRadio, kChoice, kPath, kTree, kPlain };
  struct Condition {
    int control = 0;     // a check box or radio button; 0: `option`
    std::string option;  // that no page shows
    bool isOn = true;
  };

  // The row is enabled only while all its conditions hold.
  OptionRow EnableWhen(int checkBox) const { return WithCondition({checkBox, "", true}); }
  OptionRow EnableUnless(int checkBox) const { return WithCondition({checkBox, "", false}); }
  OptionRow EnableWhenOption(std::string name) const { return WithCondition({0, std::move(name), true}); }
  OptionRow WithCondition(Condition condition) const;
  OptionRow InSection(std::string name) const;

  Kind kind = kCheck;
  int control = 0;
  std::string option;
  std::string defaultValue;  // the default, as it would be stored
  std::string section;
  std::vector<RowItem> items;  // of a check box: its two values, off first
  int min = 0, max = 0, step = 1;
  int storedUnit = 1;     // what is stored for each 1 shown
  int browseButton = 0;   // of a path
  std::string fileTypes;  // "Infobases (*.tav)|*.tav|"; empty: a folder is chosen
  std::vector<Condition> conditions;
};

OptionRow CheckRow(int control, std::string option, bool defaultValue = false);
// Checked means 0.
OptionRow InvertedCheckRow(int control, std::string option, bool defaultValue = false);
OptionRow YesNoRow(int control, std::string option, bool defaultValue = false);
// Whether it shows dots is the dialog's matter, and so is its limit.
OptionRow TextRow(int control, std::string option, std::string defaultValue = {});
// A pass phrase, which is hidden unless the options go into a string.
OptionRow PassPhraseRow(int control);
// A number field or a slider. The limits and the step are as shown, the default as stored.
OptionRow NumberRow(int control, std::string option, int defaultValue, int min, int max, int step = 1,
                    int storedUnit = 1);
OptionRow RadioRow(std::string option, std::string defaultValue,
                   std::vector<std::pair<int, std::string>> buttons);
OptionRow ChoiceRow(int control, std::string option, std::string defaultValue, std::vector<RowItem> items);
OptionRow FileRow(int control, int browseButton, std::string option, std::string fileTypes);
OptionRow FolderRow(int control, int browseButton, std::string option);
OptionRow TreeRow(int control, std::string section, std::vector<RowItem> boxes);
// Any other control that has conditions.
OptionRow PlainRow(int control);

struct PageFont {
  std::string face;
  int32_t size = 240;  // twentieths of a point
  bool bold = false, italic = false;
  uint8_t family = 0, charSet = 0;  // as in tagTAVCHARA
  bool isFixedPitch = false;        // only such faces are offered
};

// A page that is open. Controls are reached by their numbers; what is set here is not reported as a command.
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
  // Of any kind of list. A row has a text for each column; -1 is no selection.
  virtual void SetRows(int control, const std::vector<std::vector<std::string>>& rows) = 0;
  virtual int GetSelection(int control) = 0;
  virtual void SetSelection(int control, int row) = 0;
  // The boxes without children are counted from 0, in their order.
  virtual void SetTree(int control, const std::vector<RowItem>& boxes) = 0;
  virtual bool IsBoxChecked(int control, size_t boxIndex) = 0;

  virtual void Enable(int control, bool enabled) = 0;
  virtual void Show(int control, bool shown) = 0;
  virtual void Focus(int control) = 0;

  // True for OK and Yes. An empty caption is the sheet's.
  virtual bool ShowMessage(std::string_view text, std::string_view caption, MessageKind kind) = 0;
  // None when the user cancels.
  virtual std::optional<std::string> ChooseFile(std::string_view title, std::string_view fileTypes,
                                                const std::string& initialPath) = 0;
  virtual std::optional<std::string> ChooseFolder(std::string_view title, const std::string& initialPath) = 0;
  virtual std::optional<PageFont> ChooseFont(const PageFont& initialFont) = 0;
  // The owner for a dialog of the framework, a desk::ZWND.
  virtual void* Window() = 0;

 protected:
  ~PageControls() = default;
};

// For a page that needs more than rows. Each function is called after the rows have done their part.
class PageProcedure {
 public:
  virtual ~PageProcedure() = default;
  virtual void OnOpen(PageControls& /*page*/) {}
  // The user has clicked or changed a control.
  virtual void OnCommand(PageControls& /*page*/, int /*control*/) {}
  // False keeps the user on the page.
  virtual bool OnLeave(PageControls& /*page*/) { return true; }
  // Only for a page that has been opened.
  virtual void OnApply(PageControls& /*page*/) {}
};

struct OptionPage {
  void* module = nullptr;  // of the dialog; null: the framework's resources
  uint32_t dialog = 0;
  std::string title;  // empty: the dialog's
  TextOrNumber help;  // the query for its topic
  std::vector<OptionRow> rows;
  std::shared_ptr<PageProcedure> procedure;
  // A caller's own page names them; a tool's gets those of its tagFLTOPTDATA.
  tagFLTOPTREAD* reader = nullptr;
  tagFLTOPTWRITE* writer = nullptr;
};

}  // namespace flt

// Gives the number of pages, and with `pages` as many of them as `room` allows.
using FLTGETPAGESPROC = int32_t (*)(tagTOOLSESSION* tool, const tagFLTOPTDATA* data, flt::OptionPage* pages,
                                    uint32_t room, uint32_t* flags, int32_t* count);
