// An option page for tests. It has no window, and its controls are simple variables.
//
//   FakeOptionPage page(&tool_, RtfPages, "{Options:Picture=0}");
//   page.Click(kPictures);
//   EXPECT_EQ(page.ClickOk(), "{Options: Picture=1; } ");
#pragma once

#include <map>

#include "filters/kit/active_option_page.h"
#include "filters/kit/option_string.h"

namespace flt {

// The writer is given the address of `block_`, and the open page is given a reference to this
// object, so an instance must stay where it was created. `open_` is declared last and therefore
// destroyed first, while the page, reader and writer that it was built with still exist.
class FakeOptionPage final : public PageControls {
 public:
  // One type serves all controls, and fields that don't suit a control keep their defaults. A
  // `selection` of -1 means that no row is selected.
  struct Control {
    std::string text;
    bool checked = false, enabled = true, shown = true;
    int number = 0, selection = -1;
    std::vector<std::vector<std::string>> rows;
    std::vector<bool> boxes;
  };

  template <typename Describe>
  FakeOptionPage(tagTOOLSESSION* tool, Describe describe, std::string_view options = {}, size_t index = 0) {
    // `describe` receives `data_`, so the reader and writer in it must be ready before the call.
    // An index past the last page throws.
    PrepareOptions(tool, options);
    Open(describe(data_).at(index));
  }

  // Creates the control with default values on first use. A wrong number therefore gives an empty,
  // enabled control and no error.
  Control& operator[](int control) { return controls_[control]; }
  // These functions simulate user actions.
  void Click(int control);
  void Type(int control, std::string_view text);
  void Select(int control, int row);
  // Simulates a click on OK. Returns the option string, or "refused" if the page can't be closed because of
  // an invalid value.
  std::string ClickOk();

  // The texts of the messages shown so far, oldest first.
  std::vector<std::string> asked;
  // The reply to each message. Set it before the action that causes the message.
  bool answer = true;
  // The result of both the file dialog and the folder dialog. They return no path until a test
  // sets one.
  std::optional<std::string> chosenPath;
  std::optional<PageFont> chosenFont;

 private:
  void PrepareOptions(tagTOOLSESSION* tool, std::string_view options);
  void Open(OptionPage page);

  std::string GetText(int control) override { return controls_[control].text; }
  void SetText(int control, std::string_view text) override { controls_[control].text = text; }
  bool IsChecked(int control) override { return controls_[control].checked; }
  void SetChecked(int control, bool checked) override { controls_[control].checked = checked; }
  int GetNumber(int control) override { return controls_[control].number; }
  void SetNumber(int control, int number) override { controls_[control].number = number; }
  void SetRange(int, int, int, int) override {}
  void SetRows(int control, const std::vector<std::vector<std::string>>& rows) override;
  int GetSelection(int control) override { return controls_[control].selection; }
  void SetSelection(int control, int row) override { controls_[control].selection = row; }
  void SetTree(int control, const std::vector<RowItem>& boxes) override;
  // The index counts leaves in the order of `SetTree`. An index without a box throws.
  bool IsBoxChecked(int control, size_t boxIndex) override { return controls_[control].boxes.at(boxIndex); }
  void Enable(int control, bool enabled) override { controls_[control].enabled = enabled; }
  void Show(int control, bool shown) override { controls_[control].shown = shown; }
  void Focus(int) override {}
  bool ShowMessage(std::string_view text, std::string_view, MessageKind) override;
  std::optional<std::string> ChooseFile(std::string_view, std::string_view, const std::string&) override {
    return chosenPath;
  }
  std::optional<std::string> ChooseFolder(std::string_view, const std::string&) override {
    return chosenPath;
  }
  std::optional<PageFont> ChooseFont(const PageFont&) override { return chosenFont; }
  void* Window() override { return nullptr; }

  std::map<int, Control> controls_;
  // Has the right name from the start, so that `ClickOk` can format it even if the test gives no
  // options.
  OptionBlock block_{std::string(kOptionsBlock)};
  OptionReader reader_;
  std::unique_ptr<tagFLTOPTWRITE> writer_;
  tagFLTOPTDATA data_;
  OptionPage page_;
  std::optional<ActiveOptionPage> open_;
};

}  // namespace flt
