// Tests for resource modules. A test program is built for each pair of an English and a German module. The
// name of the program determines which modules it checks: "bqr_forms_tests" checks bqrenu4 and bqrdeu4. The
// build itself already fails if dialogs or menus aren't completely translated, or if two mnemonics are the
// same.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QFrame>
#include <QGroupBox>
#include <QLabel>
#include <QRegularExpression>
#include <algorithm>

#include "platform/desk/dialog_widgets.h"
#include "platform/desk/dialogs/dialog_resource_format.h"
#include "platform/desk/picture.h"
#include "platform/desk/resources.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/dynamic_library_loading.h"
#include "platform/path.h"

namespace desk {
namespace {

constexpr uint32_t kLastText = 0xFFFF;
constexpr QSize kSmallScreen(1200, 700);

std::string ModuleName(const std::string& language) {
  const std::string program = platform::GetFileName(platform::GetProgramPath());
  return program.substr(0, program.find('_')) + language + '4';
}

// Returns the placeholders in a text. The order of placeholders such as %s matters. Numbered ones can be in
// any order, so they are sorted.
std::vector<std::string> Placeholders(std::string_view text) {
  static const QRegularExpression kPlaceholder(R"(%%|%\d+![^!]*!|%[-0-9.]*l*[scdiuxXg]|%\d+)");
  std::vector<std::string> found;
  for (const QRegularExpressionMatch& match : kPlaceholder.globalMatch(ToQt(text))) {
    if (match.captured() != "%%") found.push_back(match.captured().toStdString());
  }
  if (std::ranges::none_of(found, [](const std::string& placeholder) { return isalpha(placeholder.back()); }))
    std::ranges::sort(found);
  return found;
}

// Registers a simple widget for the class of each custom control, because the libraries with the real classes
// aren't loaded in this test.
void RegisterPlaceholderClasses(const FormNode& node) {
  if (node.kind == "custom") {
    Wnd_RegisterWidgetClass(node.Text("class"),
                            [isField = node.HasOption("field")](QWidget* parent, uint32_t) -> QWidget* {
                              if (isField) return new QAbstractSpinBox(parent);
                              auto* frame = new QFrame(parent);
                              frame->setFrameShape(QFrame::StyledPanel);
                              return frame;
                            });
  }
  std::ranges::for_each(node.children, RegisterPlaceholderClasses);
}

void ExpectSamePlaceholders(const FormNode& english, const FormNode& other) {
  EXPECT_EQ(Placeholders(english.text), Placeholders(other.text)) << english.text;
  ASSERT_EQ(english.children.size(), other.children.size());
  for (size_t i = 0; i < english.children.size(); ++i)
    ExpectSamePlaceholders(english.children[i], other.children[i]);
}

void ExpectNothingClipped(const QWidget& dialog) {
  for (const QWidget* widget : dialog.findChildren<QWidget*>()) {
    const auto* label = qobject_cast<const QLabel*>(widget);
    const bool hasText = label || qobject_cast<const QAbstractButton*>(widget) ||
                         qobject_cast<const QGroupBox*>(widget) || qobject_cast<const QComboBox*>(widget);
    if (!hasText || !widget->isVisible()) continue;
    const QSize needed = label && label->wordWrap() ? QSize(0, label->heightForWidth(label->width()))
                                                    : widget->minimumSizeHint();
    EXPECT_EQ(widget->size().expandedTo(needed), widget->size())
        << "clipped: " << widget->objectName().toStdString() << ' '
        << widget->property("text").toString().toStdString();
  }
  EXPECT_TRUE(dialog.width() <= kSmallScreen.width() && dialog.height() <= kSmallScreen.height())
      << "too large for a small screen: " << dialog.width() << " by " << dialog.height();
}

class Forms : public test::DeskTest {
 protected:
  void SetUp() override { ASSERT_TRUE(english_ && german_) << platform::GetModuleError(); }

  void* english_ = platform::LoadModule(ModuleName("enu"));
  void* german_ = platform::LoadModule(ModuleName("deu"));
};

TEST_F(Forms, TranslatesAllTextsWithTheirPlaceholders) {
  for (uint32_t number = 0; number <= kLastText; ++number) {
    const auto english = Res_Text(english_, number), german = Res_Text(german_, number);
    EXPECT_EQ(english.has_value(), german.has_value()) << "text " << number << " is missing in one language";
    if (!english || !german) continue;
    EXPECT_EQ(Placeholders(*english), Placeholders(*german)) << "text " << number;
  }
  for (const char* kind : {"dialog", "menu"}) {
    ASSERT_EQ(Res_ListIds(english_, kind), Res_ListIds(german_, kind));
    for (const uint32_t number : Res_ListIds(english_, kind)) {
      const std::string table = FormTableName(kind, number);
      SCOPED_TRACE(table);
      ExpectSamePlaceholders(*LoadForm(english_, table), *LoadForm(german_, table));
    }
  }
}

TEST_F(Forms, LoadsAllPictures) {
  for (const uint32_t number : Res_ListIds(english_, "picture"))
    EXPECT_TRUE(Res_Picture(english_, number)) << number;
}

TEST_F(Forms, DisplaysAllDialogsWithoutCutOffText) {
  test::UseRealFonts();
  for (const auto& [module, language] : {std::pair(english_, "enu"), std::pair(german_, "deu")}) {
    for (const uint32_t number : Res_ListIds(module, "dialog")) {
      const std::string name = ModuleName(language) + '-' + std::to_string(number);
      SCOPED_TRACE(name);
      RegisterPlaceholderClasses(*LoadForm(module, FormTableName("dialog", number)));
      const ZWND dialog = Dlg_Create(module, number, nullptr, nullptr);
      ASSERT_TRUE(dialog);
      Wnd_Show(dialog);
      test::ProcessPendingEvents();
      ExpectNothingClipped(*Wnd_Widget(dialog));
      test::SavePng(dialog, name);
      Wnd_Destroy(dialog);
    }
  }
}

}  // namespace
}  // namespace desk
